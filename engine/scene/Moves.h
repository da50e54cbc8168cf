#pragma once
#include <cstdint>

// Counts what moves or ends: as long as it stands still, every node stands where it stood.
struct Moves {
  static inline uint32_t count = 0;
};

// Counts how often a node or a component came, went or began to hang elsewhere: whoever looked for something above
// itself finds the same again while this stays.
struct Links {
  static inline uint32_t count = 1;
};
