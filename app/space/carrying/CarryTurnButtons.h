#pragma once
#include "engine/interface/canvas/Group.h"

// Two buttons on phones that turn what one carries: once when they are pressed, and again and again while held.
class CarryTurnButtons final : public Component {
 public:
  static constexpr int Order = 900;
  static void Ensure();
  void OnCreate() override;
  void OnFrame() override;

 private:
  void Turn(int steps);
  void Repeat(int steps, double seconds);
  Ref<Group> group_;
  double turnedAt_ = 0;
};
