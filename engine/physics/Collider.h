#pragma once
#include <memory>
#include <optional>

#include "engine/scene/Node.h"
#include "engine/shapes/Solid.h"

class Body;
class MeshShape;
struct PlacedCollider;

// The solid part of a node: a box, a ball, a capsule, a mesh. A node may have many. It belongs to the nearest body on
// its node or above; without one it stands still. Triggers notice others and hold up nobody.
class Collider : public Component {
 public:
  enum class Kind : uint8_t { None, Box, Ball, Capsule, Convex, Hollow, Mover };

  Collider();
  Collider(const Collider& other);
  ~Collider() override;

  // All in the space of the node, and stretched with it; balls and capsules stay round.
  void SetBox(Vector3 center, Vector3 size);
  void SetBall(Vector3 center, float radius);
  void SetCapsule(Vector3 center, float radius, float height, int axis = 1);  // with both its ends
  // A hull around the mesh, or its triangles as they are: those never move with a free body and are no triggers.
  // A mesh that isn't cooked yet is cooked inside the call. None is allowed and takes the collider away.
  void SetMesh(std::shared_ptr<MeshShape> mesh, bool convex);  // as from Mesh::Solid()

  Kind kind() const { return kind_; }
  Vector3 center() const { return center_; }
  Vector3 size() const { return size_; }  // of a box
  float radius() const { return size_.x; }
  float height() const { return size_.y; }
  int axis() const { return axis_; }
  const std::shared_ptr<MeshShape>& mesh() const { return mesh_; }

  bool trigger() const { return trigger_; }
  void SetTrigger(bool trigger);
  // Passes through, and does not notice, what stands on these layers.
  void SetExcludedLayers(uint32_t layers);
  void Ignore(Collider& other, bool ignore = true);  // also while one of them is hidden
  bool Meets(const Collider& other) const;           // neither of them ignores the other

  Body* body() const;
  Bounds bounds() const;  // in the world; empty without a shape
  // The point itself where it lies inside. For a hollow mesh: of its bounds.
  Vector3 ClosestPoint(Vector3 point) const;
  std::optional<SurfacePoint> Cast(const Ray& ray, float length) const;

  void OnEnable() override;
  void OnDisable() override;
  void OnMoved() override;
  void OnParentChanged(Keep) override;
  void OnDestroy() override;

 protected:
  void Reshape();
  Kind kind_ = Kind::None;
  uint8_t axis_ = 1;
  bool trigger_ = false;
  uint32_t excluded_ = 0;
  Vector3 center_, size_;
  std::shared_ptr<MeshShape> mesh_;

 private:
  friend class PhysicsWorld;
  friend class Body;
  friend class BodySimulation;
  friend class Mover;
  uint32_t id_;
  std::unique_ptr<PlacedCollider> placed_;  // while it is there
};
