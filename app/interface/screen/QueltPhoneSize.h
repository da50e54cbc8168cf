#pragma once
#include "engine/interface/canvas/Box.h"

class Canvas;

namespace Quelt::UI {

// On the canvas of a window, a question or a menu. Under fingers these are larger, as the bars around them are, so far
// as there is room for their cards. It also says what a phone's shape asks of everything else.
class QueltPhoneSize final : public Component, public SizeHandler {
 public:
  static constexpr float OnTablets = 1.15f, Largest = 1.3f;
  // Letters of phones, of the screen's height. 11 points, as phones count them: smaller ones aren't read, but guessed.
  static constexpr float LeastLetters = 20.0f / 720;
  // This size, or what a phone needs at least, where things are drawn larger by `growth`.
  static float Letters(float size, float growth = 1);
  // On phones, letters grow with the plate that they stand on only so far: it's for fingers that it is larger.
  static float ShareOfLetters(const Node& on);
  Vector2 card;  // what has to find room, 0 for sides that give way

  static void On(Canvas& canvas, Vector2 card = {});
  static float Growth();                  // of a plate on any other canvas
  static float Of(const Canvas& canvas);  // how much larger things are there than on others
  static float OfPlates(const Node& on);  // how much larger it is drawn than its canvas, 1 at least
  // Corners of phones are round, hands lie on their sides, and what is a share of their height is small. Of tablets,
  // nothing of that is true, and they have room below.
  static bool IsPhone();
  static bool IsTablet();
  // How far the sticks for walking and looking reach into a screen of this size, from both lower corners.
  static Vector2 UnderThumbs(Vector2 screen);
  void SetCard(Vector2 size);
  void OnEnable() override { OnResized(); }
  void OnResized() override;

 private:
  static constexpr Vector2 Design{1920, 1080};
};

}  // namespace Quelt::UI
