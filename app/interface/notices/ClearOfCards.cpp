#include "app/interface/notices/ClearOfCards.h"

#include <algorithm>

#include "app/interface/notices/WordsInRoom.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Box.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

bool ClearOfCards::ShowsRoom(const Rect& share, ScreenPlace but) {
  return ScreenPlaces::IsFree(ScreenPlaces::AreaOfShare(share), but);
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

namespace {
// Edges of signs have no letters: what belongs to a thing beside one may touch it.
bool HidesWords(const Rect& plate) {
  constexpr float Edge = 0.04f;  // of the sign
  return std::ranges::any_of(WordsInRoom::Now(), [&](const Rect& sign) {
    const Rect common = Common(sign, plate);
    return common.width * common.height > Edge * sign.width * sign.height;
  });
}
}  // namespace

void ClearOfCards::Keep(const Box& plate, const Camera& eye, const Ways& ways) {
  constexpr float Glide = 14;
  constexpr double LookEvery = 0.15;  // seconds
  if (plate.width() <= 0) return;     // not laid out yet
  const double now = Clock::RealTime();
  if (now >= nextLook_) {
    const std::optional<Rect> seen = AreaOf(plate, eye);
    const std::optional<Vector2> way = seen ? WayOut(*seen, ways) : std::nullopt;
    hasRoom_ = way.has_value();
    wanted_ = way.value_or(Vector2());
    if (nextLook_ == 0) aside_ = wanted_;
    nextLook_ = hasRoom_ && wanted_ != Vector2() ? now : now + LookEvery;  // what it belongs to may walk on
  }
  aside_ = aside_ + (wanted_ - aside_) * std::min(Glide * Clock::RealDelta(), 1.0f);
  const Vector2 size = plate.size();
  node().SetPosition(node().world().Point({aside_.x * size.x, aside_.y * size.y, 0}));
}

std::optional<Vector2> ClearOfCards::WayOut(const Rect& seen, const Ways& ways) {
  constexpr float Step = 0.1f, Below = 0.5f;
  constexpr float Away = 1.5f;   // plates stand over their thing: upwards, they leave it
  constexpr float Gap = 0.012f;  // to what lies beside it, in heights of the screen
  // Pixels aside that are better than one up or down. What may do both rather stays with its thing.
  const float steep = ways.up > 0 ? 1 : 4;
  const int sides = static_cast<int>(std::lround(ways.aside / Step));
  const Vector2 screen = Screen::Size();
  const float middle = seen.x + seen.width / 2, wide = screen.x / screen.y;
  if (middle < 0 || middle > 1 || seen.y < 0 || seen.y > 1) return std::nullopt;
  const auto inPixels = [screen](const Rect& share) {
    return Rect{share.x * screen.x, share.y * screen.y, share.width * screen.x, share.height * screen.y};
  };
  static std::vector<Rect> taken;  // its room serves the next look
  taken.clear();
  ScreenPieces::Each(ScreenRank::Last, [](const Rect& area) { taken.push_back(area); });
  if (ways.offWords) taken.insert(taken.end(), WordsInRoom::Said().begin(), WordsInRoom::Said().end());
  const auto nearest = [&](int from, int to, std::span<const Rect> notOn, bool offWords) {
    std::optional<Vector2> best;
    float least = 1e6f;
    const auto isFree = [&](Vector2 by) {
      const Rect there{seen.x + by.x * seen.width, seen.y + by.y * seen.height, seen.width, seen.height};
      const Rect around{there.x - Gap / wide, there.y - Gap, there.width + 2 * Gap / wide, there.height + 2 * Gap};
      const Rect pixels = inPixels(around);
      return around.x >= 0 && around.y >= 0 && around.right() <= 1 && around.top() <= 1 &&
             std::ranges::none_of(taken, [&](const Rect& one) { return Overlap(pixels, one); }) &&
             std::ranges::none_of(notOn, [&](const Rect& one) { return Overlap(there, one); }) &&
             !(offWords && HidesWords(inPixels(there)));
    };
    if (from <= 0 && isFree({})) return std::optional(Vector2());
    for (int down = from; down <= to; ++down) {
      for (int side = -sides; side <= sides; ++side) {
        const Vector2 by{static_cast<float>(side) * Step, static_cast<float>(-down) * Below};
        const float rise = by.y > 0 ? Away * by.y : -by.y;
        const float way = std::abs(by.x) * seen.width * wide + steep * rise * seen.height;
        if (way >= least || !isFree(by)) continue;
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
  if (!found && !ways.notOn.empty() && !ways.orNone) found = nearest(-ways.up, ways.down, {}, false);
  return found;
}

}  // namespace Quelt::UI
