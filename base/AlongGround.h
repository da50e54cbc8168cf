#pragma once
#include <cmath>

#include "base/Math.h"

// The part of a way or a direction that doesn't rise or fall.
inline Vector3 AlongGround(Vector3 way) { return {way.x, 0, way.z}; }

// Its direction along the ground, one metre long; `otherwise` if it leads straight up or down.
inline Vector3 HeadingOf(Vector3 way, Vector3 otherwise = Forward) {
  constexpr float Least = 0.01f;
  const Vector3 level = AlongGround(way);
  return level.Length() < Least ? otherwise : level.Unit();
}

// Where a head faces. Of one that is bent right down or back, the crown tells it.
inline Vector3 HeadingOf(const Quaternion& head) {
  const Vector3 ahead = head * Forward, crown = head * Up;
  return HeadingOf(ahead, HeadingOf(ahead.y < 0 ? crown : -crown));
}

// Degrees around the vertical, of the quarter turn that brings one direction closest to another.
inline float QuarterTurn(Vector3 from, Vector3 to) {
  const Vector3 here = HeadingOf(from), there = HeadingOf(to);
  return std::nearbyint((std::atan2(there.x, there.z) - std::atan2(here.x, here.z)) * ToDegrees / 90) * 90;
}

inline float FlatDistance(Vector3 one, Vector3 other) { return AlongGround(other - one).Length(); }
