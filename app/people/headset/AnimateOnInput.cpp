/*
 * Turns the state of inputs into a named pose, finds the number of that pose and sets the joints
 * of each finger from it, going down from the finger's first node. It can also read the joints as
 * they are now and append them as a new pose.
 */
#include "app/people/headset/AnimateOnInput.h"

#include "base/Random.h"
#include "base/Text.h"

void AnimateOnInput::OnFrame() {
  for (const Input& input : animationInputs) {
    if (!input.action) continue;
    const bool used = input.action->Amount() > 0;
    const auto says = [&](std::string_view word) {
      return used && input.animationPropertyName.find(word) != std::string::npos;
    };
    BendFingers(std::string_view(says("Grab") ? "Grab" : says("Pinch") ? "IndexClick" : "Default"));
  }
}

void AnimateOnInput::BendFingers(std::string_view pose) {
  if (bends.empty()) return;
  const std::string wanted = Text::Lower(pose);
  const auto& poses = bends[0].poses;
  // Only the first finger's list is searched. The number found serves for every finger, so their
  // poses must be in the same order.
  const auto found = std::ranges::find_if(poses, [&](const Pose& one) { return Text::Lower(one.name) == wanted; });
  if (found != poses.end()) BendFingers(static_cast<size_t>(found - poses.begin()));
}

void AnimateOnInput::BendFingers(size_t pose) {
  if (fingers.size() > MostFingers) return;
  const auto side = static_cast<float>(neg);
  for (size_t i = 0; i < std::min(fingers.size(), bends.size()); ++i) {
    if (pose >= bends[i].poses.size()) continue;
    Node* bone = fingers[i].Get();
    for (const Pose::Joint& joint : bends[i].poses[pose].joints) {
      if (!bone) break;
      // A joint that takes no part keeps its rotation, but the way down still leads through it.
      // With neg at -1, angles of 10, 20, 30 become 10, -20, -30.
      if (joint.used)
        bone->SetLocalRotation(Quaternion::Euler({joint.angles.x, joint.angles.y * side, joint.angles.z * side}));
      bone = bone->children().empty() ? nullptr : bone->children()[0];
    }
  }
}

// The angles as they are applied again: against the joint before.
void AnimateOnInput::CopyCurrentFingersPositions() {
  const std::string name = "auto" + std::to_string(1000000 + Random::Shared().Below(8000000));
  const auto side = static_cast<float>(neg);
  for (size_t i = 0; i < std::min(fingers.size(), bends.size()); ++i) {
    Pose made{name, {}};
    const Node* bone = fingers[i].Get();
    for (Pose::Joint& joint : made.joints) {
      // Joints beyond the end of a finger are marked as unused. Even a finger without a node gets
      // its pose, which keeps the numbers in step.
      joint.used = bone != nullptr;
      if (!bone) continue;
      const Vector3 angles = bone->localRotation().ToEuler();
      joint.angles = {angles.x, angles.y * side, angles.z * side};
      bone = bone->children().empty() ? nullptr : bone->children()[0];
    }
    bends[i].poses.push_back(std::move(made));
  }
}
