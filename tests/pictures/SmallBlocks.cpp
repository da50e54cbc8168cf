/*
 * Walks the enabled overlay canvases, skips stacks on a board that is not fitted, and reports the
 * first stack with letters too low.
 */
#include "tests/pictures/SmallBlocks.h"

#include "app/blocks/workspace/canvas/BlockStack.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/panels/ZoomBoard.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Screen.h"

std::string SmallBlocks(float least) {
  for (const Canvas* canvas : Canvas::Sorted()) {
    if (canvas->kind() != Canvas::Kind::Overlay || !canvas->enabled()) continue;
    for (const BlockStack* stack : canvas->node().AllBelow<BlockStack>(false)) {
      const auto* board = stack->node().Above<ZoomBoard>();
      if (board && !board->IsFitted()) continue;  // somebody looks at them from afar
      // The y of the turned unit vector is the stack's scale: a font of 10 at scale 1.5 gives 15,
      // which passes 0.02 * 720 = 14.4.
      const float letters = CobbleTheme::FontSmall() * stack->node().world().Direction({0, 1, 0}).y;
      if (letters < least * Screen::Size().y) return "small: the words on blocks\n";
    }
  }
  return {};
}
