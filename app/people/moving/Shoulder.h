#pragma once
#include "base/Math.h"

class CameraOrbit;

// Over which shoulder the view looks at the person here: over the left one where a partition, a post or a wall right
// before the view would fill the right side of the picture.
class Shoulder {
 public:
  // So far aside, to the right. `eye` is right behind the person.
  static float Aside(const CameraOrbit& orbit, Vector3 eye, Vector3 right);
};
