/*
 * Compares where the wearer is in each frame with the last place where they stood free. A place is
 * free if the head touches nothing solid and the way from the last one is open. After Patience
 * without one, Watch puts them back, unless that place is blocked by now.
 */
#include "app/people/headset/FreeStanding.h"

#include "app/people/headset/QueltXRMoves.h"
#include "app/people/moving/Passage.h"
#include "engine/headset/Headset.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

FreeStanding::Place FreeStanding::Of(const QueltXRRig& rig) {
  return {rig.Feet(), rig.Head() ? rig.Head()->node().position() : rig.Feet(), rig.Yaw()};
}

bool FreeStanding::HeadIsIn(const QueltXRRig& rig, Vector3 eyes, float radius) {
  Collider* around[16];
  const size_t count = Physics::TouchBall(eyes, radius, around, {QueltXRRig::SolidLayers(), Physics::Filter::Pass});
  return std::any_of(around, around + count, [&](const Collider* one) { return !rig.PassesThrough(*one); });
}

bool FreeStanding::LiesBetween(const QueltXRRig& rig, Vector3 from, Vector3 to) {
  const float length = Distance(from, to);
  if (length < 0.01f) return false;
  Physics::Hit hits[16];
  const size_t count =
      Physics::CastAll({from, to - from}, hits, length, {QueltXRRig::SolidLayers(), Physics::Filter::Pass});
  return std::any_of(hits, hits + count, [&](const Physics::Hit& hit) { return !rig.PassesThrough(*hit.collider); });
}

bool FreeStanding::Free(const QueltXRRig& rig, const Place& now) const {
  if (HeadIsIn(rig, now.eyes, HeadRadius)) return false;
  // After WasPut the way there isn't looked at, but the head itself must still be free. This lasts
  // until a free place is found.
  return put_ || PassesTo(rig, now);
}

bool FreeStanding::PassesTo(const QueltXRRig& rig, const Place& now) const {
  return !LiesBetween(rig, free_.eyes, now.eyes) && Passage::MayGo(free_.feet, now.feet);
}

void FreeStanding::Watch(QueltXRRig& rig) {
  if (!rig.InRoom() || !rig.Head()) {
    known_ = stuck_ = false;
    lostFor_ = 0;
    return;
  }
  if (!Headset::Tracked()) return;  // it lies somewhere
  const Place now = last_ = Of(rig);
  // The first place seen in a room counts as free without a test, since there is nothing yet to
  // compare it with.
  if (!std::exchange(known_, true)) free_ = now;
  if (Free(rig, now)) {
    free_ = now;
    put_ = stuck_ = false;
    lostFor_ = 0;
    return;
  }
  // At least a millisecond, so that lost() is true from the first frame, even one that took no
  // time.
  lostFor_ += std::max(Clock::RealDelta(), 0.001f);
  if (lostFor_ < Patience) return;
  // The old feet with the present height of the eyes: who has crouched since then is tested as
  // crouched.
  const Vector3 there = free_.feet + Up * (now.eyes.y - now.feet.y);
  stuck_ = HeadIsIn(rig, there) || LiesBetween(rig, free_.eyes, there);
  if (stuck_) {
    // Out of it, but through nothing else.
    if (Distance(free_.eyes, now.eyes) > 0.01f && PassesTo(rig, now)) free_ = now;
    return;
  }
  rig.PutAt(free_.feet, now.yaw);
  lostFor_ = 0;
  last_ = free_;
}

void FreeStanding::StayPut(QueltXRRig& rig) {
  if (rig.InRoom() && known_) rig.PutAt(last_.feet, last_.yaw);
}
