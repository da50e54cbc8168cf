/*
 * Keeps what a collider is made of and tells the PhysicsWorld of the run when that changes. The
 * setters write the description at any time, but Reshape passes it on only while there is a placed
 * record, so a collider can be set up before it is enabled. Questions about its place or surface
 * call Synchronize before they read that record, and have a fallback without one.
 */
#include "engine/physics/Collider.h"

#include "base/PerRun.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/shapes/MeshShape.h"

namespace {
PerRun<uint32_t> lastId;
}

Collider::Collider() : id_(++*lastId) {}
// The copy gets an id of its own and no placed record, so it starts outside the physics even when
// the other is in it.
Collider::Collider(const Collider& other)
    : Component(other),
      kind_(other.kind_),
      axis_(other.axis_),
      trigger_(other.trigger_),
      excluded_(other.excluded_),
      center_(other.center_),
      size_(other.size_),
      mesh_(other.mesh_),
      id_(++*lastId) {}
Collider::~Collider() = default;

void Collider::Reshape() {
  if (!placed_) return;
  placed_->reshaped = true;
  PhysicsWorld::Now().Queue(*this);
}

void Collider::SetBox(Vector3 center, Vector3 size) {
  kind_ = Kind::Box;
  center_ = center;
  size_ = size;
  mesh_ = nullptr;
  Reshape();
}

void Collider::SetBall(Vector3 center, float radius) {
  kind_ = Kind::Ball;
  center_ = center;
  // The second number is the height: a radius of 0.5 is kept as 0.5 and 1, and height() gives the
  // diameter.
  size_ = {radius, radius * 2, 0};
  mesh_ = nullptr;
  Reshape();
}

void Collider::SetCapsule(Vector3 center, float radius, float height, int axis) {
  kind_ = Kind::Capsule;
  center_ = center;
  size_ = {radius, height, 0};
  axis_ = static_cast<uint8_t>(axis);
  mesh_ = nullptr;
  Reshape();
}

void Collider::SetMesh(std::shared_ptr<MeshShape> mesh, bool convex) {
  kind_ = convex ? Kind::Convex : Kind::Hollow;
  if (mesh) mesh->Cook(convex);
  mesh_ = std::move(mesh);
  Reshape();
}

void Collider::SetTrigger(bool trigger) {
  if (trigger == trigger_) return;
  trigger_ = trigger;
  Reshape();
}

void Collider::SetExcludedLayers(uint32_t layers) {
  if (layers == excluded_) return;
  excluded_ = layers;
  if (!placed_) return;
  PhysicsWorld::Now().simulation.Forget(*this);
  PhysicsWorld::Now().Queue(*this);
}

void Collider::Ignore(Collider& other, bool ignore) {
  PhysicsWorld& world = PhysicsWorld::Now();
  uint64_t key = PhysicsWorld::Key(*this, other);
  // Ends here if the set already was as asked, so a repeated call drops no contacts. The pair is
  // noted before the test for placed records and so holds for colliders that are out, too.
  if (ignore ? !world.ignored.insert(key).second : world.ignored.erase(key) == 0) return;
  if (!placed_ || !other.placed_) return;
  world.simulation.Forget(*this);
  world.Queue(*this);  // its triggers are to be looked for again
}

bool Collider::Meets(const Collider& other) const {
  // Layer 5 is bit 5: with excluded_ at 32, 32 >> 5 & 1 gives 1. The & 31 keeps the shift within
  // the 32 bits.
  if (excluded_ >> (other.node().layer & 31) & 1 || other.excluded_ >> (node().layer & 31) & 1) return false;
  return !PhysicsWorld::Now().Ignored(*this, other);
}

Body* Collider::body() const { return placed_ ? placed_->body : nullptr; }

Bounds Collider::bounds() const {
  if (!placed_) return {};
  PhysicsWorld::Now().Synchronize();
  return placed_->bounds;
}

Vector3 Collider::ClosestPoint(Vector3 point) const {
  if (!placed_) return node().position();
  PhysicsWorld::Now().Synchronize();
  if (!placed_->there()) return node().position();
  if (placed_->tree) return Max(placed_->bounds.min, Min(placed_->bounds.max, point));
  // A ball of radius 0 stands for the point, so the gap to the solid is the distance from the
  // point itself.
  SolidGap gap = Between(Solid::Ball(point, 0), placed_->solid);
  return gap.deep || gap.distance <= 0 ? point : gap.point;
}

std::optional<SurfacePoint> Collider::Cast(const Ray& ray, float length) const {
  if (!placed_) return {};
  PhysicsWorld::Now().Synchronize();
  Vector3 direction = ray.direction.Unit();
  if (!placed_->there() || direction == Vector3{}) return {};
  return PhysicsWorld::CastOn(*placed_, {ray.origin, direction}, length);
}

void Collider::OnEnable() { PhysicsWorld::Now().Join(*this); }
void Collider::OnDisable() {
  if (placed_) PhysicsWorld::Now().Leave(*this);
}
void Collider::OnMoved() {
  if (placed_) PhysicsWorld::Now().Queue(*this);
}
void Collider::OnDestroy() { PhysicsWorld::Now().Forget(*this); }
void Collider::OnParentChanged(Keep) {
  if (placed_) PhysicsWorld::Now().Rejoin(*this);
}
