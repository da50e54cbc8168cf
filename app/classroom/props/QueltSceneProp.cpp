/*
 * Lets people take, carry, throw, push and use a thing, and keeps it in step between the devices
 * in a room. Taking it ends in Claim, which asks for ownership and stops the physics. OnLateFrame
 * then carries it or records the hand's trail, until LetGo gives it back to the physics. Write and
 * Read pass on pose, velocity and holder: the device with Authority simulates, the others follow
 * what they heard. For a short grace after a throw or push this device keeps deciding, whatever
 * arrives.
 */
#include "app/classroom/props/QueltSceneProp.h"

#include "app/classroom/props/PropFlight.h"
#include "app/classroom/props/QueltHoop.h"
#include "app/classroom/props/SittingBtn.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/network/Multiplayer.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltGrowPrompt.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/carrying/OnPalm.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "base/AlongGround.h"
#include "engine/animation/Animator.h"
#include "engine/input/Fingers.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/physics/Mover.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"

using Quelt::UI::PlayNotice, Quelt::UI::ToastKind;

namespace {

constexpr float OnPalmDeep = 0.06f;   // metres of a thing that lie on the palm
constexpr float WidestHands = 0.15f;  // metres of each from the middle
constexpr double Grace = 0.6;  // seconds in which what one has just thrown or taken is one's own, whatever is heard
constexpr Physics::Filter Walls{Physics::Filter::Usual, Physics::Filter::Pass};

Node* Me() {
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  return me ? &me->node() : nullptr;
}
// Only the turn around the upright axis counts. Me() must not be null, so callers check that
// first.
Quaternion Heading() { return Quaternion::Around(Up, Me()->rotation().ToEuler().y); }
// The share of the remaining way to cover in this frame, the same at any frame rate. At rate 14,
// one frame of 1/30 second covers 0.37, just as two of 1/60 do with 0.21 each time.
float Soon(float rate) { return Clamp01(1 - std::exp(-rate * Clock::Delta())); }

bool IsPerson(const Collider& collider) {
  const QueltXRRig* rig = QueltXRRig::Current.Get();
  return collider.node().Above<PlayerNetworkSetup>() || (rig && collider.node().IsBelow(rig->node()));
}

}  // namespace

// ---- what it is

void QueltSceneProp::OnCreate() {
  if (auto* body = node().Get<Body>()) body_ = *body;
  for (Collider* collider : node().AllBelow<Collider>(false)) own_.emplace_back(collider);
  // The place where it starts is its home, and also what Read and Follow fall back on before
  // anything is heard.
  heard_.position = home_ = node().position();
  heard_.rotation = homeTurn_ = node().rotation();
  const Vector3 half = Area().size() / 2;
  radius_ = std::max({half.x, half.y, half.z, 0.05f});
  if (auto* view = node().Get<NetView>()) UseView(*view);
}

void QueltSceneProp::OnStart() {
  if (DeviceManager::IsHeadset()) {
    // In a headset there is no prompt; a tool gets a grip at its middle, other kinds need nothing
    // here.
    if (kind != Tool) return;
    Node& grip = node().AddChild("PropGrip");
    grip.SetPosition(Area().center());
    grip_ = grip;
    return;
  }
  // The spot hangs beside the thing rather than below it where there is a parent, so it doesn't
  // turn or tumble along.
  spot_ = node().parent() ? node().parent()->AddChild("PropPromptSpot") : node().AddChild("PropPromptSpot");
  prompt_ = node().Add<QueltInteractable>([this](QueltInteractable& use) {
    use.distance = reach;
    use.anchor = spot_;
    use.height = 0;
    use.target = node();
    use.available = {this, [this](bool& may) { may = Offered(); }};
    use.Interacted.Listen(this, &QueltSceneProp::Pressed);
  });
  ShowPrompt();
}

