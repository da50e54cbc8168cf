/*
 * Lets someone without a headset work at the bench with a pointer. Each late frame first turns a
 * click into taking a thing or sending the held one somewhere, then updates the outline, reads the
 * keys and moves the held thing a share of the way to its goal. That goal is the mouth of visits_
 * while there is one, otherwise a spot before the eyes or the chest. Take, PutBack and GoTo keep
 * held_ and visits_ in step, and a pipette that reports a touch ends its visit.
 */
#include "app/worlds/practical/BenchHand.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/worlds/practical/SDK_Chimie_Generateur.h"
#include "app/worlds/practical/SDK_Chimie_PipetteAction.h"
#include "engine/input/Keyboard.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace {

Node* MouthOf(const Node& thing) { return thing.Child("Mouth"); }
bool IsBin(const Node& thing) { return thing.tag == "Poubelle"; }

// A thing in the hand doesn't block the pointer.
void Touchable(const SDK_ObjectControl& thing, bool on) {
  for (Collider* area : thing.node().AllBelow<Collider>()) area->SetEnabled(on);
}

}  // namespace

// ---- taking things, and saying where they go

void BenchHand::Take(SDK_ObjectControl& thing) {
  if (!thing.MayTake()) return;
  held_ = thing;
  over_ = false;
  visits_ = nullptr;
  Touchable(thing, false);
  thing.Grab(SDK_ObjectControl::PC);
  if (auto* pipette = thing.node().Get<SDK_Chimie_PipetteAction>())
    pipette->Touched.Listen(this, &BenchHand::OnTouched);
}

void BenchHand::PutBack() {
  if (!held_) return;
  SDK_ObjectControl& thing = *std::exchange(held_, nullptr);
  visits_ = nullptr;
  thing.ReleaseBack();
  Touchable(thing, true);
}

// A click on a rack or a box means the thing that stands in it.
Node& BenchHand::Meant(Node& thing) const {
  constexpr float InPlace = 0.02f;
  if (const auto* box = thing.Get<SDK_Chimie_Generateur>(); box && box->linkItem()) return *box->linkItem();
  const auto* place = thing.name.starts_with("portoire") ? thing.Below<BenchPlace>() : nullptr;
  if (!place) return thing;
  // A rack is matched with its tube by position: the thing whose Goal() lies within 2 centimetres
  // of the rack's place is meant. An empty rack stands for itself, so that a tube can be sent
  // there.
  for (SDK_ObjectControl* one : node().AllBelow<SDK_ObjectControl>(false)) {
    if (Distance(one->Goal(), place->node().position()) < InPlace) return one->node();
  }
  return thing;
}

void BenchHand::Click(Node& on) {
  Node& thing = Meant(on);
  if (held_)
    GoTo(thing);
  else if (auto* control = thing.Get<SDK_ObjectControl>())
    Take(*control);
}

void BenchHand::GoTo(Node& thing) {
  constexpr double Longest = 3;  // seconds
  auto* pipette = held_->node().Get<SDK_Chimie_PipetteAction>();
  // A pipette visits whatever has a mouth, another thing just the bin, and a held bin nothing. All
  // else goes on to being set down.
  if (MouthOf(thing) && (pipette || IsBin(thing)) && !IsBin(held_->node())) {
    visits_ = thing;
    if (pipette) pipette->aims = thing;
    // A pipette gives up after 3 seconds unless Touched ends the visit sooner. Anything else stays
    // over the bin until it is put back or sent elsewhere.
    visitsUntil_ = pipette ? Clock::Time() + Longest : std::numeric_limits<double>::max();
    return;
  }
  // Looked for while the hand is still full, because PutBack empties held_; mine keeps the thing
  // at hand for the glide. If no place is found, a click on another thing swaps the two.
  const BenchPlace* place = BenchPlace::Nearest(thing, held_->fits, held_->node());
  SDK_ObjectControl* other = thing.Get<SDK_ObjectControl>();
  SDK_ObjectControl& mine = *held_;
  PutBack();
  if (place)
    mine.Glide(place->node().position(), place->node().rotation());
  else if (other)
    Take(*other);
}

void BenchHand::UseHeld() {
  if (held_) held_->Used();
}

// ---- holding them

