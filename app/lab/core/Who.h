#pragma once
#include <string_view>

#include "rooms/RoomPlayer.h"

namespace Quelt::Interactables {

// Rules that say who may: "all", "host", "role:" and a role, "team:" and a team. Any other text means everybody.
struct Who {
  static constexpr const char *All = "all", *Host = "host", *Role = "role:", *Team = "team:";
  static bool Allows(std::string_view rule, const RoomPlayer* player = nullptr);  // none: who plays here
};

}  // namespace Quelt::Interactables
