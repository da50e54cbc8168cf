#pragma once
#include <vector>

#include "base/Object.h"
#include "engine/animation/HumanPose.h"

class Node;

// Which of a skeleton's joints is which human bone: the joint's name, and the name or number of the bone.
struct NamedBone {
  std::string joint;
  std::string bone;
};

// A joint of a skeleton, in the axes of its parent; a parent stands before its children.
struct Joint {
  std::string name;
  int parent = -1;
  Vector3 position;
  Quaternion rotation;
  Vector3 scale = One;
};

// Describes a skeleton as a human body, so that it can take any HumanPose. Made once, shared, never changed.
class Humanoid final : public Object {
 public:
  // None, with a line in the log, where one of the 15 required bones is missing or the body has no size.
  static Own<Humanoid> Build(std::span<const Joint> skeleton, std::span<const NamedBone> bones, std::string name = "");
  // From the node and everything below it, hidden ones too, as it stands now.
  static Own<Humanoid> Build(const Node& root, std::span<const NamedBone> bones);

  std::string name;
  float size = 1;  // height of the hips over the floor, about 1 for an adult

  bool Has(HumanBone bone) const { return joints_[static_cast<size_t>(bone)].present; }
  const std::string& JointOf(HumanBone bone) const { return joints_[static_cast<size_t>(bone)].name; }
  const Ref<Node>& root() const { return root_; }

  // The local rotation of each joint that is present, and the local place of the hips.
  struct Skeleton {
    std::array<Quaternion, HumanBoneCount> rotations;
    Vector3 hips;
  };
  void ToSkeleton(const HumanPose& pose, Skeleton& skeleton) const;
  HumanPose FromSkeleton(const Skeleton& skeleton) const;
  const Skeleton& tPose() const { return tPose_; }

  // ---- in the figure's own axes, metres from the object's origin
  struct Figure {
    BoneRotations turns;                           // each against its parent
    std::array<Quaternion, HumanBoneCount> whole;  // against the T-pose
    std::array<Vector3, HumanBoneCount> places;
  };
  // Joints in the T-pose.
  Vector3 PlaceOf(HumanBone bone) const { return joints_[static_cast<size_t>(bone)].place; }
  void Unfold(const HumanPose& pose, Figure& figure) const;
  // Works out whole turns and places again from the turns: of all bones, or of those of one limb.
  void Spread(Figure& figure) const;
  void Spread(Figure& figure, std::initializer_list<HumanBone> bones) const;

 private:
  struct Known {
    std::string name;
    bool present = false;
    HumanBone parent = HumanBone::Hips;  // the nearest one above that is present
    Quaternion own, above;               // whole rotation of the joint and of its parent node in the T-pose
    Vector3 place;
  };
  void Prepare(std::span<const Joint> skeleton, const std::array<int, HumanBoneCount>& found);
  void Merge(BoneRotations& turns) const;
  void PlantFeet(const HumanPose& pose, Figure& figure) const;

  std::array<Known, HumanBoneCount> joints_;
  Vector3 hips_;  // place in the T-pose
  Matrix4 hipsParent_, toHipsParent_;
  Skeleton tPose_;
  Ref<Node> root_;
};