Bounds QueltSceneProp::Area() const {
  Bounds area;
  for (const Ref<Collider>& one : own_) {
    // Triggers and colliders that are off don't count towards the size. With no solid one left the
    // drawn parts decide, and without those a single point at the node, so callers don't get empty
    // bounds.
    if (one && one->ActiveAndEnabled() && !one->trigger()) area.Add(one->bounds());
  }
  if (area.Empty()) {
    for (const Renderer* drawn : node().AllBelow<Renderer>()) area.Add(drawn->WorldBounds());
  }
  return area.Empty() ? Bounds{node().position(), node().position()} : area;
}

// Outside a room the actor is -1, not 0, because 0 in holder_ means that nobody holds it.
int32_t QueltSceneProp::OwnActor() const { return Multiplayer::InRoom() ? Multiplayer::Client().me().actor : -1; }

bool QueltSceneProp::Held() const {
  // In a room, somebody else's hold counts only while that person is present and active, so a
  // thing isn't blocked by one who has left.
  if (!holder_ || heldHere_ || !Multiplayer::InRoom()) return holder_ != 0;
  const RoomPlayer* player = Multiplayer::Client().room()->Find(holder_);
  return player && !player->inactive;
}

bool QueltSceneProp::Authority() const {
  // The last condition bridges the time until the room confirms the new owner: for 0.6 seconds
  // after a throw or push this device already simulates.
  return heldHere_ || !view_ || !Multiplayer::InRoom() || view_->IsMine() || Clock::RealTime() - pushedAt_ < Grace;
}

bool QueltSceneProp::IsOnItsWay() const {
  constexpr float TooFast = 1;  // metres a second
  // Where another device decides, the body here is kinematic, so the speed last heard is used
  // instead of the body's own.
  const Vector3 velocity = !Authority()                   ? heard_.velocity
                           : body_ && !body_->kinematic() ? body_->velocity()
                                                          : Vector3{};
  return velocity.Length() > TooFast;
}

// ---- taking it

bool QueltSceneProp::Offered() const {
  // What is held here stays offered, as the same prompt then throws or drops it.
  if (heldHere_) return true;
  if (Held() || IsOnItsWay() || QueltFlatGrab::Held() || Carried || !Multiplayer::InRoom() || !Me() ||
      EditMode::IsOn() || (SittingBtn::Instance && SittingBtn::Instance->isSitting()))
    return false;
  bool may = true;
  // Listeners may still refuse; they are asked last, when everything else allows it.
  available(may);
  return may;
}

void QueltSceneProp::Pressed() {
  if (!heldHere_)
    TakeInFront();
  else if (kind == Throwable)
    Throw();
  else
    LetGo({}, true);
}

void QueltSceneProp::Claim() {
  heldHere_ = true;
  holder_ = OwnActor();
  // From here LostHold waits out the grace before it takes missing ownership for a lost thing.
  claimedAt_ = Clock::RealTime();
  Carried = this;
  if (view_ && Multiplayer::InRoom() && !view_->IsMine()) view_->view().GiveTo(OwnActor());
  if (body_) {
    body_->SetKinematic(true);
    // Claimed again while it is held, for instance by the other hand, the locks are already
    // cleared; saving them a second time would lose the real ones.
    if (!locks_) locks_ = body_->locks();
    body_->SetLocks(0);
  }
  IgnoreAvatar(true);
  Taken();
}

void QueltSceneProp::TakeInFront() {
  constexpr float Apart = 0.55f, RollHeight = 0.75f;  // metres
  if (!Me()) return;
  inHand_ = false;
  Claim();
  const Vector3 half = Area().size() / 2;
  const float deep = std::max(half.x, half.z);
  // Measured to the middle: a ball of radius 0.12 is held 0.67 ahead. On the palm it comes closer,
  // so that 0.06 of it lies on the hand.
  holdDistance_ = onPalm ? deep + OnPalm::Ahead - OnPalmDeep : deep + Apart;
  holdAside_ = onPalm ? OnPalm::Aside : 0;
  holdLift_ = onPalm ? OnPalm::Height + half.y : rollFromFloor ? RollHeight : ChestHeight;
  // The turn is kept relative to the person's heading, and Carry multiplies the current heading
  // back in. So it looks the same from the front wherever they turn.
  turned_ = onPalm.value_or(Heading().Inverse() * node().rotation());
  ShowPrompt();
  if (!useHintKey.empty())
    PlayNotice::ShowKey(useHintKey + (DeviceManager::IsMobile() ? ".touch" : ".mouse"), ToastKind::Info, 4);
}

