#pragma once
#include "engine/interface/canvas/Box.h"

class Canvas;

namespace Quelt::UI {

// On a canvas with buttons: on phones and tablets, its layouts keep what one presses about 7 mm apart. Windows, makers'
// panels and lists that open have it; bars over the room have measures of their own, so that all find a place.
class QueltFingerSize final : public Component, public SizeHandler {
 public:
  static void On(Canvas& canvas);
  // The same for what has places of its own: so far apart, in units of its canvas, or further if a finger needs it.
  static float Apart(const Node& on, float usual);
  // So many millimetres of the screen, in units of that canvas; 0 without fingers.
  static float Millimetres(const Node& on, float count);
  static constexpr float Row = 8;  // of what one drags, or chooses among many
  static float Share();            // of the height of the screen, 0 without fingers
  void OnEnable() override { OnResized(); }
  void OnResized() override;
};

}  // namespace Quelt::UI
