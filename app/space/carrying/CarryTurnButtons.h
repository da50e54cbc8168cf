#pragma once
#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/Group.h"

// Two buttons on phones that turn what one carries.
class CarryTurnButtons final : public Component {
 public:
  static constexpr int Order = 900;
  static void Ensure();
  void OnCreate() override;
  void OnFrame() override;

 private:
  Ref<Group> group_;
};

// Turns once when it is pressed, and again and again while it is held.
class CarryTurnPress final : public Component, public DownHandler, public UpHandler, public ExitHandler {
 public:
  int steps = 1;
  void OnPointerDown(PointerEvent&) override;
  void OnPointerUp(PointerEvent&) override { LetGo(); }
  void OnPointerExit(PointerEvent&) override { LetGo(); }
  void OnFrame() override;
  void OnDisable() override { LetGo(); }

 private:
  void Turn() const;
  void LetGo();
  double since_ = -1, at_ = 0;
};
