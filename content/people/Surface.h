#pragma once
#include <array>
#include <functional>
#include <vector>

#include "base/Math.h"

// The surface of a solid as triangles: made on a lattice, smoothed, thinned out where it is flat.
class Surface {
 public:
  using Solid = std::function<float(Vector3)>;
  struct Lattice {
    std::array<int, 3> cells;
    std::function<Vector3(int, int, int)> place;  // of a corner
    static Lattice Even(Vector3 min, Vector3 max, Vector3 cell);
  };
  using Triangle = std::array<uint32_t, 3>;

  Surface(const Lattice& lattice, const Solid& solid);

  void Relax(const Solid& solid);
  // Drops triangles that lie deeper than `depth` in a solid that covers them.
  void DropWithin(const Solid& cover, float depth);
  // Joins points as long as the surface strays by less than `tolerance`; it stays finer where `density` is above 1.
  void Thin(const Solid& solid, float tolerance, const std::function<float(Vector3)>& density);

  std::vector<Vector3> points;
  std::vector<Triangle> triangles;

 private:
  void DropUnused();
};
