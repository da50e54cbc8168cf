#pragma once
#include <functional>
#include <optional>

#include "base/Math.h"

// Finds where a person can stand.
class FreeFloor {
 public:
  using Allowed = std::function<bool(Vector3 feet)>;
  // The nearest such place, on about the same floor. Places that one can see from here come first: a wall away may be
  // another room.
  static std::optional<Vector3> Near(Vector3 feet, const Allowed& allowed = {}, float reach = 12);
  static std::optional<Vector3> At(Vector3 feet);        // the floor there, if nothing stands on it
  static bool OpenBetween(Vector3 feet, Vector3 other);  // no wall; people are none
  // Whether a closed door or barrier keeps people from there, wherever that lies. Furniture has ways around it.
  static bool IsShutIn(Vector3 feet, Vector3 other);
  static bool UnderRoof(Vector3 feet);
};
