#pragma once
#include "base/Record.h"

// The laser demonstration, the same for everybody in the room.
struct LaserState {
  bool on = false;
  std::vector<float> indices;  // how strongly each block bends light; drawn once for the room
  FIELDS(on, indices)
};
