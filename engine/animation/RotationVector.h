#pragma once
#include "base/Math.h"

// Rotations as vectors: the axis, as long as the angle in degrees. Two angles of a joint add up to one rotation
// without any order between them. Work in the figure's own axes: x to its left, y up, z ahead, right-handed.

inline Quaternion Rotation(Vector3 vector) {
  Vector3 half = vector * (ToRadians / 2);
  float angle = half.Length();
  float share = angle > 1e-4f ? std::sin(angle) / angle : 1 - angle * angle / 6;
  return {half.x * share, half.y * share, half.z * share, std::cos(angle)};
}
inline Quaternion Rotation(Vector3 axis, float degrees) { return Rotation(axis * degrees); }

inline Vector3 RotationVector(Quaternion q) {
  if (q.w < 0) q = {-q.x, -q.y, -q.z, -q.w};
  Vector3 v{q.x, q.y, q.z};
  float sine = v.Length();
  return v * ((sine > 1e-4f ? 2 * std::atan2(sine, q.w) / sine : 2 / q.w) * ToDegrees);
}

// How far it turns about an axis, the rest left aside.
inline float TwistAbout(Quaternion q, Vector3 axis) {
  return WrapDegrees(2 * std::atan2(q.x * axis.x + q.y * axis.y + q.z * axis.z, q.w) * ToDegrees);
}

// Between the world's axes and the figure's own: both ways the same.
inline Vector3 Flip(Vector3 place) { return {-place.x, place.y, place.z}; }
inline Quaternion Flip(Quaternion turn) { return {turn.x, -turn.y, -turn.z, turn.w}; }
