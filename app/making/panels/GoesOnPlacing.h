#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// Whether somebody places one thing after another. On a phone, the panel of the last one would take the place of that
// from which they do so.
struct GoesOnPlacing {
  static inline PerRun<AnyOf<>> Now;
};

}  // namespace Quelt::Creator
