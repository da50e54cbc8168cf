#pragma once
#include "engine/interface/graphics/Label.h"

// The line in which a panel says what is wrong, under way or done.
class PortalStatus final : public Component {
 public:
  static constexpr Color Progress{1, 0.92156863f, 0.015686275f, 1}, Done{0, 1, 0, 1}, Failed{1, 0, 0, 1};
  static constexpr float Moment = 3;  // seconds

  static PortalStatus& Build(Node& parent);
  void SetError(std::string_view words);                             // for a moment
  void Say(std::string_view words, Color color, float seconds = 0);  // 0: until something else is said
  void Clear() { Say("", Failed); }

 private:
  Routine ClearSoon(float seconds);
  Live<Ref<RunningRoutine>> cor_;
};
