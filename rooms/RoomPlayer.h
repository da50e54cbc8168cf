#pragma once
#include <map>

#include "base/Object.h"
#include "rooms/wire/RoomValue.h"

// Somebody in the room, or who may still come back to it.
class RoomPlayer final : public Object {
 public:
  int32_t actor = -1;  // unique in the room; -1 outside one, unless a place in it is kept
  std::string nickname;
  std::string userId;  // the account's id, as the service knows it
  bool local = false;
  bool inactive = false;  // his line dropped; his place is kept
  RoomTable properties;
};

// The room that one is in. Each stay has an object of its own: who finishes something late compares it.
class JoinedRoom final : public Object {
 public:
  std::string name;
  uint32_t mostPlayers = 0;
  RoomTable properties;
  std::map<int32_t, Own<RoomPlayer>> players;  // by actor number, those away included
  int32_t master = 0;

  RoomPlayer* Find(int32_t actor) const {
    auto found = players.find(actor);
    return found == players.end() ? nullptr : found->second.Get();
  }
};
