#pragma once
#include <vector>

#include "app/making/editing/state/EditTarget.h"

namespace Quelt::Editing {

// What stands on a thing goes along when that is moved: the glasses on a table, and what is on their tray.
struct StandsOn {
  IEditTarget* rider = nullptr;
  IEditTarget* carrier = nullptr;
  static std::vector<StandsOn> Find(const std::vector<IEditTarget*>& moved);
};

}  // namespace Quelt::Editing
