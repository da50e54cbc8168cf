#pragma once
#include "engine/scene/Node.h"

// Lets a body, and the view that follows it, rise and sink with a stair instead of jumping from step to step.
class SoftSteps final : public Component {
 public:
  static constexpr int Order = -100;  // the cameras look at it afterwards
  Ref<Node> body;                     // what is worn, below this one
  void OnLateFrame() override;

 private:
  std::optional<Vector3> before_;
  Vector3 pace_;                // over even ground, in metres a second
  Vector3 behind_, catchesUp_;  // the body, in metres, and how fast
};
