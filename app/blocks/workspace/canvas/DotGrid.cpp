/*
 * Paints the ground behind a board: a nearly opaque fill, then round dots on a lattice tied to the
 * board's content, so they shift and scale with it.
 */
#include "app/blocks/workspace/canvas/DotGrid.h"

#include <cmath>

#include "app/blocks/workspace/look/CobbleTheme.h"

using T = CobbleTheme;

void DotGrid::Paint(Brush& brush) {
  brush.Fill(box().rect(), T::WorkspaceBg().WithAlpha(0.92f));
  if (!board) return;
  // At zoom 0.2 the step of 10 doubles to 20 and then 40, which keeps the dots from crowding.
  float step = 50 * board->zoom(), size = std::clamp(4 * board->zoom(), 2.0f, 5.0f);
  while (step < 25) step *= 2;
  Rect area = box().rect();
  Vector2 origin = board->content->anchoredPosition() + Vector2{area.x, area.top()};
  float left = origin.x + std::floor((area.x - origin.x) / step) * step,
        low = origin.y + std::floor((area.y - origin.y) / step) * step;
  for (float y = low; y < area.top() + step; y += step) {
    for (float x = left; x < area.right() + step; x += step)
      brush.Shape({x - size / 2, y - size / 2, size, size}, {.radius = size / 2}, T::WorkspaceDot());
  }
}
