/*
 * Takes the player's body to a place on a seat and off it again, one phase after another. SitDown
 * ends any earlier sitting, then seats a headset rig at once or lets Begin choose between a walk
 * and a glide, and the place is claimed in the room. On a desktop OnFrame counts the time of the
 * phase and does the walking, while OnLateFrame moves the body in the other phases through Follow.
 * Finish, or LeaveInHeadset with a rig, ends it all and gives the place back through Free. The
 * seat is held by a bare pointer, so it has to report through SeatGone before it goes.
 */
#include "app/activity/seats/QueltSitting.h"

#include "app/activity/paths/QueltRouter.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/people/headset/QueltXRPointerBridge.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/moving/FreeFloor.h"
#include "app/people/moving/Passage.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/InteractableFocus.h"
#include "base/AlongGround.h"
#include "content/motions/BodyPlans.h"
#include "engine/animation/Animator.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr float WalkReach = 6, GlideStop = 1, WalkSpeed = 1.7f, TurnSpeed = 260;  // metres, degrees a second
constexpr float SitSeconds = 2.23f, StandSeconds = 2.27f, FadeSeconds = 0.35f;    // of the motions of the body
// Clear is added around the bounds of a seat, TooFar ends the sitting when body and place are that
// far apart, and input shorter than Wish doesn't count as a wish to go.
constexpr float Clear = 0.45f, TooFar = 3, FarthestStep = 0.7f, StepSpeed = 1.1f, Wish = 0.5f;
constexpr Physics::Filter Walls{.triggers = Physics::Filter::Pass};
const int32_t Status = ParameterId("Status"), MoveSpeed = ParameterId("MoveSpeed"),
              Grounded = ParameterId("IsGrounded"), FreeFall = ParameterId("FreeFall"),
              Jumping = ParameterId("JumpTrigger");

float Smooth(float share) { return SmoothStep(0, 1, share); }
// The share of what is left to cover in this frame, the same at any frame rate: Soon(10, 0.1) is
// 0.63, and two frames of 0.05 s leave just as much over as that one.
float Soon(float speed, float time) { return 1 - std::exp(-speed * time); }

}  // namespace

Vector3 SeatFloor(const Node& seat, Vector3 point, float above) {
  // The ray starts above the point and ends 2.5 m below it, whatever the value of above. Colliders
  // of the seat itself and of people are skipped. Where nothing is hit, the floor is taken to be
  // 0.45 m below the point.
  const auto nearest = Physics::Nearest({point + Up * above, -Up}, above + 2.5f, Walls, [&](const Collider& one) {
    return !one.node().IsBelow(seat) && !one.node().Above<PlayerNetworkSetup>();
  });
  return nearest ? nearest->point : point - Up * 0.45f;
}

bool QueltSitting::IsPassing(Vector3 seat) {
  constexpr float Beside = 1;  // metres: where a guide leads on, only who stands right there means the seat
  const PlayerMovement* me = PlayerMovement::Instance();
  if (!me) return false;
  const bool isLed = std::ranges::any_of(*QueltInteractable::Wanted, [](const auto& one) { return bool(one); });
  const Vector3 way = AlongGround(seat - me->node().position());
  // Nor who stands before a table with something on it, though the seat behind that is higher before their eyes.
  constexpr float Nearer = 0.3f, SameWay = 0.82f;  // metres; the cosine of 35 degrees
  // With a seat 2 m away, a thing at 1.5 m and 20 degrees aside counts as before it (1.5 < 1.7,
  // cosine 0.94), but one at 1.8 m doesn't.
  const auto isBefore = [&](Vector3 thing) {
    const Vector3 there = AlongGround(thing - me->node().position());
    return there.Length() < way.Length() - Nearer && Dot(there.Unit(), way.Unit()) > SameWay;
  };
  return me->CurrentMoveSpeed > 0 || (isLed && way.Length() > Beside) ||
         std::ranges::any_of(InteractableFocus::Now->offered, isBefore);
}

void QueltSitting::Boot() { Scenes::Kept().Add("QueltSitting").Add<QueltSitting>(); }

