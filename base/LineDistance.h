#pragma once
#include "base/Math.h"

// A straight line between two places, on a plane or in space.

// How far along it one is nearest to a point: 0 at its beginning, 1 at its end.
template <class Place>
float NearestShare(Place from, Place to, Place point) {
  const Place way = to - from;
  const float length = Dot(way, way);
  return length > 0 ? Clamp01(Dot(point - from, way) / length) : 0;
}

template <class Place>
float DistanceToLine(Place from, Place to, Place point) {
  return (from + (to - from) * NearestShare(from, to, point) - point).Length();
}
