#pragma once
#include "base/Task.h"

// Draws the room once in every direction while the loading cover hides it. So nothing has to be made ready when people
// first look around.
class QueltShaderWarmup {
 public:
  static constexpr int Size = 256;  // pixels
  static Task<> Sweep(float mostSeconds);
};
