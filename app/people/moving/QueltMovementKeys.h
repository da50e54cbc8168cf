#pragma once
#include <string>

#include "base/Math.h"

// The keys that walk, wherever the keyboard's letters are.
class QueltMovementKeys {
 public:
  static Vector2 Read();            // right and forward, each -1 to 1
  static std::string LayoutHint();  // "WASD", on a French keyboard "ZQSD"
};