// A thrown thing doesn't hit the person who threw it.
void QueltSceneProp::IgnoreAvatar(bool ignore) {
  if (ignore) {
    // The list is kept until the ignoring ends, so that the same pairs are undone even if the
    // avatar has changed meanwhile. Once it is empty, OnStep has nothing left to undo.
    avatar_.clear();
    if (Me()) {
      for (Collider* one : Me()->AllBelow<Collider>()) avatar_.emplace_back(one);
    }
    if (const QueltXRRig* rig = QueltXRRig::Current.Get(); rig && rig->Body()) avatar_.emplace_back(rig->Body());
  }
  for (const Ref<Collider>& mine : own_) {
    for (const Ref<Collider>& person : avatar_) {
      if (mine && person) mine->Ignore(*person, ignore);
    }
  }
  if (!ignore) avatar_.clear();
}

// ---- carrying it

bool QueltSceneProp::LostHold() const {
  if (!Me() || !Multiplayer::InRoom()) return true;
  // Somebody else has taken it at the same time, and the room has told who was last.
  return view_ && !view_->IsMine() && Clock::RealTime() - claimedAt_ > Grace;
}

void QueltSceneProp::OnLateFrame() {
  // Not held here: if somebody else holds it, only their avatar's arms are posed, and the thing
  // itself is moved by Follow.
  if (!heldHere_) {
    if (Held()) ReachOut();
    return PlacePrompt();
  }
  if (LostHold()) return ForceRelease();
  if (inHand_) {
    // The newest sample stands in front and the oldest drops out at the end; HandSpeed relies on
    // this order.
    std::shift_right(trail_.begin(), trail_.end(), 1);
    trail_.front() = {node().position(), Clock::RealTime()};
    trailCount_ = std::min(trailCount_ + 1, trail_.size());
    return;
  }
  if (EditMode::IsOn() || (SittingBtn::Instance && SittingBtn::Instance->isSitting())) return LetGo({}, false);
  // The thing moves before the hands do, as ReachOut places them by where it is now.
  Carry();
  ReachOut();
  if (kind == Tool && PressedInRoom()) Used();
}

// Everybody sees the hand on which it lies, or both before the chest.
void QueltSceneProp::ReachOut() const {
  const RoomPlayer* who = Multiplayer::InRoom() ? Multiplayer::Client().room()->Find(holder_) : nullptr;
  const PlayerNetworkSetup* holder = who ? AvatarOf(who) : nullptr;
  const auto* body = holder ? holder->node().Get<Animator>() : nullptr;
  if (!body || !body->IsHuman()) return;
  const Quaternion heading = Quaternion::Around(Up, holder->node().rotation().ToEuler().y);
  const Bounds area = Area();
  const Vector3 half = area.size() / 2, ahead = heading * Forward;
  // The point under its near edge, 0.06 inwards, where a hand carries it from below.
  const Vector3 foot = area.center() - Up * half.y - ahead * (std::max(half.x, half.z) - OnPalmDeep);
  if (onPalm) return OnPalm::Carry(*body, false, foot, ahead);
  constexpr float Beside = 0.15f;  // metres; in a headset's hand it may be anywhere
  if (std::abs(Dot(area.center() - holder->node().position(), heading * Right)) > Beside) return;
  // Each hand goes to the edge of the thing, but no further than 0.15 from the middle, so a wide
  // box doesn't spread the arms.
  const Vector3 apart = heading * Right * std::min(half.x, WidestHands);
  OnPalm::Carry(*body, false, foot + apart, ahead);
  OnPalm::Carry(*body, true, foot - apart, ahead);
}

