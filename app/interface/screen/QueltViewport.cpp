/*
 * Tells how far a row lies from the viewport of its list by comparing upright rectangles around
 * both in world space. IsNear widens the viewport by the margin first, while DistanceFromView
 * measures against it as it is.
 */
#include "app/interface/screen/QueltViewport.h"

#include <limits>

namespace Quelt::UI {

namespace {

Rect Around(const Box& box) {
  auto corners = box.Corners();
  Vector3 low = corners[0], high = corners[0];
  for (const Vector3& corner : corners) {
    low = {std::min(low.x, corner.x), std::min(low.y, corner.y), 0};
    high = {std::max(high.x, corner.x), std::max(high.y, corner.y), 0};
  }
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

// The largest gap between the two on any side; below 0 they overlap.
float Gap(const Rect& row, const Rect& view) {
  // Each term is positive if the row lies wholly beyond that side. A row 30 to the right and 40
  // below gives 40, not the diagonal 50.
  return std::max({view.y - row.top(), row.y - view.top(), view.x - row.right(), row.x - view.right()});
}

}  // namespace

bool QueltViewport::IsNear(const Box* row, const ScrollView* list, float margin) {
  if (!row) return false;
  Box* window = list ? list->viewport() : nullptr;
  if (!window) return true;
  Rect view = Around(*window);
  float across = margin * view.width, up = margin * view.height;
  // With a margin of 1, a viewport 400 high reaches 400 further up and down, 1200 in all. Touching
  // its edge still counts as near.
  return Gap(Around(*row), {view.x - across, view.y - up, view.width + 2 * across, view.height + 2 * up}) <= 0;
}

float QueltViewport::DistanceFromView(const Box* row) {
  // A missing row is farther than any other, so it comes last where the nearest go first.
  if (!row) return std::numeric_limits<float>::max();
  auto* list = row->node().Above<ScrollView>();
  Box* window = list ? list->viewport() : nullptr;
  return window ? std::max(Gap(Around(*row), Around(*window)), 0.0f) : 0;
}

}  // namespace Quelt::UI
