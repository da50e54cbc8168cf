/*
 * Sorts muscles into body parts by their number and mixes two poses within a mask, leaving what
 * the mask lacks as it was.
 */
#include "engine/animation/BodyPart.h"

BodyPart PartOf(int muscle) {
  using namespace MuscleAt;
  // The first bound above the number decides, so these tests must keep the order in which the
  // muscles are numbered.
  if (muscle < Neck) return BodyPart::Body;
  if (muscle < LeftLeg) return BodyPart::Head;
  if (muscle < RightLeg) return BodyPart::LeftLeg;
  if (muscle < LeftArm) return BodyPart::RightLeg;
  if (muscle < RightArm) return BodyPart::LeftArm;
  if (muscle < LeftFingers) return BodyPart::RightArm;
  return muscle < RightFingers ? BodyPart::LeftFingers : BodyPart::RightFingers;
}

void Overlay(HumanPose& pose, const HumanPose& over, BodyMask mask, float share) {
  if (share <= 0) return;
  if (mask.All()) {
    pose = Blend(pose, over, share);
    return;
  }
  for (int i = 0; i < MuscleCount; ++i) {
    size_t at = static_cast<size_t>(i);
    if (mask.Has(PartOf(i))) pose.muscles[at] = Lerp(pose.muscles[at], over.muscles[at], share);
  }
  if (mask.Has(BodyPart::Root)) {
    pose.position = Lerp(pose.position, over.position, share);
    pose.rotation = Slerp(pose.rotation, over.rotation, share);
  }
  HumanPose blended;
  blended.feet = pose.feet;
  // Blend, not a plain Lerp, because a foot without weight takes the other's place. Only its feet
  // are used here.
  if (mask.Has(BodyPart::LeftFootGoal) || mask.Has(BodyPart::RightFootGoal)) blended = Blend(pose, over, share);
  for (size_t side = 0; side < 2; ++side) {
    if (mask.Has(side ? BodyPart::RightFootGoal : BodyPart::LeftFootGoal)) pose.feet[side] = blended.feet[side];
  }
}
