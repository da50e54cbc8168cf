#pragma once
#include "base/PerRun.h"

namespace Quelt::Interactables {

// Whether the lab is being set up by its maker, or used as learners do. Makers may also try it as a learner while they
// edit.
class LabEdit {
 public:
  static inline PerRun<bool> Preview{false};  // only on this device
  static bool Owner();                        // edits the lab: changes go into the set-up, and nothing is forbidden
};

}  // namespace Quelt::Interactables
