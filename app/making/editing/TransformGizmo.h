#pragma once
#include "base/PerRun.h"
#include "engine/scene/Node.h"

// Knows what is selected for editing.
class TransformGizmo final : public Component {
 public:
  static inline PerRun<Ref<TransformGizmo>> Instance;
  Ref<Node> mainTargetRoot;  // none while nothing is selected
  void OnCreate() override {
    if (!Instance.Get()) Instance = Ref<TransformGizmo>(this);
  }
};
