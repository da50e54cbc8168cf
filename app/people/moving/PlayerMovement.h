#pragma once
#include "app/people/moving/FixedJoystick.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/AnyOf.h"
#include "engine/physics/Mover.h"

class Animator;

// Walks the person who plays here: by keys, by the stick on a phone, or by a script while they may not move.
class PlayerMovement final : public Component {
 public:
  static constexpr float TURN_SMOOTH_TIME = 0.05f, FALL_TIMEOUT = 0.15f;
  static PlayerMovement* Instance();
  // Whether the person who plays here may go anywhere by themselves, on whatever device: walk, jump, crouch, teleport.
  static bool MayWalk();

  float walkSpeed = 3, runSpeed = 8, jumpHeight = 3, gravity = -9.8f;
  float groundedOffset = -0.22f, groundRadius = 0.28f;
  uint32_t groundMask = 0;  // what counts as ground; never the person's own layer
  Ref<Camera> mainCamera;   // walking goes along its directions
  Ref<FixedJoystick> positionJoystick, rotationJoystick;
  bool isTouchMovement = false;

  // Scripts hold the player still, whatever else lets them move. Also holds for a body that comes later.
  static inline PerRun<bool> heldByScript;
  static inline PerRun<AnyOf<>> Led;  // somebody leads them now, to a seat for example: they don't walk by themselves
  bool canMove = true, canRotate = true, canStopAnimation = false, canToggleAction = true;
  bool isRunning = false;
  float CurrentMoveSpeed = 0;

  void changeMyPosition(Vector3 position);         // at once, and standing still
  static void Stand(Vector3 feet, float heading);  // the same for who plays here, who then looks that way
  void PlaceAt(Vector3 position);                  // the same by who leads them step by step: it is no move of its own
  bool TryJump();
  void Jump();
  void SetRunning() { isRunning = true; }
  void SetIsRunning(bool running) { isRunning = running; }
  bool GetRunning() const { return isRunning; }
  void ScriptedWalk(Vector3 direction, float speed);
  void StopScriptedWalk();
  bool IsScriptedWalking() const { return scriptedWalking_; }
  Vector2 MoveInput() const;  // where the person would like to go, also while they may not
  void ClearFall();
  void Move(float across, float ahead);
  void Step(Vector3 direction, float speed);

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;

 private:
  bool UsesStick() const;
  bool OnGround() const;
  void Animate();
  void Fall();
  void KeepOnGround();
  void TurnTo(Vector3 direction);

  Ref<PlayerNetworkSetup> player_;
  Ref<Mover> controller_;
  Ref<Animator> animator_;
  Vector3 scriptedDirection_;
  float scriptedSpeed_ = 0, verticalVelocity_ = 0, turnSpeed_ = 0, fallTimeout_ = FALL_TIMEOUT;
  bool scriptedWalking_ = false, jumpTrigger_ = false;
};
