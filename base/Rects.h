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