void QueltSitting::OnCreate() {
  instance_ = this;
  // Counts as led in every phase but None, so also while they still walk to the seat.
  PlayerMovement::Led->Add([] { return phase() != Phase::None; });
  Passage::BeforeMove->Listen(this, &QueltSitting::HearMove);
  QueltXRPointerBridge::PressedAir->Add([] {
    // Asked before StandUp, which in a headset sets the phase to None at once; afterwards the
    // answer would be false.
    const bool sits = IsSitting();
    StandUp();
    return sits;
  });
  // Two people may claim a place at the same moment; each change of this value is a chance to find
  // that out.
  Net::PlayerChanged->Listen(Action<RoomPlayer*, const RoomTable&>(this, [this](RoomPlayer*, const RoomTable& changes) {
    if (changes.Find(SeatPlaces::InfoKey)) LoseIfOthersWereFirst();
  }));
  // A place claimed before the room was entered is told again on entering.
  Net::InRoomChanged->Listen(Action<bool>(this, [this](bool in) {
    if (in) Tell();
  }));
}

// ---- whose place it is

SeatPlaces::Place QueltSitting::Now() {
  SeatPlaces* seat = instance_ ? instance_->seat_ : nullptr;
  // The place is found by its key and not by its number, since numbers shift: when place 0 of
  // three goes, the one with key 2 becomes number 1. An empty answer means that the seat or the
  // place is gone.
  for (int i = 0; seat && i < seat->PlaceCount(); ++i) {
    if (seat->PlaceKey(i) == instance_->key_) return {seat, i};
  }
  return {};
}

void QueltSitting::Claim(SeatPlaces& seat, int place) {
  seat_ = &seat;
  key_ = seat.PlaceKey(place);
  // What the room is told is kept, so that it can be sent again and compared with what others
  // tell.
  told_ = seat.KeyOf(place);
  Tell();
}

void QueltSitting::Tell() {
  if (!told_.empty()) Net::SetInfo(Net::Me(), SeatPlaces::InfoKey, told_);
}

void QueltSitting::Free(bool tell) {
  // The seat is let go before Changed is raised, so a listener that asks Now gets no seat. The
  // value in the room is cleared just when one had been told.
  SeatPlaces* seat = std::exchange(seat_, nullptr);
  if (!std::exchange(told_, "").empty()) Net::SetInfo(Net::Me(), SeatPlaces::InfoKey, {});
  if (tell && seat) (*Changed)(*seat, -1);
}

// All come to the same answer from the room's values, as soon as they have both.
void QueltSitting::LoseIfOthersWereFirst() {
  const RoomPlayer* me = Net::Me();
  if (!me || told_.empty()) return;
  // The lowest actor number wins. If 3 and 7 tell the same place, 7 finds 3 before it and gives
  // up, while 3 finds nobody lower and stays.
  const bool lost = std::ranges::any_of(Net::EveryoneNow(), [&](const RoomPlayer* player) {
    return SeatPlaces::IsAnother(player) && player->actor < me->actor &&
           Net::Info(player, SeatPlaces::InfoKey) == told_;
  });
  if (!lost) return;
  UI::PlayNotice::ShowKey("seats.taken", UI::ToastKind::Warning);
  // The place is given up before the body rises, so the winner needn't wait for the motion.
  // Listeners hear of it if they had heard of the sitting, and clearing announced_ keeps Finish
  // from telling them again.
  Free(announced_);
  announced_ = false;
  StandUp();
}

bool QueltSitting::MayReach(const SeatPlaces& seat, int place) {
  const std::optional<Vector3> feet = MyFeet();
  if (!feet) return false;
  // A point in front of the seat near the floor, where feet would be: for a place 0.45 m high it
  // lies 0.05 m above the ground.
  const Vector3 goal = seat.PlacePoint(place) + seat.PlaceTurn(place) * Forward * 0.33f - Up * 0.4f;
  if (Passage::MayGo(*feet, goal)) return true;
  const PlayerMovement* mover = PlayerMovement::Instance();
  if (!mover || !*QueltRouter::Around) return false;
  Vector3 from = *feet;
  const std::vector<Vector3> way = (*QueltRouter::Around)(mover->node(), from, goal);
  // Each leg is tested from the end of the one before, the first from the feet. No way at all
  // counts as out of reach.
  return !way.empty() && std::ranges::all_of(way, [&](Vector3 next) {
    const bool may = Passage::MayGo(from, next);
    from = next;
    return may;
  });
}

void QueltSitting::SeatGone(SeatPlaces& seat) {
  if (!instance_ || instance_->seat_ != &seat) return;
  // Abort may still ask the seat for its place and hand it to Changed, so the seat has to be
  // usable during this call. Abort does nothing in phase None, hence the pointer is cleared here
  // as well.
  instance_->Abort();
  instance_->seat_ = nullptr;
}

