/*
 * Gives a model a human body by the names of its nodes. Build collects them, Bones pairs those
 * that QueltSkeletons recognises with human bones, and the Humanoid made from the pairs goes to
 * the root's Animator. If none can be made, the Animator isn't touched.
 */
#include "app/people/avatars/QueltHumanoid.h"

#include "app/people/avatars/QueltSkeletons.h"
#include "engine/animation/Animator.h"

namespace {

// Parents come before their children, and the starting node is left out. The order counts: of two
// names for one bone, Recognise takes the first.
void Collect(const Node& node, std::vector<std::string>& names) {
  for (const Node* child : node.children()) {
    names.push_back(child->name);
    Collect(*child, names);
  }
}

}  // namespace

std::vector<NamedBone> QueltHumanoid::Bones(std::span<const std::string> joints) {
  const QueltSkeletons::Found found = QueltSkeletons::Recognise(joints);
  std::vector<NamedBone> bones;
  for (size_t bone = 0; bone < HumanBoneCount; ++bone) {
    if (found.joints[bone] >= 0)
      bones.push_back({joints[static_cast<size_t>(found.joints[bone])], NameOf(static_cast<HumanBone>(bone))});
  }
  return bones;
}

bool QueltHumanoid::Build(Node& root) {
  std::vector<std::string> joints;
  Collect(root, joints);
  Own<Humanoid> body = Humanoid::Build(root, Bones(joints));
  if (!body) return false;
  body->name = root.name + "Humanoid";
  root.Need<Animator>().SetBody(body);
  return true;
}

Node* QueltHumanoid::Head(const Animator* animator) {
  return animator && animator->IsHuman() ? animator->Bone(HumanBone::Head) : nullptr;
}

// Falls back to the head bone where it has no such child.
Node* QueltHumanoid::HeadTop(const Animator* animator) {
  Node* head = Head(animator);
  Node* top = head ? head->Child("HeadTop_End") : nullptr;
  return top ? top : head;
}
