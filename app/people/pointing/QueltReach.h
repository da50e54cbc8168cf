#pragma once
#include "base/Math.h"

// Whether the user is near enough to use a thing: with the eyes or with the body, which in the third person are some
// metres apart.
class QueltReach {
 public:
  static bool Within(Vector3 point, float metres);
  // Whether they look at a thing, or at most so many degrees past its edge.
  static bool Faces(const Bounds& area, float degrees);
};
