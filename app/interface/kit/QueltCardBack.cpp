/*
 * Builds the back of a floating card from three layers, added from the bottom up: a soft shadow,
 * the plate and its outline. The shadow's box and its sprite use the same reach, so that the soft
 * rim falls outside the card.
 */
#include "app/interface/kit/QueltCardBack.h"

#include "app/interface/kit/QueltSprites.h"
#include "base/Numbers.h"

namespace Quelt::UI {

// The same soft one everywhere.
const QueltLift QueltLift::Menu{18, 12, 26}, QueltLift::Dialog = Menu;

Image& AddCardBack(Node& card, ColorRole role, float radius, const QueltLift& lift) {
  using Factory = QueltUIFactory;
  auto [side, above, below] = lift;
  Box& shade = Factory::Rect(card, "Shade");
  // Negative margins push the box beyond the card: with Menu by 18 on the sides, 12 above and 26
  // below, so the shadow hangs lower.
  shade.Fill(static_cast<float>(-side), static_cast<float>(-below), static_cast<float>(-side),
             static_cast<float>(-above));
  Image& shadow = shade.node().Add<Image>([](Image& image) { image.pointerTarget = false; });
  shadow.SetSprite(QueltSprites::Shadow(Numbers::RoundToInt(radius), side, above, below))
      .SetMode(Image::Mode::Sliced)
      .SetColor({0, 0, 0, 0.2f});
  Image& plate = Factory::Panel(card, "Plate", role, radius);
  Factory::Stretch(plate.box());
  Image& edge = Factory::Outline(card, "Edge", ColorRole::Border, radius);
  for (Image* behind : {&shadow, &plate, &edge}) Factory::Size(behind->node()).SetIgnored(true);
  return plate;
}

}  // namespace Quelt::UI
