#pragma once
#include "content/motions/Posing.h"

// How somebody goes, against the usual: factors, then what is added in degrees and sizes.
struct GaitStyle {
  std::string_view name = "walk_casual";
  float steps = 1, bob = 1, lift = 1, sway = 1, arms = 1, chest = 1;
  float drop = 0, lean = 0, bend = 0, nod = 0, elbow = 0, out = 0, toes = 0;

  static std::span<const GaitStyle> All();
  static const GaitStyle* Named(std::string_view name);
};
GaitStyle Between(const GaitStyle& from, const GaitStyle& to, float share);

// Walking and running at any speed. One formula for all of them, looked up by speed: two clips are never mixed,
// and a foot on the floor moves exactly as fast as the floor does.
class Gait {
 public:
  // Metres a second over the floor, and the size of the body.
  Gait(float speed, float size, const GaitStyle& style = {});

  float cyclesPerSecond;  // of both steps; the left foot lands at phase 0, the right one at 0.5
  Posing At(float phase) const;
  // The phase at which the left foot, on the floor, is where it stands at rest.
  float StartPhase() const;

 private:
  // The values that change with speed: one row for each speed.
  struct Row {
    float speed, steps, duty, drop, bob, front, strike, off, lift, back, lean, sway, hipsYaw, roll, arm, elbow, chest,
        armCenter;
  };
  static const Row rows[];
  Row row_;
  GaitStyle style_;
  float speed_, size_, run_, go_;
};
