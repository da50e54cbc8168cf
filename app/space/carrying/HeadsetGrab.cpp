/*
 * Lets the hands of a headset carry the things of a space that are shared over the network. A
 * squeeze picks what the hand touches, or else what it points at, after Judge has put the facts
 * before GrabPolicy. Take stores the pose in the hand's space and asks for ownership; from then on
 * OnLateFrame moves the thing, but not before we have authority over it. LetGo undoes what taking
 * changed: the locks of the body, the held mark and whatever is carried along. Leaving the room or
 * disabling the component empties both hands.
 */
#include "app/space/carrying/HeadsetGrab.h"

#include "app/interface/notices/PlayNotice.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/carrying/CarryRules.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "engine/headset/Headset.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

using Quelt::XR::GrabPolicy;

namespace {

constexpr float GripAt = 0.6f, OpensBelow = 0.4f;         // of the grip's way
constexpr float FarthestReach = 20, WidestRadius = 0.5f;  // metres

// The point of a thing that is nearest to a place.
Vector3 Nearest(const Node& thing, Vector3 place) {
  // Without an active collider the node's own position is the answer.
  Vector3 best = thing.position();
  float nearest = std::numeric_limits<float>::max();
  for (const Collider* collider : thing.AllBelow<Collider>(false)) {
    if (!collider->ActiveAndEnabled()) continue;
    const Vector3 point = collider->ClosestPoint(place);
    if (const float distance = Distance(point, place); distance < nearest) {
      nearest = distance;
      best = point;
    }
  }
  return best;
}

}  // namespace

bool HeadsetGrab::Holds(const Node& thing) const {
  return std::ranges::any_of(held_, [&](const Held& one) { return one.thing && &one.thing->node() == &thing; });
}

// ---- what a hand may take

// As on other devices, people take without a touch what an arm could reach, and what a rule of a feature frees.
bool HeadsetGrab::IsTakenFromAfar(const Node& thing) {
  constexpr float BelowEyes = 0.5f;  // metres
  const auto* flags = thing.Get<ApiObjectGrabbable>();
  // Returning the pointer as a bool answers two cases at once: false without the component, true
  // if it is marked or freed for distance grabs.
  if (!flags || flags->isDistanceGrabbable || (*ApiObjectGrabbable::Free)(thing)) return flags;
  const QueltXRRig* wearer = QueltXRRig::Current.Get();
  if (!wearer || !wearer->Head()) return false;
  // Measured from the chest and not from the hand, so stretching out an arm doesn't widen what can
  // be taken without a touch.
  const Vector3 chest = wearer->Head()->node().position() - Up * BelowEyes;
  return Distance(Nearest(thing, chest), chest) <= QueltFlatGrab::ArmsLength;
}

// The hand must have a node in the rig: it is used here without a check, so callers test HandOf
// first or know that the hand is there.
GrabPolicy::Verdict HeadsetGrab::Judge(const RuntimeMadeObject& thing, Hand hand) const {
  auto* flags = thing.node().Get<ApiObjectGrabbable>();
  const auto* pose = thing.node().Get<QueltNetworkTransform>();
  const QueltElementProps& props = thing.Props();
  const Vector3 from = rig->HandOf(hand)->position(), to = Nearest(thing.node(), from);
  const float distance = Distance(from, to);
  // The ray for sight is cast just between grabRadius and holdFrom. Nearer or farther, `inSight`
  // is passed as true without a cast.
  return GrabPolicy::Decide({.grabbable = flags && flags->MayCarry(),
                             .distanceGrabbable = IsTakenFromAfar(thing.node()),
                             .locked = props.locked,
                             .heldByOther = pose && pose->IsHeld() && !pose->HasAuthority(),
                             .grabRadius = props.grabRadius,
                             .reach = props.holdFrom},
                            distance,
                            distance <= props.grabRadius || distance > props.holdFrom || InSight(thing, from, to));
}

bool HeadsetGrab::InSight(const RuntimeMadeObject& thing, Vector3 from, Vector3 to) const {
  // The ray ends 1 cm before the point, so that a surface touching the thing right there doesn't
  // count as standing between.
  const float length = Distance(from, to) - 0.01f;
  if (length <= 0) return true;
  Physics::Hit hits[16];
  const size_t count = Physics::CastAll({from, to - from}, hits, length, {Physics::Filter::All, Physics::Filter::Pass});
  // The thing itself, our own rig, other players and what clicks pass through don't block the
  // view. With no hits at all the result is true.
  return std::all_of(hits, hits + count, [&](const Physics::Hit& hit) {
    const Node& other = hit.collider->node();
    return other.IsBelow(thing.node()) || other.IsBelow(rig->node()) || other.Above<PlayerNetworkSetup>() ||
           QueltWorldClicks::Passes(*hit.collider);
  });
}

