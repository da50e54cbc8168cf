#pragma once
#include <map>
#include <vector>

#include "base/Object.h"
#include "rooms/wire/RoomValue.h"

// Somebody in the room, or who may still come back to it.
class RoomPlayer final : public Object {
 public:
  int32_t actor = -1;  // unique in the room; -1 outside one, unless a place in it is kept
  // The first number that they had here. It stays when they come back after a crash or go on at another device, while
  // `actor` is that of their line. What is kept about somebody goes by it.
  int32_t person = -1;
  std::vector<int32_t> before;  // all that they had earlier
  std::string nickname;
  std::string userId;  // the account's id, as the service knows it
  bool local = false;
  bool inactive = false;  // his line dropped; his place is kept
  RoomTable properties;

  bool Is(int32_t number) const;  // also by an earlier one
  void ReadNumbers();             // from the properties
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
  // The same, or who had that number before they came back.
  RoomPlayer* WhoIs(int32_t number) const;
};
