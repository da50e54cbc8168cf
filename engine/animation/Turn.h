#pragma once
#include "base/Math.h"

// Turns as vectors: the axis, as long as the angle in degrees. Two angles of a joint add up to one turn without
// any order between them. Work in the figure's own axes: x to its left, y up, z ahead, right-handed.

inline Quaternion Turn(Vector3 degrees) {
  Vector3 half = degrees * (ToRadians / 2);
  float angle = half.Length();
  float share = angle > 1e-4f ? std::sin(angle) / angle : 1 - angle * angle / 6;
  return {half.x * share, half.y * share, half.z * share, std::cos(angle)};
}
inline Quaternion Turn(Vector3 axis, float degrees) { return Turn(axis * degrees); }

inline float WrapAngle(float degrees) { return degrees - 360 * std::round(degrees / 360); }

inline Vector3 AsTurn(Quaternion q) {
  if (q.w < 0) q = {-q.x, -q.y, -q.z, -q.w};
  Vector3 v{q.x, q.y, q.z};
  float sine = v.Length();
  return v * ((sine > 1e-4f ? 2 * std::atan2(sine, q.w) / sine : 2 / q.w) * ToDegrees);
}

// How far it turns about an axis, the rest left aside.
inline float TwistAbout(Quaternion q, Vector3 axis) {
  return WrapAngle(2 * std::atan2(q.x * axis.x + q.y * axis.y + q.z * axis.z, q.w) * ToDegrees);
}

// Between the world's axes and the figure's own: both ways the same.
inline Vector3 Flip(Vector3 place) { return {-place.x, place.y, place.z}; }
inline Quaternion Flip(Quaternion turn) { return {turn.x, -turn.y, -turn.z, turn.w}; }
