#pragma once
#include <vector>

#include "base/Math.h"

class Camera;

// Where one sees one's own back, and the heads of people and characters who are near, as shares of the picture. What
// one has to read or press keeps off them.
class HeadsInView {
 public:
  static const std::vector<Rect>& Now(const Camera& eye);  // looked up once in each frame
};
