#pragma once
#include "base/Math.h"

// The place in a box that is nearest to a point: the point itself, if it lies inside.
inline Vector3 NearestIn(const Bounds& box, Vector3 point) { return Max(box.min, Min(box.max, point)); }
