#pragma once
#include "base/PerRun.h"

// Somebody whom the makers of a space have put there.
class QueltCharacter {
 public:
  static inline PerRun<int> Building;  // whose bodies are on their way
};
