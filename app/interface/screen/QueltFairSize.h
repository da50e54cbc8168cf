#pragma once
#include "engine/interface/canvas/Box.h"

namespace Quelt::UI {

// On the canvas of a screen full of lists and forms. Of a larger window half goes into larger letters, half into more
// room, and a small window takes from both: letters can be read in it, and a large one shows more.
class QueltFairSize final : public Component, public SizeHandler {
 public:
  static constexpr float Smallest = 0.8f, Largest = 1.5f;  // of the design's size
  void OnEnable() override { OnResized(); }
  void OnResized() override;
};

}  // namespace Quelt::UI
