#pragma once
#include "engine/scene/Node.h"

class Body;

// A pin of the bowling lane.
class Pin final : public Component {
 public:
  Vector3 startPos;
  Quaternion startRot;
  float unfreezeDelay = 1;        // seconds for which it stands fixed, once it was stood up
  float fallAngleThreshold = 45;  // degrees

  bool isFallen() const;
  void Simulate(bool here);  // or it follows another device
  void StandUp();

  void OnCreate() override;

 private:
  Routine Unfreeze();
  Ref<Body> rb_;
  Ref<RunningRoutine> frozen_;
};
