/*
 * Writes results of the lab to the session's records, under "lab" and with the id of the object
 * they come from.
 */
#include "app/lab/core/LabResults.h"

#include "app/lab/core/LabClaims.h"
#include "app/network/hub/QueltSessions.h"

namespace Quelt::Interactables {

void LabResults::Record(const LabObject* lab, const std::string& type, Json data) {
  Creator::QueltSessions::Record(
      {.sys = "lab", .type = type, .ref = lab ? lab->Id() : std::string(), .data = std::move(data)});
}

void LabResults::RecordForOwner(const LabObject& lab, const std::string& type, Json data) {
  const std::string claim = LabClaims::ClaimOf(LabClaims::ClaimId(lab));
  Creator::QueltSessions::Happening happening{
      .sys = "lab", .type = type, .ref = lab.Id(), .data = std::move(data), .anonymous = !claim.starts_with("a:")};
  // A claim "a:42" gives user "42". With "t:7" the record stays anonymous, but its data names team
  // "7".
  if (!happening.anonymous) happening.user = claim.substr(2);
  if (claim.starts_with("t:")) (*happening.data)["team"] = claim.substr(2);
  Creator::QueltSessions::Record(happening);
}

}  // namespace Quelt::Interactables
