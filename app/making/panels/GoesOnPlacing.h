#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// Whether somebody places one thing after another. On a phone, the panel of the last one would take the place of that
// from which they do so.
struct GoesOnPlacing {
  static inline PerRun<AnyOf<>> Now;
  static inline PerRun<Ref<RuntimeMadeObject>> Last;  // what was placed last, and chosen at once
};

}  // namespace Quelt::Creator
