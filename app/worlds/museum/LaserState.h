#pragma once
#include "base/data/Record.h"

// The laser demonstration, the same for everybody in the room.
struct LaserState {
  bool on = false;
  std::vector<float> indices;  // how strongly each block bends light; drawn once for the room
  FIELDS(on, indices)

  void Bound() {  // whoever wrote it
    constexpr size_t Blocks = 3;
    indices.resize(std::min(indices.size(), Blocks));
    for (float& index : indices) index = index >= 1 && index <= 3 ? index : 1.5f;
  }
};
