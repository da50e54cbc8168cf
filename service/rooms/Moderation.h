#pragma once
#include <string>
#include <string_view>

#include "rooms/wire/RoomValue.h"

// What somebody may do in the rooms of a scene.
struct RoomRights {
  bool enter = true;
  bool keepsOrder = true;  // as its owner, or as an administrator
  bool writes = true;      // its program of blocks
  bool edits = true;       // what stands in its scene
};

// How people keep order in a room: with calls on the body of another player, which only those may send who keep order
// there. Whom they sent out, and whom they promoted, stands in the room's properties, where only the service writes it.
namespace Moderation {

bool IsCall(std::string_view name);
inline constexpr std::string_view Ban = "RPC_SetBanned", Promote = "RPC_SetAdmin";

std::string BanKey(std::string_view user);
std::string BannedUser(std::string_view key);  // the other way round; empty for any other key
std::string PromotedKey(std::string_view user);
bool Reserved(const RoomTable& changes);  // holds one of these

}  // namespace Moderation
