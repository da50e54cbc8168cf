/*
 * Makes a human skeleton from a fixed table of bone places, for tests that need a body without a
 * model file. Skeleton turns the table into joints whose poses are relative to their parents.
 * Describe and Stand both start from it, so the description and the nodes agree as long as the
 * fields of the Dummy stay the same between the two calls.
 */
#include "tests/support/engine/Dummy.h"

#include <algorithm>
#include <random>

#include "engine/scene/Node.h"

namespace {

using enum HumanBone;

// The table is made at the first call and kept. Places are in the space of the whole body, not of
// the parent, for a height of 1.
Vector3 PlaceOf(HumanBone bone) {
  static const auto places = [] {
    std::array<Vector3, HumanBoneCount> made;
    auto set = [&](HumanBone at, Vector3 place) { made[static_cast<size_t>(at)] = place; };
    set(Hips, {0, 0.93f, 0});
    set(Spine, {0, 1.01f, 0});
    set(Chest, {0, 1.11f, 0});
    set(UpperChest, {0, 1.22f, -0.01f});
    set(Neck, {0, 1.37f, -0.01f});
    set(Head, {0, 1.44f, 0});
    set(Jaw, {0, 1.5f, 0.02f});
    for (int side = 0; side < 2; ++side) {
      float x = side ? 1.0f : -1.0f;
      auto pair = [&](HumanBone left, Vector3 at) {
        // Counts on each right bone coming directly after its left one in HumanBone. The right
        // side is the left one with x mirrored.
        made[static_cast<size_t>(left) + static_cast<size_t>(side)] = {x * at.x, at.y, at.z};
      };
      pair(LeftEye, {0.03f, 1.55f, 0.05f});
      pair(LeftShoulder, {0.03f, 1.31f, 0});
      pair(LeftUpperArm, {0.15f, 1.3f, 0});
      pair(LeftLowerArm, {0.385f, 1.3f, 0});
      pair(LeftHand, {0.615f, 1.3f, 0});
      pair(LeftUpperLeg, {0.085f, 0.885f, 0});
      pair(LeftLowerLeg, {0.085f, 0.485f, 0});
      pair(LeftFoot, {0.085f, 0.095f, 0});
      pair(LeftToes, {0.085f, 0.03f, 0.1f});
      for (size_t finger = 0; finger < 5; ++finger) {
        for (size_t joint = 0; joint < 3; ++joint) {
          float out = static_cast<float>(joint) * 0.028f;
          Vector3 place = finger ? Vector3{0.7f + out, 1.3f, 0.065f - 0.025f * static_cast<float>(finger)}
                                 : Vector3{0.635f + out, 1.3f - 0.2f * out, 0.02f + out};
          // Counts on three joints a finger, thumb first, in one run for each side. The second
          // joint of finger 2 on the right is RightThumbProximal + 7, at x 0.728 and z 0.015.
          made[static_cast<size_t>(side ? RightThumbProximal : LeftThumbProximal) + finger * 3 + joint] = {
              x * place.x, place.y, place.z};
        }
      }
    }
    return made;
  }();
  return places[static_cast<size_t>(bone)];
}

}  // namespace

std::vector<Joint> Dummy::Skeleton() const {
  std::vector<Joint> joints{{"Body"}};
  std::vector<Vector3> places{{}};
  std::vector<Quaternion> turns{{}};
  // The index of each bone's joint, or -1 as long as it has none.
  std::array<int, HumanBoneCount> known;
  known.fill(-1);
  // The fixed seed gives the same odd axes at every call, so Describe and Stand see the same
  // skeleton.
  std::mt19937 random(7);
  std::normal_distribution<float> normal;
  // Goes over the bones until a round adds nothing, because a bone can come before its parent in
  // the enum. A joint is added only after its parent, which Stand relies on.
  for (size_t added = 1; added;) {
    added = 0;
    for (size_t i = 0; i < HumanBoneCount; ++i) {
      HumanBone bone = static_cast<HumanBone>(i), above = ParentOf(bone);
      if (known[i] >= 0 || std::find(without.begin(), without.end(), bone) != without.end()) continue;
      while (std::find(without.begin(), without.end(), above) != without.end()) above = ParentOf(above);
      int parent = bone == Hips ? 0 : known[static_cast<size_t>(above)];
      if (parent < 0) continue;
      known[i] = static_cast<int>(joints.size());
      Quaternion turn =
          oddAxes ? Quaternion{normal(random), normal(random), normal(random), normal(random)}.Unit() : Quaternion{};
      size_t p = static_cast<size_t>(parent);
      Vector3 place = PlaceOf(bone) * height;
      // Takes the parent's turn out of both offset and rotation, so odd axes change the numbers of
      // a joint but not where it ends up.
      joints.push_back(
          {"j" + NameOf(bone), parent, turns[p].Inverse() * (place - places[p]), turns[p].Inverse() * turn});
      places.push_back(place);
      turns.push_back(turn);
      ++added;
    }
  }
  for (auto [bone, sign] : {std::pair{LeftUpperArm, 1.0f}, {RightUpperArm, -1.0f}}) {
    size_t arm = static_cast<size_t>(known[static_cast<size_t>(bone)]);
    Quaternion above = turns[static_cast<size_t>(joints[arm].parent)];
    // Turns the arm around Forward of the whole body, whatever axes the parent has. The joints
    // below follow, since their poses are relative.
    joints[arm].rotation =
        above.Inverse() * Quaternion::Around(Forward, sign * armsDown) * above * joints[arm].rotation;
  }
  return joints;
}

// Bones that a Dummy leaves out are listed too, as this knows no particular Dummy.
std::vector<NamedBone> Dummy::Names() {
  std::vector<NamedBone> names;
  for (int i = 0; i < HumanBoneCount; ++i) {
    const std::string& name = NameOf(static_cast<HumanBone>(i));
    names.push_back({"j" + name, name});
  }
  return names;
}

Own<Humanoid> Dummy::Describe() const { return Humanoid::Build(Skeleton(), Names(), "Body"); }

Node& Dummy::Stand(Node& parent) const {
  std::vector<Node*> nodes;
  for (const Joint& joint : Skeleton()) {
    // The parent's node is there already, since parents come first in the list.
    Node& above = joint.parent < 0 ? parent : *nodes[static_cast<size_t>(joint.parent)];
    nodes.push_back(&above.AddChild(joint.name));
    nodes.back()->SetLocalPose(joint.position, joint.rotation, joint.scale);
  }
  return *nodes[0];
}
