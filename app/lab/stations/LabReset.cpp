#include "app/lab/stations/LabReset.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/interface/focus/EditMode.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/core/LabDeeds.h"

namespace Quelt::Interactables {

namespace {

constexpr const char* Name = "lab.reset";

Json Reset(LabDeed& deed) {
  for (LabObject* thing : deed.things) thing->ResetToSetup();
  return true;
}

bool MayResetAll(const LabDeed& deed) {
  return std::ranges::all_of(deed.things, [&](const LabObject* thing) { return LabReset::MayReset(*thing, deed.by); });
}

}  // namespace

bool LabReset::MayReset(const LabObject& lab, LabObject::Player player) {
  using Creator::QueltPlayers;
  if (QueltPlayers::HostsHere(player)) return true;
  if (!player && EditMode::IsOn()) return true;
  const LabObject* station = lab.kind == "station" ? &lab : lab.Station.Get();
  return station && station->Bool("selfReset") && LabClaims::MayUse(*station, player);
}

void LabReset::Ask(const std::vector<LabObject*>& things, Action<> done) {
  LabDeeds::Ask(things, Name, {}, [done](const Json& answer) {
    if (!answer.is_null()) done();
  });
}

void LabReset::Boot() { LabDeeds::Add(Name, &Reset, {.may = &MayResetAll}); }

}  // namespace Quelt::Interactables
