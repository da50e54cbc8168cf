#pragma once
#include "app/interface/kit/QueltTheme.h"
#include "engine/interface/graphics/Label.h"

// The line in which a panel says what is wrong, under way or done.
class PortalStatus final : public Component, public SizeHandler {
 public:
  using Role = Quelt::UI::ColorRole;
  static constexpr Role Progress = Role::TextSecondary, Done = Role::Success, Failed = Role::Danger;
  static constexpr float Moment = 3;  // seconds

  static PortalStatus& Build(Node& parent);
  void SetError(std::string_view words);                           // for a moment
  void Say(std::string_view words, Role role, float seconds = 0);  // 0: until something else is said
  void Clear() { Say("", Failed); }
  void OnResized() override { Fit(); }

 private:
  void Fit();
  Routine ClearSoon(float seconds);
  Live<Ref<RunningRoutine>> cor_;
};
