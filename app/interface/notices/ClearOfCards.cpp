#include "app/interface/notices/ClearOfCards.h"

#include <algorithm>
#include <span>

#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Box.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

namespace {

constexpr double LookEvery = 0.15;  // seconds

}  // namespace

bool ClearOfCards::ShowsRoom(const Rect& share, ScreenPlace but) {
  return ScreenPlaces::IsFree(ScreenPlaces::AreaOfShare(share), but);
}

bool ClearOfCards::Cover::LiesOver(const Box& plate, const Camera& eye, float middle) {
  const double now = Clock::RealTime();
  if (DeviceManager::IsHeadset() || now < nextLook_) return covered_;
  nextLook_ = now + LookEvery;
  const std::optional<Rect> seen = AreaOf(plate, eye);
  covered_ =
      seen && !ShowsRoom({seen->center().x - seen->width * middle / 2, seen->y, seen->width * middle, seen->height});
  return covered_;
}

Rect ClearOfCards::AreaOf(const Box& onScreen) {
  const Vector2 screen = Screen::Size();
  const std::array<Vector3, 4> corners = onScreen.Corners();
  return {corners[0].x / screen.x, corners[0].y / screen.y, (corners[2].x - corners[0].x) / screen.x,
          (corners[2].y - corners[0].y) / screen.y};
}

std::optional<Rect> ClearOfCards::AreaOf(const Box& box, const Camera& eye) {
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

void ClearOfCards::Keep(const Box& plate, const Camera& eye, const Ways& ways) {
  constexpr float Glide = 8;
  if (plate.width() <= 0) return;  // not laid out yet
  const double now = Clock::RealTime();
  if (now >= nextLook_) {
    const std::optional<Rect> seen = AreaOf(plate, eye);
    wanted_ = seen ? RoomBeside(*seen, ways) : Vector2();
    if (nextLook_ == 0) aside_ = wanted_;
    nextLook_ = now + LookEvery;
  }
  aside_ = aside_ + (wanted_ - aside_) * std::min(Glide * Clock::RealDelta(), 1.0f);
  const Vector2 size = plate.size();
  node().SetPosition(node().world().Point({aside_.x * size.x, aside_.y * size.y, 0}));
}

// The shortest way to where it can be read. What it belongs to keeps it outside the picture.
Vector2 ClearOfCards::RoomBeside(const Rect& seen, const Ways& ways) {
  constexpr float Step = 0.2f, Below = 0.5f;
  constexpr float Gap = 0.012f;  // to what lies beside it, in heights of the screen
  // Pixels aside that are better than one up or down. What may do both rather stays with its thing.
  const float steep = ways.up > 0 ? 1 : 4;
  const int sides = static_cast<int>(std::lround(ways.aside / Step));
  const float middle = seen.x + seen.width / 2, wide = Screen::Size().x / Screen::Size().y;
  if (middle < 0 || middle > 1 || seen.y < 0 || seen.y > 1) return {};
  const auto onWords = [screen = Screen::Size()](const Rect& there) {
    return WordsInRoom::LieUnder(
        {there.x * screen.x, there.y * screen.y, there.width * screen.x, there.height * screen.y});
  };
  const auto nearest = [&](int from, int to, std::span<const Rect> notOn, bool offWords) {
    std::optional<Vector2> best;
    float least = 1e6f;
    for (int down = from; down <= to; ++down) {
      for (int side = -sides; side <= sides; ++side) {
        const Vector2 by{static_cast<float>(side) * Step, static_cast<float>(-down) * Below};
        const float way = std::abs(by.x) * seen.width * wide + steep * std::abs(by.y) * seen.height;
        const Rect there{seen.x + by.x * seen.width, seen.y + by.y * seen.height, seen.width, seen.height};
        if (way >= least || there.x < 0 || there.y < 0 || there.right() > 1 || there.top() > 1) continue;
        const Rect around{there.x - Gap / wide, there.y - Gap, there.width + 2 * Gap / wide, there.height + 2 * Gap};
        const auto covers = [&](const Rect& one) { return Overlap(there, one); };
        if (std::ranges::any_of(notOn, covers) || (offWords && onWords(there)) || !ShowsRoom(around)) continue;
        best = by;
        least = way;
      }
    }
    return best;
  };
  std::optional<Vector2> found;
  if (ways.offWords) found = nearest(-ways.up, ways.down, ways.notOn, true);
  if (!found) found = nearest(0, ways.down, ways.notOn, false);
  if (!found) found = nearest(-ways.up, -1, ways.notOn, false);
  if (!found && !ways.notOn.empty()) found = nearest(-ways.up, ways.down, {}, false);
  return found.value_or(Vector2());
}

}  // namespace Quelt::UI
