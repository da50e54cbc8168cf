#pragma once
#include <cstdint>

namespace Quelt::Creator {

// Milliseconds by the clock that all devices in a room share; outside of one, since the program began.
struct QueltObjectivesClock {
  static int64_t Now();
};

}  // namespace Quelt::Creator
