#pragma once
#include "app/making/inspector/SelectionRows.h"

namespace Quelt::Creator {

// Switches for how things behave: whether they stop people, fall, stay where they are. Each says what it did.
class StateSwitches {
 public:
  enum Kind : uint8_t { Solid, Visible, Falls, StaysPut, KeepsPlace, KeepsDirection };
  static Toggle& Add(SelectionRows& rows, Kind kind, std::string_view hintKey = {});
};

}  // namespace Quelt::Creator
