/*
 * Moves the body of the person who plays here, once a frame. OnFrame first animates what the last
 * frame left, then takes a direction from keys, stick or script and hands it on to Step, directly
 * or through Move. Step lets Fall settle the vertical speed, moves the body, keeps it on stairs
 * and turns it. Jumps and falls share `verticalVelocity_`, which placing the person elsewhere sets
 * to zero. A jump is only noted at first, and the next Fall carries it out.
 */
#include "app/people/moving/PlayerMovement.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/notices/RoomBesideCards.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/Passage.h"
#include "app/people/moving/QueltMovementKeys.h"
#include "base/AlongGround.h"
#include "base/Only.h"
#include "engine/animation/Animator.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

using Quelt::Editing::EditTypingFocus;

namespace {

Only<PlayerMovement> instance;

const int32_t MoveSpeed = ParameterId("MoveSpeed"), IsGrounded = ParameterId("IsGrounded"),
              JumpTrigger = ParameterId("JumpTrigger"), FreeFall = ParameterId("FreeFall"),
              Status = ParameterId("Status");

}  // namespace

PlayerMovement* PlayerMovement::Instance() { return instance.Get(); }

bool PlayerMovement::MayWalk() {
  // Each of these alone holds the person. Typing isn't among them: OnFrame and MoveInput ask about
  // it themselves.
  const PlayerMovement* legs = Instance();
  return legs && legs->canMove && !legs->player_->isFrozen && !*heldByScript && !(*Led)() && !QueltMoveLock::Held();
}

void PlayerMovement::OnCreate() {
  player_ = Ref<PlayerNetworkSetup>(node().Get<PlayerNetworkSetup>());
  // Bodies of other players, and a second one of the same player, switch themselves off here, so
  // the instance is the first body that is `mine`.
  if (Instance() || !player_ || !player_->mine) return SetEnabled(false);
  instance = this;
}

void PlayerMovement::OnStart() {
  controller_ = Ref<Mover>(node().Get<Mover>());
  animator_ = Ref<Animator>(node().Get<Animator>());
  if (!DeviceManager::IsMobile()) return;
  for (const auto& stick : {positionJoystick, rotationJoystick}) {
    if (stick) stick->node().SetActive(true);
  }
}

// ---- what others do with a person

void PlayerMovement::changeMyPosition(Vector3 position) {
  // Asked before the event, so that nobody gets up from a seat for a move that won't happen.
  if (player_ && player_->isFrozen) return;
  (*Passage::BeforeMove)();
  PlaceAt(position);
}

void PlayerMovement::Stand(Vector3 feet, float heading) {
  PlayerMovement* person = Instance();
  if (!person) return;
  person->changeMyPosition(feet);
  person->node().SetRotation(Quaternion::Around(Up, heading));
  CameraOrbit* camera = CameraOrbit::Current();
  if (!camera) return;
  camera->xDeg = heading;
  camera->yDeg = camera->initRotY.value_or(0);  // ahead, and no longer down at what was before them
}

void PlayerMovement::PlaceAt(Vector3 position) {
  if (player_ && player_->isFrozen) return;
  bool walks = controller_ && controller_->enabled();
  // The mover is off while the position changes, and comes back only if it was on before: one that
  // somebody else switched off stays off.
  if (walks) controller_->SetEnabled(false);
  node().SetPosition(position);
  if (walks) controller_->SetEnabled(true);
  verticalVelocity_ = 0;
}

void PlayerMovement::ScriptedWalk(Vector3 direction, float speed) {
  // This only notes the walk. OnFrame takes the steps while the person may not walk by themselves
  // or is typing, until StopScriptedWalk.
  scriptedWalking_ = true;
  scriptedDirection_ = AlongGround(direction);
  scriptedSpeed_ = std::max(speed, 0.0f);
}

void PlayerMovement::StopScriptedWalk() {
  scriptedWalking_ = false;
  scriptedDirection_ = {};
  scriptedSpeed_ = CurrentMoveSpeed = 0;
}

void PlayerMovement::ClearFall() {
  verticalVelocity_ = 0;
  fallTimeout_ = FALL_TIMEOUT;
}

// The assignment is meant: the answer is also the note that Fall reads. A try in the air clears
// it, so no jump waits for the landing.
bool PlayerMovement::TryJump() { return jumpTrigger_ = controller_ && controller_->onGround(); }

// A phone's button is there also for people who are held still or sit.
void PlayerMovement::Jump() {
  // MayWalk comes first, or somebody held still would keep a noted jump and leap at their next
  // step.
  if (MayWalk() && TryJump() && animator_) animator_->SetBool(JumpTrigger, true);
}

// ---- each frame

bool PlayerMovement::UsesStick() const { return isTouchMovement || DeviceManager::IsMobile(); }

Vector2 PlayerMovement::MoveInput() const {
  if (EditTypingFocus::Active()) return {};
  if (!UsesStick()) return QueltMovementKeys::Read();
  return positionJoystick ? Vector2{positionJoystick->Horizontal, positionJoystick->Vertical} : Vector2{};
}

