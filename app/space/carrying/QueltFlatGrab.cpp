/*
 * Lets people without a headset pick up a thing, carry it before them, turn it and set it down,
 * all through one prompt. Available chooses the thing on offer and Act takes or releases it. Carry
 * asks for ownership, Claim starts the real carrying once authority is there, and OnLateFrame
 * follows the person or gives up. So `held_` alone means waiting, and `held_` with `claimed_`
 * means carrying; Release ends both. Choosing works on a list of candidates that is renewed about
 * once a second, while reach, locks and sight are judged afresh.
 */
#include "app/space/carrying/QueltFlatGrab.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/ClickableThing.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/QueltGrowPrompt.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/ViewAngle.h"
#include "app/space/carrying/CarryRules.h"
#include "app/space/carrying/CarryTurnButtons.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/media/QueltVideoGrow.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "base/AlongGround.h"
#include "base/BoxDistance.h"
#include "engine/input/Cursor.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

using Quelt::UI::PlayNotice, Quelt::UI::QueltToasts, Quelt::UI::ToastKind, Quelt::XR::GrabPolicy;

namespace {

// Null until the own player exists; CanPickUp and OnLateFrame check this before the code that
// relies on it.
Node* Me() {
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  return me ? &me->node() : nullptr;
}

// In first-person view, things are carried before the eyes, however the avatar stands.
Quaternion Heading() {
  constexpr float Head = 1.55f, Near = 0.8f;  // metres
  const Node* eye = QueltViewer::Eye();
  // The eye counts as inside the head within 0.8 m of a point 1.55 m above the feet; farther off
  // it is a view from outside, and the avatar's own heading is used. Needs Me() to be there.
  const bool isInside = eye && Distance(eye->position(), Me()->position() + Up * Head) < Near;
  return Quaternion::Around(Up, (isInside ? *eye : *Me()).rotation().ToEuler().y);
}

template <class F>
void EachSolid(const Node& thing, F call) {
  // Disabled colliders and triggers are left out, so a wide trigger zone neither enlarges the
  // thing nor brings it nearer.
  for (Collider* collider : Quelt::UI::QueltParts::Colliders(&thing)) {
    if (collider->ActiveAndEnabled() && !collider->trigger()) call(*collider);
  }
}

Bounds SolidBox(const Node& thing) {
  Bounds box;
  EachSolid(thing, [&](const Collider& collider) { box.Add(collider.bounds()); });
  // Without solid colliders the box shrinks to the position of the node, so callers get a size of
  // zero and not an empty box.
  return box.Empty() ? Bounds{thing.position(), thing.position()} : box;
}

Bounds DrawnBox(const Node& thing) {
  Bounds box;
  return Quelt::UI::QueltParts::DrawnBounds(&thing, box) ? box : SolidBox(thing);
}

// Pictures and films open large here: their prompt is the one to show.
bool GrowsWhenClicked(const Node& thing) {
  const auto* picture = thing.Below<ViewImageOnClick>();
  return (picture && picture->CanGrow()) || thing.Get<QueltVideoGrow>();
}

Vector3 NearestPoint(const Node& thing, Vector3 to) {
  Vector3 best = thing.position();
  float least = std::numeric_limits<float>::max();
  EachSolid(thing, [&](const Collider& collider) {
    const Vector3 point = collider.ClosestPoint(to);
    if (Distance(point, to) >= least) return;
    least = Distance(point, to);
    best = point;
  });
  return best;
}

}  // namespace

void QueltFlatGrab::Ensure() {
  if (!DeviceManager::IsHeadset() && !Instance) Scenes::Kept().Add("QueltFlatGrab").Add<QueltFlatGrab>();
}

Node* QueltFlatGrab::Held() { return Instance && Instance->held_ ? &Instance->held_->node() : nullptr; }

bool QueltFlatGrab::Carries(const Node& part) {
  const Node* held = Held();
  return held && (part.IsBelow(*held) || Instance->along_.Has(part));
}

Node* QueltFlatGrab::Offers() {
  // Nothing is on offer while something is carried, even though `aimed_` keeps its last value
  // then.
  return Instance && !Instance->held_ && Instance->aimed_ ? &Instance->aimed_->node() : nullptr;
}

