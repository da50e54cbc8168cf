/*
 * Bends one arm of a body so that its open hand lies under a small thing, palm up and fingers
 * pointing ahead. The wanted pose of the wrist is worked out from the finger bones as they are
 * posed now, then handed to the two-bone solver.
 */
#include "app/space/carrying/OnPalm.h"

#include "app/people/headset/QueltAvatarRig.h"
#include "engine/animation/Animator.h"

void OnPalm::Carry(const Animator& body, bool left, Vector3 foot, Vector3 ahead) {
  constexpr float Skin = 0.03f, ToMiddle = 0.8f;  // metres below the thing; of the way from the wrist to the fingers
  const auto bone = [&](HumanBone ofLeft, int apart) {
    // Bones of the right side follow those of the left at a fixed distance in the enum: 1 for the
    // arm, 15 for the fingers.
    return body.Bone(static_cast<HumanBone>(static_cast<int>(ofLeft) + (left ? 0 : apart)));
  };
  Node *upper = bone(HumanBone::LeftUpperArm, 1), *lower = bone(HumanBone::LeftLowerArm, 1),
       *hand = bone(HumanBone::LeftHand, 1);
  const Node *index = bone(HumanBone::LeftIndexProximal, 15), *little = bone(HumanBone::LeftLittleProximal, 15);
  // Without these bones there is nothing to solve, and a hand above its shoulder keeps its pose.
  if (!upper || !lower || !hand || !index || !little || hand->position().y > upper->position().y) return;
  const Vector3 fingers = Lerp(index->position(), little->position(), 0.5f) - hand->position();
  const Vector3 across = index->position() - little->position();
  // Left and right hands mirror each other, so the factors swap places to make the vector leave
  // the palm on both.
  const Vector3 palm = left ? Cross(across, fingers) : Cross(fingers, across);
  // Takes off the direction in which fingers and palm point now and puts on the wanted one,
  // whatever way the hand bone's own axes lie.
  const Quaternion turn = Quaternion::Looking(ahead) * Quaternion::Looking(fingers, palm).Inverse() * hand->rotation();
  // With 0.1 m from wrist to finger roots, the wrist goes 8 cm behind the thing's foot and 3 cm
  // below it.
  const Vector3 wrist = foot - Up * Skin - ahead * (ToMiddle * fingers.Length());
  QueltAvatarRig::SolveTwoBone(*upper, *lower, *hand, wrist, turn, upper->position() - Up - ahead);
}
