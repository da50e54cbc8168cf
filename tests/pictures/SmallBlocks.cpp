#include "tests/pictures/SmallBlocks.h"

#include "app/blocks/workspace/canvas/BlockStack.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Screen.h"

std::string SmallBlocks() {
  using Quelt::UI::QueltPhoneSize;
  const float least = QueltPhoneSize::IsPhone() ? 0.99f : QueltPhoneSize::IsTablet() ? 0.5f : 0;  // see `SmallestHere`
  for (const Canvas* canvas : Canvas::Sorted()) {
    if (canvas->kind() != Canvas::Kind::Overlay || !canvas->enabled()) continue;
    for (const BlockStack* stack : canvas->node().AllBelow<BlockStack>(false)) {
      const float letters = CobbleTheme::FontSmall() * stack->node().world().Direction({0, 1, 0}).y;
      if (letters < least * QueltPhoneSize::LeastLetters * Screen::Size().y) return "small: the words on blocks\n";
    }
  }
  return {};
}