void QueltFlatGrab::OnCreate() {
  Instance = this;
  spot_ = node().AddChild("GrabPromptSpot");
  prompt_ = AimPrompt(*spot_, [](Node& thing) { return DrawnBox(thing); });
  prompt_->promptKey = "interact.pickUp";
  prompt_->available = {this, &QueltFlatGrab::Available};
  prompt_->Interacted.Listen(this, &QueltFlatGrab::Act);
  Quelt::Creator::QueltCreatorNet::InRoomChanged->Listen(Action<bool>(this, [this](bool in) {
    if (!in) Release(false);
  }));
}

QueltInteractable& QueltFlatGrab::AimPrompt(Node& spot, Bounds (*areaOf)(Node& thing)) {
  // The prompt sits on the parent and is anchored to the spot, so the spot must already have a
  // parent and can be moved about freely.
  return spot.parent()->Add<QueltInteractable>([&](QueltInteractable& prompt) {
    prompt.icon = "front_hand";
    prompt.distance = 1000;  // its owner decides whether the thing is near enough
    prompt.anchor = spot;
    prompt.height = 0;
    prompt.targetArea = {&prompt, [&prompt, &spot, areaOf](Bounds& area) {
                           // Without a target the area is a cube of side 1 around the spot.
                           area = prompt.target ? areaOf(*prompt.target)
                                                : Bounds{spot.position() - One / 2, spot.position() + One / 2};
                         }};
  });
}

// ---- choosing

// Wearers of a headset take things with their hands instead.
bool QueltFlatGrab::CanPickUp() {
  return !DeviceManager::IsHeadset() && Multiplayer::InRoom() && Me() && QueltViewer::Eye() && !(*HandsBusy)();
}

void QueltFlatGrab::Available(bool& may) {
  // A finger doesn't point. What it tapped last is meant, as long as it can be reached.
  if (const InteractableFocus& focus = InteractableFocus::Now; DeviceManager::IsMobile() && focus.clicked)
    tapped_ = focus.clicked->Above<RuntimeMadeObject>();
  // A mouse on the label means the labelled thing, whatever lies behind.
  const Node* label = prompt_->IsShowing() ? prompt_->PromptTransform() : nullptr;
  // Holding on to `aimed_` here skips Best; otherwise moving the mouse onto the label could choose
  // a thing behind it and pull the label away from under the pointer.
  const bool isOnLabel = aimed_ && label && label->Get<QueltWorldPrompt>()->Hovered;
  // Besides answering, this call renews the offer. While something is carried the offer is left as
  // it was.
  if (!held_) aimed_ = !CanPickUp() ? nullptr : isOnLabel ? aimed_.Get() : Best();
  const RuntimeMadeObject* about = held_ ? held_.Get() : aimed_.Get();
  may = about;
  if (!may) return;
  prompt_->target = about->node();
  // Beside what one carries, it would cover the place where that belongs.
  prompt_->about = held_ ? QueltInteractable::About::Oneself : QueltInteractable::About::Thing;
  prompt_->SetHint(!(*UsedByClick)(about->node()) ? "" : held_ ? "interact.hint.putWhere" : "interact.hint.takeOrUse");
  if (held_) return;
  NameAimed();
  PlacePrompt(DrawnBox(about->node()));
}

void QueltFlatGrab::NameAimed() {
  std::string name;
  (*CarryRules::Names)(aimed_->node(), name);
  // The text is set again only when the name differs from the last one. Release clears `named_`
  // along with the text, so the comparison stays true to what the prompt shows.
  if (std::exchange(named_, name) == name) return;
  if (name.empty())
    prompt_->SetPrompt("interact.pickUp", "front_hand");
  else
    prompt_->SetPrompt("interact.named", "front_hand", {name});
}

void QueltFlatGrab::Scan() {
  candidates_.clear();
  for (RuntimeMadeObject* element : *RuntimeMadeObject::All) {
    const Node& node = element->node();
    const auto* hold = node.Get<ApiObjectGrabbable>();
    // These conditions change seldom enough for a list; what depends on where the person stands is
    // left to Judge.
    if (hold && hold->MayCarry() && node.shown() && node.Below<Collider>() && !GrowsWhenClicked(node))
      candidates_.emplace_back(element);
  }
}

