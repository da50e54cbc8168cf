#pragma once
#include "base/Math.h"

// The squared distances of a point from many planes, each with a weight, kept as the ten sums of which they are made.
template <class Real>
struct PlaneSums {
  Real xx = 0, yy = 0, zz = 0, xy = 0, xz = 0, yz = 0, x = 0, y = 0, z = 0, one = 0;

  void Add(Vector3 normal, Real distance, Real weight) {
    const Real nx = normal.x, ny = normal.y, nz = normal.z;
    xx += weight * nx * nx;
    yy += weight * ny * ny;
    zz += weight * nz * nz;
    xy += weight * nx * ny;
    xz += weight * nx * nz;
    yz += weight * ny * nz;
    x += weight * nx * distance;
    y += weight * ny * distance;
    z += weight * nz * distance;
    one += weight * distance * distance;
  }
  void Add(const PlaneSums& o) {
    xx += o.xx;
    yy += o.yy;
    zz += o.zz;
    xy += o.xy;
    xz += o.xz;
    yz += o.yz;
    x += o.x;
    y += o.y;
    z += o.z;
    one += o.one;
  }
};
