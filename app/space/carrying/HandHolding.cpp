/*
 * Turns the grip and trigger of both controllers into taking, using and letting go of `HandHeld`
 * things. A fresh squeeze searches for a thing and stores its pose in the hand's space;
 * OnLateFrame then puts the thing at that pose again, so that it follows the hand. The rig is told
 * which hand is full, and asked before a hand is filled, so that two kinds of carrying don't share
 * one hand. A thing is in one hand at a time: taking it with the other releases it first.
 */
#include "app/space/carrying/HandHolding.h"

#include "app/people/pointing/QueltWorldClicks.h"
#include "engine/headset/Headset.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"

namespace {

constexpr float PressAt = 0.6f, LetGoBelow = 0.4f;  // of the way of grip and trigger

// Two thresholds keep a grip that trembles around one value from flickering: at 0.5 a closed hand
// stays closed, and an open one stays open.
bool Pressed(float way, bool before) { return way > (before ? LetGoBelow : PressAt); }

HandHeld* ThingOf(const Collider& collider) { return collider.node().Above<HandHeld>(); }

}  // namespace

void HandHeld::Release(const Node& thing) {
  if (HandHolding::Instance) HandHolding::Instance->Release(thing);
}

// A thing that the hand touches comes before one that it points at.
HandHeld* HandHolding::Reachable(const Node& hand) const {
  Collider* around[32];
  const size_t count = Physics::TouchBall(hand.position(), HandHeld::Touch, around);
  HandHeld* best = nullptr;
  float nearest = HandHeld::Touch;
  for (const Collider* collider : std::span(around, count)) {
    HandHeld* thing = ThingOf(*collider);
    const float away = Distance(collider->ClosestPoint(hand.position()), hand.position());
    if (!thing || away > nearest || !thing->MayTake() || QueltWorldClicks::Passes(*collider)) continue;
    best = thing;
    nearest = away;
  }
  if (best) return best;
  Physics::Hit hits[16];
  const size_t met = Physics::CastAll({hand.position(), hand.forward()}, hits, HandHeld::Far,
                                      {Physics::Filter::Usual, Physics::Filter::Pass});
  nearest = HandHeld::Far;
  for (const Physics::Hit& hit : std::span(hits, met)) {
    if (rig->PassesThrough(*hit.collider) || hit.distance > nearest || QueltWorldClicks::Passes(*hit.collider))
      continue;
    nearest = hit.distance;
    // A hit without a `HandHeld` above it sets this to null on purpose: a wall that is nearer than
    // the thing hides it.
    best = ThingOf(*hit.collider);
  }
  return best && best->MayTake() ? best : nullptr;
}

void HandHolding::OnFrame() {
  for (Hand hand : {Hand::Left, Hand::Right}) {
    Held& held = held_[static_cast<int>(hand)];
    const Controller& controller = Controller::Of(hand);
    const bool gripped = Pressed(controller.grip, held.gripped), pulled = Pressed(controller.trigger, held.pulled);
    // The exchange stores the new state and yields the old one, so this is true just in the frame
    // in which the hand closes. A closed hand that sweeps past a thing doesn't take it.
    const bool grips = !std::exchange(held.gripped, gripped) && gripped;
    const bool pulls = !std::exchange(held.pulled, pulled) && pulled;
    const Node* from = rig->HandOf(hand);
    // The node is checked before the thing is called: `thing` is a bare pointer and says nothing
    // about whether its owner still exists.
    if (held.thing && (!gripped || !held.node)) {
      LetGo(hand);
    } else if (held.thing && pulls) {
      held.thing->OnTrigger();
    } else if (grips && !held.thing && !rig->Holds(hand) && rig->InRoom() && from && from->shown()) {
      HandHeld* thing = Reachable(*from);
      if (thing && !thing->GivesInstead(hand)) Take(hand, *thing);
    }
  }
}

void HandHolding::Take(Hand hand, HandHeld& thing) {
  Release(thing.HeldNode());  // from one hand to the other
  Held& held = held_[static_cast<int>(hand)];
  Node& node = thing.HeldNode();
  const Node& from = *rig->HandOf(hand);
  held.node = node;
  held.thing = &thing;
  if (const Node* grip = thing.Grip()) {
    // The inverse of the grip's pose, so that the grip's point lands on the hand and not the
    // origin of the node. An unturned grip 0.1 above the origin gives a place 0.1 below the hand.
    held.turn = grip->localRotation().Inverse();
    held.place = -(held.turn * grip->localPosition());
  } else {
    const Quaternion back = from.rotation().Inverse();
    held.place = back * (node.position() - from.position());
    held.turn = back * node.rotation();
  }
  rig->SetHolds(hand, &node);
  Headset::Buzz(hand, 0.3f, 0.05f);
  thing.OnTaken(hand);
}

void HandHolding::OnLateFrame() {
  for (Hand hand : {Hand::Left, Hand::Right}) {
    Held& held = held_[static_cast<int>(hand)];
    const Node* from = rig->HandOf(hand);
    if (!held.thing || !held.node || !from || !from->shown()) continue;
    held.node->SetPosition(from->position() + from->rotation() * held.place);
    held.node->SetRotation(from->rotation() * held.turn);
  }
}

void HandHolding::LetGo(Hand hand) {
  Held& held = held_[static_cast<int>(hand)];
  HandHeld* thing = std::exchange(held.thing, nullptr);
  // Both fields are empty before OnLetGo runs, so a thing that calls Release from there finds
  // nothing left to release. If the node has gone, the thing gets no call.
  const bool there = bool(std::exchange(held.node, nullptr));
  if (rig) rig->SetHolds(hand, nullptr);
  if (thing && there) thing->OnLetGo();
}

void HandHolding::Release(const Node& thing) {
  for (Hand hand : {Hand::Left, Hand::Right}) {
    if (held_[static_cast<int>(hand)].node == &thing) LetGo(hand);
  }
}

void HandHolding::OnDisable() {
  for (Hand hand : {Hand::Left, Hand::Right}) {
    // LetGo also clears the rig's record of the hand, which other code may have set, so a hand
    // that holds nothing of ours is left alone.
    if (held_[static_cast<int>(hand)].thing) LetGo(hand);
  }
}
