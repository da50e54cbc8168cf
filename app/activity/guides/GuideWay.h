#pragma once
#include <vector>

#include "base/Math.h"

namespace Quelt::Creator {

// The way on foot from somewhere to somewhere else: around walls and up the stairs, as characters walk.
class GuideWay {
 public:
  // All corners, with both ends. Where no way is known, it goes straight there.
  static std::vector<Vector3> Find(Vector3 from, Vector3 to);
  // Places along it with this distance between them, counted from its end: they stay where they are while one walks.
  static std::vector<Vector3> Steps(const std::vector<Vector3>& way, float apart, float notWithin, size_t most);
  // The next place to go to, where one can't see the end.
  static Vector3 NextBend(const std::vector<Vector3>& way);
  static void Boot();
};

}  // namespace Quelt::Creator
