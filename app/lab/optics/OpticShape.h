#pragma once
#include <memory>
#include <vector>

#include "base/Math.h"

namespace Quelt::Interactables {

// A convex block in its own space: what lies behind all its planes and, if it is round, within a radius of its upright
// axis. Curved sides are true arcs, not the corners of a mesh.
struct BlockForm {
  struct Plane {
    Vector3 normal;
    float distance;  // from zero, along the normal
  };
  std::vector<Plane> planes;
  float radius = 0;  // 0: it has no curved side
  Bounds bounds;

  static BlockForm Box(const Bounds& bounds);
  // Upright on an outline in x and z, which runs against the clock seen from above with z pointing up the page.
  static BlockForm Upright(const std::vector<Vector2>& outline, float height);
  static BlockForm HalfDisc(float radius, float height);  // flat at z = 0, curved towards +z
};

// A thing that light can meet, in plain figures in the world: a flat sheet or a convex block. Directions have length
// one, and distances are metres along the ray.
class OpticShape {
 public:
  // Surfaces this close count as touching: no light gets between them.
  static constexpr float Touching = 0.0001f;

  struct Crossing {
    float distance = 0;
    Vector3 normal;  // of length one, out of the block; that of a sheet faces the ray
  };

  // `across` and `up` lead from the middle to two edges, which needn't stand at right angles. A round one is the
  // ellipse between them.
  static OpticShape Sheet(Vector3 middle, Vector3 across, Vector3 up, bool round = false);
  static OpticShape Block(std::shared_ptr<const BlockForm> form, const Matrix4& pose);

  // Finds where a ray from outside meets it, at most `most` away. It may start on the surface.
  bool Enter(const Ray& ray, float most, Crossing& into) const;
  // Finds where a ray that runs inside a block gets out.
  bool Leave(const Ray& ray, Crossing& into) const;
  // Whether a ray that goes on from this point is in the block.
  bool Holds(const Ray& ray) const;

  bool flat() const { return flat_; }
  Vector3 middle() const { return middle_; }
  Vector3 normal() const { return normal_; }  // of a sheet: its front. `across`, `up` and it stand as x, y and z do
  Bounds bounds() const;

 private:
  struct Span {
    float in = -std::numeric_limits<float>::max(), out = std::numeric_limits<float>::max();
    Vector3 entry, exit;  // normals in the block's own space
  };
  bool Cut(const Ray& ray, Span& span) const;
  bool Passes(const Ray& ray, float most) const;  // misses the ball around it
  Vector3 ToWorld(Vector3 normal) const;

  bool flat_ = true, round_ = false;
  Vector3 middle_;
  float reach_ = 0;
  Vector3 normal_, across_, up_;  // a point's share of the way to an edge is its product with these two
  Vector3 halfAcross_, halfUp_;
  std::shared_ptr<const BlockForm> form_;
  Matrix4 pose_, back_;
};

}  // namespace Quelt::Interactables
