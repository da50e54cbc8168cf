#pragma once
#include "base/Task.h"

namespace Quelt::Creator {

// Turns the points at which people arrive, if they wouldn't see the activity that was just made. Where there are none,
// see SeenFirst.
Task<> TurnArrivals();

}  // namespace Quelt::Creator
