#pragma once
#include "app/space/looks/SignBoard.h"
#include "app/worlds/escape/EscapeState.h"

class ElementText;

// Shows how much time is left in a level, the same on every device.
class TimerController final : public Component {
 public:
  Levels level = Levels::level1;
  void OnCreate() override;
  void OnFrame() override;

 private:
  Ref<ElementText> timerText_;
  Ref<SignBoard> board_;
  int shown_ = -1;  // seconds; -1: nothing
};
