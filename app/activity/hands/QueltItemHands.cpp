/*
 * Lets the tracked hands of a headset wearer take, carry and let go of items. In each frame
 * OnFrame does one of three things: it forgets everything while items may not be handled, runs
 * Carry while the bag reports something in the hand, or else turns to ReachOut. ReachOut takes a
 * thing on a grip, but the item may show up in QueltBag::Hand() only later, so gripping_,
 * waitingUntil_ and QueltItemHold::leftHand hand the grip over to Carry. There, opening the hand
 * puts the item into the spot that SpotFor chose, or down.
 */
#include "app/activity/hands/QueltItemHands.h"

#include "app/activity/items/ItemLooks.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/headset/QueltXRPointerBridge.h"
#include "app/people/moving/QueltInput.h"
#include "app/people/pointing/IdPicture.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "base/BoxDistance.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Grips = QueltHandGrips;

bool QueltItemHands::On() { return DeviceManager::IsHeadset() && QueltPlayers::Setup().headsetItems != "prompt"; }

void QueltItemHands::OnCreate() { QueltXRPointerBridge::Takes->Add(this, &QueltItemHands::Offers); }

namespace {
// An item on a bench or in a tray is often inside the bench's collider, which is coarser than its picture.
bool LiesIn(const Takeable& thing, const Collider& shape) {
  const Vector3 middle = thing.Area().center();
  // The middle counts as inside when the closest point of the shape is that very point. An item
  // whose middle sticks out of the bench fails this, however deep the rest is sunk.
  return shape.ClosestPoint(middle) == middle && QueltSightGpu::Seen(thing.node.Get(), thing.Area());
}
}  // namespace

bool QueltItemHands::Offers(Hand hand, const Physics::Hit& hit) const {
  return offered_ && offeredLeft_ == (hand == Hand::Left) &&
         (hit.collider->node().IsBelow(*offered_.node) || LiesIn(offered_, *hit.collider));
}

// Compares targets first, so that it can be called in each frame without building the highlight
// anew. A null thing only removes the light.
void QueltItemHands::Light(Ref<QueltFocusHighlight>& light, Node* thing) {
  if ((light ? light->Target() : nullptr) == thing) return;
  if (light) Destroy(light->node());
  light = thing ? Ref(QueltFocusHighlight::Show(*thing)) : nullptr;
}

// The bag is not touched: an item in the hand stays there. As gripping_ is false afterwards, Carry
// needs a new press before opening the hand can put anything down.
void QueltItemHands::LetGoOfAll() {
  offered_ = {};
  spotNear_ = nullptr;
  gripping_ = false;
  Light(itemLight_, nullptr);
  Light(spotLight_, nullptr);
}

void QueltItemHands::OnFrame() {
  if (!On() || !QueltCreatorNet::Online() || EditMode::IsOn() || QueltWorldClicks::Blocked() ||
      (*QueltItemRoom::HandsBusy)())
    return LetGoOfAll();
  if (QueltBag::Hand()) {
    Light(itemLight_, nullptr);
    offered_ = {};
    // True just once after a take, as the exchange resets the time. Who opened the hand before the
    // item arrived is no longer gripping, so the item stays in the hand instead of falling at
    // once.
    if (std::exchange(waitingUntil_, -1) > 0) gripping_ = Grips::Held(QueltItemHold::leftHand);
    return Carry();
  }
  // A take at 10 s blocks new offers until 12 s, unless the item arrives before. Otherwise a
  // second grip could ask for another thing meanwhile.
  if (Clock::RealTime() < waitingUntil_) return;
  waitingUntil_ = -1;
  gripping_ = false;
  Light(spotLight_, nullptr);
  ReachOut();
}

void QueltItemHands::ReachOut() {
  if (Clock::RealTime() >= nextLook_ || !offered_) {
    const Ref<Node> before = offered_.node;
    if (Clock::RealTime() >= nextLook_) {
      nextLook_ = Clock::RealTime() + 0.1;
      offered_ = NearestThing(offeredLeft_);
      // What a hand touches goes before what one points at. Both searches also set offeredLeft_,
      // the hand whose grip counts below.
      if (!offered_) offered_ = ThingAhead(offeredLeft_, PointReach);
    }
    if (offered_ && offered_.node != before) Grips::Buzz(offeredLeft_, 0.15f, 0.03f);
  }
  Light(itemLight_, offered_.node.Get());
  if (!offered_ && (Grips::Pressed(true) || Grips::Pressed(false))) {
    constexpr float Seen = 12;  // metres
    bool left = false;
    if (ThingAhead(left, Seen) && Grips::Pressed(left)) UI::PlayNotice::ShowKey("interact.comeCloser");
  }
  if (!offered_ || !Grips::Pressed(offeredLeft_)) return;
  Grips::Buzz(offeredLeft_, 0.35f, 0.06f);
  gripping_ = true;
  // Set before the take, since OnFrame and Carry ask this same hand whether it still grips.
  QueltItemHold::leftHand = offeredLeft_;
  waitingUntil_ = Clock::RealTime() + AnswerWait;
  std::exchange(offered_, {}).Take(false);
}

