/*
 * Recognises the calls that keep order, and builds and reads the keys under which a room notes who
 * was sent out or promoted.
 */
#include "service/rooms/Moderation.h"

#include <algorithm>
#include <array>

#include "rooms/wire/Protocol.h"

namespace {

constexpr std::string_view Banned = "ban:", Promoted = "promoted:";

}  // namespace

bool Moderation::IsCall(std::string_view name) {
  constexpr std::array<std::string_view, 6> Calls{
      "RPC_SetMuted", "RPC_SetVoiceRange", "RPC_SetFrozen", Promote, Ban, "RPC_RefreshScenePermissions"};
  return std::ranges::find(Calls, name) != Calls.end();
}

std::string Moderation::BanKey(std::string_view user) { return std::string(Banned).append(user); }

// "ban:42" gives "42"; "promoted:42" gives nothing, and neither does "ban:" without a user.
std::string Moderation::BannedUser(std::string_view key) {
  return key.starts_with(Banned) ? std::string(key.substr(Banned.size())) : std::string();
}

std::string Moderation::PromotedKey(std::string_view user) { return std::string(Promoted).append(user); }

// A single reserved entry makes the whole table count. Two kinds are known by their beginning, the
// last only by its full key.
bool Moderation::Reserved(const RoomTable& changes) {
  return std::any_of(changes.begin(), changes.end(), [](const RoomTable::Entry& entry) {
    const std::string* key = entry.key.text();
    return key && (key->starts_with(Banned) || key->starts_with(Promoted) || *key == Protocol::Unsaved);
  });
}
