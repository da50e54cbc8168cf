/*
 * Puts changed entries of older events and tasks into the room's table. When a write carries a new
 * turn, the earlier text of each changed entry goes along with it.
 */
#include "app/older/events/OlderRoom.h"

#include "app/network/Multiplayer.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

// The device that saves tells the later changes, whichever device decides then.
void KeepWhatWas(RoomTable& changes) {
  RoomTable was;
  for (const auto& [name, _] : changes) {
    const std::string* key = name.text();
    if (!key || (!key->starts_with(OlderRoom::EventKey) && *key != OlderRoom::TasksKey)) continue;
    const std::string before = OlderRoom::WasKey + *key, stored(Net::RoomInfo(*key));
    // A key that already has its record keeps it, so a second change can't replace what was
    // stored. "-" stands for nothing stored, because an empty entry would look like no record.
    if (Net::RoomInfo(before).empty()) was[before] = stored.empty() ? OlderRoom::None : stored;
  }
  // Added only now, since the loop above walks over the same table.
  for (const auto& [name, text] : was) changes[name] = text;
}

}  // namespace

void OlderRoom::Write(RoomTable changes) {
  if (changes.Find(TurnKey)) KeepWhatWas(changes);
  Net::SetRoomInfo(changes);
}

double OlderRoom::Now() { return Multiplayer::Client().Seconds(); }

RoomValue OlderRoom::NextTurn() { return std::to_string(Numbers::ParseInt(Net::RoomInfo(TurnKey)).value_or(0) + 1); }

}  // namespace Quelt::Creator
