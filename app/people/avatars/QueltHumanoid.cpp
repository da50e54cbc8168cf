#include "app/people/avatars/QueltHumanoid.h"

#include <map>

#include "engine/animation/Animator.h"

namespace {

using BoneNames = std::map<std::string, std::string, std::less<>>;  // as files call them: as we do

const BoneNames& Names() {
  static const BoneNames names = [] {
    BoneNames made{{"Hips", "Hips"}, {"Spine", "Spine"}, {"Spine1", "Chest"},    {"Spine2", "UpperChest"},
                   {"Neck", "Neck"}, {"Head", "Head"},   {"LeftEye", "LeftEye"}, {"RightEye", "RightEye"}};
    for (std::string side : {"Left", "Right"}) {
      for (auto [file, own] : {std::pair{"Shoulder", "Shoulder"},
                               {"Arm", "UpperArm"},
                               {"ForeArm", "LowerArm"},
                               {"Hand", "Hand"},
                               {"UpLeg", "UpperLeg"},
                               {"Leg", "LowerLeg"},
                               {"Foot", "Foot"},
                               {"ToeBase", "Toes"}}) {
        made[side + file] = side + own;
      }
      for (auto [file, own] : {std::pair{"Thumb", "Thumb"},
                               {"Index", "Index"},
                               {"Middle", "Middle"},
                               {"Ring", "Ring"},
                               {"Pinky", "Little"}}) {
        int joint = 1;
        for (const char* part : {" Proximal", " Intermediate", " Distal"}) {
          made[side + "Hand" + file + std::to_string(joint++)] = side + " " + own + part;
        }
      }
    }
    return made;
  }();
  return names;
}

void Collect(const Node& node, std::vector<NamedBone>& bones) {
  for (const Node* child : node.children()) {
    auto known = Names().find(QueltHumanoid::Plain(child->name));
    bool taken = known != Names().end() && std::ranges::find(bones, known->second, &NamedBone::bone) != bones.end();
    if (known != Names().end() && !taken) bones.push_back({child->name, known->second});
    Collect(*child, bones);
  }
}

}  // namespace

std::string_view QueltHumanoid::Plain(std::string_view bone) {
  size_t colon = bone.rfind(':');
  return colon == bone.npos || colon + 1 == bone.size() ? bone : bone.substr(colon + 1);
}

bool QueltHumanoid::Build(Node& root) {
  std::vector<NamedBone> bones;
  Collect(root, bones);
  Own<Humanoid> body = Humanoid::Build(root, bones);
  if (!body) return false;
  body->name = root.name + "Humanoid";
  root.Need<Animator>().SetBody(body);
  return true;
}

Node* QueltHumanoid::HeadTop(const Animator* animator) {
  Node* head = animator && animator->IsHuman() ? animator->Bone(HumanBone::Head) : nullptr;
  Node* top = head ? head->Child("HeadTop_End") : nullptr;
  return top ? top : head;
}
