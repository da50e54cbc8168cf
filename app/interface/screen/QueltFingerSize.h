#pragma once
#include "engine/interface/canvas/Box.h"

class Canvas;

namespace Quelt::UI {

// On the canvas of a window, a question or a page: on phones and tablets, its layouts keep what one presses about 7 mm
// apart. Bars and panels over the room have measures of their own, so that all of them find a place.
class QueltFingerSize final : public Component, public SizeHandler {
 public:
  static void On(Canvas& canvas);
  void OnEnable() override { OnResized(); }
  void OnResized() override;
};

}  // namespace Quelt::UI