BenchHand::Pose BenchHand::Goal() const {
  const Node* eye = QueltViewer::Eye();
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  const float ahead = eye ? eye->rotation().ToEuler().y : 0;
  const Quaternion heading = Quaternion::Around(Up, ahead);
  Pose goal{{}, over_ ? heading * Quaternion::Around(Forward, 180) : heading};
  constexpr float TubeHigh = 0.09f;
  const Vector3 turned = Up * (over_ ? TubeHigh : 0);  // about its middle
  if (visits_) {
    constexpr float AboveBin = 0.16f;  // metres
    const auto* pipette = held_->node().Get<SDK_Chimie_PipetteAction>();
    const Vector3 mouth = MouthOf(*visits_)->position();
    // The pipette is placed by its tip: adding the offset from the tip to its origin brings
    // TipEnd() onto the mouth.
    goal.place = pipette ? mouth + (held_->node().position() - pipette->TipEnd()) : mouth + Up * AboveBin + turned;
    return goal;
  }
  // Before one's own eyes, or before the chest of who sees themselves from behind.
  constexpr Vector3 AtChest{0.2f, 1.25f, 0.5f};
  constexpr Vector3 InView{0.17f, -0.12f, 0.5f};  // all of it above the bar with its buttons
  const Vector3 head = me ? me->node().position() + Up * 1.55f : Vector3{};
  // An eye within 0.8 metres of a head 1.55 metres above the player's position counts as one's own
  // view. Without a player, having an eye is enough.
  const bool ownEyes = eye && (!me || Distance(head, eye->position()) < 0.8f);
  goal.place = ownEyes ? eye->position() + eye->rotation() * InView
               : me    ? me->node().position() + heading * AtChest
                       : held_->node().position();
  goal.place = goal.place + turned;
  return goal;
}

void BenchHand::OnLateFrame() {
  constexpr float Rate = 11;
  if (DeviceManager::IsHeadset()) return;
  if (Node* thing = Clicked()) Click(*thing);
  Outline();
  if (!held_) return;
  ReadKeys();
  if (!held_) return;
  if (visits_ && Clock::Time() > visitsUntil_) visits_ = nullptr;
  const Pose goal = Goal();
  // Makes the pace independent of the frame rate: at 60 frames a second the share is about 0.17,
  // at 30 about 0.31, and two steps of the first cover as much as one of the second.
  const float share = 1 - std::exp(-Rate * Clock::Delta());
  Node& thing = held_->node();
  thing.SetPosition(Lerp(thing.position(), goal.place, share));
  thing.SetRotation(Slerp(thing.rotation(), goal.turn, share));
  if (auto* pipette = thing.Get<SDK_Chimie_PipetteAction>()) pipette->Change(volume_);
}

void BenchHand::ReadKeys() {
  if (Quelt::Editing::EditTypingFocus::Active()) return;
  if (Keyboard::WentDown("o", Key::O)) UseHeld();
  if (Keyboard::WentDown("r", Key::R)) TurnOver();
}

// ---- the pointer

Node* BenchHand::Clicked() const {
  for (Node* thing : node().children()) {
    if (QueltInteractable::ClickedOn(*thing)) return thing;
  }
  return DeviceManager::IsMobile() ? BesideFinger() : nullptr;
}

// Tubes are narrower than a finger: who taps beside one means it.
Node* BenchHand::BesideFinger() const {
  constexpr float Reach = 0.1f;  // of the screen's height: 7 millimetres on a phone
  const InteractableFocus& now = InteractableFocus::Now;
  const Camera* camera = QueltViewer::Camera();
  if (now.clickFrame != Clock::Frame() || !camera) return nullptr;
  Node* nearest = nullptr;
  // The limit shrinks with each hit, so the nearest thing wins. On a screen 1080 pixels high it
  // starts at 108; after a tube 60 pixels away, just those closer than 60 can replace it.
  float reach = Reach * Screen::Size().y;
  for (SDK_ObjectControl* thing : node().AllBelow<SDK_ObjectControl>(false)) {
    if (thing == held_.Get() || thing->node().parent() != &node()) continue;
    Bounds area;
    for (const Collider* one : thing->node().AllBelow<Collider>()) area.Add(one->bounds());
    const Vector3 place = camera->ToScreen(area.Empty() ? thing->node().position() : area.center());
    const float away = (Vector2{place.x, place.y} - now.downAt).Length();
    if (place.z <= 0 || away >= reach) continue;
    nearest = &thing->node();
    reach = away;
  }
  return nearest;
}

void BenchHand::Outline() {
  Node* thing = QueltInteractable::Pointed();
  while (thing && thing->parent() != &node()) thing = thing->parent();
  // With an empty hand, things without SDK_ObjectControl get no outline; with a full one, every
  // child of the bench may be where it goes.
  if (thing && !held_ && !thing->Get<SDK_ObjectControl>()) thing = nullptr;
  if ((outline_ ? outline_->Target() : nullptr) == thing) return;
  if (outline_) Destroy(outline_->node());
  outline_ = thing ? Ref<QueltFocusHighlight>(QueltFocusHighlight::Show(*thing)) : nullptr;
}
