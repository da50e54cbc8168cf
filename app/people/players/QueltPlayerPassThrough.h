#pragma once
#include "engine/physics/Collider.h"

// People never push each other: who plays here walks through everybody else.
class QueltPlayerPassThrough final : public Component {
 public:
  static constexpr float Every = 0.5f;  // seconds
  static void Boot();
  static void AddSolid(const Node& from, std::vector<Collider*>& into);
  void OnLateFrame() override;

 private:
  Live<std::vector<Collider*>> mine_, theirs_;
  double next_ = 0;
};