RuntimeMadeObject* QueltFlatGrab::Best() {
  // A thing that has just appeared can take up to about a second to be offered. One that vanishes
  // in between is caught by the null check in the loop.
  if (Clock::RealTime() >= nextScan_) {
    nextScan_ = Clock::RealTime() + 1;
    Scan();
  }
  constexpr float Sticks = 5;  // degrees
  const Node& eye = *QueltViewer::Eye();
  const Vector3 chest = Me()->position() + Up * ChestHeight;
  RuntimeMadeObject* best = nullptr;
  float least = std::numeric_limits<float>::max();
  for (const Ref<RuntimeMadeObject>& one : candidates_) {
    if (!one || !one->node().shown()) continue;
    // The thing under the pointer is meant, whatever else is ahead.
    if ((tapped_ == one || QueltInteractable::PointedAt(one->node())) && Allowed(*one, chest)) return one.Get();
    const Bounds box = SolidBox(one->node());
    // The thing that is offered already has an advantage, so that it stays while somebody reaches for it.
    const float angle = ViewAngle::To(eye, box.center()) - (one == aimed_ ? Sticks : 0);
    // The limit is measured from the thing's edge, not its middle: half its visible angle is
    // added, so a large thing can be aimed at anywhere on it.
    if (angle > ViewAngle::Half(eye, box) + AimAngle || angle >= least || !Allowed(*one, chest)) continue;
    // Sight is tested last, for a thing that would otherwise win; a hidden one leaves `least` as
    // it was and doesn't displace a visible one.
    if (!QueltSight::Visible(&one->node(), DrawnBox(one->node()))) continue;
    best = one.Get();
    least = angle;
  }
  return best;
}

bool QueltFlatGrab::Allowed(const RuntimeMadeObject& element, Vector3 chest) const {
  return Judge(element, chest) == GrabPolicy::Verdict::Allowed;
}

GrabPolicy::Verdict QueltFlatGrab::Judge(const RuntimeMadeObject& element, Vector3 chest) const {
  const Node& node = element.node();
  const auto* hold = node.Get<ApiObjectGrabbable>();
  const auto* pose = node.Get<QueltNetworkTransform>();
  const QueltElementProps& props = element.Props();
  const Vector3 point = NearestPoint(node, chest);
  // An arm's length is the least radius here, and the reach is never below the radius. Smaller
  // values in the thing's props therefore don't make it harder to take than by an outstretched
  // arm.
  const float away = Distance(point, chest), radius = std::max(props.grabRadius, ArmsLength);
  const float reach = std::max(props.holdFrom, radius);
  // The line of sight is tested just between radius and reach; outside that span the thing is
  // passed on as seen.
  const bool seen = away <= radius || away > reach || QueltSight::Line(QueltViewer::Eye()->position(), point, &node);
  return GrabPolicy::Decide({.grabbable = hold && hold->MayCarry(),
                             .distanceGrabbable = hold && hold->isDistanceGrabbable,
                             .locked = props.locked,
                             .heldByOther = pose && pose->IsHeld() && !pose->HasAuthority(),
                             .grabRadius = radius,
                             .reach = reach},
                            away, seen);
}

// A press on something that could be taken shall not seem to be lost. A finger means it, whatever else is offered.
void QueltFlatGrab::HearPress() {
  using Verdict = GrabPolicy::Verdict;
  const InteractableFocus& focus = InteractableFocus::Now;
  Node* pressed = focus.clicked ? focus.clicked.Get() : focus.beyond.Get();
  // Half a frame of leeway: at 60 frames a second, a use within the last 25 ms counts as having
  // taken this press.
  const bool hasUsed = focus.usedAt > Clock::RealTime() - 1.5 * Clock::RealDelta();
  // A press is heard in the frame after it happened, and just in that one, so one click can't
  // bring up several notices.
  if (focus.clickFrame != Clock::Frame() - 1 || !pressed || hasUsed || held_ || focus.blocked || !CanPickUp()) return;
  RuntimeMadeObject* thing = pressed->Above<RuntimeMadeObject>();
  // What isn't a candidate, or has a use of its own for a click, gets no answer here.
  if (!thing || std::ranges::find(candidates_, thing) == candidates_.end() || ClickableThing(pressed) ||
      (*UsedByClick)(thing->node()))
    return;
  // The same judgement as for the offer, so the notice can't contradict what the prompt would
  // allow.
  const Verdict verdict = Judge(*thing, Me()->position() + Up * ChestHeight);
  if (verdict == Verdict::TooFar || verdict == Verdict::NoDistanceGrab)
    PlayNotice::ShowKey("interact.comeCloser");
  else if (verdict == Verdict::Allowed && DeviceManager::IsMobile())
    Carry(*thing);
}

