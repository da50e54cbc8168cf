/*
 * Shows a headset wearer a drawn copy of a thing that floats, is held and flies back. Offer and
 * TakeInHand both build it through Make; the first leaves it floating, the second grabs it at
 * once. OnLateFrame advances the phase clock and runs Float, Hold or Return. Begin switches phases
 * and stores the pose that Place blends from, so it has to run before a new target is blended.
 */
#include "app/activity/inspect/QueltInspectCopy.h"

#include "app/activity/inspect/QueltInspect.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltParts.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/people/moving/QueltInput.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/ElementReach.h"
#include "app/space/looks/CanvasCopies.h"
#include "app/space/looks/DrawnCopy.h"
#include "base/AlongGround.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Grips = QueltHandGrips;

namespace {

Only<QueltInspectCopy> active;

// Eases in and out and stays at 1 past the end, so callers may pass a time that keeps growing. A
// share of 0.25 gives 0.0625 * 2.5, about 0.16.
float Smooth(double share) {
  const float t = Clamp01(static_cast<float>(share));
  return t * t * (3 - 2 * t);
}

const Node* Head() {
  const QueltXRRig* rig = QueltXRRig::Current.Get();
  return rig && rig->Head() ? &rig->Head()->node() : QueltViewer::Eye();
}

}  // namespace

bool QueltInspectCopy::Active() { return static_cast<bool>(active); }
QueltInspectCopy* QueltInspectCopy::Current() { return active.Get(); }

QueltInspectCopy* QueltInspectCopy::Make(QueltInspect& thing) {
  DrawnCopy shape = DrawnCopy::Of(thing.node(), true);
  if (shape.parts.empty()) return nullptr;
  // The shape was read first, so a thing with nothing drawn leaves an earlier copy alone.
  if (active) DestroyNow(active->node());
  const Quaternion turned = thing.node().rotation();
  // The root sits at the middle of the drawn box, not at the thing's origin, so the copy turns
  // about its middle. Shifting the parts back by the same amount keeps them in place.
  const Vector3 middle = thing.node().position() + turned * shape.box.center();
  shape.Shift(-shape.box.center());
  Node& root = Scenes::Active().Add("InspectCopy");
  root.SetLocalPose(middle, turned, One);
  shape.AddTo(root);
  CanvasCopies::Add(thing.node(), root, shape.shifted);
  QueltInspectCopy& made = root.Add<QueltInspectCopy>();
  active = made;
  made.thing_ = thing;
  const Vector3 size = ElementReach::Seen(thing.node()).size();
  made.size_ = std::max({size.x, size.y, size.z, 0.01f});
  // The longest side is brought to 0.3 m: 1.5 m gives 0.2, while 0.05 m would give 6 and is held
  // at 3. For Real the scale stays 1.
  if (thing.block().hand != InspectBlock::Real) made.heldScale_ = std::clamp(HandSize / made.size_, 0.02f, 3.0f);
  for (Renderer* part : UI::QueltParts::Renderers(&thing.node())) {
    if (RuntimeMadeObject::Holds(thing.node(), *part)) made.hidden_->emplace_back(*part);
  }
  made.hides_->emplace(thing.node(), Presence::Unseen, true);
  made.stoodAt_ = Head() ? Head()->position() : middle;
  return &made;
}

bool QueltInspectCopy::Offer(QueltInspect& thing, bool trying) {
  QueltInspectCopy* made = Make(thing);
  if (!made) return false;
  constexpr float Ahead = 0.45f, Below = 0.15f, Above = 0.08f;  // metres
  made->trying_ = trying;
  const Node* head = Head();
  const Vector3 way = head ? HeadingOf(head->rotation()) : Forward;
  made->floatAt_ = made->stoodAt_ + way * (made->Half() + Ahead) - Up * Below;
  made->prompt_ = QueltWorldPrompt::Create(made->node(), made->Half() + Above, "inspect.vr.grab", "back_hand",
                                           "inspect.vr.grab.hint");
  made->prompt_->SetShown(true);
  return true;
}

bool QueltInspectCopy::TakeInHand(QueltInspect& thing, bool leftHand) {
  QueltInspectCopy* made = Make(thing);
  // The result says only that a copy was made; where there is no hand, Grab has already sent it
  // back.
  if (made) made->Grab(leftHand);
  return made;
}

void QueltInspectCopy::SendBack() {
  // Beginning the return again would reset its clock and start the flight anew.
  if (active && active->phase_ != Phase::Returning) active->Begin(Phase::Returning);
}