void QueltSitting::SeatChanged(SeatPlaces& seat) {
  // Other changes need no step here: the place is read anew in each frame, and the body follows
  // it.
  if (instance_ && instance_->seat_ == &seat && Now().place < 0) instance_->Abort();
}

// People who are moved elsewhere get up first.
void QueltSitting::HearMove() {
  if (phase_ == Phase::None) return;
  // In a headset the feet aren't put back, as they are about to be moved anyway. Neither way waits
  // for the motion of getting up.
  QueltXRRig::Current.Get() ? LeaveInHeadset(false) : Abort();
}

// ---- sitting down

void QueltSitting::SitDown(SeatPlaces& seat, int place) {
  if (!instance_ || place < 0 || place >= seat.PlaceCount()) return;
  // Frees the place held so far before a new one is taken, so that Changed reports the old seat
  // first.
  instance_->Abort();
  // SitInHeadset claims the place itself. Begin fails when there is no player, and then nothing
  // may be claimed.
  if (instance_->SitInHeadset(seat, place) || !instance_->Begin(seat, place)) return;
  instance_->Claim(seat, place);
}

// ---- in a headset one sits down oneself: only the room comes to where the seat is

bool QueltSitting::SitInHeadset(SeatPlaces& seat, int place) {
  QueltXRRig* rig = QueltXRRig::Current.Get();
  if (!rig) return false;
  standFrom_ = rig->Feet();
  const Vector3 point = seat.PlacePoint(place), floor = SeatFloor(seat.Where(), point, 0.1f);
  // A place without a front leaves people looking the way they already look.
  const Quaternion turn = seat.HasFront(place) ? seat.PlaceTurn(place) : rig->Head()->node().rotation();
  rig->TeleportTo(floor, turn.ToEuler().y);
  rig->SetSeated(true, point.y - floor.y);
  phase_ = Phase::Seated;
  trying_ = EditMode::IsOn();
  // There is no walk in a headset, so the sitting is announced at once and not in Lower.
  announced_ = true;
  Claim(seat, place);
  (*Changed)(seat, place);
  return true;
}

// Back to where their feet were, if that is near.
void QueltSitting::LeaveInHeadset(bool goBack) {
  constexpr float Near = 2.5f, Ahead = 0.6f;  // metres
  // Read first, because Free forgets the seat at the end.
  const SeatPlaces::Place held = Now();
  phase_ = Phase::None;
  trying_ = announced_ = false;
  if (QueltXRRig* rig = QueltXRRig::Current.Get()) {
    rig->SetSeated(false);
    const Vector3 point = held.seat ? held.seat->PlacePoint(held.place) : standFrom_;
    Vector3 feet = standFrom_;
    // When the seat is more than 2.5 m from where they stood, they get up 0.6 m in front of it
    // instead.
    if (held.seat && Distance(feet, point) > Near)
      feet = SeatFloor(held.seat->Where(), point + held.seat->PlaceTurn(held.place) * Forward * Ahead, 0.3f);
    if (goBack) rig->TeleportTo(feet, rig->Yaw());
  }
  Free(true);
}

bool QueltSitting::Begin(SeatPlaces& seat, int place) {
  mover_ = PlayerMovement::Instance();
  if (!mover_) return false;
  animator_ = mover_->node().Below<Animator>();
  collider_ = mover_->node().Get<Mover>();
  standFrom_ = body().position();
  // Who sits down while editing is trying the seat out, and edit mode then doesn't make them get
  // up.
  trying_ = EditMode::IsOn();
  announced_ = false;
  startedAt_ = Clock::RealTime();
  // Needed by both ways below: the walk ends there, and the glide ends one metre in front of it.
  standSpot_ = StandSpot(seat, place);
  route_.clear();
  if (AlongGround(standSpot_ - standFrom_).Length() <= WalkReach) {
    if (*QueltRouter::Around) route_ = (*QueltRouter::Around)(mover_->node(), standFrom_, standSpot_);
    // Without a router, or when it finds no way, the corners of the seat serve as the route, with
    // the spot to stand on as its last point.
    if (route_.empty()) {
      route_ = AroundSeat(seat, place);
      route_.push_back(standSpot_);
    }
    WalkThere();
  } else {
    GlideTo(FloorBefore(seat, place, standSpot_ + seat.PlaceTurn(place) * Forward * GlideStop), 0.035f, 0.4f, 0.9f);
  }
  return true;
}

void QueltSitting::Go(Phase phase) {
  phase_ = phase;
  // Each phase counts its time from zero, and statusSet_ marks the change of motion within it.
  // Both have to start anew, or the next phase would skip its first part.
  time_ = 0;
  statusSet_ = false;
}

