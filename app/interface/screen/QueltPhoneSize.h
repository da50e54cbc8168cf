#pragma once
#include "engine/interface/canvas/Box.h"

class Canvas;

namespace Quelt::UI {

// On the canvas of a window, a question or a menu. On the small screen of a phone these are larger, as the bars around
// them are, so far as there is room for their cards. Tablets need nothing of that.
class QueltPhoneSize final : public Component, public SizeHandler {
 public:
  static constexpr float Largest = 1.3f;
  Vector2 card;  // what has to find room, 0 for sides that give way

  static void On(Canvas& canvas, Vector2 card = {});
  static float Growth();                  // of a plate on any other canvas
  static float Of(const Canvas& canvas);  // how much larger things are there than on others
  void SetCard(Vector2 size);
  void OnEnable() override { OnResized(); }
  void OnResized() override;

 private:
  static constexpr Vector2 Design{1920, 1080};
};

}  // namespace Quelt::UI
