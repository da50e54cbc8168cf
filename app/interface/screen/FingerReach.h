#pragma once
#include "engine/interface/canvas/Visual.h"

namespace Quelt::UI {

// On something small that people drag: fingers take hold of it 7 mm around its middle, whatever its size and zoom.
// Where two of them reach the same place, the nearer one answers. It draws nothing.
class FingerReach final : public Visual {
 public:
  static constexpr float Held = 2;  // how much larger what a finger covers is drawn while it is dragged
  static void ShowHeld(Node& dot, bool held);
  bool Hit(Vector2 point) const override;

 private:
  float DistanceTo(Vector3 place) const;
};

}  // namespace Quelt::UI
