#pragma once
#include "content/motions/Posing.h"

// Walking and running at any speed. One formula for all of them, looked up by speed: two clips are never mixed,
// and a foot on the floor moves exactly as fast as the floor does.
class Gait {
 public:
  Gait(float speed, float size);  // metres a second over the floor, and the size of the body

  float cyclesPerSecond;  // of both steps; the left foot lands at phase 0, the right one at 0.5
  Posing At(float phase) const;
  // The phase at which the left foot, on the floor, is where it stands at rest.
  float StartPhase() const;

 private:
  // What changes with speed: one row for each.
  struct Row {
    float speed, steps, duty, drop, bob, front, strike, off, lift, back, lean, sway, hipsYaw, roll, arm, elbow, chest,
        armCenter;
  };
  static const Row rows[];
  Row row_;
  float speed_, size_, run_, go_;
};
