#pragma once
#include <memory>
#include <vector>

#include "base/Math.h"

class MeshShape;

// Shapes for people to bump into that no collider has by itself.
class QueltHullGeometry {
 public:
  // A ramp that fills a box: its low edge at one side, its high wall at the other. It rises towards z, x, -z or -x, by
  // any whole number.
  static std::shared_ptr<MeshShape> Wedge(Vector3 centre, Vector3 size, int rises);
  static std::vector<Vector3> WedgeCorners(Vector3 centre, Vector3 size, int rises);
  // The bottom, the slope, the high wall, and both sides.
  static constexpr uint32_t WedgeFaces[] = {0, 2, 1, 0, 3, 2, 0, 1, 5, 0, 5, 4, 3, 4, 5, 3, 5, 2, 0, 4, 3, 1, 2, 5};
  // One of its corners, each part of it -1 or 1 as if it rose towards z.
  static Vector3 Place(int rises, Vector3 corner, Vector3 centre, Vector3 half);
};
