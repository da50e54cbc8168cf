/*
 * Builds the table of muscles once, on first use, and looks entries up by name. A maker fills the
 * array from front to back, and its counter gives both the place of the next muscle and the number
 * of its twin. The order of the calls is therefore the numbering that MuscleAt and stored motions
 * rely on: a row moved or inserted shifts those after it.
 */
#include "engine/animation/Muscles.h"

namespace {

using enum HumanBone;

constexpr Vector3 AxisX{1, 0, 0}, AxisY{0, 1, 0}, AxisZ{0, 0, 1};

struct Maker {
  std::array<Muscle, MuscleCount> muscles;
  int next = 0;

  // A middle muscle is its own twin and rests at 0 degrees. With flips set, the mirror negates its
  // value, as there is no other side to swap with.
  void Middle(std::string name, HumanBone bone, Vector3 axis, float unit, bool flips) {
    muscles[static_cast<size_t>(next)] = {std::move(name), bone, axis, 0, unit, next, flips};
    ++next;
  }
  // The muscles of a left limb, and those of the right one after them.
  struct Sided {
    const char* name;
    HumanBone left;
    Vector3 axis;
    float rest, unit;
  };
  // The right block follows the left one, so twins lie count places apart: of the 8 leg muscles
  // from 21 on, the left knee is 24 and the right one 32. bonesApart is the distance in HumanBone
  // from a left bone to its right one.
  void Both(std::initializer_list<Sided> list, int bonesApart = 1) {
    int count = static_cast<int>(list.size());
    for (int side = 0; side < 2; ++side) {
      for (const Sided& one : list) {
        // A mirror across the body's middle keeps the x part of a turn's axis and reverses y and
        // z. So one value means the same movement on both sides.
        Vector3 axis = side ? Vector3{one.axis.x, -one.axis.y, -one.axis.z} : one.axis;
        muscles[static_cast<size_t>(next)] = {(side ? "Right " : "Left ") + std::string(one.name),
                                              static_cast<HumanBone>(static_cast<int>(one.left) + side * bonesApart),
                                              axis,
                                              one.rest,
                                              one.unit,
                                              next + (side ? -count : count),
                                              false};
        ++next;
      }
    }
  }
};

std::array<Muscle, MuscleCount> MakeMuscles() {
  Maker make;
  struct Trunk {
    const char* name;
    HumanBone bone;
    float bend, lean, twist;
  };
  for (const Trunk& part : {Trunk{"Spine", Spine, 30, 25, 25},
                            {"Chest", Chest, 30, 25, 25},
                            {"Upper Chest", UpperChest, 20, 15, 20},
                            {"Neck", Neck, 35, 30, 40},
                            {"Head", Head, 35, 30, 40}}) {
    make.Middle(std::string(part.name) + " Bend", part.bone, AxisX, part.bend, false);
    make.Middle(std::string(part.name) + " Lean Left-Right", part.bone, AxisZ, part.lean, true);
    make.Middle(std::string(part.name) + " Twist", part.bone, -AxisY, part.twist, true);
  }
  make.Both({{"Eye Up", LeftEye, -AxisX, 0, 25}, {"Eye Out", LeftEye, AxisY, 0, 35}});
  make.Middle("Jaw Open", Jaw, AxisX, 25, false);
  make.Middle("Jaw Slide Left-Right", Jaw, -AxisY, 10, true);
  make.Both({{"Thigh Forward", LeftUpperLeg, -AxisX, 3, 100},
             {"Thigh Out", LeftUpperLeg, AxisZ, 1, 45},
             {"Thigh Turn Out", LeftUpperLeg, AxisY, 6, 45},
             {"Knee Bend", LeftLowerLeg, AxisX, 6, 130},
             {"Shin Turn Out", LeftLowerLeg, AxisY, 0, 30},
             {"Foot Up", LeftFoot, -AxisX, 3, 45},
             {"Foot Tilt In", LeftFoot, -AxisZ, 1, 30},
             {"Toes Up", LeftToes, -AxisX, 0, 60}});
  // Rest moves the zero away from the T-pose: with Arm Up at 0 the arm hangs 73 degrees below
  // level, at 1 it stands at -73 + 150 = 77 above.
  make.Both({{"Shoulder Up", LeftShoulder, AxisZ, -3, 30},
             {"Shoulder Forward", LeftShoulder, -AxisY, 2, 25},
             {"Arm Up", LeftUpperArm, AxisZ, -73, 150},
             {"Arm Forward", LeftUpperArm, -AxisY, 5, 100},
             {"Arm Turn In", LeftUpperArm, AxisX, 0, 90},
             {"Elbow Bend", LeftLowerArm, -AxisY, 16, 130},
             {"Forearm Turn In", LeftLowerArm, AxisX, 12, 90},
             {"Hand Bend", LeftHand, -AxisZ, 6, 70},
             {"Hand Tilt", LeftHand, -AxisY, 0, 30}});
  // Rounded to three decimals, these are not quite of length 1, which would scale the angle when
  // the axis is multiplied by degrees.
  const Vector3 thumbUnder{0.707f, 0, -0.707f}, thumbSpread{-0.113f, -0.987f, -0.113f},
      thumbBend{0.482f, 0.826f, -0.293f};
  // Ring and Little Spread turn the opposite way to Index and Middle, so positive values fan the
  // fingers apart.
  make.Both({{"Thumb Under", LeftThumbProximal, thumbUnder.Unit(), 16, 50},
             {"Thumb Spread", LeftThumbProximal, thumbSpread.Unit(), -8, 45},
             {"Thumb Bend 2", LeftThumbIntermediate, thumbBend.Unit(), 14, 60},
             {"Thumb Bend 3", LeftThumbDistal, thumbBend.Unit(), 12, 70},
             {"Index Bend 1", LeftIndexProximal, -AxisZ, 16, 80},
             {"Index Spread", LeftIndexProximal, -AxisY, 3, 20},
             {"Index Bend 2", LeftIndexIntermediate, -AxisZ, 24, 90},
             {"Index Bend 3", LeftIndexDistal, -AxisZ, 14, 70},
             {"Middle Bend 1", LeftMiddleProximal, -AxisZ, 21, 80},
             {"Middle Spread", LeftMiddleProximal, -AxisY, 0, 20},
             {"Middle Bend 2", LeftMiddleIntermediate, -AxisZ, 27, 90},
             {"Middle Bend 3", LeftMiddleDistal, -AxisZ, 14, 70},
             {"Ring Bend 1", LeftRingProximal, -AxisZ, 25, 80},
             {"Ring Spread", LeftRingProximal, AxisY, 1, 20},
             {"Ring Bend 2", LeftRingIntermediate, -AxisZ, 29, 90},
             {"Ring Bend 3", LeftRingDistal, -AxisZ, 14, 70},
             {"Little Bend 1", LeftLittleProximal, -AxisZ, 28, 80},
             {"Little Spread", LeftLittleProximal, AxisY, 4, 20},
             {"Little Bend 2", LeftLittleIntermediate, -AxisZ, 31, 90},
             {"Little Bend 3", LeftLittleDistal, -AxisZ, 14, 70}},
            15);
  // 15 + 4 + 2 + 16 + 18 + 40 muscles fill the array exactly; a further row needs a larger
  // MuscleCount.
  return make.muscles;
}

}  // namespace

const std::array<Muscle, MuscleCount>& Muscles() {
  static const std::array<Muscle, MuscleCount> muscles = MakeMuscles();
  return muscles;
}

// Compares whole names, case included, so a sided muscle needs its prefix, as in Left Knee Bend.
int MuscleNamed(std::string_view name) {
  for (int i = 0; i < MuscleCount; ++i) {
    if (Muscles()[static_cast<size_t>(i)].name == name) return i;
  }
  return -1;
}
