#pragma once
#include "engine/animation/Humanoid.h"

class Node;

// A human skeleton of plain joints, in a T-pose but for what a test bends.
struct Dummy {
  float height = 1;      // times an adult
  float armsDown = 0;    // degrees in the pose it is described in
  bool oddAxes = false;  // each joint has its own, as files from other tools do
  std::vector<HumanBone> without;

  std::vector<Joint> Skeleton() const;
  static std::vector<NamedBone> Names();
  Own<Humanoid> Describe() const;
  Node& Stand(Node& parent) const;  // a root with the joints below it
};
