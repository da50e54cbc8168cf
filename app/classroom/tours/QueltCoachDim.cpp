/*
 * Paints the dark over its box, leaves a rounded hole with a soft edge, and decides which clicks
 * it swallows. SetHole and ClearHole keep the state of the hole and ask for a new painting only
 * when something changed; Paint turns that state into triangles. Hit answers from the hole, the
 * allowed boxes and a flag that OnFrame sets as a press begins, so a drag that started in a
 * permitted place isn't cut off on its way.
 */
#include "app/classroom/tours/QueltCoachDim.h"

#include "app/interface/screen/QueltScreen.h"
#include "base/Rects.h"

namespace Quelt::Tutorial {

// An area no more than 1 unit wide or high counts as no hole: 200 by 1 leaves plain dark.
void QueltCoachDim::SetHole(const Rect& area, float radius, float feather) {
  const bool has = area.width > 1 && area.height > 1;
  if (has == hasHole_ && area == hole_ && radius == radius_ && feather == feather_) return;
  hole_ = area;
  radius_ = radius;
  feather_ = feather;
  hasHole_ = has;
  Repaint();
}

void QueltCoachDim::ClearHole() {
  if (!std::exchange(hasHole_, false)) return;
  Repaint();
}

bool QueltCoachDim::Lets(Vector2 point) const {
  if (hasHole_ && hole_.Contains(point)) return true;
  // The hole is in units of this box, but each allowed box is asked in screen pixels with its own
  // camera. Without a camera here, the world place serves as the pixel.
  const Matrix4& world = node().world();
  const Vector3 place = world.Point({point.x, point.y, 0});
  const View* view = UI::QueltScreen::CameraFor(&box());
  const Vector3 pixel = view ? view->ToScreen(place) : place;
  return std::ranges::any_of(Allowed, [&](const Ref<Box>& one) {
    return one && one->node().shown() && one->Contains({pixel.x, pixel.y}, UI::QueltScreen::CameraFor(one.Get()));
  });
}

bool QueltCoachDim::Hit(Vector2 point) const { return BlockOutside && !carrying_ && !Lets(point); }

void QueltCoachDim::OnFrame() {
  const bool down = UI::QueltScreen::PointerHeld();
  if (!down) {
    carrying_ = false;
  } else if (!wasDown_) {
    const auto point = box().PointAt(UI::QueltScreen::PointerPosition(), UI::QueltScreen::CameraFor(&box()));
    // Judged only on the frame in which the press begins; letting go clears it.
    carrying_ = BlockOutside && point && Lets(*point);
  }
  wasDown_ = down;
}

// Around the hole there is a ring that fades, and around that as much dark as the box has.
void QueltCoachDim::Paint(Brush& brush) {
  const Rect all = box().rect();
  const Color dark = color(), clear = color().WithAlpha(0);
  if (dark.a <= 0) return;
  const auto quad = [&](Vector2 a, Vector2 b, Vector2 c, Vector2 d, Color inner, Color outer) {
    brush.Triangle({a, {}, inner}, {b, {}, inner}, {c, {}, outer});
    brush.Triangle({a, {}, inner}, {c, {}, outer}, {d, {}, outer});
  };
  const auto fill = [&](float left, float low, float right, float high) {
    if (right > left && high > low) quad({left, low}, {right, low}, {right, high}, {left, high}, dark, dark);
  };
  if (!hasHole_) return fill(all.x, all.y, all.right(), all.top());

  const Rect& hole = hole_;
  // Half the shorter side is the limit, or the corner arcs would cross: a hole of 40 by 20 with
  // radius 16 gets 10.
  const float edge = feather_, radius = std::min({radius_, hole.width / 2, hole.height / 2});
  const Rect around = Grown(hole, edge);
  // The side strips only span the height between the lower and upper ones. Where strips
  // overlapped, a translucent colour would look darker.
  fill(all.x, all.y, all.right(), around.y);
  fill(all.x, around.top(), all.right(), all.top());
  fill(all.x, around.y, around.x, around.top());
  fill(around.right(), around.y, all.right(), around.top());

  constexpr int Steps = 10;
  for (int corner = 0; corner < 4; ++corner) {  // upper right first, then to the left around the hole
    const float across = corner == 0 || corner == 3 ? 1 : -1, up = corner < 2 ? 1 : -1;
    const Vector2 tip{across > 0 ? around.right() : around.x, up > 0 ? around.top() : around.y};
    const Vector2 middle{across > 0 ? hole.right() - radius : hole.x + radius,
                         up > 0 ? hole.top() - radius : hole.y + radius};
    Vector2 before;
    for (int i = 0; i <= Steps; ++i) {
      // Corner 1 at step 5 gives Pi / 2 * 1.5, which is 135 degrees: up and to the left.
      const float angle = Pi / 2 * (static_cast<float>(corner) + static_cast<float>(i) / Steps);
      const Vector2 now{std::cos(angle), std::sin(angle)};
      if (i > 0) {
        const float far = radius + edge;
        quad(middle + before * radius, middle + now * radius, middle + now * far, middle + before * far, clear, dark);
        // Fills what is left between the outer arc and the square corner of the frame.
        brush.Triangle({middle + before * far, {}, dark}, {middle + now * far, {}, dark}, {tip, {}, dark});
      }
      before = now;
    }
  }
  const float left = hole.x + radius, right = hole.right() - radius, low = hole.y + radius, high = hole.top() - radius;
  quad({left, hole.top()}, {right, hole.top()}, {right, around.top()}, {left, around.top()}, clear, dark);
  quad({left, hole.y}, {right, hole.y}, {right, around.y}, {left, around.y}, clear, dark);
  quad({hole.x, low}, {hole.x, high}, {around.x, high}, {around.x, low}, clear, dark);
  quad({hole.right(), low}, {hole.right(), high}, {around.right(), high}, {around.right(), low}, clear, dark);
}

}  // namespace Quelt::Tutorial
