/*
 * Gives a bowling pin its collision shape, weight and home pose, and tells whether it has tipped
 * over. OnCreate takes the pose it finds as home, so the node must be in place before. Simulate
 * hands the kinematic body to the physics or takes it back; StandUp brings the pin home and locks
 * it for a while.
 */
#include "app/worlds/museum/Pin.h"

#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Waits.h"
#include "engine/shapes/MeshShape.h"

namespace {

// Its belly and its foot decide how it falls.
const std::shared_ptr<MeshShape>& Shape() {
  static const std::shared_ptr<MeshShape> made = [] {
    constexpr int Sides = 12;
    constexpr Vector2 rings[] = {{0.028f, 0}, {0.053f, 0.06f}, {0.06f, 0.11f}, {0.0255f, 0.34f}, {0.014f, 0.378f}};
    std::vector<Vector3> corners;
    std::vector<uint32_t> faces;
    for (const Vector2 ring : rings) {
      for (int i = 0; i < Sides; ++i) {
        const float turn = 2 * Pi * static_cast<float>(i) / Sides;
        corners.push_back({std::cos(turn) * ring.x, ring.y, std::sin(turn) * ring.x});
      }
    }
    // 60 corners give the triples 0, 1, 2 to 57, 58, 59, which leave none out.
    for (uint32_t i = 0; i + 2 < corners.size(); ++i) faces.insert(faces.end(), {i, i + 1, i + 2});
    return MeshShape::Of(std::move(corners), std::move(faces));
  }();
  return made;
}

}  // namespace

void Pin::OnCreate() {
  constexpr float Weight = 1.5f;  // kilograms
  startPos = node().position();
  startRot = node().rotation();
  node().Get<Collider>()->SetMesh(Shape(), true);
  rb_ = node().Add<Body>([](Body& body) {
    body.SetMass(Weight);
    body.SetKinematic(true);
    body.smooth = true;
  });
}

bool Pin::isFallen() const {
  // Rounding can lift the product above 1, where acos gives NaN, and a NaN tilt would count as
  // standing.
  const float tilt = std::acos(std::clamp(Dot(node().rotation() * Up, Up), -1.0f, 1.0f)) / ToRadians;
  return tilt > fallAngleThreshold + 0.001f;
}

void Pin::Simulate(bool here) {
  if (rb_->kinematic() == here) rb_->SetKinematic(!here);
}

void Pin::StandUp() {
  rb_->SetVelocity({});
  rb_->SetSpin({});
  rb_->SetLocks(Body::All);
  node().SetPosition(startPos);
  node().SetRotation(startRot);
  // A wait left from an earlier call would unlock the pin too soon.
  if (frozen_) frozen_->Stop();
  frozen_ = Run(Unfreeze());
}

Routine Pin::Unfreeze() {
  co_await Seconds(unfreezeDelay);
  rb_->SetLocks(0);
}
