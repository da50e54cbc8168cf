/*
 * Copies chosen values of a session that ends to prefixed keys in the room, and removes them
 * again.
 */
#include "app/network/hub/EndedSession.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

void EndedSession::Keep(RoomTable& changes) {
  // Removals go in first, so a value kept anew under the same key replaces its own removal.
  for (const auto& [key, text] : Net::RoomInfoStartingWith(Prefix)) changes[RoomKey(key)] = RoomValue();
  if (Net::EveryoneNow().size() < 2) return;
  for (const std::string& beginning : *Kept) {
    for (const auto& [key, text] : Net::RoomInfoStartingWith(beginning)) changes[RoomKey(Key(key))] = text;
  }
}

void EndedSession::Forget() {
  RoomTable changes;
  for (const auto& [key, text] : Net::RoomInfoStartingWith(Prefix)) changes[RoomKey(key)] = RoomValue();
  if (!changes.empty()) Net::SetRoomInfo(changes);
}

}  // namespace Quelt::Creator
