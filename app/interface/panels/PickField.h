#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// A field that says what is chosen, and opens a list of one's own when pressed. It looks like a drop-down, since it is
// used like one.
struct PickField {
  static QueltButton& Build(Node& parent, std::string_view words);
};

}  // namespace Quelt::Creator
