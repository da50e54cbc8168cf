#pragma once
#include "engine/scene/Node.h"

// How far from the middle of the view things are, in degrees: for choosing the one that somebody means.
struct ViewAngle {
  static float To(const Node& eye, Vector3 place) {
    const Vector3 way = place - eye.position();
    const float length = way.Length();
    if (length < 1e-6f) return 0;
    return std::acos(std::clamp(Dot(eye.forward(), way) / length, -1.f, 1.f)) * ToDegrees;
  }
  // From the middle of a thing to its edge.
  static float Half(const Node& eye, const Bounds& thing) {
    const float away = std::max(Distance(thing.center(), eye.position()), 0.1f);
    return std::atan2(thing.size().Length() / 2, away) * ToDegrees;
  }
};
