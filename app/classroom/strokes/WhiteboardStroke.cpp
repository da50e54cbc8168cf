/*
 * Works out the numbers of a stroke: packed points, distances and the area it covers. Points count
 * 65535 steps to a side, whatever the side's length, so Distance and Covers need the board's sides
 * to measure evenly.
 */
#include "app/classroom/strokes/WhiteboardStroke.h"

namespace Quelt::Whiteboard {

void Area::Add(const Area& other) {
  if (other.Empty()) return;
  if (Empty()) {
    *this = other;
    return;
  }
  *this = {std::min(left, other.left), std::min(bottom, other.bottom), std::max(right, other.right),
           std::max(top, other.top)};
}

uint16_t WhiteboardStroke::Quantize(float share) {
  // A NaN would pass through clamp, and casting it to an integer is undefined.
  if (std::isnan(share)) return 0;
  return static_cast<uint16_t>(std::clamp(std::nearbyint(static_cast<double>(share) * Full), 0.0, Full));
}

float WhiteboardStroke::Distance(uint32_t a, uint32_t b, float across, float up) {
  const auto step = [](uint16_t from, uint16_t to) { return static_cast<float>((to - from) / Full); };
  return Vector2{step(U(a), U(b)) * across, step(V(a), V(b)) * up}.Length();
}

float WhiteboardStroke::MinimumStep(uint16_t width) {
  return std::max(static_cast<float>(width / Full) * 0.35f, 0.0007f);
}

Own<WhiteboardStroke> WhiteboardStroke::Continue(int32_t id) const {
  auto next = Make<WhiteboardStroke>();
  next->Author = Author;
  next->Id = id;
  next->Group = Group;
  next->Color = Color;
  next->Width = Width;
  next->Erase = Erase;
  return next;
}

Area WhiteboardStroke::Covers(float across, float up, size_t from) const {
  Area area;
  for (size_t i = from; i < Points.size(); ++i) {
    const int u = U(Points[i]), v = V(Points[i]);
    area.Add({u, v, u, v});
  }
  // Widening an empty area would make it look filled.
  if (area.Empty()) return area;
  const float half = static_cast<float>(Width) / 2 + 1;
  // Half the width and one step to spare, divided by the side: a width of 100 gives 51 steps along
  // a side of 1, and 102 along one of 0.5.
  const int wide = static_cast<int>(std::ceil(half / std::max(across, 0.001f))),
            high = static_cast<int>(std::ceil(half / std::max(up, 0.001f)));
  return {area.left - wide, area.bottom - high, area.right + wide, area.top + high};
}

}  // namespace Quelt::Whiteboard
