#pragma once
#include <array>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "base/Math.h"
#include "base/Object.h"

class MeshShape;

// Texture places of a mesh's corners, or other values its shader wants there: two to four numbers each.
class UvSet {
 public:
  UvSet() = default;
  UvSet(const std::vector<Vector2>& values);
  UvSet(const std::vector<Vector3>& values);
  UvSet(const std::vector<Vector4>& values);
  bool empty() const { return values.empty(); }
  size_t size() const { return values.size() / static_cast<size_t>(parts); }
  Vector4 operator[](size_t corner) const;
  void Append(size_t own, const UvSet& other, size_t added);  // corners; zeros where there are no values
  int parts = 2;
  std::vector<float> values;
};

// Triangles with what their shader needs at each corner. Fill the arrays, those that aren't empty all equally
// long, and call Changed(). Triangles are clockwise seen from their front, and sorted into parts, each of which
// can have a material of its own.
class Mesh final : public Object {
 public:
  struct Part {
    int first = 0, count = 0;  // in the indices
  };
  struct Shape {  // what it adds, times its weight
    std::string name;
    std::vector<Vector3> positions, normals;
  };

  // The same parts with fewer triangles, for when it is small on the screen. Its corners serve all levels.
  struct Levels {
    std::vector<uint32_t> indices;
    std::vector<Part> parts;  // all of the first level, then those of the next
    // The level drawn is slope * s + bias, with s the logarithm to base 2 of 1 / (4 * its diagonal in pixels).
    float slope = 0, bias = 0;
    std::shared_ptr<const uint32_t> buffer;  // all triangles, as the device has them
  };

  Mesh() = default;
  explicit Mesh(std::string name) : name(std::move(name)) {}
  Mesh(const Mesh& other);
  ~Mesh() override;

  std::string name;
  std::vector<Vector3> positions, normals;
  std::vector<Vector4> tangents;  // w: the side of the third axis
  std::vector<Color> colors;
  UvSet uv[4];
  std::vector<std::array<uint16_t, 4>> joints;
  std::vector<Vector4> weights;
  std::vector<Matrix4> binds;  // by bone: from the mesh at rest into the bone
  std::vector<Shape> shapes;
  std::vector<uint32_t> indices;
  std::vector<Part> parts;
  Bounds bounds;

  void SetTriangles(std::vector<uint32_t> indices);  // as the only part
  void AddPart(std::span<const uint32_t> indices);
  void ComputeNormals();   // smooth across shared corners
  void ComputeTangents();  // from the first texture places
  // Takes over what was changed: checks the indices, measures the bounds, and sends it all when it is next drawn.
  void Changed();
  // For each bone, the bounds of the corners that it moves, with the mesh at rest.
  const std::vector<Bounds>& boneBounds() const { return boneBounds_; }
  uint32_t version() const { return version_; }  // counts the changes
  int PartCount() const { return static_cast<int>(parts.size()); }
  int TriangleCount() const;
  int ShapeIndex(std::string_view name) const;  // below 0: none
  size_t Bytes() const;
  // The solid form of the present triangles: the same until the mesh changes. It may be cooked ahead on any thread, and
  // lives on without the mesh. Until it is cooked, the arrays are to be left alone.
  const std::shared_ptr<MeshShape>& Solid() const;

  // Sends the levels from another thread, with the mesh's own indices as they were read. Then the mesh takes them over:
  // they last until it changes.
  static void SendBeside(Levels& levels, std::span<const uint32_t> indices, size_t corners);
  void SetLevels(Levels levels);
  int LevelCount() const { return parts.empty() ? 1 : 1 + static_cast<int>(levels_.parts.size() / parts.size()); }
  int LevelFor(float pixels) const;

  // Gives back the memory of the arrays once the device has them; from then on it can only be drawn.
  void Forget();
  bool readable() const { return readable_; }

  // Appends another mesh, moved by a matrix, to the parts of the same numbers.
  void Append(const Mesh& other, const Matrix4& by, bool newParts = false);

  // Shared ones, a metre across; the quad faces back at who looks along z, the ground plane is 10 metres wide.
  static const Own<Mesh>& Box();
  static const Own<Mesh>& Sphere();
  static const Own<Mesh>& Cylinder();  // 2 metres high
  static const Own<Mesh>& Capsule();   // 2 metres high
  static const Own<Mesh>& Quad();
  static const Own<Mesh>& Ground();
  static Own<Mesh> MakeSphere(int around, int upwards);
  static Own<Mesh> MakeCapsule(float radius, float height, int around);

  // Sends it from another thread, so that no frame waits for it. For one that the main thread doesn't have yet.
  void SendBeside();

  // ---- for drawing
  uint32_t arrays() const;  // sent if need be
  bool wideIndices() const { return wide_; }
  Part PartOf(int part, int level) const;  // in the device's indices
  // Arrays with other places and normals, of a buffer that the caller fills with `Corner`s.
  struct Corner {
    Vector3 position, normal;
  };
  uint32_t MakeArrays(uint32_t corners) const;

 private:
  void Send() const;
  void FillBuffers() const;
  void BindRest() const;
  mutable uint32_t arrays_ = 0, corners_ = 0, rest_ = 0, indexBuffer_ = 0;
  mutable bool stale_ = true, filled_ = false;
  bool readable_ = true, wide_ = false;
  uint32_t version_ = 0;
  mutable std::shared_ptr<MeshShape> shape_;
  std::vector<Bounds> boneBounds_;
  Levels levels_;
  struct Field {
    uint8_t location, count;
    bool bytes, shorts;
    int offset;
  };
  mutable std::vector<Field> fields_;
  mutable int restSize_ = 0;
};
