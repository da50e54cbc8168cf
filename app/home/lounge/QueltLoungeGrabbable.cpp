/*
 * Lets hands take a thing, carry it by its physics body and throw it, and brings it back when it
 * gets lost. OnFrame watches the grips and calls Take or LetGo; Take stores the thing's pose as
 * seen from the hand, and OnStep steers the body towards that pose. The rig is told which hand is
 * full, so Take and LetGo have to keep that mark in step with hand_ and side_.
 */
#include "app/home/lounge/QueltLoungeGrabbable.h"

#include "app/home/lounge/QueltLoungeContent.h"
#include "app/people/headset/QueltXRRig.h"
#include "engine/headset/Headset.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

void QueltLoungeGrabbable::OnStart() {
  auto& body = node().Need<Body>();
  body.smooth = true;
  body.SetDetection(Body::Detection::Continuous);
  home_ = node().position();
  homeTurn_ = node().rotation();
  if (const auto* hall = node().Above<QueltLoungeContent>()) hall_ = hall->node();
}

// ---- hands

bool QueltLoungeGrabbable::Within(const QueltXRRig& rig, Hand hand) const {
  const Node* from = rig.HandOf(hand);
  const auto* shape = node().Get<Collider>();
  if (!from || !from->shown() || !shape || rig.Holds(hand)) return false;
  if (Distance(shape->ClosestPoint(from->position()), from->position()) < Reach) return true;
  Physics::Hit hit;
  return Physics::Cast({from->position(), from->forward()}, hit, RayReach) && hit.collider == shape;
}

void QueltLoungeGrabbable::Take(Hand hand) {
  QueltXRRig* rig = QueltXRRig::Current.Get();
  if (!rig || !rig->HandOf(hand)) return;
  // Frees the former hand while side_ still names it; otherwise passing the thing from hand to
  // hand would leave the first one marked as full.
  LetGo();
  const Node& from = *rig->HandOf(hand);
  const Quaternion back = from.rotation().Inverse();
  hand_ = Ref<Node>(rig->HandOf(hand));
  side_ = hand;
  place_ = back * (node().position() - from.position());
  turn_ = back * node().rotation();
  rig->SetHolds(hand, &node());
  Headset::Buzz(hand, 0.3f, 0.05f);
}

// It leaves the hand as fast as the hand moved.
void QueltLoungeGrabbable::LetGo() {
  QueltXRRig* rig = QueltXRRig::Current.Get();
  // Emptying hand_ first makes a second call do nothing. The body's speed is left as OnStep last
  // set it, and that is the throw.
  if (std::exchange(hand_, nullptr) && rig) rig->SetHolds(side_, nullptr);
}

void QueltLoungeGrabbable::OnStep() {
  auto* body = node().Get<Body>();
  if (!hand_ || !body) return;
  const Vector3 goal = hand_->position() + hand_->rotation() * place_;
  body->Wake();
  // The speed that closes the gap in exactly one step: 0.02 metres in a step of 0.02 seconds make
  // 1 metre per second.
  body->SetVelocity((goal - node().position()) / Clock::Step());
  Quaternion by = hand_->rotation() * turn_ * node().rotation().Inverse();
  // A quaternion and its negative are the same turn. With w not below 0 the half angle is at most
  // 90 degrees, so the thing turns the short way round.
  if (by.w < 0) by = {-by.x, -by.y, -by.z, -by.w};
  const Vector3 axis{by.x, by.y, by.z};
  const float half = std::atan2(axis.Length(), by.w);
  body->SetSpin(half < 1e-4f ? Vector3{} : axis.Unit() * (2 * half / Clock::Step()));
}

// ---- its place

void QueltLoungeGrabbable::OnFrame() {
  if (const QueltXRRig* rig = QueltXRRig::Current.Get()) {
    for (Hand hand : {Hand::Left, Hand::Right}) {
      bool& gripped = gripped_[static_cast<int>(hand)];
      // A hand closes above 0.6 and opens only at 0.4 or less. A grip wavering around 0.5
      // therefore changes nothing.
      const bool grips = Controller::Of(hand).grip > (gripped ? 0.4f : 0.6f),
                 went = grips != std::exchange(gripped, grips);
      if (went && grips && Within(*rig, hand)) Take(hand);
      if (went && !grips && hand_ && side_ == hand) LetGo();
    }
  }
  // -1 stands for not lost. Being held or coming back inside resets the clock, so only an unbroken
  // stay outside sends it home.
  if (hand_ || !Outside()) {
    lostSince_ = -1;
  } else if (lostSince_ < 0) {
    lostSince_ = Clock::RealTime();
  } else if (Clock::RealTime() - lostSince_ > LostSeconds) {
    GoHome();
  }
}

bool QueltLoungeGrabbable::Outside() const {
  if (!hall_) return false;
  // Measured in the hall's own space, so the limits hold wherever the hall stands.
  const Vector3 place = hall_->world().Inverse().Point(node().position());
  return place.y < -0.5f || place.y > 3.9f || std::abs(place.x) > 9.2f || std::abs(place.z) > 6.2f;
}

void QueltLoungeGrabbable::GoHome() {
  lostSince_ = -1;
  if (auto* body = node().Get<Body>()) {
    body->SetVelocity({});
    body->SetSpin({});
  }
  node().SetPosition(home_);
  node().SetRotation(homeTurn_);
}
