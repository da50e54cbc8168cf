/*
 * Answers for the name and parent of each human bone from one table, built when first asked for.
 * Most left and right bones are neighbours in number, so one description serves both sides with
 * the side added; finger bones are numbered in a run for each side instead. Names are found by
 * going through the table.
 */
#include "engine/animation/HumanBone.h"

#include <algorithm>
#include <array>

namespace {

using enum HumanBone;

struct Bones {
  std::array<std::string, HumanBoneCount> names;
  std::array<HumanBone, HumanBoneCount> parents;
};

HumanBone At(int number) { return static_cast<HumanBone>(number); }

Bones MakeBones() {
  Bones made;
  auto set = [&](HumanBone bone, std::string name, HumanBone parent) {
    made.names[static_cast<size_t>(bone)] = std::move(name);
    made.parents[static_cast<size_t>(bone)] = parent;
  };
  set(Hips, "Hips", Hips);
  set(Spine, "Spine", Hips);
  set(Chest, "Chest", Spine);
  set(UpperChest, "UpperChest", Chest);
  set(Neck, "Neck", UpperChest);
  set(Head, "Head", Neck);
  set(Jaw, "Jaw", Head);
  // LeftUpperLeg is 1 and RightUpperLeg is 2, so adding the side gives the bone of that side.
  for (int side = 0; side < 2; ++side) {
    const std::string word = side ? "Right" : "Left";
    auto pair = [&](HumanBone left, const char* name, HumanBone parent) {
      set(At(static_cast<int>(left) + side), word + name, parent);
    };
    auto same = [&](HumanBone left) { return At(static_cast<int>(left) + side); };
    pair(LeftUpperLeg, "UpperLeg", Hips);
    pair(LeftLowerLeg, "LowerLeg", same(LeftUpperLeg));
    pair(LeftFoot, "Foot", same(LeftLowerLeg));
    pair(LeftToes, "Toes", same(LeftFoot));
    pair(LeftShoulder, "Shoulder", UpperChest);
    pair(LeftUpperArm, "UpperArm", same(LeftShoulder));
    pair(LeftLowerArm, "LowerArm", same(LeftUpperArm));
    pair(LeftHand, "Hand", same(LeftLowerArm));
    pair(LeftEye, "Eye", Head);
    int number = static_cast<int>(side ? RightThumbProximal : LeftThumbProximal);
    // The number just counts up, so fingers and joints must stand here in the order of the enum.
    // On the left, Thumb takes 24 to 26 and Index begins at 27.
    for (const char* finger : {"Thumb", "Index", "Middle", "Ring", "Little"}) {
      HumanBone parent = same(LeftHand);
      for (const char* joint : {"Proximal", "Intermediate", "Distal"}) {
        set(At(number), word + " " + finger + " " + joint, parent);
        // Each joint becomes the parent of the next; the first hangs on the hand.
        parent = At(number++);
      }
    }
  }
  return made;
}

const Bones& All() {
  // Built at the first call, so initialisers in other files may use it too.
  static const Bones bones = MakeBones();
  return bones;
}

}  // namespace

const std::string& NameOf(HumanBone bone) { return All().names[static_cast<size_t>(bone)]; }
// A loop that climbs must stop at Hips, as there is no parent that means none.
HumanBone ParentOf(HumanBone bone) { return All().parents[static_cast<size_t>(bone)]; }

std::optional<HumanBone> HumanBoneNamed(std::string_view name) {
  const auto& names = All().names;
  // The whole name must match, spaces included: "LeftThumbProximal" is not found.
  auto found = std::find(names.begin(), names.end(), name);
  if (found == names.end()) return {};
  return At(static_cast<int>(found - names.begin()));
}

std::span<const HumanBone> RequiredHumanBones() {
  // Static, so that the span outlives the call.
  static constexpr HumanBone required[] = {Hips,         Spine,         Head,          LeftUpperArm,  LeftLowerArm,
                                           LeftHand,     RightUpperArm, RightLowerArm, RightHand,     LeftUpperLeg,
                                           LeftLowerLeg, LeftFoot,      RightUpperLeg, RightLowerLeg, RightFoot};
  return required;
}
