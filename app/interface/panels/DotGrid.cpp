#include "app/interface/panels/DotGrid.h"

#include <cmath>

void DotGrid::Paint(Brush& brush) {
  brush.Fill(box().rect(), ground);
  if (!board) return;
  constexpr float Closest = 20;  // so that cards which one can read always have the same ground
  float apart = step * board->zoom(), size = std::clamp(dot * board->zoom(), 2.0f, 5.0f);
  while (apart < Closest) apart *= 2;
  Rect area = box().rect();
  const float beyond = (area.width - board->viewport().width()) / 2;  // as far at both sides
  Vector2 origin = board->content->anchoredPosition() + Vector2{area.x + beyond, area.top()};
  float left = origin.x + std::floor((area.x - origin.x) / apart) * apart,
        low = origin.y + std::floor((area.y - origin.y) / apart) * apart;
  for (float y = low; y < area.top() + apart; y += apart) {
    for (float x = left; x < area.right() + apart; x += apart)
      brush.Shape({x - size / 2, y - size / 2, size, size}, {.radius = size / 2}, dots);
  }
}
