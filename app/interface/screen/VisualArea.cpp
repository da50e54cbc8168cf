/*
 * Measures what a visual really covers, first in units of its box, then in pixels, then cut by the
 * masks around it. A label is measured by its laid-out lines, any other visual by its whole box.
 */
#include "app/interface/screen/VisualArea.h"

#include "base/Rects.h"
#include "engine/interface/graphics/Label.h"
#include "engine/interface/graphics/Masks.h"

Rect VisualArea(const Visual& visual) {
  auto* label = dynamic_cast<const Label*>(&visual);
  if (!label) return visual.box().rect();
  const auto& lines = label->layout().lines();
  if (label->text().empty() || lines.empty()) return {};
  // Starts inside out, so that the first line replaces both corners. The check above makes sure
  // there is a line.
  Vector2 least{1e9f, 1e9f}, most = -least;
  for (const TextLayout::Line& line : lines) {
    least = {std::min(least.x, line.left), std::min(least.y, line.baseline - line.descent)};
    most = {std::max(most.x, line.left + line.width), std::max(most.y, line.baseline + line.ascent)};
  }
  const Vector2 corner = label->corner() + least;
  return {corner.x, corner.y, most.x - least.x, most.y - least.y};
}

Rect PixelArea(const Node& node, const Rect& area) {
  // Two opposite corners are enough for a node that isn't tilted; the minimum and the absolute
  // value allow for mirrored ones.
  const Vector3 a = node.world().Point({area.x, area.y, 0}), b = node.world().Point({area.right(), area.top(), 0});
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::abs(b.x - a.x), std::abs(b.y - a.y)};
}

Rect SeenArea(const Node& node, const Rect& area) {
  Rect seen = PixelArea(node, area);
  // Begins with the node itself, so its own mask cuts too. Where a node has both kinds, the area
  // of the ClipBox is used.
  for (const Node* above = &node; above; above = above->parent()) {
    const auto* clip = above->Get<ClipBox>();
    if (clip || above->Get<ShapeMask>())
      seen = Common(seen, PixelArea(*above, clip ? clip->area() : above->Get<Box>()->rect()));
  }
  return seen;
}
