#pragma once
#include <cstdint>

#include "engine/animation/HumanPose.h"

// Parts of a body that one motion may move while another moves the rest. The numbers are those of stored masks.
enum class BodyPart : uint8_t {
  Root,
  Body,
  Head,
  LeftLeg,
  RightLeg,
  LeftArm,
  RightArm,
  LeftFingers,
  RightFingers,
  LeftFootGoal,
  RightFootGoal,
  LeftHandGoal,
  RightHandGoal
};
inline constexpr int BodyPartCount = 13;

struct BodyMask {
  uint32_t parts = (1u << BodyPartCount) - 1;
  constexpr BodyMask() = default;
  constexpr BodyMask(std::initializer_list<BodyPart> list) : parts(0) {
    for (BodyPart part : list) parts |= 1u << static_cast<uint32_t>(part);
  }
  constexpr bool Has(BodyPart part) const { return parts >> static_cast<uint32_t>(part) & 1; }
  constexpr bool All() const { return parts == (1u << BodyPartCount) - 1; }
  bool operator==(const BodyMask&) const = default;
};

BodyPart PartOf(int muscle);
// Lays the masked parts of another pose over one.
void Overlay(HumanPose& pose, const HumanPose& over, BodyMask mask, float share);