// Who sees with their own eyes, as with a wall behind them, sees it at the lower edge of the picture.
float QueltSceneProp::HoldHeight() const {
  constexpr float Own = 0.8f, Below = 0.52f;  // metres around one's own head; for each metre ahead
  const Node* eye = QueltViewer::Eye();
  const Vector3 from = eye ? eye->position() - Me()->position() : Vector3{};
  // An eye within 0.8 of the avatar along the ground counts as its own. With the eye 1.6 up and
  // the thing 0.67 ahead, it is held at 1.6 - 0.35 = 1.25, unless holdLift_ is higher.
  return eye && AlongGround(from).Length() < Own ? std::max(holdLift_, from.y - Below * holdDistance_) : holdLift_;
}

void QueltSceneProp::Carry() {
  constexpr float Rate = 14;
  const Quaternion heading = Heading();
  // The node's origin may lie anywhere in the thing, so this difference is taken off the goal to
  // bring its middle there.
  const Vector3 toMiddle = Area().center() - node().position();
  const Vector3 goal =
      Me()->position() + heading * Vector3{holdAside_, 0, holdDistance_} + Up * HoldHeight() - toMiddle;
  node().SetPosition(Lerp(node().position(), goal, Soon(Rate)));
  node().SetRotation(Slerp(node().rotation(), heading * turned_, Soon(Rate)));
  PlacePrompt();
  if (!aimWithView || rollFromFloor) return;
  // Made when first needed and kept; LetGo and OnDisable only hide it.
  if (!flight_) {
    Node* parent = node().parent();
    flight_ = (parent ? parent->AddChild("PropFlight") : node().AddChild("PropFlight")).Add<PropFlight>();
  }
  const Vector3 middle = Area().center();
  // Uses the same function as Throw, so the line shows the way it will take from here. Its own
  // colliders and people don't end the line.
  flight_->Show(middle, AimedThrow(middle),
                [this](const Collider& one) { return one.node().IsBelow(node()) || IsPerson(one); });
}

// ---- letting it go

Vector3 QueltSceneProp::AimedThrow(Vector3 from) const {
  constexpr float LooksAt = 18, SeesTo = 40, Nearest = 0.5f, Capture = 0.6f, Short = 0.3f;
  const Node* eye = QueltViewer::Eye();
  // Without an eye there is nothing to aim with, and the fixed speeds forward and up are used.
  if (!eye) return (Me() ? Me()->forward() : Forward) * throwSpeed + Up * throwUp;
  const Ray sight{eye->position(), eye->forward()};
  // Where nothing is seen within 40, the target is a point 18 ahead. Hits nearer than 0.5 are
  // skipped.
  Vector3 target = sight.At(LooksAt);
  Physics::Hit hits[16];
  const size_t count = Physics::CastAll(sight, hits, SeesTo, Walls);
  const Physics::Hit* seen = PropFlight::Nearest(
      {hits, count}, [this](const Collider& one) { return one.node().IsBelow(node()) || IsPerson(one); }, Nearest);
  if (seen) target = seen->point;
  // A hoop close to the line of sight replaces the target, even when a wall was seen. Otherwise
  // Snap leaves the target as it is.
  const bool hoop = QueltHoop::Snap(sight, Capture, target);
  // Solve divides by the distance along the ground, so a target almost straight above or below
  // gets a short lob at 45 degrees instead.
  if (AlongGround(target - from).Length() < Short)
    return (AlongGround(sight.direction).Unit() + Up) * (throwSpeed * 0.5f);
  return PropFlight::Solve(from, target, hoop ? hoopEntry : throwLift, maxThrowSpeed);
}

Vector3 QueltSceneProp::OnFloorAhead(Vector3 direction) const {
  // With a radius of 0.11 this is 0.71 ahead and 0.14 up. The ray starts 0.5 higher and reaches 2
  // down, so a step up or down is found too.
  const Vector3 place = Me()->position() + direction * (radius_ + 0.6f) + Up * (radius_ + 0.03f);
  Physics::Hit hits[16];
  const size_t count = Physics::CastAll({place + Up * 0.5f, -Up}, hits, 2, Walls);
  const Physics::Hit* floor =
      PropFlight::Nearest({hits, count}, [this](const Collider& one) { return one.node().IsBelow(node()); });
  // It starts 0.02 above the floor that was found, so that it doesn't begin inside it; without a
  // floor the place itself is used.
  return floor ? Vector3{place.x, floor->point.y + radius_ + 0.02f, place.z} : place;
}

