#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"

namespace Quelt::UI {

// Whoever fills the card of the task says here that it has been read: a line of it is left then, and a press opens it.
struct TaskLine {
  static inline PerRun<AnyOf<>> IsEnough;
};

}  // namespace Quelt::UI
