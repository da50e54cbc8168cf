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
bool HidesAny(std::span<const Rect> signs, const Rect& plate) {
  constexpr float Edge = 0.06f;  // of the sign's shorter side
  return std::ranges::any_of(signs, [&](const Rect& sign) {
    const float edge = Edge * std::min(sign.width, sign.height);
    return Overlap({sign.x + edge, sign.y + edge, sign.width - 2 * edge, sign.height - 2 * edge}, plate);
  });
}

// From further away, no tail leads to the thing.
bool IsBeside(const Rect& plate, const Rect& thing) {
  constexpr float Reach = 1;  // in heights of the plate
  return thing.width <= 0 || GapBetween(plate, thing).Length() <= Reach * plate.height;
}

// How much further a place seems that isn't beside the thing: in heights of the screen.
float Strays(const Rect& plate, const Rect& thing) {
  constexpr float Apart = 2, OverWords = 100;  // any place is better from which no words lie before it
  constexpr float Beyond = 2;
  if (thing.width <= 0) return 0;
  return Apart * GapBetween(plate, thing).Length() / Screen::Size().y + (IsBeside(plate, thing) ? 0 : Beyond) +
         (ClearOfCards::WordsLieBetween(plate, thing) ? OverWords : 0);
}
}  // namespace

bool ClearOfCards::WordsLieBetween(const Rect& plate, const Rect& thing) {
  if (thing.width <= 0) return false;
  const auto nearest = [](Vector2 to, const Rect& area) {
    return Vector2{std::clamp(to.x, area.x, area.right()), std::clamp(to.y, area.y, area.top())};
  };
  const Vector2 to = nearest(plate.center(), thing), from = nearest(to, plate);
  return std::ranges::any_of(WordsInRoom::Now(), [&](const Rect& words) {
    return !thing.Contains(words.center()) && RunsThrough(words, from, to);
  });
}

// Where nothing is free, a plate may lie on something, but is still read to its end.
static Vector2 WayIn(const Rect& seen) {
  const auto along = [](float from, float size) {
    return size < 1 ? (std::clamp(from, 0.0f, 1 - size) - from) / std::max(size, 0.01f) : 0;
  };
  return {along(seen.x, seen.width), along(seen.y, seen.height)};
}

void ClearOfCards::Keep(const Box& plate, const Camera& eye, const Ways& ways) {
  constexpr float Glide = 14;
  constexpr double LookEvery = 0.15;  // seconds
  if (plate.width() <= 0) return;     // not laid out yet
  const double now = Clock::RealTime();
  if (now >= nextLook_) {
    const std::optional<Rect> seen = AreaOf(plate, eye);
    Ways from = ways;
    if (nextLook_ > 0) from.last = wanted_;
    const std::optional<Vector2> way = seen ? WayOut(*seen, from) : std::nullopt;
    hasRoom_ = way.has_value();
    wanted_ = way.value_or(seen && Overlap(ways.thing, {0, 0, 1, 1}) ? WayIn(*seen) : Vector2());
    if (nextLook_ == 0) aside_ = wanted_;
    nextLook_ = hasRoom_ && wanted_ != Vector2() ? now : now + LookEvery;  // what it belongs to may walk on
  }
  aside_ = aside_ + (wanted_ - aside_) * std::min(Glide * Clock::RealDelta(), 1.0f);
  const Vector2 size = plate.size();
  node().SetPosition(node().world().Point({aside_.x * size.x, aside_.y * size.y, 0}));
}

std::optional<Vector2> ClearOfCards::WayOut(const Rect& seen, const Ways& ways) {
  constexpr float Step = 0.1f;
  constexpr float Away = 1.5f;   // plates stand over their thing: upwards, they leave it
  constexpr float Stays = 0.1f;  // in such ones, too: another place is so much nearer, else it would go to and fro
  // Pixels aside that are better than one up or down. What may do both rather stays with its thing.
  const float steep = ways.up > 0 && !ways.overFace ? 1 : 4;
  const int sides = static_cast<int>(std::lround(ways.aside / Step));
  const Vector2 screen = Screen::Size();
  const float middle = seen.x + seen.width / 2, wide = screen.x / screen.y;
  const bool isOutside = middle < 0 || middle > 1 || seen.y < 0 || seen.y > 1;
  if (isOutside && !Overlap(ways.thing, {0, 0, 1, 1})) return std::nullopt;
  const auto inPixels = [screen](const Rect& share) { return FromShare(share, {0, 0, screen.x, screen.y}); };
  const auto at = [&seen](Vector2 by) {
    return Rect{seen.x + by.x * seen.width, seen.y + by.y * seen.height, seen.width, seen.height};
  };
  const Rect thing = inPixels(ways.thing);
  static std::vector<Rect> taken;  // its room serves the next look
  taken.clear();
  ScreenPieces::Each(ScreenRank::Last, [](const Rect& area) { taken.push_back(area); });
  if (ways.offWords) taken.insert(taken.end(), WordsInRoom::Said().begin(), WordsInRoom::Said().end());
  const auto nearest = [&](int from, int to, std::span<const Rect> notOn, std::span<const Rect> signs) {
    std::optional<Vector2> best;
    float least = 1e6f;
    const auto isFree = [&](Vector2 by) {
      const Rect there = at(by);
      const Rect around{there.x - ways.air / wide, there.y - ways.air, there.width + 2 * ways.air / wide,
                        there.height + 2 * ways.air};
      const Rect pixels = inPixels(around);
      return around.x >= 0 && around.y >= 0 && around.right() <= 1 && around.top() <= 1 &&
             std::ranges::none_of(taken, [&](const Rect& one) { return Overlap(pixels, one); }) &&
             std::ranges::none_of(notOn, [&](const Rect& one) { return Overlap(there, one); }) &&
             !HidesAny(signs, inPixels(there));
    };
    if (from <= 0 && isFree({}) && !WordsLieBetween(inPixels(seen), thing)) return std::optional(Vector2());
    for (int down = from; down <= to; ++down) {
      for (int side = -sides; side <= sides; ++side) {
        const Vector2 by{static_cast<float>(side) * Step, static_cast<float>(-down) * ways.step};
        const float rise = by.y > 0 ? Away * by.y : -by.y;
        float way = std::abs(by.x) * seen.width * wide + steep * rise * seen.height;
        if ((by - ways.last).Length() < Step / 2) way -= Stays;
        if (way >= least || !isFree(by)) continue;
        way += Strays(inPixels(at(by)), thing);
        if (way >= least) continue;
        best = by;
        least = way;
      }
    }
    return best;
  };
  std::optional<Vector2> found;
  const std::span<const Rect> notOn = ways.notOn.first(ways.notOn.size() - ways.rather);
  if (ways.rather > 0) found = nearest(-ways.up, ways.down, ways.notOn, WordsInRoom::Now());
  if (ways.offWords && !(found && IsBeside(inPixels(at(*found)), thing))) {
    const std::optional<Vector2> nearer = nearest(-ways.up, ways.down, notOn, WordsInRoom::Now());
    if (!found || (nearer && IsBeside(inPixels(at(*nearer)), thing))) found = nearer;
  }
  if (ways.overFace) found = nearest(-ways.up, ways.down, notOn, WordsInRoom::Signs());
  if (!found) found = nearest(0, ways.down, notOn, {});
  if (!found) found = nearest(-ways.up, -1, notOn, {});
  if (!found && !notOn.empty() && !ways.orNone) found = nearest(-ways.up, ways.down, {}, {});
  return found;
}

}  // namespace Quelt::UI
