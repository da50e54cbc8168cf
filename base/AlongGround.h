#pragma once
#include "base/Math.h"

// The part of a way or a direction that doesn't rise or fall.
inline Vector3 AlongGround(Vector3 way) { return {way.x, 0, way.z}; }

inline float FlatDistance(Vector3 one, Vector3 other) { return AlongGround(other - one).Length(); }
