#pragma once
#include <optional>
#include <string>

#include "base/AnyOf.h"
#include "base/PerRoom.h"

namespace Quelt::Creator {

// The tools of the learner here, for windows of features that come before the kit:
// `if ((*KitTools::Has)("calculator")) ...`
struct KitTools {
  static inline PerRun<AnyOf<const std::string&>> Has;
  static inline PerRun<Event<const std::string&>> OpenBeside;  // the window that is open
  static inline PerRoom<std::optional<double>> result;         // of the calculator; none yet
};

}  // namespace Quelt::Creator
