#pragma once
#include "engine/scene/Component.h"

// Keeps the loading cover up while a world puts itself together, and says on it how far that is. Nobody waits for ever:
// after a while people are let in, whatever is still missing.
class QueltInitScreenSkin final : public Component {
 public:
  static constexpr double AssemblyPatience = 150;  // seconds
  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  void Raise();
  void Release();
  bool holding_ = false;
  double since_ = -1;
};
