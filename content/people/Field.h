/*
 * Treats solids as functions of a point: the primitives give the distance for one shape, Join and
 * Without merge two such values, and Slope and OntoSurface sample a whole field through a
 * callable.
 */
#pragma once
#include "base/Math.h"

// Solids as functions: below 0 inside, elsewhere about the distance in metres.
namespace Field {

// Falls when `from` is the larger one.
inline float Step(float from, float to, float x) { return SmoothStep(from, to, x); }

// Joins two solids; over a width of k softly.
inline float Join(float a, float b, float k) {
  // The width k must be above 0, for it divides. Where a equals b, h is 1 and the joint lies k / 4
  // deeper.
  float h = std::max(k - std::abs(a - b), 0.0f) / k;
  return std::min(a, b) - h * h * k / 4;
}
inline float Without(float a, float b, float k) { return -Join(-a, b, k); }

inline float Ellipsoid(Vector3 p, Vector3 center, Vector3 radii) {
  Vector3 q{(p.x - center.x) / radii.x, (p.y - center.y) / radii.y, (p.z - center.z) / radii.z};
  Vector3 r{q.x / radii.x, q.y / radii.y, q.z / radii.z};
  float length = q.Length(), slope = r.Length();
  // At the centre both lengths are 0, so the smallest radius answers there.
  return slope > 1e-6f ? length * (length - 1) / slope : -std::min({radii.x, radii.y, radii.z});
}
inline float Ball(Vector3 p, Vector3 center, float radius) { return Distance(p, center) - radius; }
inline float Capsule(Vector3 p, Vector3 a, Vector3 b, float ra, float rb) {
  Vector3 way = b - a;
  // Points a and b must differ, or this divides 0 by 0.
  float t = Clamp01(Dot(p - a, way) / way.LengthSquared());
  return Distance(p, a + way * t) - Lerp(ra, rb, t);
}

template <class F>
Vector3 Slope(const F& field, Vector3 p) {
  constexpr float e = 0.0005f;
  return Vector3{field(p + Vector3{e, 0, 0}) - field(p - Vector3{e, 0, 0}),
                 field(p + Vector3{0, e, 0}) - field(p - Vector3{0, e, 0}),
                 field(p + Vector3{0, 0, e}) - field(p - Vector3{0, 0, e})} /
         (2 * e);
}
template <class F>
Vector3 OntoSurface(const F& field, Vector3 p, int rounds = 2) {
  for (int i = 0; i < rounds; ++i) {
    Vector3 slope = Slope(field, p);
    float steep = slope.LengthSquared();
    if (steep < 1e-4f) break;
    // With a slope of 1 and a value of 0.01 the point moves by 0.01. The floor of 0.05 keeps
    // nearly flat places from throwing it far.
    p -= slope * (field(p) / std::max(steep, 0.05f));
  }
  return p;
}

}  // namespace Field
