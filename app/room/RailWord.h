#pragma once
#include "app/interface/widgets/QueltButton.h"

namespace Quelt::UI {

// A word below the icon of a button in a room's rail. Phones aren't high enough for it.
class RailWord {
 public:
  static void Add(QueltButton& button, std::string_view key);
};

}  // namespace Quelt::UI