void QueltSitting::WalkThere() {
  closing_ = false;
  routeAt_ = 0;
  SetBody(true);
  mover_->canStopAnimation = false;
  // Any first distance is shorter than this, so the first frame of the walk counts as progress.
  bestLeft_ = std::numeric_limits<float>::max();
  progressAt_ = Clock::RealTime();
  Go(Phase::Walk);
}

void QueltSitting::GlideTo(Vector3 goal, float secondsPerMetre, float least, float most) {
  glideFrom_ = body().position();
  glideTo_ = goal;
  // For 10 m at 0.035 s a metre and a least of 0.4 s this gives 0.7 s; 20 m would give 1.05 s and
  // is cut to the most, 0.9 s.
  glideSeconds_ = std::clamp(secondsPerMetre * AlongGround(goal - glideFrom_).Length() + least - 0.05f, least, most);
  // After the glide WalkThere runs this route of one point, which is near enough for the exact
  // last metre in Walk.
  route_ = {standSpot_};
  mover_->StopScriptedWalk();
  // The collider is off for the glide, so things in between don't stop the body.
  SetBody(false);
  mover_->canStopAnimation = true;
  Go(Phase::Glide);
}

// People behind a seat walk past its side and around its front corner.
std::vector<Vector3> QueltSitting::AroundSeat(const SeatPlaces& seat, int place) const {
  const Vector3 point = seat.PlacePoint(place);
  const Quaternion turn = seat.PlaceTurn(place);
  const Vector3 ahead = turn * Forward, aside = turn * Right, from = AlongGround(body().position() - point);
  Bounds drawn;
  if (!UI::QueltParts::DrawnBounds(&seat.Where(), drawn)) drawn = {point - One * 0.3f, point + One * 0.3f};
  const Vector3 half = drawn.size() * 0.5f, middle = drawn.center() - point;
  // Half the size of the box as seen along a direction, plus the clearance. With halves of 0.3 and
  // 0.4 m it is 0.75 m along x and about 0.94 m along the diagonal.
  const auto reach = [&](Vector3 way) { return std::abs(way.x) * half.x + std::abs(way.z) * half.z + Clear; };
  const float front = Dot(AlongGround(middle), ahead) + reach(ahead),
              back = Dot(AlongGround(middle), ahead) - reach(ahead);
  const float along = Dot(from, ahead), across = Dot(from, aside), center = Dot(AlongGround(middle), aside);
  // Who is already level with the front needs no detour.
  if (along >= front - 0.05f) return {};
  const float side = across >= center ? center + reach(aside) : center - reach(aside);
  const auto floor = [&](float forward) {
    return SeatFloor(seat.Where(), point + aside * side + ahead * forward + Up * 0.5f, 0.6f);
  };
  std::vector<Vector3> way;
  // Who is within the width of the seat first steps out to the nearer side, at their own depth or,
  // from farther behind, at the rear corner. Who is already beside it goes straight to the front
  // corner.
  if (std::abs(across - center) < reach(aside) - 0.05f) way.push_back(floor(std::clamp(along, back, front)));
  way.push_back(floor(front));
  return way;
}

void QueltSitting::OnFrame() {
  if (phase_ == Phase::None || QueltXRRig::Current.Get()) return;
  // The player object can be replaced during all this; the kept one is then of no use.
  if (!mover_ || mover_ != PlayerMovement::Instance()) return Finish(true);
  const float time = Clock::Delta();
  time_ += time;
  const bool comes = phase_ == Phase::Glide || phase_ == Phase::Walk || phase_ == Phase::Turn;
  // Input in the first 0.2 s is ignored, so a key still held from walking up doesn't cancel at
  // once.
  if (comes && Clock::RealTime() - startedAt_ > 0.2 && Wishes()) return Finish(false);
  if (phase_ == Phase::Walk) Walk(time);
}

