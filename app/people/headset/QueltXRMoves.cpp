/*
 * Turns the sticks and buttons of both controllers into motion of the rig. A frame reads the
 * buttons first, then turns, aims the teleport and walks, so the speed a jump puts into fall_ is
 * used by Walk at once. In the late frame, after those moves, eyes_ and stands_ are given the rig
 * as it then is.
 */
#include "app/people/headset/QueltXRMoves.h"

#include "app/people/headset/BetweenRooms.h"
#include "app/people/headset/QueltComfort.h"
#include "app/people/headset/QueltComfortEffects.h"
#include "app/people/headset/QueltVirtualKeyboard.h"
#include "app/people/headset/QueltXRPointerBridge.h"
#include "app/people/headset/TeleportArc.h"
#include "app/people/moving/Passage.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/moving/QueltInput.h"
#include "app/people/pointing/QueltInteractable.h"
#include "engine/headset/Headset.h"
#include "engine/physics/Mover.h"
#include "engine/scene/Clock.h"

namespace {

constexpr float Gravity = -9.81f;
// Between 0.4 and 0.7 nothing changes: 0.8 turns once, easing to 0.5 and pushing again does
// nothing, and falling below 0.4 readies the next turn.
constexpr float StickRest = 0.15f, TurnsAt = 0.7f, TurnsAgainBelow = 0.4f;

}  // namespace

void QueltXRMoves::OnCreate() {
  arc_ = node().Add<TeleportArc>([this](TeleportArc& arc) { arc.rig = rig; });
  Headset::placedAnew().Listen(this, &QueltXRMoves::PutOnAgain);
}

// A lost head forbids walking, except when it is stuck, or its wearer couldn't walk out.
bool QueltXRMoves::MayWalk() const {
  return rig->InRoom() && !rig->SeatedOnChair() && (!Lost() || Stuck()) && PlayerMovement::MayWalk();
}

bool QueltXRMoves::Grounded() const {
  const Mover* body = rig->Body();
  return !body || !body->ActiveAndEnabled() || body->onGround();
}

bool QueltXRMoves::Scrolls() const {
  const auto* pointer = node().Get<QueltXRPointerBridge>();
  return pointer && pointer->ScrollsWithRightStick();
}

void QueltXRMoves::OnFrame() {
  Buttons();
  const Vector2 stick = Scrolls() ? Vector2{} : Controller::Of(Hand::Right).stick;
  Turn(std::abs(stick.x) > std::abs(stick.y) ? stick.x : 0);
  const bool may = MayWalk();
  arc_->Aim(may && !turned_ && stick.y > std::abs(stick.x) ? stick.y : 0, may);
  Walk(may ? Controller::Of(Hand::Left).stick : Vector2{});
}

// A jump starts with the speed that gravity uses up at JumpHeight: 0.9 m gives sqrt(2 * 0.9 *
// 9.81), about 4.2 m/s.
void QueltXRMoves::Buttons() {
  if (!rig->InRoom() || rig->SeatedOnChair()) return StandUp();
  const auto* keys = QueltVirtualKeyboard::Instance.Get();
  if (!MayWalk() || (keys && keys->IsOpen())) return;
  // Pressed while crouched, it rises only if MayRise finds room; pressed while standing, it
  // crouches without asking.
  if (QueltInput::ControllerPressed(QueltHand::Right, QueltControllerButton::Secondary))
    eyes_.crouched = !Crouched() || !MayRise();
  // A hand that holds something uses it with its buttons.
  if (QueltInput::ControllerPressed(QueltHand::Right, QueltControllerButton::Primary) && !rig->Holds(Hand::Right) &&
      QueltInteractable::Showing() == 0 && !BetweenRooms::AreThere() && Grounded())
    fall_ = std::sqrt(2 * *JumpHeight * -Gravity);
}

// Nobody puts their head into the table they are under.
bool QueltXRMoves::MayRise() const {
  const Vector3 eyes = rig->Head()->node().position();
  return !FreeStanding::LiesBetween(*rig, eyes, eyes + Up * (EyeHeight::CrouchDepth + FreeStanding::HeadRadius));
}

// In steps: a view that turns evenly makes people sick.
void QueltXRMoves::Turn(float push) {
  if (std::abs(push) < TurnsAgainBelow) turned_ = false;
  if (std::abs(push) < TurnsAt || turned_) return;
  turned_ = true;
  // The same feet with a new yaw: the room swings about the wearer, and PutAt sees no distance to
  // blink for.
  rig->PutAt(rig->Feet(), rig->Yaw() + std::copysign(QueltComfort::SnapAngle(), push));
}

void QueltXRMoves::Walk(Vector2 push) {
  Mover* body = rig->Body();
  if (!body || !body->ActiveAndEnabled()) return;
  const float time = Clock::Delta();
  Vector3 way;
  if (push.Length() > StickRest) {
    way = Quaternion::Euler({0, rig->Yaw(), 0}) * Vector3{push.x, 0, push.y} * (Speed * time);
    const Vector3 feet = rig->Feet();
    if (!Passage::MayGo(feet, feet + way)) way = {};
  }
  // A small push down replaces the speed that would pile up while standing. Testing for below 0
  // spares a jump begun in this frame.
  if (body->onGround() && fall_ < 0) fall_ = -1;  // stays on the ground down a stair
  fall_ += Gravity * time;
  rig->Effects().SetMoving(way != Vector3{});
  body->Move(way + Up * (fall_ * time));
}

void QueltXRMoves::OnLateFrame() {
  eyes_.Follow(*rig);
  stands_.Watch(*rig);
}

void QueltXRMoves::PutOnAgain() {
  eyes_.Meet(Headset::TimesWorn());
  stands_.StayPut(*rig);
}