void QueltFlatGrab::Act() {
  if (held_)
    Release(*Arranging);
  else if (aimed_)
    Carry(*aimed_);
}

// ---- carrying

void QueltFlatGrab::Carry(RuntimeMadeObject& element) {
  static PerRun<bool> hintShown{false};
  // A second thing can't be taken while one is held; that one has to be released first.
  if (held_ || (*CarryRules::Refuses)(element.node())) return;
  held_ = element;
  claimed_ = false;
  askedAt_ = Clock::RealTime();
  const auto* pose = element.node().Get<QueltNetworkTransform>();
  // With authority in hand, or nothing that needs it, carrying starts now. Otherwise OnLateFrame
  // calls Claim when authority arrives, or releases the thing after OwnershipWait.
  if (!pose || pose->HasAuthority())
    Claim();
  else if (auto* hands = element.node().Get<NetworkGrabbing>())
    hands->TransferOwnership();
  prompt_->SetPrompt("interact.drop", "download");
  // Also a mark for OnLateFrame: if the thing vanishes before it is claimed, this flag shows that
  // there is still a hold to clean up.
  prompt_->first = true;
  if (!*Arranging) return;
  CarryTurnButtons::Ensure();
  // The exchange sets the flag and yields the old value, so the hint appears the first time only.
  if (std::exchange(hintShown.Get(), true)) return;
  if (DeviceManager::IsMobile())
    PlayNotice::ShowKey("interact.turn.hint.touch", ToastKind::Info, 5);
  else
    PlayNotice::ShowKeyWith("interact.turn.hint.mouse", ToastKind::Info,
                            {Keyboard::Label(Key::Q), Keyboard::Label(Key::R)});
}

void QueltFlatGrab::Claim() {
  constexpr float Apart = 0.55f, AboveFloor = 0.15f;  // metres
  claimed_ = true;
  Node& thing = held_->node();
  along_.Take(thing);
  if (auto* pose = thing.Get<QueltNetworkTransform>()) {
    pose->MarkDisplaced();
    pose->SetHeld(true);
  } else if (auto* body = thing.Get<Body>()) {
    body->SetKinematic(true);
  }
  const Vector3 half = SolidBox(thing).size() / 2;
  // Measured from the wider half, so that the thing clears the body whichever way it is turned:
  // 0.6 by 0.4 m gives 0.3 + 0.55 = 0.85 m.
  ahead_ = std::max(half.x, half.z) + Apart;
  // The middle rides at chest height unless the thing is too tall for that. One of 4 m rides at
  // 2.15 m, which leaves its lower edge 0.15 m above the feet.
  lift_ = std::max(ChestHeight, half.y + AboveFloor);
  // Kept relative to the heading, so that the thing shows the same side to its carrier when they
  // turn around.
  turned_ = Heading().Inverse() * thing.rotation();
  // Otherwise the thing would push against the very person who carries it.
  IgnoreMe(true);
}

void QueltFlatGrab::IgnoreMe(bool ignore) {
  // Works on `held_`, so Release has to call it before that reference is cleared, or the colliders
  // would go on ignoring each other.
  if (!held_ || !Me()) return;
  for (Collider* part : held_->node().AllBelow<Collider>()) {
    for (Collider* mine : Me()->AllBelow<Collider>()) part->Ignore(*mine, ignore);
  }
}

void QueltFlatGrab::OnLateFrame() {
  if (!held_) {
    if (claimed_ || (prompt_ && prompt_->first)) Release(false);  // it has gone meanwhile
    return;
  }
  if (!held_->node().shown() || !Multiplayer::InRoom() || !Me() || (*HandsBusy)()) return Release(false);
  const auto* pose = held_->node().Get<QueltNetworkTransform>();
  // Nothing moves before the claim: the thing stays in its place while we wait for authority.
  if (!claimed_) {
    if (!pose || pose->HasAuthority()) {
      Claim();
    } else if (Clock::RealTime() - askedAt_ > OwnershipWait) {
      QueltToasts::ShowKey("edit.authority.not_yours", ToastKind::Warning);
      Release(false);
    }
    return;
  }
  if (pose && !pose->HasAuthority()) return Release(false);  // somebody who keeps order has taken it
  if (*Arranging && !DeviceManager::IsMobile()) TurnFromKeys();
  Follow();
}