void QueltSitting::Walk(float time) {
  const bool last = routeAt_ + 1 >= route_.size();
  const Vector3 here = body().position(),
                way = routeAt_ < route_.size() ? AlongGround(route_[routeAt_] - here) : Vector3{};
  const float away = way.Length();
  // Corners need to be met to 0.25 m, while the last point needs 0.04 m.
  if (!last && away < 0.25f) return void(++routeAt_);
  if (last && away < 0.04f) {
    mover_->StopScriptedWalk();
    mover_->canStopAnimation = true;
    if (animator_) animator_->SetFloat(MoveSpeed, 0);
    return Go(Phase::Turn);
  }
  // The last metre exactly, whatever is in the way of its body: also from where a glide ends, or one would be stuck
  // there again and again.
  if (last && (closing_ || away < GlideStop + 0.05f)) {
    // Once begun, the exact approach goes on to the end; the scripted walk and the collider are
    // switched off just the first time.
    if (!std::exchange(closing_, true)) {
      mover_->StopScriptedWalk();
      SetBody(false);
      mover_->canStopAnimation = true;
    }
    // Slows down over the last 0.6 m: at 0.3 m it is 0.85 m/s. The second limit keeps a long frame
    // from overshooting: 0.05 m in 0.1 s allows no more than 0.5 m/s.
    const float speed = std::min(std::clamp(away / 0.6f, 0.4f, 1.0f) * WalkSpeed, away / std::max(time, 0.0001f));
    body().SetPosition(here + way.Unit() * (speed * time));
    body().SetRotation(Slerp(body().rotation(), Quaternion::Looking(way), Soon(10, time)));
    if (animator_) animator_->SetFloat(MoveSpeed, speed);
    return;
  }
  // All legs count, so they slow down toward the end of the route and not at each corner.
  float left = away;
  for (size_t i = routeAt_; i + 1 < route_.size(); ++i) left += AlongGround(route_[i + 1] - route_[i]).Length();
  float speed = std::clamp(left / 0.6f, 0.35f, 1.0f) * WalkSpeed;
  if (last) speed = std::min(speed, away / std::max(time, 0.0001f));
  mover_->ScriptedWalk(way.Unit(), speed);
  const double now = Clock::RealTime();
  // Progress means 5 cm less than the best so far, so jitter against an obstacle doesn't count.
  if (left < bestLeft_ - 0.05f) {
    bestLeft_ = left;
    progressAt_ = now;
  } else if (now - progressAt_ > 0.8) {  // something stands in the way
    const SeatPlaces::Place held = Now();
    // A glide passes through things, so it may not replace the walk where the passage is closed.
    if (!held.seat || !Passage::MayGo(here, standSpot_)) return Finish(false);
    const Vector3 ahead = held.seat->PlaceTurn(held.place) * Forward * GlideStop;
    GlideTo(FloorBefore(*held.seat, held.place, standSpot_ + ahead), 0.05f, 0.35f, 0.8f);
  }
}

// ---- on the place

void QueltSitting::OnLateFrame() {
  if (phase_ != Phase::None && QueltXRRig::Current.Get() && EditMode::IsOn()) return LeaveInHeadset(true);
  if (phase_ == Phase::None || !mover_ || QueltXRRig::Current.Get()) return;
  const SeatPlaces::Place held = Now();
  // Getting up needs no seat, since Follow then uses the body's own position and turn. The earlier
  // phases can't go on without one.
  if (!held.seat && phase_ != Phase::Rise && phase_ != Phase::Step) return Abort();
  const bool editing = EditMode::IsOn();
  // Once edit mode ends, the trial is over, and the next time it is switched on they get up.
  if (!editing) trying_ = false;
  // This comparison, like the others with < and >=, relies on the order in which the phases are
  // declared.
  if (editing && !trying_ && phase_ < Phase::Rise) GetUp();
  if (phase_ == Phase::None) return;  // they were still on their way
  Follow(Clock::Delta());
  // Follow may have called Finish, which leaves the phase at None and mover_ empty; body() would
  // then have nothing to stand on.
  if (phase_ < Phase::Lower || !mover_) return;
  constexpr float Lower = 0.3f, Speed = 0.5f;  // metres, than the head of who stands; a second
  const float step = Speed * Clock::Delta(), lower = phase_ < Phase::Rise ? Lower : 0;
  // The view sinks by 0.3 m within 0.6 s and comes back at the same pace while they rise.
  lowered_ += std::clamp(lower - lowered_, -step, step);
  KeepView(body().position().y - standSpot_.y + lowered_);
}

