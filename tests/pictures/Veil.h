#pragma once
#include "base/Math.h"
#include "engine/scene/Screen.h"

// Whether a plate of this strength lies over most of the screen: nobody tries to read what is behind it.
inline bool IsVeil(const Rect& area, float strength) {
  constexpr float Least = 0.25f, Share = 0.6f;
  return strength > Least && area.width * area.height > Share * Screen::Size().x * Screen::Size().y;
}
