#pragma once
#include <algorithm>

#include "base/Math.h"

// Rectangles that only touch share nothing.
inline bool Overlap(const Rect& a, const Rect& b) {
  return a.x < b.right() && b.x < a.right() && a.y < b.top() && b.y < a.top();
}

// What both cover; without a width or a height where that is nothing.
inline Rect Common(const Rect& a, const Rect& b) {
  const float x = std::max(a.x, b.x), y = std::max(a.y, b.y);
  return {x, y, std::max(std::min(a.right(), b.right()) - x, 0.0f), std::max(std::min(a.top(), b.top()) - y, 0.0f)};
}

// Larger by as much at each side.
inline Rect Grown(const Rect& area, float by) {
  return {area.x - by, area.y - by, area.width + 2 * by, area.height + 2 * by};
}

// An area as a share of another one, such as of the picture, and back.
inline Rect ShareOf(const Rect& area, const Rect& whole) {
  return {(area.x - whole.x) / whole.width, (area.y - whole.y) / whole.height, area.width / whole.width,
          area.height / whole.height};
}
inline Rect FromShare(const Rect& share, const Rect& whole) {
  return {whole.x + share.x * whole.width, whole.y + share.y * whole.height, share.width * whole.width,
          share.height * whole.height};
}

// How far one lies beside the other, and how far above or below it.
inline Vector2 GapBetween(const Rect& a, const Rect& b) {
  return {std::max({a.x - b.right(), b.x - a.right(), 0.0f}), std::max({a.y - b.top(), b.y - a.top(), 0.0f})};
}

// Whether a straight line runs through it.
inline bool RunsThrough(const Rect& area, Vector2 from, Vector2 to) {
  const Vector2 way = to - from;
  float begin = 0, end = 1;  // shares of the way within it
  const auto within = [&](float at, float step, float low, float high) {
    if (step == 0) return low < at && at < high;
    const float a = (low - at) / step, b = (high - at) / step;
    begin = std::max(begin, std::min(a, b));
    end = std::min(end, std::max(a, b));
    return begin < end;
  };
  return within(from.x, way.x, area.x, area.right()) && within(from.y, way.y, area.y, area.top());
}
