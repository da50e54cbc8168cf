#pragma once
#include <cmath>

#include "base/Math.h"

// On a desktop the picture always has the same shape, so that everybody sees as much of a space. Black bars fill the
// rest of the window.
struct Letterbox {
  static constexpr float Aspect = 16.0f / 9;
  static Vector2 Inside(Vector2 window) {
    const float width = std::min(window.x, std::round(window.y * Aspect));
    return {width, std::min(window.y, std::round(width / Aspect))};
  }
};