void QueltFlatGrab::Follow() {
  constexpr float Rate = 14;  // a second
  Node& thing = held_->node();
  const Quaternion heading = Heading();
  // The origin of a thing may lie at its foot or a corner; this shift brings the middle of its box
  // to the goal instead.
  const Vector3 toMiddle = SolidBox(thing).center() - thing.position();
  const Vector3 goal = Me()->position() + heading * Forward * ahead_ + Up * lift_ - toMiddle;
  // The exponential makes the glide the same at different frame rates: at 60 frames a second about
  // 21 percent of the way per frame, at 30 about 37, which is what two of the shorter steps add up
  // to.
  const float share = std::clamp(1 - std::exp(-Rate * Clock::Delta()), 0.f, 1.f);
  thing.SetPosition(Lerp(thing.position(), goal, share));
  thing.SetRotation(Slerp(thing.rotation(), heading * turned_, share));
  along_.Follow(thing);
  PlacePrompt(DrawnBox(thing));
}

void QueltFlatGrab::Turn(int steps) {
  // Multiplied from the left, the step turns the thing around the upright axis, however it is
  // tilted. Follow then eases towards the new turn.
  if (held_ && claimed_ && steps) turned_ = Quaternion::Around(Up, static_cast<float>(steps) * TurnStep) * turned_;
}

bool QueltFlatGrab::WheelTurns() {
  // A locked cursor can't be over the interface, so the place of the pointer matters only when it
  // is free.
  return !Quelt::UI::QueltPopup::IsOpen() && !QueltWorldClicks::Blocked() &&
         (Cursor::Locked() || !Quelt::Editing::EditPointerOverUi::Chrome(Mouse::Pointer()));
}

void QueltFlatGrab::TurnFromKeys() {
  constexpr double WheelEvery = 0.09, HoldFor = 0.4, RepeatEvery = 0.12;  // seconds
  if (Quelt::Editing::EditTypingFocus::Active() || Quelt::UI::QueltPopup::IsOpen() || QueltWorldClicks::Blocked())
    return;
  const double now = Clock::RealTime();
  // One step per 0.09 seconds at most, whatever the amount scrolled, so that a fast wheel doesn't
  // spin the thing.
  if (const Mouse* mouse = Mouse::Current();
      mouse && std::abs(mouse->scroll().y) > 0.01f && now - wheelAt_ > WheelEvery && WheelTurns()) {
    wheelAt_ = now;
    Turn(mouse->scroll().y > 0 ? -1 : 1);
  }
  // Q wins when both keys are down.
  const int way = Keyboard::Held(Key::Q) ? -1 : Keyboard::Held(Key::R) ? 1 : 0;
  if (!way) {
    keySince_ = -1;
  } else if (Keyboard::WentDown(Key::Q) || Keyboard::WentDown(Key::R)) {
    // The first step comes at once, the next after more than 0.4 seconds of holding, and further
    // ones at least 0.12 seconds apart.
    keySince_ = keyAt_ = now;
    Turn(way);
  } else if (keySince_ >= 0 && now - keySince_ > HoldFor && now - keyAt_ > RepeatEvery) {
    keyAt_ = now;
    Turn(way);
  }
}

// ---- letting go

bool QueltFlatGrab::Passes(const Collider& collider) const {
  const Node& node = collider.node();
  // Neither the carried thing, what comes along with it, nor a person counts as a wall or as
  // ground to stand on.
  return Carries(node) || node.Above<PlayerNetworkSetup>();
}

std::optional<Vector3> QueltFlatGrab::Wall(Vector3 from, Vector3 to) const {
  Physics::Hit hits[16];
  const size_t count =
      Physics::CastAll({from, to - from}, hits, Distance(from, to), {.triggers = Physics::Filter::Pass});
  std::optional<Vector3> wall;
  for (const Physics::Hit& hit : std::span(hits, count)) {
    // The hits are compared by distance, so the result doesn't depend on the order in which they
    // come.
    if (!Passes(*hit.collider) && (!wall || Distance(hit.point, from) < Distance(*wall, from))) wall = hit.point;
  }
  return wall;
}

