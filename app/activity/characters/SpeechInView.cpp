#include "app/activity/characters/SpeechInView.h"

#include "app/interface/notices/ScreenPlaces.h"
#include "app/people/pointing/QueltViewer.h"

namespace Quelt::Creator {

std::optional<Rect> SpeechInView::AreaOf(const Box& box, const Camera& eye) {
  const Rect screen = eye.Area();
  Vector2 low{1e6f, 1e6f}, high = low * -1;
  for (const Vector3& corner : box.Corners()) {
    const Vector3 seen = eye.ToScreen(corner);
    if (seen.z <= 0) return std::nullopt;
    const Vector2 place{(seen.x - screen.x) / screen.width, (seen.y - screen.y) / screen.height};
    low = {std::min(low.x, place.x), std::min(low.y, place.y)};
    high = {std::max(high.x, place.x), std::max(high.y, place.y)};
  }
  return Rect{low.x, low.y, high.x - low.x, high.y - low.y};
}

float SpeechInView::Hidden(const Box& plate) {
  constexpr int Columns = 8, Rows = 3;
  constexpr float Dot = 0.0005f;
  const Camera* camera = QueltViewer::Camera();
  const std::optional<Rect> seen = camera ? AreaOf(plate, *camera) : std::nullopt;
  if (!seen) return 1;
  int hidden = 0;
  for (int i = 0; i < Columns * Rows; ++i) {
    const Vector2 at{seen->x + seen->width * (static_cast<float>(i % Columns) + 0.5f) / Columns,
                     seen->y + seen->height * (static_cast<float>(i / Columns) + 0.5f) / Rows};
    hidden +=
        !Rect{0, 0, 1, 1}.Contains(at) ||
        !UI::ScreenPlaces::IsFree(UI::ScreenPlaces::AreaOfShare({at.x, at.y, Dot, Dot}), UI::ScreenPlace::Conversation);
  }
  return static_cast<float>(hidden) / (Columns * Rows);
}

}  // namespace Quelt::Creator
