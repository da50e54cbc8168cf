/*
 * Holds a body's settings and hands changes on to the simulation. Most setters store the value and
 * queue a rebuild, while speeds go straight to the rigid body if there is one. `velocity_` and
 * `spin_` bridge the times without a rigid body: they are saved on disabling and used when the
 * next one is built.
 */
#include "engine/physics/Body.h"

#include <BulletDynamics/Dynamics/btRigidBody.h>

#include "engine/physics/PhysicsWorld.h"

namespace {
btVector3 Wide(Vector3 v) { return {v.x, v.y, v.z}; }
Vector3 Narrow(const btVector3& v) { return {v.x(), v.y(), v.z()}; }
// One infinite or undefined part spoils the sum, so a single test covers all three.
bool Finite(Vector3 v) { return std::isfinite(v.x + v.y + v.z); }
}  // namespace

Body::Body() = default;
// Asks for the current speeds, since the stored ones may be older than the last step. The place in
// the world isn't copied: the copy joins by itself when enabled.
Body::Body(const Body& other)
    : Component(other),
      smooth(other.smooth),
      mass_(other.mass_),
      gravity_(other.gravity_),
      kinematic_(other.kinematic_),
      locks_(other.locks_),
      detection_(other.detection_),
      velocity_(other.velocity()),
      spin_(other.spin()) {}
Body::~Body() = default;

// Its settings are few and change seldom: the body is set up anew.
void Body::Rejoin() {
  if (!placed_) return;
  placed_->rebuild = true;
  PhysicsWorld::Now().simulation.Queue(*this);
}

void Body::SetMass(float mass) {
  if (!std::isfinite(mass) || mass <= 0 || mass == mass_) return;
  mass_ = mass;
  Rejoin();
}

void Body::SetGravity(bool gravity) {
  if (gravity == gravity_) return;
  gravity_ = gravity;
  Rejoin();
}

void Body::SetKinematic(bool kinematic) {
  if (kinematic == kinematic_) return;
  kinematic_ = kinematic;
  // Once it has been rebuilt as kinematic, a body that is freed again starts from these speeds: at
  // rest.
  if (kinematic) velocity_ = spin_ = {};
  Rejoin();
  if (!placed_) return;
  for (Collider* collider : node().AllBelow<Collider>(false))
    collider->OnMoved();  // hollow ones only serve one of the two
}

void Body::SetLocks(uint8_t locks) {
  if (locks == locks_) return;
  locks_ = locks;
  Rejoin();
}

// Read anew at each step, so nothing has to be rebuilt.
void Body::SetDetection(Detection detection) { detection_ = detection; }

Vector3 Body::velocity() const {
  if (!placed_ || kinematic_) return placed_ ? Vector3{} : velocity_;
  return placed_->rigid ? Narrow(placed_->rigid->getLinearVelocity()) : velocity_;
}

Vector3 Body::spin() const {
  if (!placed_ || kinematic_) return placed_ ? Vector3{} : spin_;
  return placed_->rigid ? Narrow(placed_->rigid->getAngularVelocity()) : spin_;
}

void Body::SetVelocity(Vector3 velocity) {
  if (kinematic_ || !Finite(velocity)) return;
  velocity_ = velocity;
  if (!placed_ || !placed_->rigid) return;
  placed_->rigid->setLinearVelocity(Wide(velocity));
  if (velocity != Vector3{}) Wake();
}

void Body::SetSpin(Vector3 spin) {
  if (kinematic_ || !Finite(spin)) return;
  spin_ = spin;
  if (!placed_ || !placed_->rigid) return;
  placed_->rigid->setAngularVelocity(Wide(spin));
  if (spin != Vector3{}) Wake();
}

// A body whose rigid body isn't built yet counts as awake.
bool Body::asleep() const { return !placed_ || (placed_->rigid && !placed_->rigid->isActive()); }

void Body::Wake() {
  if (placed_ && placed_->rigid && !kinematic_) PhysicsWorld::Now().simulation.Wake(*this);
}

void Body::OnEnable() {
  PhysicsWorld& world = PhysicsWorld::Now();
  world.simulation.Join(*this);
  for (Collider* collider : node().AllBelow<Collider>(false)) {
    if (collider->placed_) world.Rejoin(*collider);
  }
}

void Body::OnDisable() {
  if (!placed_) return;
  // Read while the rigid body still exists, as the speeds come from it.
  velocity_ = velocity();
  spin_ = spin();
  PhysicsWorld& world = PhysicsWorld::Now();
  world.simulation.Leave(*this);
  // Held until the end of the function, while the colliders find their new places.
  std::unique_ptr<PlacedBody> left = std::move(placed_);  // from here on nobody belongs to it
  for (Collider* collider : node().AllBelow<Collider>()) {
    if (collider->placed_ && collider->placed_->body == this) world.Rejoin(*collider);
  }
}

void Body::OnMoved() {
  PhysicsWorld& world = PhysicsWorld::Now();
  // Moves that the simulation itself writes to the node must not come back as orders.
  if (!placed_ || world.simulation.writing) return;
  placed_->moved = true;
  world.simulation.Queue(*this);
}
