#pragma once
#include "engine/scene/Node.h"

// Turns its node all the time, about its own axes.
class Rotator final : public Component {
 public:
  Vector3 rotation;  // degrees a second
  void OnFrame() override;
};
