#pragma once
#include "engine/scene/Node.h"

class Body;
class PinsManager;
class QueltSceneProp;

// The ball of the bowling lane. Whoever takes it rolls it; the deciding device sees when a throw is over, and then it
// comes back.
class BowlingBall final : public Component {
 public:
  Vector3 startPos;
  Quaternion startRot;
  float velocityMultiplier = 2.5f;  // of the level speed of a headset's hand
  float restSeconds = 2.5f;         // it lies still for so long: the throw is over
  float aimAssistAngle = 35;        // degrees; a roll that is aimed better goes to the middle of the pins that stand
  Ref<PinsManager> pinsManager;
  Bounds lane, pit;  // leaving the lane ends the throw; the pit behind the pins belongs to it

  QueltSceneProp& Prop() const { return *prop_; }
  Vector3 Aim(Vector3 from, Vector3 forward) const;
  static Vector3 HandThrow(Vector3 velocity, float multiplier);  // faster along the lane, and never upwards
  void Return() { returning_ = true; }                           // unless somebody has taken it

  void OnCreate() override;
  void OnFrame() override;

 private:
  void OnGrab();
  void OnRelease(Vector3 velocity);
  bool AtStart() const;
  bool IsInPlay() const;
  void SlowDown() const;
  bool ThrowIsOver();
  void PutBack();
  Ref<QueltSceneProp> prop_;
  Ref<Body> rb_;
  bool returning_ = false, onLane_ = false;
  Vector3 lies_;
  double stillSince_ = -1;
};
