#pragma once
#include <string_view>

#include "base/Math.h"

class Node;

namespace Quelt::Creator {

// How a piece of a ready-made model moves when that is used: a rocker tips, a knob turns, a lid or a door opens, a
// button sinks in. Where a model has such pieces, only they move.
struct MovingPart {
  Vector3 axis;
  float from = 0, to = 0;  // degrees, or metres if it slides
  bool slides = false;
  bool springs = false;  // comes back by itself, whatever the state

  static const MovingPart* Named(std::string_view node);  // none for all others
  static bool AnyBelow(const Node& thing);
  void Place(Node& node, Vector3 rest, Quaternion turned, float share) const;
};

}  // namespace Quelt::Creator
