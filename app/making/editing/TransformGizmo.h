#pragma once
#include "base/Only.h"
#include "engine/scene/Node.h"

// Knows what is selected for editing.
class TransformGizmo final : public Component {
 public:
  static inline Only<TransformGizmo> Instance;
  Ref<Node> mainTargetRoot;  // none while nothing is selected
  void OnCreate() override {
    if (!Instance.Get()) Instance = this;
  }
};