// Whoever stands close to a wall holds it within that, or behind it: it leaves from this side.
void QueltSceneProp::StayBeforeWalls() {
  constexpr float Apart = 0.02f;  // metres
  if (inHand_ || !Me()) return;
  const Bounds area = Area();
  const Vector3 half = area.size() / 2, from = Me()->position() + Up * ChestHeight, way = area.center() - from;
  // The ray goes past the middle by the largest half side and a little more, so a wall that only
  // the far side touches is met as well.
  const float round = std::max({half.x, half.y, half.z}) + Apart, reach = way.Length() + round;
  Physics::Hit hits[16];
  const size_t count = Physics::CastAll({from, way.Unit()}, hits, reach, Walls);
  const Physics::Hit* wall = PropFlight::Nearest(
      {hits, count}, [this](const Collider& one) { return one.node().IsBelow(node()) || IsPerson(one); });
  // The factor is negative and pulls it back. With the middle at 0.67 and a half side of 0.12 the
  // reach is 0.81; a wall at 0.60 moves it by -0.21, so the middle ends 0.14 before the wall.
  // Called again by LetGo, it finds almost nothing left to correct.
  if (wall) node().SetPosition(node().position() + way.Unit() * (wall->distance - reach));
}

void QueltSceneProp::Throw() {
  if (!Me()) return LetGo({}, true);
  StayBeforeWalls();
  // The walls came first because the way is solved from where the thing really leaves.
  if (aimWithView && !rollFromFloor) return LetGo(AimedThrow(Area().center()), true);
  // The direction of the eyes counts: the avatar may still be turned to where it last walked.
  const Node* eye = QueltViewer::Eye();
  Vector3 direction = eye ? HeadingOf(eye->rotation()) : Heading() * Forward;
  // A rolled thing is put on the floor before aim is asked, as aim starts from its position.
  if (rollFromFloor) node().SetPosition(OnFloorAhead(direction));
  if (aim) direction = aim(node().position(), direction);
  LetGo(direction * throwForward + Up * throwUp, true);
}

void QueltSceneProp::LetGo(Vector3 velocity, bool setVelocity) {
  constexpr double PassesFor = 0.4;  // seconds
  // Letting go twice does nothing the second time; OnDisable and ForceRelease rely on that.
  if (!heldHere_) return;
  // Has to come before inHand_ is cleared below: in a headset's hand the thing is not moved.
  StayBeforeWalls();
  heldHere_ = inHand_ = false;
  holder_ = 0;
  trailCount_ = 0;
  // Starts the grace in which this device decides and ignores what it hears, and holds off pushes
  // for a moment.
  pushedAt_ = touchedAt_ = Clock::RealTime();
  ignoreUntil_ = pushedAt_ + PassesFor;
  if (Carried == this) Carried = static_cast<QueltSceneProp*>(nullptr);
  if (flight_) flight_->Hide();
  if (body_) {
    // A thrown thing rolls freely from now on.
    if (kind == Tool && locks_) body_->SetLocks(*locks_);
    locks_.reset();
    // The body has to be free again before it is given a velocity.
    body_->SetKinematic(false);
    if (setVelocity) {
      body_->SetVelocity(velocity);
      body_->SetSpin({});
    }
  }
  ShowPrompt();
  Released(body_ ? body_->velocity() : velocity);
}

void QueltSceneProp::ForceRelease() {
  // The headset's hand lets go first. If that has already led to LetGo, the call below returns at
  // once.
  if (inHand_) HandHeld::Release(node());
  LetGo({}, true);
}

void QueltSceneProp::PutAt(Vector3 position, Quaternion rotation) {
  ForceRelease();
  // LetGo clears only a hold of this device; this also ends one by somebody else.
  holder_ = 0;
  heard_ = {position, {}, rotation};  // what was heard before is over
  node().SetPosition(position);
  node().SetRotation(rotation);
  if (body_) {
    body_->SetVelocity({});
    body_->SetSpin({});
  }
}