void QueltInspectCopy::LetGoOf(const QueltInspect& thing) {
  if (active && active->thing_ == &thing) DestroyNow(active->node());
}

void QueltInspectCopy::OnDestroy() {
  if (prompt_) Destroy(prompt_->node());
}

// ---- its ways

void QueltInspectCopy::Begin(Phase phase) {
  phase_ = phase;
  since_ = 0;
  from_ = node().position();
  fromTurned_ = node().rotation();
  fromScale_ = scale();
  if (prompt_) Destroy(prompt_->node());
  prompt_ = nullptr;
}

void QueltInspectCopy::Place(Vector3 to, Quaternion turned, float scale, float share) {
  node().SetLocalPose(Lerp(from_, to, share), Slerp(fromTurned_, turned, share), One * Lerp(fromScale_, scale, share));
}

void QueltInspectCopy::Grab(bool leftHand) {
  const Node* hand = Grips::Hand(leftHand);
  if (!hand) return Begin(Phase::Returning);
  leftHand_ = leftHand;
  Begin(Phase::Held);
  // The copy's turn as seen from the hand. Hold multiplies it by the hand's rotation, so the copy
  // keeps its turn at the grab and follows the hand afterwards. Begin has to come first, as it
  // sets fromTurned_.
  inHand_ = hand->rotation().Inverse() * fromTurned_;
}

void QueltInspectCopy::Float() {
  constexpr float TurnsBy = 12, Bob = 0.012f, BobPace = 1.6f;
  const float share = Smooth(since_ * 2);
  const Vector3 home = ElementReach::Seen(thing_->node()).center();
  const Vector3 bob = Up * (std::sin(static_cast<float>(since_) * BobPace) * Bob * share);
  node().SetLocalPose(Lerp(home, floatAt_, share) + bob,
                      Quaternion::Around(Up, TurnsBy * static_cast<float>(Clock::RealDelta())) * node().rotation(),
                      One * Lerp(1.0f, heldScale_, share));
  const Vector3 at = node().position();
  bool left = false;
  // Near fills in which hand is close, so it has to come before Pressed.
  if (Grips::Near({at - One * Half(), at + One * Half()}, left, std::max(Half(), Grips::Reach)) &&
      Grips::Pressed(left)) {
    Grips::Buzz(left, 0.35f, 0.06f);
    return Grab(left);
  }
  const Node* head = Head();
  if (since_ > WaitSeconds || (head && Distance(head->position(), stoodAt_) > FarAway)) Begin(Phase::Returning);
}

void QueltInspectCopy::Hold() {
  constexpr float Gap = 0.05f;  // metres before the hand
  const Node* hand = Grips::Hand(leftHand_);
  if (!hand || !Grips::Held(leftHand_)) {
    if (hand) Grips::Buzz(leftHand_, 0.2f, 0.03f);
    return Begin(Phase::Returning);
  }
  // It takes nothing else meanwhile.
  if (QueltXRRig* rig = QueltXRRig::Current.Get()) rig->SetHolds(leftHand_ ? Hand::Left : Hand::Right, &node());
  // After a quarter of a second the share stays at 1 and the copy follows the hand directly.
  Place(hand->position() + hand->forward() * (Half() + Gap), hand->rotation() * inHand_, heldScale_,
        Smooth(since_ * 4));
}

void QueltInspectCopy::Return() {
  if (since_ >= ReturnSeconds + ShrinkSeconds) return Destroy(node());
  const Vector3 home = ElementReach::Seen(thing_->node()).center();
  Place(home, thing_->node().rotation(), 1, Smooth(since_ / ReturnSeconds));
  // Place has just set the full size; the last 0.12 s shrink it, to half at 0.51 s. The floor
  // keeps the scale above zero.
  if (since_ > ReturnSeconds)
    node().SetLocalScale(One * std::max(1 - static_cast<float>((since_ - ReturnSeconds) / ShrinkSeconds), 0.001f));
}

void QueltInspectCopy::OnLateFrame() {
  since_ += Clock::RealDelta();
  // The phases below use thing_ without asking, so a deleted thing ends the copy here.
  if (!thing_) return Destroy(node());
  if (phase_ != Phase::Returning && EditMode::IsOn() && !trying_) Begin(Phase::Returning);
  switch (phase_) {
    case Phase::Floating: return Float();
    case Phase::Held: return Hold();
    case Phase::Returning: return Return();
  }
}

}  // namespace Quelt::Creator
