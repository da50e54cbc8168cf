/*
 * Keeps the list of offered seats and answers who holds which place. A claim is a text in a
 * player's info, the seat's id and the key of the place joined by a colon, which KeyOf writes and
 * Parse turns back into a seat and a position. Withdraw has to run before a seat goes away, since
 * the list holds plain pointers.
 */
#include "app/activity/seats/SeatPlaces.h"

#include "app/activity/seats/QueltSitting.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/people/moving/PlayerMovement.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

std::string SeatPlaces::KeyOf(int place) const { return std::string(SeatId()) + ":" + std::to_string(PlaceKey(place)); }

SeatPlaces::Place SeatPlaces::Parse(std::string_view info) {
  // The last colon divides them, so an id may have colons itself: "a:b:3" means key 3 on seat
  // "a:b".
  const size_t colon = info.rfind(':');
  if (colon == std::string_view::npos || colon == 0) return {};
  const std::optional<int> key = Numbers::ParseInt(info.substr(colon + 1));
  for (SeatPlaces* seat : all_.Get()) {
    if (!key || seat->SeatId() != info.substr(0, colon)) continue;
    for (int i = 0; i < seat->PlaceCount(); ++i) {
      // Keys, not positions, are compared, so a claim still fits after an earlier place was
      // removed.
      if (seat->PlaceKey(i) == *key) return {seat, i};
    }
  }
  return {};
}

bool SeatPlaces::IsAnother(const RoomPlayer* player) {
  const RoomPlayer* me = Net::Me();
  return player && player != me && !(me && Net::IsAway(player) && Net::AccountOf(player) == Net::AccountOf(me));
}

bool SeatPlaces::Taken(int place) const {
  if (place < 0 || place >= PlaceCount()) return false;
  const std::string key = KeyOf(place);
  return std::ranges::any_of(Net::EveryoneNow(), [&](const RoomPlayer* player) {
    return IsAnother(player) && Net::Info(player, InfoKey) == key;
  });
}

bool SeatPlaces::Mine(int place) const {
  const Place held = QueltSitting::Now();
  return held.seat == this && held.place == place;
}

bool SeatPlaces::HeldStill() { return QueltMoveLock::Held() || HeldByOthers(); }

bool SeatPlaces::HeldByOthers() {
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  return *PlayerMovement::heldByScript || (me && me->isFrozen);
}

bool SeatPlaces::Free(int place) const {
  return place >= 0 && place < PlaceCount() && !QueltSitting::Now().seat && !HeldStill() && !Taken(place) &&
         QueltSitting::MayReach(*this, place);
}

void SeatPlaces::Withdraw() {
  // Taken off the list first, so Parse no longer finds the seat when the sitter is told.
  std::erase(all_.Get(), this);
  QueltSitting::SeatGone(*this);
}

}  // namespace Quelt::Creator
