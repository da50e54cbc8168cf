#pragma once
#include "base/PerRun.h"

namespace Quelt::Creator {

// Whoever closes a studio by its cross wants to be back where they were before they opened any list. The arrow leads to
// the list.
struct StudioCross {
  static inline PerRun<bool> closes;  // now
};

}  // namespace Quelt::Creator
