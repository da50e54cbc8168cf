#pragma once
#include "app/interface/notices/ScreenCard.h"
#include "app/space/looks/SignBoard.h"
#include "app/worlds/escape/EscapeState.h"

class ElementText;

// Shows how much time is left in a level, the same on every device: on a sign in the room, and at the top of the screen
// for those who look elsewhere.
class TimerController final : public Component {
 public:
  Levels level = Levels::level1;
  void OnCreate() override;
  void OnFrame() override;
  void OnDisable() override { ShowOnScreen(""); }

 private:
  void ShowOnScreen(const std::string& time);  // none: nothing
  Ref<ElementText> timerText_;
  Ref<SignBoard> board_;
  Ref<Quelt::UI::ScreenCard> card_;
  int shown_ = -1;  // seconds; -1: nothing
};