void QueltSceneProp::AllHome() {
  for (QueltSceneProp* prop : Scenes::Active().top().AllBelow<QueltSceneProp>()) {
    if (!prop->ActiveAndEnabled()) continue;  // a game has it where it is
    prop->PutAt(prop->home_, prop->homeTurn_);
    // LetGo sets this only for a thing that was held here. Without it, a late message from the
    // former owner would pull the others away from home again.
    prop->pushedAt_ = Clock::RealTime();
    if (prop->view_ && Multiplayer::InRoom() && !prop->view_->IsMine()) prop->view_->view().GiveTo(prop->OwnActor());
  }
}

void QueltSceneProp::OnDisable() {
  LetGo({}, false);
  if (flight_) flight_->Hide();
}

// ---- in a headset's hand

bool QueltSceneProp::MayTake() {
  // Held here already, it may pass to the other hand without asking the listeners.
  if (heldHere_) return true;
  bool may = !Held() && ActiveAndEnabled();
  available(may);
  return may;
}

void QueltSceneProp::OnTaken(Hand) {
  inHand_ = true;
  Claim();
}

// A tool drops straight down, while other things keep the speed of the hand.
void QueltSceneProp::OnLetGo() { LetGo(kind == Tool ? Vector3{} : HandSpeed(), true); }

void QueltSceneProp::OnTrigger() {
  if (kind == Tool) Used();
}

// Over a tenth of a second, as single frames are too uneven.
Vector3 QueltSceneProp::HandSpeed() const {
  constexpr double Over = 0.1, Least = 0.001;
  if (trailCount_ < 2) return {};
  size_t from = 1;
  while (from + 1 < trailCount_ && trail_[0].at - trail_[from].at < Over) ++from;
  // The loop above has stopped at the first sample at least 0.1 seconds old, or at the oldest one.
  // With samples 0.03 apart that is the fourth before the newest: 0.24 metres in 0.12 seconds make
  // 2 metres a second, times handBoost.
  const double time = trail_[0].at - trail_[from].at;
  return time > Least ? (trail_[0].position - trail_[from].position) / static_cast<float>(time) * handBoost : Vector3{};
}

// ---- pushing it

void QueltSceneProp::Push(Vector3 velocity) {
  constexpr double Every = 0.15;  // seconds
  const double now = Clock::RealTime();
  // LetGo sets touchedAt_ too, so walking into a thing just thrown doesn't push it within the
  // first 0.15 seconds.
  if (!pushable || Held() || !body_ || now - touchedAt_ < Every) return;
  touchedAt_ = pushedAt_ = now;
  if (view_ && Multiplayer::InRoom() && !view_->IsMine()) view_->view().GiveTo(OwnActor());
  body_->SetKinematic(false);
  const Vector3 flat = AlongGround(velocity), along = flat.Unit(), moves = body_->velocity();
  // A push never slows it down: one of 2 changes nothing on a ball that already rolls that way at
  // 3. Upwards the larger of both speeds stays.
  if (flat.Length() > Dot(moves, along)) body_->SetVelocity({velocity.x, std::max(velocity.y, moves.y), velocity.z});
}

void QueltPropPusher::OnCreate() {
  auto* mover = node().Get<Mover>();
  if (!mover) return;
  mover->bumped.Listen(this, [mover](const Mover::Bump& bump) {
    constexpr float Harder = 1.35f, Least = 1.6f, Lifts = 0.4f;
    auto* prop = bump.body ? bump.body->node().Get<QueltSceneProp>() : nullptr;
    const Vector3 way = AlongGround(bump.direction);
    // A bump from nearly straight above or below has no direction along the ground, and so pushes
    // nothing.
    if (!prop || !prop->pushable || way.LengthSquared() < 0.0001f) return;
    // Walking at 2 pushes with 2.7; at 1 the product of 1.35 is too little and 1.6 is used.
    prop->Push(way.Unit() * std::max(Harder * AlongGround(mover->velocity()).Length(), Least) + Up * Lifts);
  });
}

// ---- together with the room

