#pragma once
#include "engine/scene/Component.h"

// The way out of a view from close by: "Back" at the foot of the screen, and Escape. It ends with its node.
class CloseViewBack final : public Component {
 public:
  static CloseViewBack& Show(const Action<>& back);
  void OnFrame() override;

 private:
  Action<> back_;
};
