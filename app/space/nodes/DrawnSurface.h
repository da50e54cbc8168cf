#pragma once
#include <optional>

#include "base/Math.h"

class Node;

// How far it is along a ray to what is drawn of a thing. Colliders are often only a box around it, or missing.
struct DrawnSurface {
  static std::optional<float> DistanceTo(const Node& thing, const Ray& sight, float most);
  static bool Any(const Node& thing);  // some things are pictures or words, and have no triangles
};
