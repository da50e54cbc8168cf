#pragma once
#include "engine/scene/Node.h"

// Where a person looks from: with the head, but calm while it only sways.
class QueltSteadyEye final : public Component {
 public:
  static constexpr float Slack = 0.06f;  // metres
  static Node& Attach(Node& head, Node& body);
  void OnLateFrame() override;

 private:
  Ref<Node> bone_, body_;
  Vector3 held_;
  bool placed_ = false;
};
