#pragma once
#include "rooms/voice/VoiceClient.h"

// This program's place in the rooms, and its voice there. Listens and speaks once a frame.
class Multiplayer {
 public:
  static RoomClient& Client();
  static VoiceClient& Voice();
  static bool InRoom() { return Client().room() != nullptr; }
  static std::string Address();  // of the rooms of our backend
};
