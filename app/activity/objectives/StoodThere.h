#pragma once
#include <string_view>

#include "base/Math.h"

namespace Quelt::Creator {

// Places to which tasks lead, where the player here stood already when the tasks began anew. Nobody has gone there yet:
// such a task is done once they have left its place and come back.
struct StoodThere {
  static void Note(Vector3 feet);  // the tasks begin now, and the player stays where they are
  static void Leave(Vector3 feet);
  static bool Has(std::string_view list, std::string_view task);
};

}  // namespace Quelt::Creator
