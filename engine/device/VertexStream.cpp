/*
 * Keeps triangles that change in a vertex and an index buffer, tied together by a vertex array.
 * The first Fill that has indices opens the device and makes these objects, so a stream can be
 * constructed before that; until then Change and Draw do nothing. Fill replaces everything, while
 * Change overwrites bytes within what the last Fill put there.
 */
#include "engine/device/VertexStream.h"

#include <epoxy/gl.h>

#include "engine/device/Device.h"

VertexStream::VertexStream(std::initializer_list<VertexField> fields, int bytesPerVertex)
    : fields_(fields), stride_(bytesPerVertex) {}

// The other stream is left with zeros, so its destructor returns early and doesn't delete what has
// moved here.
VertexStream::VertexStream(VertexStream&& other) noexcept
    : fields_(other.fields_),
      stride_(other.stride_),
      count_(std::exchange(other.count_, 0)),
      arrays_(std::exchange(other.arrays_, 0)),
      vertices_(std::exchange(other.vertices_, 0)),
      indices_(std::exchange(other.indices_, 0)),
      vertexRoom_(std::exchange(other.vertexRoom_, 0)),
      indexRoom_(std::exchange(other.indexRoom_, 0)) {}

VertexStream::~VertexStream() {
  if (!arrays_) return;
  // Has to come before the deletion, as the driver may hand out the same name again.
  Device::ForgetArrays(arrays_);
  glDeleteVertexArrays(1, &arrays_);
  glDeleteBuffers(1, &vertices_);
  glDeleteBuffers(1, &indices_);
}

void VertexStream::Fill(const void* vertices, size_t bytes, std::span<const uint32_t> indices) {
  count_ = static_cast<int>(indices.size());
  Device::NoteChange();
  // The old buffers stay for the next time; with `count_` at 0 nothing of them is drawn.
  if (!count_) return;
  if (!arrays_) {
    Device::Open();
    glGenVertexArrays(1, &arrays_);
    glGenBuffers(1, &vertices_);
    glGenBuffers(1, &indices_);
    Device::BindArrays(arrays_);
    // Each attribute pointer remembers the buffer that is bound when it is set, so the vertices
    // must be bound before the loop.
    glBindBuffer(GL_ARRAY_BUFFER, vertices_);
    for (const VertexField& field : fields_) {
      GLenum kind = field.kind == VertexField::Float   ? GL_FLOAT
                    : field.kind == VertexField::Short ? GL_SHORT
                                                       : GL_UNSIGNED_BYTE;
      auto location = static_cast<GLuint>(field.location);
      glEnableVertexAttribArray(location);
      // Only Share is scaled to the range from 0 to 1; the shader gets the other whole numbers as
      // floats of the same value.
      glVertexAttribPointer(location, field.count, kind, field.kind == VertexField::Share, stride_,
                            reinterpret_cast<const void*>(static_cast<intptr_t>(field.offset)));
    }
  }
  Device::BindArrays(arrays_);
  // New memory each time, so that the device never waits for what it still draws; with room to grow.
  auto fill = [](GLenum kind, const void* data, size_t size, size_t& room) {
    // 1000 bytes reserve 1500. That room is kept for sizes from 375 to 1500; 300 bytes shrink it
    // to 450.
    if (size > room || size * 4 < room) room = size + size / 2;
    glBufferData(kind, static_cast<GLsizeiptr>(room), nullptr, GL_STREAM_DRAW);
    glBufferSubData(kind, 0, static_cast<GLsizeiptr>(size), data);
  };
  glBindBuffer(GL_ARRAY_BUFFER, vertices_);
  fill(GL_ARRAY_BUFFER, vertices, bytes, vertexRoom_);
  // The index buffer's binding is part of the vertex array, so that array must be bound by now.
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices_);
  fill(GL_ELEMENT_ARRAY_BUFFER, indices.data(), indices.size_bytes(), indexRoom_);
}

void VertexStream::Change(size_t firstByte, const void* vertices, size_t bytes, bool noted) {
  if (!arrays_) return;
  if (noted) Device::NoteChange();
  glBindBuffer(GL_ARRAY_BUFFER, vertices_);
  glBufferSubData(GL_ARRAY_BUFFER, static_cast<GLintptr>(firstByte), static_cast<GLsizeiptr>(bytes), vertices);
}

void VertexStream::Draw(int first, int count) const {
  if (!arrays_ || count <= 0) return;
  Device::BindArrays(arrays_);
  // Cut to the indices that exist: of 30, 12 from the 24th on become 6.
  Device::Draw(first, std::min(count, count_ - first), true);
}
