#pragma once
#include "engine/animation/Humanoid.h"
#include "engine/scene/Node.h"

// Reads and writes the human pose of a live skeleton, with or without an animator on it.
class PoseHandler {
 public:
  PoseHandler() = default;
  // The joints are looked for at the node and below it, by what the description calls them.
  PoseHandler(Own<Humanoid> body, Node& root);

  bool Valid() const;
  Node* Bone(HumanBone bone) const { return nodes_[static_cast<size_t>(bone)].Get(); }
  const Own<Humanoid>& body() const { return body_; }

  // False, and nothing is touched, for a pose with a value that is no number.
  bool Write(const HumanPose& pose);
  bool Read(HumanPose& pose) const;

 private:
  void Set(const Humanoid::Skeleton& skeleton);
  Own<Humanoid> body_;
  bool warned_ = false;
  std::array<Ref<Node>, HumanBoneCount> nodes_;
};
