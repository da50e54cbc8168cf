#pragma once
#include "app/interface/kit/QueltTheme.h"
#include "base/Event.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

// What the things of the hall build their signs with: canvases of a thousand pixels a metre that face where their node
// looks, and on them pieces that are placed from the middle.
class QueltLoungeUI {
 public:
  static constexpr float PixelsPerMetre = 1000;
  static constexpr Color Brass{0.78f, 0.58f, 0.27f, 1};

  static Canvas& WorldCanvas(Node& parent, std::string name, Vector2 pixels, int order);
  static Box& Rect(Node& parent, std::string name, Vector2 size, Vector2 at = {});
  static Image& Panel(Node& parent, std::string name, Vector2 size, Vector2 at, const Color& color,
                      const Own<Sprite>& sprite = {});  // none: with round corners
  static Label& Text(Node& parent, std::string name, std::string_view text, float size, const Color& color, Vector2 box,
                     Vector2 at, AlignX across = AlignX::Center, AlignY down = AlignY::Middle, bool bold = false);
  static Button& Pill(Node& parent, std::string name, std::string_view text, Vector2 size, Vector2 at, Action<> press);

  static const Own<Sprite>& Rounded();
  static const Own<Sprite>& Ring();
  static const Own<Sprite>& Disc();
  static Color Of(Quelt::UI::ColorRole role);  // in today's theme

  // Turns a thing towards the viewer: upright with `yawOnly` 1, leaning as well with 0.
  static void FaceHead(Node& thing, const Node* head, float yawOnly);
};
