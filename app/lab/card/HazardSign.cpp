/*
 * Draws the sign of one danger as a red diamond with a smaller white one on it and black marks on
 * top. Add lays the two diamonds first, since later children cover earlier ones. The mark is
 * either a skull written as text or the icons that PiecesOf lists for the code, scaled from shares
 * to units.
 */
#include "app/lab/card/HazardSign.h"

#include <numbers>

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Interactables {

using namespace Creator;

namespace {

constexpr Color Red{0.86f, 0.1f, 0.1f, 1}, White{1, 1, 1, 1}, Black{0.05f, 0.05f, 0.05f, 1};

// A piece of a sign, in shares of its width.
struct Piece {
  std::string_view icon;
  float size, x = 0, y = 0, turn = 0;
};

std::vector<Piece> PiecesOf(std::string_view code) {
  // The drop stands above the hand, and the hand is turned by 90 degrees. With a Size of 36 the
  // drop is 7.2 units large and 6.84 above the middle.
  if (code == "corrosive") return {{"water_drop_fill", 0.2f, 0.03f, 0.19f}, {"back_hand_fill", 0.38f, 0, -0.08f, 90}};
  if (code == "flammable") return {{"local_fire_department_fill", 0.52f, 0, 0.02f}};
  if (code == "oxidising")
    return {{"local_fire_department_fill", 0.36f, 0, 0.11f}, {"radio_button_unchecked", 0.3f, 0, -0.17f}};
  if (code == "environment") return {{"park_fill", 0.4f, 0, 0.08f}, {"waves", 0.36f, 0, -0.18f}};
  // Every other code gets the exclamation mark, so an unknown danger still shows a sign.
  return {{"priority_high", 0.45f}};
}

void Diamond(Node& parent, float size, Color colour) {
  Box& box = UI::QueltUIFactory::Rect(parent, "Diamond");
  // A square turned by 45 degrees is as wide as its diagonal, so the side is the size divided by
  // the root of 2: 36 gives about 25.5.
  const float side = size / std::numbers::sqrt2_v<float>;
  box.SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({}).SetSize({side, side});
  box.node().SetLocalRotation(Quaternion::Around(Forward, 45));
  box.node().Add<Image>([&](Image& face) {
    face.pointerTarget = false;
    face.SetSprite(UI::QueltSprites::Rounded(2)).SetMode(Image::Mode::Sliced).SetColor(colour);
  });
}

}  // namespace

void HazardSign::Add(Node& parent, std::string_view code) {
  Box& sign = UI::QueltUIFactory::Rect(parent, "ghs_" + std::string(code));
  UI::QueltUIFactory::Size(sign, Size, Size, 0, 0);
  Diamond(sign, Size, Red);
  // Being 7 smaller, the white leaves 3.5 units of red at each corner.
  Diamond(sign, Size - 7, White);
  if (code == "toxic") {
    Label& skull = UI::QueltUIFactory::Text(sign, "Sign", TextRole::Body, "", "☠", Align::MiddleCenter);
    skull.SetSize(Size * 0.55f).SetColor(Black);
    UI::QueltUIFactory::Stretch(skull.box());
    return;
  }
  for (const Piece& piece : PiecesOf(code)) {
    Image& icon = UI::QueltIconSprites::Make(sign, "Sign", piece.icon, Size * piece.size, Black);
    icon.box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({Size * piece.x, Size * piece.y});
    icon.node().SetLocalRotation(Quaternion::Around(Forward, piece.turn));
  }
}

}  // namespace Quelt::Interactables
