#pragma once
#include "app/making/documents/QueltLibraryUsage.h"

namespace Quelt::Creator {

// Which documents of the library the things and the settings of the open scene name, whichever feature keeps them
// there.
class QueltElementUses {
 public:
  static QueltLibraryUsage::Uses Uses();
  static QueltLibraryUsage::Uses In(std::string_view properties);  // of an element
  static void Boot();
};

}  // namespace Quelt::Creator