void QueltSitting::Follow(float time) {
  const SeatPlaces::Place held = Now();
  const Quaternion turn = held.seat ? held.seat->PlaceTurn(held.place) : body().rotation();
  const Vector3 point = held.seat ? held.seat->PlacePoint(held.place) : body().position();
  switch (phase_) {
    case Phase::Glide: return MoveGliding(time);
    case Phase::Turn: return MoveTurning(time, turn);
    case Phase::Lower: MoveLowering(time, point, turn); break;
    case Phase::Seated:
      MoveSeated(time, point, turn);
      if (Wishes()) GetUp();
      break;
    case Phase::Rise: return MoveRising(time, turn);
    case Phase::Step: return MoveStepping(time, turn);
    default: return;
  }
  // Glide, Turn, Rise and Step have returned above. The test for Rise is for who has just got up
  // from Seated.
  if (phase_ != Phase::Rise && Distance(body().position(), point) > TooFar) Finish(true);  // the seat has gone
}

void QueltSitting::MoveGliding(float time) {
  const float share = Clamp01(time_ / glideSeconds_);
  const Vector3 way = AlongGround(glideTo_ - glideFrom_);
  body().SetPosition(Lerp(glideFrom_, glideTo_, Smooth(share)));
  // A glide on the spot has no direction to look in, so the turn is left as it is.
  if (way.LengthSquared() > 0.0001f)
    body().SetRotation(Slerp(body().rotation(), Quaternion::Looking(way), Soon(14, time)));
  Show(BodyPlans::OnFeet, std::sin(share * Pi) * WalkSpeed * 1.4f);
  if (share >= 1) WalkThere();
}

void QueltSitting::MoveTurning(float time, Quaternion turn) {
  // Slower toward the end: 260 degrees a second at 90 degrees left, 195 at 45. Below 40 they begin
  // to sit, and MoveLowering does the rest of the turn.
  const float left = Angle(body().rotation(), turn), step = time * TurnSpeed * std::clamp(left / 60, 0.45f, 1.0f);
  body().SetRotation(left <= step ? turn : Slerp(body().rotation(), turn, step / left));
  body().SetPosition(body().position() + AlongGround(standSpot_ - body().position()) * Soon(10, time));
  if (left < 40) Lower();
}

void QueltSitting::Lower() {
  SetBody(false);
  mover_->canStopAnimation = true;
  lowerFrom_ = body().position();
  // The height of the feet from here on: the body doesn't sink below it while seated, returns to
  // it on rising, and the view is measured from it.
  standSpot_.y = lowerFrom_.y;
  velocity_ = {};
  Show(BodyPlans::SitDown);
  Go(Phase::Lower);
  const SeatPlaces::Place held = Now();
  // Listeners first hear of the sitting here, so a walk that is broken off goes unreported.
  if (!std::exchange(announced_, true) && held.seat) (*Changed)(*held.seat, held.place);
}

void QueltSitting::MoveLowering(float time, Vector3 point, Quaternion turn) {
  const float left = Angle(body().rotation(), turn), step = time * TurnSpeed;
  body().SetRotation(left <= step ? turn : Slerp(body().rotation(), turn, step / left));
  // In the first 0.35 s the body slides from where the turn left it to the exact spot.
  const Vector3 hips = HipsLocal(), from = Lerp(lowerFrom_, standSpot_, Smooth(Clamp01(time_ / FadeSeconds)));
  // The root is placed so that the hips meet the place. With hips 0.5 m up, a stool of 0.7 m lifts
  // the root by 0.2 m; a seat of 0.3 m would push it into the floor, which the next line prevents.
  Vector3 seated = point - body().rotation() * hips;
  seated.y = std::max(seated.y, standSpot_.y);
  const float share = time_ / SitSeconds;
  // Moves onto the seat between 40 and 82 percent of the motion, about 0.89 to 1.83 s, and stays
  // there once the held pose is set.
  body().SetPosition(Lerp(from, seated, statusSet_ ? 1 : Smooth(Clamp01((share - 0.4f) / 0.42f))));
  if (!statusSet_ && share >= 0.84f) {
    statusSet_ = true;
    Show(BodyPlans::SeatHeld);
    const Vector3 usual = hips / Size();  // the next time one stands as far away as this body needs
    // Measures outside these ranges are dropped, so one odd pose can't spoil the next StandSpot.
    if (usual.y > 0.25f && usual.y < 0.9f && std::abs(usual.z) < 0.8f) hips_ = {0, usual.y, usual.z};
  }
  if (!statusSet_ || time_ < 2.3232f) return;
  // The offset is fixed now, so later movement of the hips in the seated pose doesn't shift the
  // whole body.
  seatedLocal_ = hips;
  rootSeated_ = seated;
  Go(Phase::Seated);
}

