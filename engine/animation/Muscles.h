#pragma once
#include <array>
#include <string>
#include <string_view>

#include "base/Math.h"
#include "engine/animation/HumanBone.h"

// A muscle is one angle of one joint, measured from the T-pose in the figure's own axes: rest + value * unit.
// All values 0 is a person who stands relaxed. Stored motions hold the values by number: this table stays as it is.
struct Muscle {
  std::string name;
  HumanBone bone = HumanBone::Hips;
  Vector3 axis;              // a positive value turns about it
  float rest = 0, unit = 1;  // degrees
  int twin = 0;              // the same muscle of the other side; a middle one is its own
  bool flips = false;        // changes its sign in the mirror
};
inline constexpr int MuscleCount = 95;

const std::array<Muscle, MuscleCount>& Muscles();
int MuscleNamed(std::string_view name);  // -1 if there is none

// The index of each joint's first muscle.
namespace MuscleAt {
inline constexpr int Spine = 0, Chest = 3, UpperChest = 6, Neck = 9, Head = 12;  // bend, lean, twist
inline constexpr int LeftEye = 15, RightEye = 17;                                // up, out
inline constexpr int Jaw = 19;                                                   // open, slide
inline constexpr int LeftLeg = 21, RightLeg = 29;
inline constexpr int LeftArm = 37, RightArm = 46;
inline constexpr int LeftFingers = 55, RightFingers = 75;
}  // namespace MuscleAt
namespace LegMuscle {
enum { ThighForward, ThighOut, ThighTurnOut, KneeBend, ShinTurnOut, FootUp, FootTiltIn, ToesUp };
}
namespace ArmMuscle {
enum { ShoulderUp, ShoulderForward, ArmUp, ArmForward, ArmTurnIn, ElbowBend, ForearmTurnIn, HandBend, HandTilt };
}
