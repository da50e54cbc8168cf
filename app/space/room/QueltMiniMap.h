#pragma once
#include "base/PerRun.h"

// The map in the corner of a room's screen.
class QueltMiniMap {
 public:
  static inline PerRun<bool> Showing{false};  // open, and not covered by another panel
};
