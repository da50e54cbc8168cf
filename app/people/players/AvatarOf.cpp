/*
 * Searches the live avatars for a player's own; without a player, one that has no owner or is
 * marked as mine matches.
 */
#include "app/people/players/AvatarOf.h"

#include "app/people/players/PlayerNetworkSetup.h"

PlayerNetworkSetup* AvatarOf(const RoomPlayer* player) {
  for (const Ref<PlayerNetworkSetup>& avatar : *PlayerNetworkSetup::Live) {
    if (!avatar) continue;
    const RoomPlayer* owner = avatar->owner();
    if (player ? owner == player : !owner || avatar->mine) return avatar.Get();
  }
  return nullptr;
}
