#pragma once
#include "app/making/documents/QueltLibraryUsage.h"

namespace Quelt::Creator {

// Which documents of the library the scripts of the open scene name.
class QueltFlowUses {
 public:
  static QueltLibraryUsage::Uses Uses();
  static Task<bool> WhenHere(int scene);            // false when the pages of that scene didn't come
  static std::string UseIn(std::string_view text);  // what a value of a script names, or nothing
  static void Boot();
};

}  // namespace Quelt::Creator
