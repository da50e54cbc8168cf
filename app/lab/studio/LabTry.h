#pragma once
#include "app/lab/chemistry/SubstanceDef.h"

namespace Quelt::Interactables {

// Shows what a reaction does, in a glass that exists only for that.
struct LabTry {
  static void Run(const ReactionDef& reaction);
};

}  // namespace Quelt::Interactables
