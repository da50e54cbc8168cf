/*
 * Knows people again by the numbers they had earlier. ReadNumbers has to run after the properties
 * changed, since Is and WhoIs go by the list it fills.
 */
#include "rooms/RoomPlayer.h"

#include <algorithm>

#include "base/Numbers.h"
#include "base/Text.h"
#include "rooms/wire/Protocol.h"

bool RoomPlayer::Is(int32_t number) const {
  return number == actor || std::ranges::find(before, number) != before.end();
}

void RoomPlayer::ReadNumbers() {
  before.clear();
  if (const std::string* numbers = properties.Get<std::string>(Protocol::NumbersBefore)) {
    for (const std::string& number : Text::Split(*numbers, ",")) {
      if (const auto earlier = Numbers::ParseInt(number)) before.push_back(*earlier);
    }
  }
  // With "4,9" in the properties and actor 12, person is 4.
  person = before.empty() ? actor : before.front();
}

// For a moment both places are there.
RoomPlayer* JoinedRoom::WhoIs(int32_t number) const {
  RoomPlayer* same = Find(number);
  if (same && !same->inactive) return same;
  // An away player with exactly this number is only the last resort.
  for (const auto& [actor, player] : players) {
    if (player != same && player->Is(number)) return player.Get();
  }
  return same;
}
