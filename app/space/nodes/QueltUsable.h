#pragma once
#include <string_view>

// What the player on this device may not use: things that a host or a script has taken from them.
class QueltUsable {
 public:
  static constexpr const char* InfoKey = "nouse";  // of a player: backend ids, separated by commas
  static bool Allowed(std::string_view objectId);
};
