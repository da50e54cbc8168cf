#include "app/lab/core/LabResults.h"

#include "app/making/hub/QueltSessions.h"

namespace Quelt::Interactables {

void LabResults::Record(const LabObject* lab, const std::string& type, Json data) {
  Creator::QueltSessions::Record(
      {.sys = "lab", .type = type, .ref = lab ? lab->Id() : std::string(), .data = std::move(data)});
}

}  // namespace Quelt::Interactables
