#include "app/interface/screen/VisualArea.h"

#include "engine/interface/graphics/Label.h"

Rect VisualArea(const Visual& visual) {
  auto* label = dynamic_cast<const Label*>(&visual);
  if (!label) return visual.box().rect();
  const auto& lines = label->layout().lines();
  if (label->text().empty() || lines.empty()) return {};
  Vector2 least{1e9f, 1e9f}, most = -least;
  for (const TextLayout::Line& line : lines) {
    least = {std::min(least.x, line.left), std::min(least.y, line.baseline - line.descent)};
    most = {std::max(most.x, line.left + line.width), std::max(most.y, line.baseline + line.ascent)};
  }
  const Vector2 corner = label->corner() + least;
  return {corner.x, corner.y, most.x - least.x, most.y - least.y};
}
