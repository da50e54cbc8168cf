#pragma once
#include "app/lab/core/LabObject.h"

namespace Quelt::Interactables {

struct LabResults {
  // Notes in the session what has come of something: "reaction", "dice", "target". The object may be none.
  static void Record(const LabObject* lab, const std::string& type, Json data);
  // The same of what a thing does by itself: for the person or team that has claimed it. Without a claim, nobody knows
  // whose it is.
  static void RecordForOwner(const LabObject& lab, const std::string& type, Json data);
};

}  // namespace Quelt::Interactables
