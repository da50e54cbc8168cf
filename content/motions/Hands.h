#pragma once
#include "content/motions/Posing.h"

// Poses of fingers, and of a whole arm with them.
enum class HandShape : uint8_t { Loose, Soft, Flat, Open, Thumb, Point, Pinch, Curl, Two, Fist, Grip };
using FingerValues = std::array<float, 20>;  // as the muscles of one hand
FingerValues FingersOf(HandShape hand);
void HoldHand(Posing& pose, int side, HandShape hand, float share);

struct ArmPose {
  std::array<float, 9> arm{};  // by ArmMuscle
  HandShape hand = HandShape::Loose;
};
const ArmPose& ArmPoseNamed(std::string_view name);  // "rest" for what is not known
