#pragma once
#include "engine/scene/Node.h"

// The label of an exhibit. Whoever reads it sees the exhibit over the whole screen.
class CartelClick final : public Component {
 public:
  std::string exhibit;  // as the plan calls it
  void OnCartelClick();
  void OnCreate() override;
};
