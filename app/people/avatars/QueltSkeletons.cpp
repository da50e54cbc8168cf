/*
 * Finds the human bones of a model by the names of its joints. Key reduces a name to plain
 * lower-case letters and digits, BoneOf looks that up in a table built at the first use, and
 * Recognise gives each bone to the first joint that fits. It also tells the family of names and
 * whether all required bones were found. TreeOf prepares a file for this: it lays the nodes out as
 * a flat list of joints, parents first.
 */
#include "app/people/avatars/QueltSkeletons.h"

#include <algorithm>
#include <unordered_map>

#include "base/Text.h"
#include "engine/files/ModelData.h"

namespace {

using enum HumanBone;
using Table = std::unordered_map<std::string, HumanBone>;

constexpr std::string_view Prefix = "mixamorig";

// "<" stands for the side as a word, "'" for its letter.
struct Row {
  // In the rows of the centre simply the bone; in those of the sides the left one, from which
  // Names derives the right.
  HumanBone left;
  std::initializer_list<const char*> names;
};
const Row Centre[] = {{Hips, {"hips", "pelvis", "defspine", "root.x"}},
                      {Spine, {"spine", "spine01", "defspine001", "abdomen"}},
                      {Chest, {"spine1", "chest", "spine02", "defspine002"}},
                      {UpperChest, {"spine2", "upperchest", "spine03", "defspine003"}},
                      {Neck, {"neck", "neck01", "defspine004"}},
                      {Head, {"head", "defspine006"}},
                      {Jaw, {"jaw", "defjaw"}}};
const Row Sides[] = {{LeftShoulder, {"<shoulder", "clavicle'", "defshoulder'", "shoulder'"}},
                     {LeftUpperArm, {"<arm", "<upperarm", "upperarm'", "defupperarm'"}},
                     {LeftLowerArm, {"<forearm", "<lowerarm", "lowerarm'", "forearm'", "defforearm'"}},
                     {LeftHand, {"<hand", "hand'", "defhand'"}},
                     {LeftUpperLeg, {"<upleg", "<upperleg", "<thigh", "thigh'", "defthigh'", "upperleg'"}},
                     {LeftLowerLeg, {"<leg", "<lowerleg", "<shin", "<calf", "calf'", "shin'", "defshin'", "lowerleg'"}},
                     {LeftFoot, {"<foot", "foot'", "deffoot'"}},
                     {LeftToes, {"<toebase", "<toes", "<toe", "ball'", "toe'", "deftoe'"}},
                     {LeftEye, {"<eye", "eye'", "defeye'"}}};

// Counts up from the thumb, so HumanBone has to list the fingers in this order, with three parts
// each from the palm outwards.
void AddFingers(Table& table, bool right) {
  const std::string word = right ? "right" : "left", letter = right ? "r" : "l";
  int bone = static_cast<int>(right ? RightThumbProximal : LeftThumbProximal);
  for (const std::string finger : {"thumb", "index", "middle", "ring", "pinky"}) {
    int part = 1;
    for (const char* called : {"proximal", "intermediate", "distal"}) {
      // The first part of the left index finger gets "lefthandindex1", "index01l", "deffindex01l",
      // "leftindexproximal" and "index1l".
      const std::string number = std::to_string(part++), deform = finger == "thumb" ? "def" : "deff";
      for (const std::string& name :
           {word + "hand" + finger + number, finger + "0" + number + letter, deform + finger + "0" + number + letter,
            word + finger + called, finger + number + letter})
        table.emplace(name, static_cast<HumanBone>(bone));
      ++bone;
    }
  }
}

// The first name stays where two bones could have the same.
const Table& Names() {
  static const Table names = [] {
    Table made;
    for (const Row& row : Centre) {
      // These names pass through Key because some hold a dot: "root.x" is stored as "rootx". Those
      // of the sides are written as finished keys.
      for (const char* name : row.names) made.emplace(QueltSkeletons::Key(name), row.left);
    }
    for (const bool right : {false, true}) {
      for (const Row& row : Sides) {
        // Relies on each right bone following its left one directly in HumanBone.
        const auto bone = static_cast<HumanBone>(static_cast<int>(row.left) + (right ? 1 : 0));
        for (std::string name : row.names) {
          // For the right side "<arm" becomes "rightarm", and "clavicle'" becomes "clavicler".
          if (name.front() == '<') name.replace(0, 1, right ? "right" : "left");
          if (name.back() == '\'') name.back() = right ? 'r' : 'l';
          made.emplace(std::move(name), bone);
        }
      }
      AddFingers(made, right);
    }
    return made;
  }();
  return names;
}

}  // namespace

