#pragma once
#include <optional>

#include "engine/shapes/Solid.h"

class Node;

// Where a ray meets what is drawn of a thing. Colliders are often only a box around it, or missing.
struct DrawnSurface {
  static std::optional<SurfacePoint> Meet(const Node& thing, const Ray& sight, float most);  // a direction of length 1
  static std::optional<float> DistanceTo(const Node& thing, const Ray& sight, float most);
  static bool Any(const Node& thing);  // some things are pictures or words, and have no triangles
  // Whether a building can be asked without holding up the frame. The first question has its triangles sorted beside
  // the main thread.
  static bool Ready(const Node& building);
};
