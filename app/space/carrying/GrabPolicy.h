#pragma once
#include <cstdint>

namespace Quelt::XR {

// Whether somebody may take a thing, with a hand or from a distance. The same for headsets and flat screens.
class GrabPolicy {
 public:
  enum class Verdict : uint8_t { Allowed, NotGrabbable, HeldByOther, Locked, NoDistanceGrab, TooFar, OutOfSight };
  struct Thing {
    bool grabbable = false, distanceGrabbable = false, locked = false, heldByOther = false;
    float grabRadius = 0.15f, reach = 3;  // metres: so near, a hand simply takes it; and the furthest it comes from
  };
  static Verdict Decide(const Thing& thing, float distance, bool inSight);
};

}  // namespace Quelt::XR
