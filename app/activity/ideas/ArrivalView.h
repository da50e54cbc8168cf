#pragma once
#include "base/Task.h"

namespace Quelt::Creator {

// Turns the points at which people arrive, if they would have their back to the activity that was just made.
Task<> TurnArrivals();

}  // namespace Quelt::Creator