// A thing that the hand touches comes before one that it points at.
RuntimeMadeObject* HeadsetGrab::Reachable(Hand hand) const {
  const Node& from = *rig->HandOf(hand);
  RuntimeMadeObject* best = nullptr;
  float nearest = std::numeric_limits<float>::max();
  Collider* around[32];
  const size_t count = Physics::TouchBall(from.position(), WidestRadius, around);
  for (Collider* collider : std::span(around, count)) {
    auto* thing = collider->node().Above<RuntimeMadeObject>();
    if (!thing || QueltWorldClicks::Passes(*collider)) continue;
    const float distance = Distance(from.position(), Nearest(thing->node(), from.position()));
    // The ball only gathers candidates; the thing's own radius decides. With a grabRadius of 0.15,
    // a thing found 0.3 m away is passed over here and can still be taken by pointing.
    if (distance > thing->Props().grabRadius || distance >= nearest ||
        Judge(*thing, hand) != GrabPolicy::Verdict::Allowed)
      continue;
    best = thing;
    nearest = distance;
  }
  if (best) return best;
  best = Ahead(hand);
  return best && Judge(*best, hand) == GrabPolicy::Verdict::Allowed ? best : nullptr;
}

// What it points at.
RuntimeMadeObject* HeadsetGrab::Ahead(Hand hand) const {
  const Node& from = *rig->HandOf(hand);
  RuntimeMadeObject* best = nullptr;
  float nearest = std::numeric_limits<float>::max();
  Physics::Hit hits[16];
  const size_t met = Physics::CastAll({from.position(), from.forward()}, hits, FarthestReach,
                                      {Physics::Filter::Usual, Physics::Filter::Pass});
  for (const Physics::Hit& hit : std::span(hits, met)) {
    if (rig->PassesThrough(*hit.collider) || hit.distance >= nearest || QueltWorldClicks::Passes(*hit.collider))
      continue;
    nearest = hit.distance;
    // The nearest solid hit wins even if no thing belongs to it: then this is null, and a wall
    // hides what is behind it.
    best = hit.collider->node().Above<RuntimeMadeObject>();
  }
  return best;
}

// ---- carrying

void HeadsetGrab::OnFrame() {
  for (Hand hand : {Hand::Left, Hand::Right}) {
    Held& held = held_[static_cast<int>(hand)];
    const float grip = Controller::Of(hand).grip;
    // `went` marks the frame in which the grip crosses its threshold. The threshold depends on the
    // last state: at 0.5 a closed hand stays closed and an open one stays open.
    const bool pressed = grip > (held.pressed ? OpensBelow : GripAt), went = pressed != held.pressed;
    held.pressed = pressed;
    if (held.thing && !pressed) {
      LetGo(hand);
    } else if (went && pressed && !held.thing && !rig->Holds(hand) && rig->InRoom()) {
      const Node* from = rig->HandOf(hand);
      RuntimeMadeObject* thing = from && from->shown() ? Reachable(hand) : nullptr;
      if (thing && !(*CarryRules::Refuses)(thing->node())) Take(hand, *thing);
      // Asked once more just to learn the reason when nothing could be taken. A thing that
      // CarryRules refused was reachable, so it leads to no notice here.
      const RuntimeMadeObject* far = thing || !from || !from->shown() ? nullptr : Ahead(hand);
      const GrabPolicy::Verdict why = far ? Judge(*far, hand) : GrabPolicy::Verdict::NotGrabbable;
      if (why == GrabPolicy::Verdict::NoDistanceGrab || why == GrabPolicy::Verdict::TooFar)
        Quelt::UI::PlayNotice::ShowKey("interact.comeCloser");
    }
  }
}

void HeadsetGrab::Give(Hand hand, RuntimeMadeObject& thing) {
  const Held& held = held_[static_cast<int>(hand)];
  if (held.pressed && !held.thing && !rig->Holds(hand)) Take(hand, thing);
}