void PlayerMovement::OnFrame() {
  if (!player_ || !player_->avatarLoaded) return;
  bool typing = EditTypingFocus::Active();
  if (!canStopAnimation) Animate();
  const bool frozen = player_->isFrozen;  // and comes to rest first: nobody hangs in the air
  if (!MayWalk() || typing) {
    isRunning = false;
    CurrentMoveSpeed = 0;
    if (!controller_ || !controller_->ActiveAndEnabled()) return;
    // Even without a wish to walk a step is taken, since falling happens in Step. CurrentMoveSpeed
    // was cleared above, and a scripted step sets it again.
    return scriptedWalking_ && !frozen ? Step(scriptedDirection_, scriptedSpeed_) : Move(0, 0);
  }
  Vector2 wish = MoveInput();
  if (wish != Vector2{} && EventSystem::Selected())
    EventSystem::Current()->Select(nullptr);  // who walks has left the buttons
  // Before Move, so that the jump starts in this same frame.
  if (!UsesStick() && Keyboard::WentDown(Key::Space) && !QueltKeyClaims::SpaceTaken()) Jump();
  Move(wish.x, wish.y);
  // Read after the step, so Shift changes the speed from the next frame on. Elsewhere than on a
  // desktop `isRunning` stays as it was set.
  if (DeviceManager::IsDesktop()) isRunning = Keyboard::Held(Key::LeftShift);
}

void PlayerMovement::Move(float across, float ahead) {
  Vector3 direction;
  if (mainCamera) direction = mainCamera->node().rotation() * Vector3{across, 0, ahead};
  // What the view is turned by for its own sake, and for cards beside the room, is taken out
  // again, so that it doesn't bend the way one walks.
  if (const auto* view = mainCamera ? mainCamera->node().Get<CameraOrbit>() : nullptr; view && view->enabled())
    direction = Quaternion::Around(Up, -view->turned() - Quelt::UI::RoomBesideCards::Turned()) * direction;
  Step(direction, isRunning ? runSpeed : walkSpeed);
}

void PlayerMovement::Step(Vector3 direction, float speed) {
  if (!controller_) return;
  Fall();
  bool wasOnGround = controller_->onGround();
  float length = direction.Length(), time = Clock::Delta();
  // Only the direction counts for the way: a push of length 1.41 goes no farther than one of
  // length 1. At 3 m/s and 0.02 s both make 0.06 m.
  Vector3 way = length > 0.00001f ? direction / length : Vector3{};
  controller_->Move(way * (speed * time) + Up * (verticalVelocity_ * time));
  // Only for those who walked off an edge: a jump has a speed above zero and must not be pulled
  // back down.
  if (wasOnGround && !controller_->onGround() && verticalVelocity_ <= 0 && controller_->step > 0) KeepOnGround();
  CurrentMoveSpeed = length * speed;
  if (length > 0) TurnTo(direction);
}

// Down a stair nobody flies.
void PlayerMovement::KeepOnGround() {
  Vector3 middle = node().world().Point(controller_->center());
  // From the middle of the body down to the ground when it stands, skin included. With height 1.8
  // and skin 0.05 that is 0.95 m; ground found at 1.15 m then means going down 0.25 m, the gap and
  // one skin more.
  float reach = std::max(controller_->height() / 2, controller_->radius()) + controller_->skin;
  Physics::Hit hit;
  if (!Physics::Cast({middle, -Up}, hit, reach + controller_->step, {groundMask, Physics::Filter::Pass})) return;
  // Ground steeper than the mover's slope doesn't hold anybody: they fall as usual.
  if (hit.normal.y < std::cos(controller_->slope * ToRadians)) return;
  controller_->Move(-Up * (hit.distance - reach + controller_->skin));
}

void PlayerMovement::Fall() {
  bool onGround = controller_->onGround();
  // Standing doesn't gather speed, or stepping off an edge would start at full fall. The small
  // rest keeps the body pressed to the ground.
  if (onGround && verticalVelocity_ < 0) verticalVelocity_ = -2;
  if (jumpTrigger_ && onGround) {
    jumpTrigger_ = false;
    // The speed that just reaches `jumpHeight`: 3 m at -9.8 gives the root of 58.8, about 7.7 m/s.
    // Gravity must be negative for the root to exist.
    verticalVelocity_ = std::sqrt(jumpHeight * -2 * gravity);
  }
  verticalVelocity_ += gravity * Clock::Delta();
}

void PlayerMovement::TurnTo(Vector3 direction) {
  float goal = std::atan2(direction.x, direction.z) * ToDegrees, now = node().rotation().ToEuler().y;
  // Goes the shorter way round: from 170 to -170 degrees the goal becomes 190, a turn of 20 and
  // not of 340.
  float yaw = Pursue(now, now + WrapDegrees(goal - now), turnSpeed_, TURN_SMOOTH_TIME, Clock::Delta());
  node().SetRotation(Quaternion::Euler({0, yaw, 0}));
}

bool PlayerMovement::OnGround() const {
  // At the start of a jump the ball below still touches the ground, so rising has to be ruled out
  // first.
  if (verticalVelocity_ > 0) return false;
  return (controller_ && controller_->onGround()) ||  // also on furniture
         Physics::Touches(node().position() + Up * groundedOffset, groundRadius, {groundMask});
}

void PlayerMovement::Animate() {
  if (!animator_) return;
  bool onGround = OnGround();
  animator_->SetFloat(MoveSpeed, CurrentMoveSpeed);
  animator_->SetBool(IsGrounded, onGround);
  animator_->SetBool(JumpTrigger, !onGround);
  if (onGround) {
    if (CurrentMoveSpeed > 0) animator_->SetInt(Status, 0);
    fallTimeout_ = FALL_TIMEOUT;
    animator_->SetBool(FreeFall, false);
  } else if (fallTimeout_ >= 0) {
    // Free fall shows only after about 0.15 s in the air, so a short drop doesn't start it.
    fallTimeout_ -= Clock::Delta();
  } else {
    animator_->SetBool(FreeFall, true);
  }
}