void QueltSceneProp::UseView(NetView& view) {
  // Only the first view counts; a second call would listen to the same events twice.
  if (view_) return;
  view_ = view;
  view.view().SetTaking(RoomView::Taking::Free);
  view.view().Writing.Listen(this, &QueltSceneProp::Write);
  view.view().Reading.Listen(this, &QueltSceneProp::Read);
  // Things at rest aren't told again: a device that has just built the space asks where they lie.
  view.view().calls.Add("RPC_AskProp", this, &QueltSceneProp::RPC_AskProp);
  if (Multiplayer::InRoom()) view.view().Call(CallTo::Others, "RPC_AskProp");
}

void QueltSceneProp::Write(RoomList& values) {
  // Read takes the first four values in this order, so both have to change together.
  values.emplace_back(node().position());
  values.emplace_back(node().rotation());
  values.emplace_back(body_ && !body_->kinematic() ? body_->velocity() : Vector3{});
  values.emplace_back(holder_);
  values.emplace_back(asked_);
}

void QueltSceneProp::Read(StreamReader& values, const SentBy& by) {
  Heard heard;
  heard.position = values.Next<Vector3>(heard_.position);
  heard.rotation = values.Next<Quaternion>(heard_.rotation);
  heard.velocity = values.Next<Vector3>();
  const int32_t holder = values.Next<int32_t>();
  // Checked after the values are taken from the stream. While it is held here or was just thrown,
  // older news would drag it back.
  if (heldHere_ || Clock::RealTime() - pushedAt_ < Grace) return;
  heard.at = Clock::RealTime();
  heard_ = heard;
  holder_ = holder && by.sender ? by.sender->actor : 0;  // nobody holds it for somebody else
}

void QueltSceneProp::Follow() {
  constexpr float Rate = 15, Ahead = 0.25f;
  const auto since = static_cast<float>(Clock::RealTime() - heard_.at);
  // Goes on along the last velocity, for at most 0.25 seconds: at 4 metres a second, heard 0.1
  // seconds ago, it is 0.4 further. So a thing whose messages stop doesn't fly away.
  const Vector3 target = heard_.position + heard_.velocity * std::min(since, Ahead);
  const bool jumps = Distance(node().position(), target) > SnapDistance;
  const Vector3 place = jumps ? target : Lerp(node().position(), target, Soon(Rate));
  const Quaternion turn = jumps ? heard_.rotation : Slerp(node().rotation(), heard_.rotation, Soon(Rate));
  // A thing at rest isn't written to in every frame. The sign of the product is dropped because a
  // quaternion and its negative are the same turn.
  if (Distance(place, node().position()) > 0.0005f || std::abs(Dot(turn, node().rotation())) < 0.9999999f) {
    node().SetPosition(place);
    node().SetRotation(turn);
  }
}

void QueltSceneProp::OnFrame() {
  // A negative time means that nothing has been heard yet, so there is no pose to follow.
  if (!heldHere_ && heard_.at >= 0 && !Authority()) Follow();
}

void QueltSceneProp::OnStep() {
  // Stands before the checks below so that the ignoring also ends for a thing without a body or
  // one that somebody else now decides on.
  if (!avatar_.empty() && !heldHere_ && Clock::RealTime() > ignoreUntil_) IgnoreAvatar(false);
  if (heldHere_ || !body_) return;
  Adopt();
  const bool ours = Authority();
  // Equal means wrong: the deciding device needs a free body, the others a kinematic one. So the
  // switch happens only when authority changes.
  if (body_->kinematic() == ours) {
    body_->SetKinematic(!ours);
    if (ours && heard_.at >= 0) body_->SetVelocity(heard_.velocity);  // it goes on as it flew
  }
  if (!ours) return;
  holder_ = 0;
  LookForHome();
}

// If somebody's line drops while they hold or throw a thing, it would hang in the air: the deciding device lets it
// fall.
void QueltSceneProp::Adopt() {
  // Only one device acts, the room's master, so that several don't claim the thing at once.
  if (!view_ || !Multiplayer::InRoom() || !Multiplayer::Client().IsMaster() || view_->IsMine()) return;
  const RoomPlayer* owner = Multiplayer::Client().room()->Find(view_->view().owner());
  if (!owner || owner->inactive) view_->view().GiveTo(OwnActor());
}

