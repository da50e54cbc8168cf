#pragma once
#include <functional>
#include <string_view>

#include "base/PerRun.h"

// What the player on this device may not use: things that a host or a script has taken from them.
class QueltUsable {
 public:
  static constexpr const char* InfoKey = "nouse";                     // of a player: backend ids, separated by commas
  static inline PerRun<std::function<std::string_view()>> forbidden;  // the player's list, as the hub reads it
  static bool Allowed(std::string_view objectId);
};
