#include "engine/animation/Muscles.h"

namespace {

using enum HumanBone;

constexpr Vector3 X{1, 0, 0}, Y{0, 1, 0}, Z{0, 0, 1};

struct Maker {
  std::array<Muscle, MuscleCount> muscles;
  int next = 0;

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
  void Both(std::initializer_list<Sided> list, int bonesApart = 1) {
    int count = static_cast<int>(list.size());
    for (int side = 0; side < 2; ++side) {
      for (const Sided& one : list) {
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
    make.Middle(std::string(part.name) + " Bend", part.bone, X, part.bend, false);
    make.Middle(std::string(part.name) + " Lean Left-Right", part.bone, Z, part.lean, true);
    make.Middle(std::string(part.name) + " Twist", part.bone, -Y, part.twist, true);
  }
  make.Both({{"Eye Up", LeftEye, -X, 0, 25}, {"Eye Out", LeftEye, Y, 0, 35}});
  make.Middle("Jaw Open", Jaw, X, 25, false);
  make.Middle("Jaw Slide Left-Right", Jaw, -Y, 10, true);
  make.Both({{"Thigh Forward", LeftUpperLeg, -X, 3, 100},
             {"Thigh Out", LeftUpperLeg, Z, 1, 45},
             {"Thigh Turn Out", LeftUpperLeg, Y, 6, 45},
             {"Knee Bend", LeftLowerLeg, X, 6, 130},
             {"Shin Turn Out", LeftLowerLeg, Y, 0, 30},
             {"Foot Up", LeftFoot, -X, 3, 45},
             {"Foot Tilt In", LeftFoot, -Z, 1, 30},
             {"Toes Up", LeftToes, -X, 0, 60}});
  make.Both({{"Shoulder Up", LeftShoulder, Z, -3, 30},
             {"Shoulder Forward", LeftShoulder, -Y, 2, 25},
             {"Arm Up", LeftUpperArm, Z, -73, 150},
             {"Arm Forward", LeftUpperArm, -Y, 5, 100},
             {"Arm Turn In", LeftUpperArm, X, 0, 90},
             {"Elbow Bend", LeftLowerArm, -Y, 16, 130},
             {"Forearm Turn In", LeftLowerArm, X, 12, 90},
             {"Hand Bend", LeftHand, -Z, 6, 70},
             {"Hand Tilt", LeftHand, -Y, 0, 30}});
  const Vector3 thumbUnder{0.707f, 0, -0.707f}, thumbSpread{-0.113f, -0.987f, -0.113f},
      thumbBend{0.482f, 0.826f, -0.293f};
  make.Both({{"Thumb Under", LeftThumbProximal, thumbUnder.Unit(), 16, 50},
             {"Thumb Spread", LeftThumbProximal, thumbSpread.Unit(), -8, 45},
             {"Thumb Bend 2", LeftThumbIntermediate, thumbBend.Unit(), 14, 60},
             {"Thumb Bend 3", LeftThumbDistal, thumbBend.Unit(), 12, 70},
             {"Index Bend 1", LeftIndexProximal, -Z, 16, 80},
             {"Index Spread", LeftIndexProximal, -Y, 3, 20},
             {"Index Bend 2", LeftIndexIntermediate, -Z, 24, 90},
             {"Index Bend 3", LeftIndexDistal, -Z, 14, 70},
             {"Middle Bend 1", LeftMiddleProximal, -Z, 21, 80},
             {"Middle Spread", LeftMiddleProximal, -Y, 0, 20},
             {"Middle Bend 2", LeftMiddleIntermediate, -Z, 27, 90},
             {"Middle Bend 3", LeftMiddleDistal, -Z, 14, 70},
             {"Ring Bend 1", LeftRingProximal, -Z, 25, 80},
             {"Ring Spread", LeftRingProximal, Y, 1, 20},
             {"Ring Bend 2", LeftRingIntermediate, -Z, 29, 90},
             {"Ring Bend 3", LeftRingDistal, -Z, 14, 70},
             {"Little Bend 1", LeftLittleProximal, -Z, 28, 80},
             {"Little Spread", LeftLittleProximal, Y, 4, 20},
             {"Little Bend 2", LeftLittleIntermediate, -Z, 31, 90},
             {"Little Bend 3", LeftLittleDistal, -Z, 14, 70}},
            15);
  return make.muscles;
}

}  // namespace

const std::array<Muscle, MuscleCount>& Muscles() {
  static const std::array<Muscle, MuscleCount> muscles = MakeMuscles();
  return muscles;
}

int MuscleNamed(std::string_view name) {
  for (int i = 0; i < MuscleCount; ++i) {
    if (Muscles()[static_cast<size_t>(i)].name == name) return i;
  }
  return -1;
}
