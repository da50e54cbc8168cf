#pragma once
#include <array>
#include <span>
#include <string>

#include "engine/animation/Humanoid.h"

struct ModelData;

// Tells which joint of a skeleton is which human bone, by the names that animation programs give them.
class QueltSkeletons {
 public:
  // "mixamorig1:LeftUpLeg" becomes "leftupleg".
  static std::string Key(std::string_view name);
  static std::optional<HumanBone> BoneOf(std::string_view joint);

  struct Found {
    std::array<int, HumanBoneCount> joints;  // by bone: the number of its joint, or -1
    std::string family;                      // "mixamo", "rigify", "unreal" or "plain"
    bool human = false;                      // none of the required bones is missing
  };
  // If two joints have the name of the same bone, the first one counts.
  static Found Recognise(std::span<const std::string> joints);

  // The joints of a model file below one for the model itself, each after its parent; and their numbers in the file.
  struct Tree {
    std::vector<Joint> joints;
    std::vector<int> nodes;
    std::vector<std::string> Names() const;
  };
  static Tree TreeOf(const ModelData& model);

 private:
  static std::string Family(std::span<const std::string> joints);
};
