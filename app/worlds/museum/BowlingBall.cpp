/*
 * Rolls a ball from the hand down the lane and brings it back. The device with authority over the
 * prop frees the body, slows it and later puts it back; the deciding device watches the ball's
 * place and reports the end of the throw to the PinsManager. Return() only raises a flag for
 * OnFrame, and taking the ball or its arrival at the start clears it.
 */
#include "app/worlds/museum/BowlingBall.h"

#include "app/classroom/props/QueltSceneProp.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/worlds/museum/PinsManager.h"
#include "base/AlongGround.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"

void BowlingBall::OnCreate() {
  constexpr float Weight = 6, Roll = 7;  // kilograms, metres a second
  startPos = node().position();
  startRot = node().rotation();
  auto& shape = *node().Get<Collider>();
  shape.SetBall({}, shape.size().y / 2);
  rb_ = node().Add<Body>([](Body& body) {
    body.SetMass(Weight);
    body.SetLocks(Body::All);
    body.SetDetection(Body::Detection::Continuous);
    body.smooth = true;
  });
  prop_ = node().Add<QueltSceneProp>([this](QueltSceneProp& prop) {
    prop.rollFromFloor = true;
    prop.onPalm = Quaternion();
    prop.throwForward = Roll;
    prop.throwUp = 0;
    prop.pickUpKey = "interact.pickUp.bowling";
    prop.available = {this, [this](bool& may) { may = may && !IsInPlay(); }};
    prop.aim = [this](Vector3 from, Vector3 forward) { return Aim(from, forward); };
  });
  prop_->Taken.Listen(this, &BowlingBall::OnGrab);
  prop_->Released.Listen(this, &BowlingBall::OnRelease);
}

void BowlingBall::OnGrab() {
  if (pinsManager) pinsManager->TransferPinsOwnership();
}

Vector3 BowlingBall::HandThrow(Vector3 velocity, float multiplier) {
  // With a multiplier of 2.5, a hand moving at {0.4, 1, 2} gives {1, 0, 5}; a downward speed is
  // kept as it is.
  return {velocity.x * multiplier, std::min(velocity.y, 0.0f), velocity.z * multiplier};
}

void BowlingBall::OnRelease(Vector3 velocity) {
  if (DeviceManager::IsHeadset() && !rb_->kinematic()) rb_->SetVelocity(HandThrow(velocity, velocityMultiplier));
}

Vector3 BowlingBall::Aim(Vector3 from, Vector3 forward) const {
  constexpr float Beside = 0.1f, Least = 0.01f;  // metres
  const std::optional<Vector3> pins = pinsManager ? pinsManager->MiddleOfStanding() : std::nullopt;
  if (!pins) return forward;
  const Vector3 way = AlongGround(*pins - from), flat = AlongGround(forward);
  // Too short a vector has no usable direction, so the throw stays as aimed.
  if (way.Length() < Beside || flat.Length() < Least) return forward;
  // A smaller cosine means a wider angle: at 35 degrees, anything below about 0.82 is left alone.
  // The rest turns towards the pins but keeps its level length and its rise.
  if (Dot(way.Unit(), flat.Unit()) < std::cos(aimAssistAngle * ToRadians)) return forward;
  return way.Unit() * flat.Length() + Up * forward.y;
}

// After a throw it comes back by itself.
bool BowlingBall::IsInPlay() const {
  return !AtStart() && (lane.Contains(node().position()) || pit.Contains(node().position()));
}

bool BowlingBall::AtStart() const { return Distance(node().position(), startPos) < 0.5f; }

void BowlingBall::OnFrame() {
  if (prop_->HeldHere() || prop_->Held()) {
    returning_ = onLane_ = false;
    stillSince_ = -1;
    return;
  }
  if (AtStart()) {
    returning_ = false;
    stillSince_ = -1;
    return;
  }
  if (returning_) {
    if (prop_->Authority()) PutBack();
    return;
  }
  // A ball taken over during somebody else's throw is still fixed.
  if (prop_->Authority() && rb_->locks()) rb_->SetLocks(0);
  if (prop_->Authority()) SlowDown();
  // ThrowIsOver() keeps notes from frame to frame, and the order of the conditions lets only the
  // deciding device make them.
  if (Quelt::Creator::QueltCreatorNet::Decides() && ThrowIsOver() && pinsManager) pinsManager->ThrowFinished();
}

// On its way it hardly loses speed. In the pit behind the pins it is caught, or it would spin on at the wall.
void BowlingBall::SlowDown() const {
  constexpr float OnLane = 0.15f, InPit = 12, Stands = 0.001f, Radius = 0.108f;  // metres a second, each second; metres
  const auto less = [](Vector3 way, float by) { return way.Unit() * std::max(way.Length() - by, 0.0f); };
  const Vector3 velocity = rb_->velocity(), spin = rb_->spin(), level = AlongGround(velocity);
  if (level.Length() < Stands && spin.Length() * Radius < Stands) return;
  // At 60 frames a second, a ball in the pit loses 0.2 m/s per frame, one on the lane 0.0025.
  const float loses = (pit.Contains(node().position()) ? InPit : OnLane) * Clock::Delta();
  rb_->SetVelocity(less(level, loses) + Up * velocity.y);
  rb_->SetSpin(less(spin, loses / Radius));
}

// Only the ball's place counts: that is all the deciding device sees of a ball that another one moves.
bool BowlingBall::ThrowIsOver() {
  constexpr float Still = 0.02f;  // metres; less is no rolling
  const bool was = std::exchange(onLane_, lane.Contains(node().position()));
  if (was && !onLane_) return true;
  // Creeping further than 2 cm from the noted place starts the rest time afresh, so only a ball
  // that stays there for restSeconds counts as stopped.
  if (stillSince_ < 0 || Distance(node().position(), lies_) > Still) {
    lies_ = node().position();
    stillSince_ = Clock::Time();
  }
  return Clock::Time() - stillSince_ >= restSeconds;
}

void BowlingBall::PutBack() {
  prop_->PutAt(startPos, startRot);
  // Fixed again as in OnCreate, until OnFrame finds it away from the start and not held.
  rb_->SetLocks(Body::All);
}