void QueltFlatGrab::Release(bool setDown) {
  if (held_ && claimed_ && Me()) {
    Node& thing = held_->node();
    const Bounds box = SolidBox(thing);
    const Vector3 chest = Me()->position() + Up * ChestHeight, middle = box.center(), half = box.size() / 2;
    // A thing that was carried through a wall comes back to the near side.
    if (const auto wall = Distance(chest, middle) > 0.05f ? Wall(chest, middle) : std::nullopt) {
      // From the wall towards the chest by the wider half and 5 cm: a thing 0.6 m wide ends with
      // its middle 0.35 m before the wall.
      const Vector3 back = (chest - middle).Unit() * (std::max(half.x, half.z) + 0.05f);
      thing.SetPosition(thing.position() + *wall + back - middle);
    }
    auto* pose = thing.Get<QueltNetworkTransform>();
    // If a rule has already put the thing somewhere, setting it down as well would move it away
    // again.
    const bool isAway = (!pose || pose->HasAuthority()) && (*CarryRules::PutAway)(thing);
    if (setDown && !isAway) SetDown();
    // From here the order matters: companions follow to the final place, collisions come back
    // while `held_` is still set, and the held mark is dropped last.
    along_.Follow(thing);
    IgnoreMe(false);
    if (pose && pose->HasAuthority()) pose->SetHeld(false);
  }
  // This part also runs when the thing has gone or was never claimed, so the state is clean for
  // the next Carry.
  along_.LetGo();
  held_ = nullptr;
  claimed_ = false;
  if (!prompt_) return;
  prompt_->first = false;
  named_.clear();
  prompt_->SetPrompt("interact.pickUp", "front_hand");
}

std::optional<float> QueltFlatGrab::SurfaceUnder(const Bounds& box, Vector3 offset) const {
  constexpr float Deepest = 3, Thin = 0.02f, Steepest = 0.7f;
  const Vector3 size = box.size();
  // A plate a good deal smaller than the thing: it doesn't slip into narrow gaps as a ray would,
  // nor catch on what stands just beside the thing.
  const Vector3 plate{std::max(Thin, 0.3f * size.x), Thin, std::max(Thin, 0.3f * size.z)};
  std::optional<float> height;
  // One surface after the other, from above: other things are none.
  Vector3 from = box.center() + offset;
  float left = Deepest;
  for (int i = 0; i < 16 && left > 0; ++i) {
    Physics::Hit hit;
    if (!Physics::SweepBox(from, plate, {}, -Up, hit, left, {.triggers = Physics::Filter::Pass})) break;
    // A distance of 0 means that the sweep began inside something, which is no surface to stand
    // on. A normal of 0.7 upwards allows slopes up to about 45 degrees.
    if (hit.distance > 0 && hit.normal.y >= Steepest && !Passes(*hit.collider) &&
        !hit.collider->node().Above<RuntimeMadeObject>()) {
      height = hit.point.y;
      break;
    }
    // Goes on 4 cm below the rejected surface, so that the next sweep doesn't meet it again. A hit
    // at 0.5 m leaves 2.46 of the 3 m.
    const float step = hit.distance + Thin * 2;
    from = from - Up * step;
    left -= step;
  }
  return height;
}

