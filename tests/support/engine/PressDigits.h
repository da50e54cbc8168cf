#pragma once
#include "tests/support/engine/Stage.h"

// Presses the keys with these digits, where no text field takes what is typed.
inline void PressDigits(Stage& stage, std::string_view digits) {
  for (const char digit : digits) stage.Press(static_cast<Key>(static_cast<int>(Key::Digit1) + (digit - '0' + 9) % 10));
}
