#pragma once
#include "rooms/RoomClient.h"

// This program's place in the rooms. Listens and speaks once a frame.
class Multiplayer {
 public:
  static RoomClient& Client();
  static bool InRoom() { return Client().room() != nullptr; }
  static std::string Address();  // of the rooms of our backend
};
