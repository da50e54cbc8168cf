#pragma once
#include <cstdint>

// Counts what moves or ends: as long as it stands still, every node stands where it stood.
struct Moves {
  static inline uint32_t count = 0;
};
