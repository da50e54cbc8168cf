#pragma once
#include "app/worlds/escape/EscapeState.h"
#include "engine/scene/Node.h"

class ElementText;

// Shows how much time is left in a level, the same on every device.
class TimerController final : public Component {
 public:
  Levels level = Levels::level1;
  void OnCreate() override;
  void OnFrame() override;

 private:
  Ref<ElementText> timerText_;
  int shown_ = -1;  // seconds; -1: nothing
};
