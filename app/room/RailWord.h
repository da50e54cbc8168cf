#pragma once
#include "app/interface/widgets/QueltButton.h"

namespace Quelt::UI {

// A word below the icon of a button in a room's rail, where there is room for it: on a tablet, no pointer rests there
// to learn what it does.
class RailWord {
 public:
  static void Add(QueltButton& button, std::string_view key);
};

}  // namespace Quelt::UI