// A seat that is moved takes the people on it along.
void QueltSitting::MoveSeated(float time, Vector3 point, Quaternion turn) {
  body().SetRotation(Slerp(body().rotation(), turn, Soon(12, time)));
  Vector3 goal = point - body().rotation() * seatedLocal_;
  goal.y = std::max(goal.y, standSpot_.y);
  // In a frame without time the root stays where it is.
  if (time > 0) {
    for (int axis = 0; axis < 3; ++axis)
      rootSeated_[axis] = Pursue(rootSeated_[axis], goal[axis], velocity_[axis], 0.08f, time);
  }
  body().SetPosition(rootSeated_);
}

// ---- getting up

void QueltSitting::StandUp() {
  if (instance_) instance_->GetUp();
}

void QueltSitting::GetUp() {
  if (phase_ != Phase::None && QueltXRRig::Current.Get()) return LeaveInHeadset(true);
  if (phase_ == Phase::Glide || phase_ == Phase::Walk || phase_ == Phase::Turn) return Finish(false);
  // While they are already rising or stepping, a second call changes nothing, so the motion
  // doesn't start over.
  if (phase_ != Phase::Lower && phase_ != Phase::Seated) return;
  // MoveLowering sets rootSeated_ at its end, so who gets up halfway starts from where they are.
  if (phase_ == Phase::Lower) rootSeated_ = body().position();
  Show(BodyPlans::StandUp);
  Go(Phase::Rise);
}

void QueltSitting::MoveRising(float time, Quaternion turn) {
  body().SetRotation(Slerp(body().rotation(), turn, Soon(12, time)));
  if (!statusSet_) {
    // The height is back to standing after 55 percent of the motion, about 1.25 s; sideways the
    // body holds still until then.
    const float share = Smooth(Clamp01(time_ / StandSeconds / 0.55f));
    body().SetPosition({rootSeated_.x, Lerp(rootSeated_.y, standSpot_.y, share), rootSeated_.z});
    if (time_ / StandSeconds < 0.86f) return;
    statusSet_ = true;
    // Taken once, before the change of motion, as the fixed point for the frames that follow.
    hipsHeld_ = body().position() + body().rotation() * HipsLocal();
    Show(BodyPlans::OnFeet);
  }
  // The motion ends ahead of where it began: the hips stay, the feet come below them.
  const Vector3 feet = hipsHeld_ - body().rotation() * HipsLocal();
  body().SetPosition({feet.x, standSpot_.y, feet.z});
  if (time_ < 2.3522f) return;
  stepped_ = 0;
  Go(Phase::Step);
}

void QueltSitting::MoveStepping(float time, Quaternion turn) {
  const float step = StepSpeed * time;
  // If a table blocks the way, they step back to where they came from.
  if (stepped_ == 0 && Blocked() && Blocked(turn * Forward * FarthestStep)) return StepBack();
  // Finish turns the collider on again, so they first walk out of what they touch, but no farther
  // than 0.7 m, which takes about 0.64 s.
  if (stepped_ >= FarthestStep || !Blocked()) return Finish(false);
  stepped_ += step;
  body().SetPosition(body().position() + turn * Forward * step);
  Show(BodyPlans::OnFeet, StepSpeed);
}

void QueltSitting::StepBack() {
  constexpr float Near = 2.5f;  // metres
  const bool near =
      AlongGround(standFrom_ - body().position()).Length() < Near && !Blocked(standFrom_ - body().position());
  // Where they came from, if that is under 2.5 m away and free, else free floor nearby. If there
  // is none, they stay where they are.
  if (const std::optional<Vector3> free = near ? standFrom_ : FreeFloor::Near(body().position()))
    mover_->PlaceAt(*free);
  Finish(false);
}

void QueltSitting::Abort() {
  if (phase_ == Phase::None) return;
  if (QueltXRRig::Current.Get()) return LeaveInHeadset(true);
  // From Lower on the body may be on the seat, so it is put back on its feet without a motion.
  if (mover_ && phase_ >= Phase::Lower) {
    constexpr float Near = 1.5f;  // metres: the seat may have carried them elsewhere
    const Vector3 here = body().position();
    const bool isNear = Distance(standSpot_, here) < Near;
    body().SetPosition(isNear ? standSpot_ : FreeFloor::Near(here).value_or(here));
  }
  Finish(true);
}

