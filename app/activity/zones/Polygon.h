#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "base/Math.h"

namespace Quelt::Creator {

// A closed outline on the ground, seen from above: its corners in order, either way round.
struct Polygon {
  using Corners = std::span<const Vector2>;
  static bool Contains(Corners corners, Vector2 point);
  static bool Crossed(Corners corners, Vector2 from, Vector2 to);  // the way between them touches it
  static float Area(Corners corners);
  // Indices of its corners. One that crosses itself is filled in part.
  static std::vector<std::array<uint32_t, 3>> Triangles(Corners corners);
  struct Edge {
    Vector2 point, outward;
  };
  static Edge Nearest(Corners corners, Vector2 to);
};

}  // namespace Quelt::Creator
