#pragma once

namespace Quelt::Interactables {

// What stands in the space for glasses, bottles and stoppers, and what their actions do.
struct Glassware {
  static void Register();
};

}  // namespace Quelt::Interactables
