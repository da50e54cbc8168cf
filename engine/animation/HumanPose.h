#pragma once
#include "engine/animation/Muscles.h"

// The pose of a body at one moment, fit for any body: 95 muscle values, and the place of the hips in units of the
// body's own size (the T-pose has 0 1 0). In the world's axes, seen from the object that the body belongs to.
struct HumanPose {
  std::array<float, MuscleCount> muscles{};
  Vector3 position{0, 1, 0};
  Quaternion rotation;

  // An exact place for a foot, whatever the length of the legs: the ankle's way from its place in the T-pose, and the
  // whole turn of the foot.
  struct Foot {
    Vector3 place;
    Quaternion turn;
    float weight = 0;
  };
  std::array<Foot, 2> feet;  // left, right

  bool Finite() const;
  HumanPose Mirrored() const;  // twice gives the same pose back
};
HumanPose Blend(const HumanPose& from, const HumanPose& to, float share);

// The turn of each bone against its parent, free of any skeleton's own axes; the first is that of the whole body.
// In the figure's own axes (see RotationVector.h).
using BoneRotations = std::array<Quaternion, HumanBoneCount>;

void ToBoneRotations(const HumanPose& pose, BoneRotations& turns);
void FromBoneRotations(const BoneRotations& turns, HumanPose& pose);
// One leg alone: side 0 is left.
void FromLeg(const BoneRotations& turns, int side, HumanPose& pose);
void FromArm(const BoneRotations& turns, int side, HumanPose& pose);
