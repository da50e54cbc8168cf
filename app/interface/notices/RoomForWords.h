#pragma once
#include <algorithm>
#include <optional>

#include "base/PerRun.h"

class Camera;

namespace Quelt::UI {

// What is said stands at the foot of the screen. The view looks lower meanwhile, so that people and what they speak of
// are seen above it, and calmly back again afterwards.
class RoomForWords {
 public:
  // Say so in each frame: how much of the screen's height is covered from below.
  static void Cover(float share) { *covered_ = std::max(*covered_, share); }
  // By how many degrees the view looks lower in this frame. `face`: degrees from its middle up to who talks.
  static float Lower(const Camera& view, std::optional<float> face, bool isTurned);
  static float Raised();  // as a share of the picture's height

 private:
  static inline PerRun<float> covered_{0.0f};
};

}  // namespace Quelt::UI