void QueltFlatGrab::SetDown() {
  constexpr float FirstStep = 0.15f, Farthest = 0.91f, HigherThanFloor = 0.3f, Gap = 0.003f;
  Node& thing = held_->node();
  const Quaternion heading = Heading();
  // Follow only eases towards this turn, so it is completed first; the box measured next then fits
  // the way the thing will stand.
  thing.SetRotation(heading * turned_);
  const Bounds box = SolidBox(thing);
  const Vector3 ahead = heading * Forward, middle = box.center(), half = box.size() / 2;
  // Whatever lies less than 0.3 m above the feet counts as floor, and a higher surface as a table.
  const float floor = Me()->position().y + HigherThanFloor;
  std::optional<float> ground = SurfaceUnder(box, {});
  Vector3 offset;
  // Only the floor lies below: perhaps there is a table ahead.
  for (float step = FirstStep; (!ground || *ground < floor) && step <= Farthest; step += FirstStep) {
    // The steps run from 0.15 to 0.9 m; the limit of 0.91 leaves room for rounding in the sum. A
    // wall ends the search, so nothing is set down behind it.
    if (Wall(middle, middle + ahead * step)) break;
    const std::optional<float> table = SurfaceUnder(box, ahead * step);
    if (!table || *table < floor) continue;
    // Far enough for the whole thing to stand past the edge: half a width of 0.2 and a table met
    // at 0.45 give 0.7 m.
    const float whole = std::max(half.x, half.z) + step + 0.05f;
    const std::optional<float> behind = SurfaceUnder(box, ahead * whole);
    // The farther place is used if the surface there is level with the first within 2 cm and no
    // wall is in between; otherwise the thing stands at the step where the table was met.
    const bool fits = behind && std::abs(*behind - *table) < 0.02f && !Wall(middle, middle + ahead * whole);
    offset = ahead * (fits ? whole : step);
    ground = table;
  }
  // With no surface within 3 m the thing keeps its place and only its turn has changed.
  if (!ground) return;
  // Brings the lower edge 3 mm above the ground. With the middle at 1.2, half a height of 0.2 and
  // ground at 0.75, the shift is -0.247, and the edge goes from 1.0 to 0.753.
  thing.SetPosition(thing.position() + offset + Up * (half.y - middle.y + *ground + Gap));
  if (auto* body = thing.Get<Body>(); body && !body->kinematic()) {
    // Speed left over from being carried would otherwise throw the thing off the place just found.
    body->SetVelocity({});
    body->SetSpin({});
  }
}

// ---- its prompt

// Beside the thing, in front of it, and on the side where it covers less.
void QueltFlatGrab::PlacePrompt(const Bounds& box) {
  const Node* eye = QueltViewer::Eye();
  const Vector3 middle = box.center(), half = box.size() / 2, from = eye ? eye->position() : middle - Forward * 3;
  const float base = Me() ? Me()->position().y : box.min.y;
  // 0.2 m above the top of the thing, or above eye level if that is lower, but at least 0.5 m
  // above the feet, so that the label of a flat thing doesn't lie on the floor.
  const float height = std::max(std::min(box.max.y, from.y) + 0.2f, base + 0.5f);
  const Vector3 flat = AlongGround(from - middle);
  const Vector3 towards = HeadingOf(flat, -Forward), side = Cross(towards, Up);
  const float away = flat.Length(), width = QueltWorldPrompt::WidthAt(Distance(from, middle));
  // Half the width of the box as seen from the eye. For halves of 1 and 0.5 seen across the
  // corner, that is 0.71 * 1.5, about 1.06.
  const float span = std::abs(side.x) * half.x + std::abs(side.z) * half.z;
  // The label of a thing right before the eyes stands behind it: nearer, it would fill the screen.
  const float nearer =
      std::min(std::clamp(0.35f + 0.12f * away, 0.35f, 1.5f), away - QueltWorldPrompt::ReadingDistance / 4);
  const float way = nearer / std::max(away, 0.3f);  // towards the eye; there, all looks larger
  // Beside a small thing, the offset shrinks as the label comes nearer the eye, where the same
  // distance looks larger. On a wide one the label stays before its face: a span of 2 seen from 3
  // m gives the lesser of 1.55 and 1.0.
  const float out = span > 0.8f ? std::min(span - 0.45f, 0.2f * away + 0.4f) : (span + width / 2 + 0.08f) * (1 - way);
  Vector3 at = middle + towards * 100;
  at.y = height;
  // Starting from a point 100 m towards the eye, the nearest point of the box lies on the side
  // that faces the viewer.
  at = NearestIn(box, at) + towards * nearer;
  // Seen from above, as on a bench, the label stands above the thing, not over things before it.
  at.y = std::max(height, Lerp(std::min(box.max.y, from.y), from.y, way) + 0.15f * width);
  // The last side goes in with the two places to choose from, and the result is kept for the next
  // frame; its sign decides to which side the offset goes.
  side_ = QueltGrowPrompt::LabelSide(at + side * out, at - side * out, width, side_);
  spot_->SetPosition(at + side * (out * side_));
}