void QueltSitting::Finish(bool abruptly) {
  if (mover_) {
    mover_->StopScriptedWalk();
    if (animator_ && (abruptly || animator_->GetInt(Status) > BodyPlans::ClassroomChair)) Show(BodyPlans::OnFeet);
    SetBody(true);
    mover_->ClearFall();
    mover_->canStopAnimation = false;
    KeepView(lowered_ = 0);
  }
  // Set before Free, so listeners of Changed find them standing.
  phase_ = Phase::None;
  trying_ = false;
  route_.clear();
  // Raises Changed just for a sitting that had been announced.
  Free(std::exchange(announced_, false));
  // Last of all, since body() goes through it. Callers return right after Finish for that reason.
  mover_ = nullptr;
}

// ---- the body

Node& QueltSitting::body() const { return mover_->node(); }
float QueltSitting::Size() const {
  return animator_ && animator_->IsHuman() ? std::max(animator_->HumanScale(), 0.3f) : 1;
}

Vector3 QueltSitting::HipsLocal() const {
  const Node* hips = animator_ && animator_->IsHuman() ? animator_->Bone(HumanBone::Hips) : nullptr;
  // Where the hips are as seen from the root, with its turn taken out. Bodies without such a bone
  // use the usual offset at their size.
  return hips ? body().rotation().Inverse() * (hips->position() - body().position()) : hips_ * Size();
}

Vector3 QueltSitting::StandSpot(const SeatPlaces& seat, int place) const {
  // With the usual offset of -0.33 m the spot lies 0.33 m in front of the place, so the hips come
  // down on it.
  const Vector3 away = seat.PlaceTurn(place) * AlongGround(hips_ * Size());
  return FloorBefore(seat, place, seat.PlacePoint(place) - away);
}

// What is higher than the seat is no floor, but the table at which one sits.
Vector3 QueltSitting::FloorBefore(const SeatPlaces& seat, int place, Vector3 spot) const {
  const float high = seat.PlacePoint(place).y;
  const Vector3 floor = SeatFloor(seat.Where(), spot + Up * 0.5f, 0.6f);
  // With a seat at 0.45 m and a table top at 0.75 m, the search starts again at 0.45 m, below the
  // top.
  return floor.y > high ? SeatFloor(seat.Where(), {spot.x, high, spot.z}, 0) : floor;
}

void QueltSitting::Show(int status, float speed) {
  if (!animator_) return;
  // All values are set together, so that a fall or jump from before doesn't go on in the new pose.
  animator_->SetInt(Status, status);
  animator_->SetFloat(MoveSpeed, speed);
  animator_->SetBool(Grounded, true);
  animator_->SetBool(FreeFall, false);
  animator_->SetBool(Jumping, false);
}

// The seat lifts the body, and with it what the camera circles: it would end up among the lamps. So the view is as low
// as their head.
void QueltSitting::KeepView(float lifted) {
  const CameraManager* cameras = CameraManager::Instance.Get();
  const Ref<Node> look = cameras ? cameras->OriginalTPSObject : nullptr;
  // The new object hasn't been shifted yet, so there is no old shift to take back.
  if (std::exchange(look_, look) != look) lifted_ = 0;  // they have changed their clothes
  // Moves by the difference from the last call: from 0.1 to 0.4 lowers the view by 0.3 m, and a
  // later 0 gives back the full 0.4 m.
  if (look) look->SetPosition(look->position() + Up * (std::exchange(lifted_, lifted) - lifted));
}

void QueltSitting::SetBody(bool on) {
  if (collider_) collider_->SetEnabled(on);
}

bool QueltSitting::Blocked(Vector3 aside) const {
  if (!collider_) return false;
  const Vector3 middle = body().world().Point(collider_->center()) + aside;
  // A slightly thinner body, so merely brushing a wall doesn't count. A height of 1.8 m and a
  // radius of 0.3 m give 0.27 and 0.63 m.
  const float radius = collider_->radius() * 0.9f, half = std::max(collider_->height() / 2 - radius, 0.0f);
  std::array<Collider*, 16> touched;
  // The lower end is raised by the height of a step, so the floor and low ledges don't count as
  // blocking.
  const size_t count =
      Physics::TouchCapsule(middle - Up * (half - collider_->step - 0.02f), middle + Up * half, radius, touched, Walls);
  return std::ranges::any_of(std::span(touched).first(count),
                             [](const Collider* one) { return !one->node().Above<PlayerNetworkSetup>(); });
}

// The keys may mean something else: a window is open, or a script holds people where they are.
bool QueltSitting::Wishes() const {
  // Reads mover_ without a test, so callers make sure that it is there.
  return !SeatPlaces::HeldStill() && !Editing::EditTypingFocus::Active() && mover_->MoveInput().Length() > Wish;
}

}  // namespace Quelt::Creator
