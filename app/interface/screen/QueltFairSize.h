#pragma once
#include "engine/interface/canvas/Box.h"

namespace Quelt::UI {

// On the canvas of a screen full of lists and forms. Of a larger window half goes into larger letters, half into more
// room. In a small one, QueltUiScale alone sees to it that letters can be read.
class QueltFairSize final : public Component, public SizeHandler {
 public:
  static constexpr float Largest = 1.5f;  // of the design's size
  // Pixels in a unit of such a canvas, on a screen of this size.
  static float Unit(Vector2 pixels);
  void OnEnable() override { OnResized(); }
  void OnResized() override;
};

}  // namespace Quelt::UI
