#pragma once
#include <cmath>

#include "base/Math.h"

namespace Quelt::UI {

// How large letters are for who wears a headset. Screens differ, eyes don't: a line of words is at least so many
// degrees high. The theme has no smaller letters than these there, and whatever hangs before the eyes has units for its
// distance.
struct HeadsetLetters {
  static constexpr float LeastLine = 1.2f;                // degrees
  static constexpr float Least = 21, LineToSize = 1.21f;  // in units; how much higher a line is than its letters' size
  // How large a unit is at least, so many metres away.
  static float Unit(float away) { return away * std::tan(LeastLine * ToRadians) / (Least * LineToSize); }
};

}  // namespace Quelt::UI
