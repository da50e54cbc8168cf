#pragma once
#include <string>

#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

// Lets a maker point at the thing in the space that becomes a door, a board, an item. Its page opens then, unless
// `made` says what follows.
//
//   ObjectRolePicker::Ask(QueltGate::Kind, "gates.pick");
class ObjectRolePicker {
 public:
  static void Ask(const std::string& role, std::string lineKey, const Action<RuntimeMadeObject&>& made = {});
};

}  // namespace Quelt::Creator
