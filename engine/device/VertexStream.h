#pragma once
#include <cstdint>
#include <span>
#include <vector>

// One value of each vertex: where the shader finds it and how it is stored.
struct VertexField {
  int location;
  int count;                                                       // 1 to 4
  enum Kind : uint8_t { Float, Byte, Share, Short } kind = Float;  // Share: a byte as 0 to 1
  int offset = 0;
};

// Triangles that change: interfaces, lines, particles. Fill it when they change, draw it as often as needed.
class VertexStream {
 public:
  VertexStream(std::initializer_list<VertexField> fields, int bytesPerVertex);
  VertexStream(VertexStream&& other) noexcept;
  VertexStream& operator=(VertexStream&&) = delete;
  ~VertexStream();

  template <class V>
  void Fill(std::span<const V> vertices, std::span<const uint32_t> indices) {
    Fill(vertices.data(), vertices.size_bytes(), indices);
  }
  void Fill(const void* vertices, size_t bytes, std::span<const uint32_t> indices);
  // Some of those that are there. Not `noted` among Device::Changes if whoever draws them says so in another way.
  void Change(size_t firstByte, const void* vertices, size_t bytes, bool noted = true);
  int count() const { return count_; }         // of indices
  uint32_t arrays() const { return arrays_; }  // 0 before it was filled
  void Draw(int first, int count) const;
  void Draw() const { Draw(0, count_); }

 private:
  std::vector<VertexField> fields_;
  int stride_, count_ = 0;
  uint32_t arrays_ = 0, vertices_ = 0, indices_ = 0;
  size_t vertexRoom_ = 0, indexRoom_ = 0;
};
