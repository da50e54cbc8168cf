#pragma once
#include "base/Math.h"

namespace Quelt::Creator {

// Draws a seated person that one can see through, for one frame: it shows the makers of a seat how people will sit.
class SeatGhost {
 public:
  static constexpr float HipsOverFloor = 0.505f;  // metres
  static void Draw(Vector3 hips, Quaternion turn, float size, Color tint);
};

}  // namespace Quelt::Creator
