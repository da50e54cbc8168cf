#pragma once
#include <initializer_list>
#include <span>
#include <string>

#include "base/Math.h"

// A compiled program of the device, from one file of assets/shaders that holds both stages.
//   in both          uniform sampler2D picture;  VARYING vec2 uv;
//   #ifdef VERTEX    layout(location = 0) in vec2 place;  void main() { gl_Position = ...; }
//   #ifdef FRAGMENT  OUTPUT vec4 color;  void main() { color = ...; }
// One that doesn't compile says so in the log and draws nothing.
class GpuProgram {
 public:
  GpuProgram() = default;
  // Words are defined as 1 in the source, so that one file serves several uses.
  explicit GpuProgram(const std::string& file, std::initializer_list<std::string> words = {});
  static GpuProgram FromSource(const std::string& name, const std::string& source, std::span<const std::string> words);
  GpuProgram(GpuProgram&& other) noexcept : handle_(std::exchange(other.handle_, 0)) {}
  GpuProgram& operator=(GpuProgram&& other) noexcept {
    std::swap(handle_, other.handle_);
    return *this;
  }
  ~GpuProgram();

  explicit operator bool() const { return handle_ != 0; }
  int Find(const char* uniform) const;     // below 0 where it has none, which may be set all the same
  void Set(int uniform, int value) const;  // also the unit of a sampler
  void Set(int uniform, float value) const;
  void Set(int uniform, Vector2 value) const;
  void Set(int uniform, Vector4 value) const;
  void Set(int uniform, const Color& value) const { Set(uniform, Vector4{value.r, value.g, value.b, value.a}); }
  void Set(int uniform, const Matrix4& value) const;
  void Set(int uniform, std::span<const Vector4> values) const;
  void SetBlock(const char* block, int binding) const;
  uint32_t handle() const { return handle_; }

 private:
  uint32_t handle_ = 0;
};
