#pragma once
#include "base/Math.h"

// How near the user is to a thing: with the eyes or with the chest, which in the third person are some metres apart.
class QueltReach {
 public:
  static float To(const Bounds& area);  // metres to its nearest place: whoever stands beside a large thing is near it
  // Whether they look at a thing, or at most so many degrees past its edge.
  static bool Faces(const Bounds& area, float degrees);
};