// Things thrown over the fence come back, as those do that makers let return.
void QueltSceneProp::LookForHome() {
  constexpr float Below = 0.25f, Far = 12, Lost = 20;  // metres
  constexpr double After = 8;                          // seconds
  const Vector3 way = node().position() - home_;
  const bool strayed = way.y < -Below || AlongGround(way).Length() > Far;
  // Back in its area, or touched within the last half second, the count starts anew, so it isn't
  // taken from people still playing with it.
  if (!strayed || Clock::RealTime() - touchedAt_ < 0.5) strayedAt_ = -1;
  if (!strayed) return;
  if (strayedAt_ < 0) strayedAt_ = Clock::RealTime();
  // A ball 13 metres away returns after 8 seconds; one that has fallen 20 below its home returns
  // at once.
  if (Clock::RealTime() - strayedAt_ < After && way.y > -Lost) return;
  strayedAt_ = -1;
  node().SetPosition(home_);
  node().SetRotation(homeTurn_);
  body_->SetVelocity({});
  body_->SetSpin({});
}

// ---- its prompt

void QueltSceneProp::ShowPrompt() {
  // There is none in a headset. Elsewhere this has to run after each change of heldHere_, as
  // TakeInFront and LetGo do.
  if (!prompt_) return;
  prompt_->first = heldHere_;
  // A click uses the tool in the hand.
  prompt_->SetHint(heldHere_ && kind == Tool && DeviceManager::IsDesktop() ? "interact.hint.key" : "");
  if (!heldHere_)
    prompt_->SetPrompt(pickUpKey, "front_hand");
  else if (kind == Tool)
    prompt_->SetPrompt("interact.drop", "download");
  else
    prompt_->SetPrompt("interact.throw", "near_me");
}

// Beside it, on the side where it covers less.
void QueltSceneProp::PlacePrompt() {
  // Spares the work for a hidden prompt when the person is more than a metre beyond its reach.
  if (!spot_ ||
      (!heldHere_ && !prompt_->IsShowing() && Me() && Distance(Me()->position(), node().position()) > reach + 1))
    return;
  const Bounds area = Area();
  const Vector3 middle = area.center(), half = area.size() / 2;
  const Node* eye = QueltViewer::Eye();
  const Vector3 towards = eye ? HeadingOf(eye->position() - middle, -Forward) : -Forward, side = Cross(towards, Up);
  const float width = QueltWorldPrompt::WidthAt(eye ? Distance(eye->position(), middle) : 3);
  // Half the label, half the thing and a gap of 0.08, so that the two don't overlap.
  const float out = width / 2 + std::max(half.x, half.z) + 0.08f;
  const bool low = heldHere_ && rollFromFloor;  // with the view at the eyes, above it would be far away
  const Vector3 base = low ? middle : middle + Up * (half.y + 0.25f) + towards * 0.2f;
  // The side chosen last time goes in again, and the answer sets the sign of the offset.
  side_ = QueltGrowPrompt::LabelSide(base + side * out, base - side * out, width, side_);
  spot_->SetPosition(base + side * (out * side_));
}

// ---- using it

bool QueltSceneProp::PressedInRoom() {
  constexpr double Short = 0.35;
  constexpr float Still = 24;  // pixels
  if (QueltWorldClicks::Blocked()) return false;
  // A mouse counts as it goes down, unless it points at the interface.
  if (!DeviceManager::IsMobile()) {
    const Mouse* mouse = Mouse::Current();
    return mouse && mouse->WentDown() && !Hits::First(Mouse::Pointer());
  }
  // A finger counts only when lifted, as a tap can't be told from a drag before: under 0.35
  // seconds, hardly moved, and begun outside the interface.
  return std::ranges::any_of(Fingers::All(), [](const Finger& finger) {
    return finger.ended && Clock::RealTime() - finger.startTime < Short &&
           (finger.position - finger.start).Length() < Screen::Slip(Still) && !Hits::First(finger.start);
  });
}
