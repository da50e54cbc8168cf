/*
 * Gives scripts one handle for two kinds of barrier, gates and zones with a keep-out effect. A
 * handle copies id, name and starting state when it is made. Opening, closing and asking then go
 * through GateState under that id, so both kinds are handled alike.
 */
#include "app/activity/gates/QueltGates.h"

#include "app/activity/zones/GateState.h"

namespace Quelt::Creator {

QueltGates::Handle::Handle(QueltGate& gate)
    : Id(gate.Id()), Name(gate.Name()), StartsOpen(gate.block().StartsOpen()), Gate(&gate) {}
QueltGates::Handle::Handle(QueltZone& zone)
    : Id(zone.Id()),
      Name(zone.Name()),
      StartsOpen(zone.block().effects.keepOut.starts == KeepOutEffect::Open),
      Zone(&zone) {}

void QueltGates::Handle::Open(const RoomPlayer* player) const { GateState::Open(Id, player); }
void QueltGates::Handle::Close(const RoomPlayer* player) const { GateState::Close(Id, player); }
bool QueltGates::Handle::IsOpenFor(const RoomPlayer* player) const {
  return GateState::IsOpenFor(Id, player, StartsOpen);
}

QueltGates::Handle QueltGates::Get(std::string_view nameOrId) {
  const std::string key = Text::Trim(nameOrId);
  if (QueltGate* gate = QueltGate::Get(key)) return Handle(*gate);
  QueltZone* zone = QueltZone::Get(key);
  // Where neither is found, the default handle has an empty id, so IsValid() is false.
  return zone ? Handle(*zone) : Handle();
}

std::vector<QueltGates::Handle> QueltGates::All() {
  std::vector<Handle> all;
  for (QueltGate* gate : QueltGate::Present()) all.emplace_back(*gate);
  for (QueltZone* zone : QueltZone::Present()) {
    if (zone->block().effects.keepOut.on) all.emplace_back(*zone);
  }
  // Without an id, nothing could be stored or asked in GateState.
  std::erase_if(all, [](const Handle& one) { return !one.IsValid(); });
  return all;
}

}  // namespace Quelt::Creator
