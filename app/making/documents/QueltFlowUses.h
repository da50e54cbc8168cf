#pragma once
#include "app/making/documents/QueltLibraryUsage.h"

namespace Quelt::Creator {

// Which documents of the library the scripts of the open scene name.
class QueltFlowUses {
 public:
  static constexpr double Keep = 60;  // seconds until they are looked through again by themselves
  static QueltLibraryUsage::Uses Uses();
  static void Refresh();                            // scripts were added
  static Task<bool> WhenHere(int scene);            // false when the pages of that scene didn't come
  static std::string UseIn(std::string_view text);  // what a value of a script names, or nothing
  static void Boot();
};

}  // namespace Quelt::Creator
