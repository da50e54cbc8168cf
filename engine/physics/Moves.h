#pragma once
#include <cstdint>

#include "base/Math.h"

// Notes where solid things came, went or moved, for those who keep the answers of their rays.
//
//   for (; seen < Physics::MoveCount(); ++seen) {
//     const Physics::Move* move = Physics::GetMove(seen);
//     if (!move) everything may have changed
//   }
namespace Physics {

struct Move {
  Bounds bounds;  // where it was, or where it is now
  uint8_t layer = 0;
};

uint64_t MoveCount();                  // in this run
const Move* GetMove(uint64_t number);  // none: too long ago

}  // namespace Physics