Takeable QueltItemHands::NearestThing(bool& left) const {
  Takeable best;
  // The limit is shared by both hands and shrinks with each find, so the nearer hand wins. At
  // equal distance the later one does: if both touch the same thing, that is the right hand.
  float least = TakeReach;
  for (const bool leftHand : {true, false}) {
    const Node* hand = Grips::Hand(leftHand);
    if (!hand) continue;
    const Vector3 at = hand->position();
    Takeable::Each(at, 3, true, [&](const Takeable& thing) {
      const Bounds area = thing.Area();
      const float away = Distance(NearestIn(area, at), at);
      if (away > least) return;
      best = thing;
      least = away;
      left = leftHand;
    });
  }
  return best;
}

// The thing that a hand points at, unless something else stands before it.
Takeable QueltItemHands::ThingAhead(bool& left, float reach) const {
  constexpr float Around = 0.04f;  // metres; small things are hard to hit
  const QueltXRRig* rig = QueltXRRig::Current.Get();
  Takeable best;
  float least = reach;
  for (const bool leftHand : {true, false}) {
    const Node* hand = Grips::Hand(leftHand);
    if (!rig || !hand || !hand->shown()) continue;
    const Ray ray{hand->position(), hand->forward()};
    Physics::Hit hits[16];
    const size_t count = Physics::CastAll(ray, hits, reach, {Physics::Filter::Usual, Physics::Filter::Pass});
    Takeable::Each(ray.origin, reach + 1, true, [&](const Takeable& thing) {
      Bounds area = thing.Area();
      // Widens the box on each side: a thing 2 cm wide can be hit as if it were 10 cm wide.
      area.min -= One * Around;
      area.max += One * Around;
      const float away = EntryInto(area, ray);
      // Only what the ray meets before the thing can hide it. Parts of the thing itself, and a
      // bench whose collider it lies in, don't count, or it could never be taken from there.
      const auto hides = [&](const Physics::Hit& hit) {
        return hit.distance < away && !rig->PassesThrough(*hit.collider) &&
               !hit.collider->node().IsBelow(*thing.node) && !LiesIn(thing, *hit.collider) &&
               !QueltWorldClicks::Passes(*hit.collider);
      };
      if (away < 0 || away > least || std::any_of(hits, hits + count, hides)) return;
      best = thing;
      least = away;
      left = leftHand;
    });
  }
  return best;
}

QueltDropSpot* QueltItemHands::SpotNear(const Node& hand) {
  QueltDropSpot* best = nullptr;
  float least = GiveReach;
  for (QueltDropSpot* spot : QueltDropSpot::Present()) {
    if (!spot->Shown() || spot->Full()) continue;
    const Bounds own = spot->Own();
    const float away = Distance(NearestIn(own, hand.position()), hand.position());
    if (away > least) continue;
    best = spot;
    least = away;
  }
  return best;
}

// The spot that a hand points at, or what would lie there.
QueltDropSpot* QueltItemHands::SpotAhead(const Node& hand) {
  constexpr float Lying = 0.3f;  // metres above it
  const Ray ray{hand.position(), hand.forward()};
  QueltDropSpot* best = nullptr;
  float least = QueltDropSpot::Reach;
  for (QueltDropSpot* spot : QueltDropSpot::Present()) {
    if (!spot->Shown() || spot->Full()) continue;
    Bounds area = spot->Own();
    // Only the top is raised: a spot that ends at 0.8 m can be pointed at up to 1.1 m, where an
    // item would lie.
    area.max.y += Lying;
    const float away = EntryInto(area, ray);
    if (away < 0 || away > least || !QueltSight::Line(ray.origin, ray.At(away), &spot->node())) continue;
    best = spot;
    least = away;
  }
  return best;
}

// Into which the hand would put what it holds, if it let go now. What belongs to a spot needs no aim: as on other
// devices, one stands before it.
QueltDropSpot* QueltItemHands::SpotFor(const Node& hand) {
  if (QueltDropSpot* near = SpotNear(hand)) return near;
  const auto below = QueltItemHold::PlaceAhead(0);
  if (QueltDropSpot* under = below ? QueltDropSpot::At(below->place) : nullptr) return under;
  if (QueltDropSpot* ahead = SpotAhead(hand)) return ahead;
  // Last, and only for a spot that asks for certain items. One that accepts anything has to be
  // aimed at, or nothing could be put down in front of it. Hand() must not be empty here, which
  // OnFrame makes sure of.
  QueltDropSpot* before = QueltDropSpot::InReach();
  return before && !before->block().accepts.Anything() && before->Accepts(*QueltBag::Hand()) ? before : nullptr;
}

// An item from the bag stays in the hand until a grip takes hold of it.
void QueltItemHands::Carry() {
  for (const bool left : {true, false}) {
    // gripping_ is set within the loop, so if both hands press in the same frame, the left one
    // gets the item.
    if (gripping_ || !Grips::Pressed(left)) continue;
    QueltItemHold::leftHand = left;
    gripping_ = true;
    Grips::Buzz(left, 0.25f, 0.04f);
  }
  const bool left = QueltItemHold::leftHand;
  const Node* hand = Grips::Hand(left);
  const Ref<QueltDropSpot> before = std::exchange(spotNear_, hand ? SpotFor(*hand) : nullptr);
  if (spotNear_ && spotNear_ != before) Grips::Buzz(left, 0.15f, 0.03f);
  Light(spotLight_, spotNear_ ? &spotNear_->node() : nullptr);
  if (!gripping_ || Grips::Held(left)) return;
  gripping_ = false;
  Grips::Buzz(left, 0.2f, 0.04f);
  if (spotNear_)
    spotNear_->PutHand();
  else
    QueltItemRoom::PutDownHand();
}

}  // namespace Quelt::Creator
