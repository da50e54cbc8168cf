#include "app/lab/card/HazardSign.h"

#include <numbers>

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Interactables {

using namespace Creator;

namespace {

constexpr Color Red{0.86f, 0.1f, 0.1f, 1}, White{1, 1, 1, 1}, Black{0.05f, 0.05f, 0.05f, 1};

std::string_view IconOf(std::string_view code) {
  if (code == "corrosive") return "front_hand";
  if (code == "flammable") return "local_fire_department";
  if (code == "environment") return "set_meal";
  return "priority_high";
}

void Diamond(Node& parent, float size, Color colour) {
  Box& box = UI::QueltUIFactory::Rect(parent, "Diamond");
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
  Diamond(sign, Size - 7, White);
  Image& icon = UI::QueltIconSprites::Make(sign, "Sign", IconOf(code), Size * 0.45f, Black);
  icon.box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({});
}

}  // namespace Quelt::Interactables
