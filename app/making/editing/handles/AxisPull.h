#pragma once
#include "base/Math.h"

// How far along a line through `from` the pointer is nearest, in metres. `otherwise`: it looks along that line.
inline float AlongAxis(const Ray& ray, Vector3 from, Vector3 way, float otherwise = 0) {
  const float together = Dot(way, ray.direction), apart = 1 - together * together;
  if (apart < 1e-4f) return otherwise;
  const Vector3 to = from - ray.origin;
  return (together * Dot(ray.direction, to) - Dot(way, to)) / apart;
}
