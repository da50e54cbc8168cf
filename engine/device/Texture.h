#pragma once
#include <string>

#include "base/Object.h"
#include "engine/files/Pixels.h"

// Depth: for shadow maps. Packed: in a quarter of the room; only what is uploaded beside the main thread can be so.
enum class TextureFormat : uint8_t { Rgba8, R8, Rgba16Float, Depth, Packed };
enum class Wrap : uint8_t { Clamp, Repeat, Mirror };
struct Wraps {  // across and upwards
  constexpr Wraps(Wrap both) : x(both), y(both) {}
  constexpr Wraps(Wrap x, Wrap y) : x(x), y(y) {}
  bool operator==(const Wraps&) const = default;
  Wrap x, y;
};

struct TextureOptions {
  TextureFormat format = TextureFormat::Rgba8;
  bool smooth = true;  // or its pixels stay squares
  Wraps wrap = Wrap::Clamp;
  bool mips = false;  // smaller copies, so that it doesn't shimmer when it is drawn small
  int anisotropy = 1;
  bool cube = false;  // six square faces around a point, found by a direction: +x, -x, +y, -y, +z, -z
  bool operator==(const TextureOptions&) const = default;
};

// A picture that can be drawn. Holds values as they were given; what computes light turns display values
// into linear ones itself. Kept by those who own it; `End()` takes it away from them all.
class Texture : public Object {
 public:
  Texture(int width, int height, const TextureOptions& options = {});  // transparent black
  // A picture larger than the device can hold is halved until it fits.
  explicit Texture(const Pixels& pixels, const TextureOptions& options = {});
  ~Texture() override;

  std::string name;
  int width() const { return width_; }
  int height() const { return height_; }
  TextureFormat format() const { return options_.format; }
  const TextureOptions& options() const { return options_; }
  int MipCount() const;
  size_t Bytes() const;

  void SetWrap(Wraps wrap);

  // Replaces a part; rows follow one another from the bottom, in the texture's own format.
  // The smaller copies, if it has any, are halves, rounded down: written one by one, or all made by UpdateMips.
  void Write(int x, int y, int width, int height, const void* data, int copy = 0, int face = 0);
  void WriteFloats(std::span<const float> values);  // the whole of one in floats, four a pixel
  void Become(Texture& other);                      // takes its picture: all who show this one show that from now on
  void UpdateMips();                                // after drawing or writing, if it has mips

  // White, black, flat normals: what materials show where nothing is set.
  static Texture& White();
  static Texture& Black();
  static Texture& Flat();
  static Texture& GreyCube();

  uint32_t kind() const;  // what the device calls a flat one, or a cube
  uint32_t handle() const { return handle_; }
  static uint32_t StoredAs(TextureFormat format);

 protected:
  friend class TextureUpload;
  Texture(uint32_t handle, int width, int height, const TextureOptions& options);
  void ApplyOptions();
  uint32_t handle_ = 0;
  int width_, height_;
  TextureOptions options_;
};
