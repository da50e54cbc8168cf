#pragma once
#include "app/lab/core/LabObject.h"

namespace Quelt::Interactables {

struct LabResults {
  // Notes in the session what has come of something: "reaction", "dice", "target". The object may be none.
  static void Record(const LabObject* lab, const std::string& type, Json data);
};

}  // namespace Quelt::Interactables