// "mixamorig:LeftArm" and "mixamorig_LeftArm" both give "leftarm", and "DEF-upper_arm.L" gives
// "defupperarml". Names that differ only in case, separators or such a prefix therefore meet in
// one entry of the table.
std::string QueltSkeletons::Key(std::string_view name) {
  const size_t colon = name.rfind(':');
  // A colon at the very end is no reason to cut, since nothing would be left of the name.
  if (colon != name.npos && colon + 1 < name.size()) name.remove_prefix(colon + 1);
  if (Text::Lower(name).starts_with(Prefix)) {
    name.remove_prefix(Prefix.size());
    // If only such characters follow the prefix, the search finds no end, and the minimum leaves
    // an empty name instead of cutting too far.
    name.remove_prefix(std::min(name.find_first_not_of("_123456789"), name.size()));
  }
  std::string key;
  for (const char32_t character : Text::Characters(name)) {
    if (Text::IsLetter(character) || Text::IsDigit(character)) Text::Add(key, character);
  }
  return Text::Lower(key);
}

std::optional<HumanBone> QueltSkeletons::BoneOf(std::string_view joint) {
  const auto known = Names().find(Key(joint));
  return known == Names().end() ? std::nullopt : std::optional(known->second);
}

QueltSkeletons::Found QueltSkeletons::Recognise(std::span<const std::string> joints) {
  Found found;
  found.joints.fill(-1);
  std::vector<std::string> named;
  for (size_t i = 0; i < joints.size(); ++i) {
    const std::optional<HumanBone> bone = BoneOf(joints[i]);
    // A bone that is taken stays with its first joint; later ones of the same meaning count
    // neither here nor for the family.
    if (!bone || found.joints[static_cast<size_t>(*bone)] >= 0) continue;
    found.joints[static_cast<size_t>(*bone)] = static_cast<int>(i);
    named.push_back(joints[i]);
  }
  found.family = Family(named);
  found.human = std::ranges::all_of(RequiredHumanBones(),
                                    [&](HumanBone bone) { return found.joints[static_cast<size_t>(bone)] >= 0; });
  return found;
}

// The first two tests need the raw names, since Key removes the prefix and the hyphen that they
// look for. Their order decides where several would fit, and an empty list is "plain".
std::string QueltSkeletons::Family(std::span<const std::string> joints) {
  const auto any = [&](auto holds) { return std::ranges::any_of(joints, holds); };
  const auto called = [&](std::string_view key) {
    return any([&](const std::string& one) { return Key(one) == key; });
  };
  if (any([](const std::string& one) { return Text::Lower(one).find(Prefix) != one.npos; })) return "mixamo";
  if (any([](const std::string& one) { return one.starts_with("DEF-"); })) return "rigify";
  return called("pelvis") && called("spine01") ? "unreal" : "plain";
}

std::vector<std::string> QueltSkeletons::Tree::Names() const {
  std::vector<std::string> names;
  for (const Joint& joint : joints) names.push_back(joint.name);
  return names;
}

QueltSkeletons::Tree QueltSkeletons::TreeOf(const ModelData& model) {
  // Joint 0 is a nameless root above all roots of the file, so there is one tree even if the file
  // has several. Its -1 says that no node of the file belongs to it; from then on both lists grow
  // together.
  Tree tree{{{}}, {-1}};
  std::vector<std::pair<int, int>> next;  // a node of the file, and its parent among the joints
  // Pushed backwards, because the stack gives back the last one first. If A has the children B and
  // C, they become joints 1, 2 and 3, and what hangs below B comes before C.
  for (size_t i = model.nodes.size(); i-- > 0;) {
    if (model.nodes[i].parent < 0) next.emplace_back(static_cast<int>(i), 0);
  }
  while (!next.empty()) {
    const auto [number, parent] = next.back();
    next.pop_back();
    const ModelData::Node& node = model.nodes[static_cast<size_t>(number)];
    const auto index = static_cast<int>(tree.joints.size());
    tree.joints.push_back({node.name, parent, node.position, node.rotation, node.scale});
    tree.nodes.push_back(number);
    for (size_t i = node.children.size(); i-- > 0;) next.emplace_back(node.children[i], index);
  }
  return tree;
}
