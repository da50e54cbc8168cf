#pragma once
#include "base/PerRun.h"

// On canvases for fingers, the gap below what is pressed counts as a part of it. A screen with enough height doesn't
// need that: there, layouts draw all of it as high as a finger needs it.
class FingerGaps final {
 public:
  static inline PerRun<bool> areExtra{false};
};