void HeadsetGrab::Take(Hand hand, RuntimeMadeObject& thing) {
  for (Hand other : {Hand::Left, Hand::Right}) {
    // This has to come before the locks are read below: LetGo gives the body its own locks back.
    // Otherwise the second hand would remember the 0 set by the first, and the real locks would be
    // lost. PutAway is skipped, as the thing isn't being put down.
    if (held_[static_cast<int>(other)].thing == &thing) LetGo(other, false);  // from one hand to the other
  }
  Held& held = held_[static_cast<int>(hand)];
  const Node& from = *rig->HandOf(hand);
  const Quaternion back = from.rotation().Inverse();
  held.thing = thing;
  held.place = back * (thing.node().position() - from.position());
  held.turn = back * thing.node().rotation();
  held.since = Clock::RealTime();
  // Stays false until Carry first sees our authority; it tells waiting for ownership from having
  // lost it.
  held.ours = false;
  held.along.Take(thing.node());
  if (auto* body = thing.node().Get<Body>()) {
    // Remembered so that LetGo can restore them; with locks at 0 the body can take on whatever
    // turn the hand gives it.
    held.locks = body->locks();
    body->SetLocks(0);
  }
  rig->SetHolds(hand, &thing.node());
  if (auto* net = thing.node().Get<NetworkGrabbing>()) net->TransferOwnership();
  Headset::Buzz(hand, 0.3f, 0.05f);
}

void HeadsetGrab::OnLateFrame() {
  for (Hand hand : {Hand::Left, Hand::Right}) {
    Held& held = held_[static_cast<int>(hand)];
    // A thing that was destroyed leaves its reference empty while `since` is still set. LetGo
    // resets `since`, so this cleaning up happens once.
    if (held.thing)
      Carry(hand);
    else if (held.since > 0)
      LetGo(hand);  // it has gone meanwhile
  }
}

void HeadsetGrab::Carry(Hand hand) {
  Held& held = held_[static_cast<int>(hand)];
  Node& thing = held.thing->node();
  auto* pose = thing.Get<QueltNetworkTransform>();
  if (pose && !pose->HasAuthority()) {
    // Somebody else had it first, or has taken it back.
    if (held.ours || Clock::RealTime() - held.since > OwnershipWait) LetGo(hand);
    return;
  }
  held.ours = true;
  // Marked as held only after authority is ours, since others judge by this mark together with the
  // authority whether somebody else has the thing.
  if (pose && !pose->IsHeld()) {
    pose->MarkDisplaced();
    pose->SetHeld(true);
  }
  const Node* from = rig->HandOf(hand);
  // While the hand isn't shown the thing stays held but stands still, and goes on from the hand's
  // new place once it is back.
  if (!from || !from->shown()) return;
  thing.SetPosition(from->position() + from->rotation() * held.place);
  thing.SetRotation(from->rotation() * held.turn);
  held.along.Follow(thing);
}

void HeadsetGrab::LetGo(Hand hand, bool putsAway) {
  Held& held = held_[static_cast<int>(hand)];
  held.since = 0;
  if (rig) rig->SetHolds(hand, nullptr);
  // The hand is emptied before the rules below are called, so that code asking Holds from there no
  // longer finds the thing in this hand.
  RuntimeMadeObject* thing = std::exchange(held.thing, nullptr).Get();
  if (!thing) return held.along.LetGo();
  if (auto* body = thing->node().Get<Body>()) body->SetLocks(held.locks);
  auto* pose = thing->node().Get<QueltNetworkTransform>();
  // PutAway may move the thing, so it is left out when somebody else has authority over it.
  if (putsAway && (!pose || pose->HasAuthority())) (*CarryRules::PutAway)(thing->node());
  // Once more after PutAway, so that what is carried along ends up by the final place. The held
  // mark goes last, when that place is settled.
  held.along.Follow(thing->node());
  held.along.LetGo();
  if (pose && pose->HasAuthority()) pose->SetHeld(false);
}

bool HeadsetGrab::Release(const Node& thing) {
  bool held = false;
  for (Hand hand : {Hand::Left, Hand::Right}) {
    // Both hands are compared by node, and a missing instance counts as holding nothing.
    if (!instance_ || !instance_->held_[static_cast<int>(hand)].thing ||
        &instance_->held_[static_cast<int>(hand)].thing->node() != &thing)
      continue;
    instance_->LetGo(hand);
    held = true;
  }
  return held;
}

void HeadsetGrab::OnEnable() {
  instance_ = this;
  Quelt::Creator::QueltCreatorNet::InRoomChanged->Listen(Action<bool>(this, [this](bool in) {
    if (!in) OnDisable();
  }));
}

void HeadsetGrab::OnDisable() {
  for (Hand hand : {Hand::Left, Hand::Right}) LetGo(hand);
}
