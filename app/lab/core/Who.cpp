/*
 * Tells by the form of a rule's text which property of the player to compare.
 */
#include "app/lab/core/Who.h"

#include "app/activity/players/QueltPlayers.h"

namespace Quelt::Interactables {

using Creator::QueltPlayers;

bool Who::Allows(std::string_view rule, const RoomPlayer* player) {
  if (rule == Host) return QueltPlayers::HostsHere(player);
  // What follows the prefix must match exactly: "role:guide" needs the role "guide", and "role:"
  // alone an empty one.
  if (rule.starts_with(Role)) return QueltPlayers::RoleOf(player) == rule.substr(std::string_view(Role).size());
  if (rule.starts_with(Team)) return QueltPlayers::TeamOf(player) == rule.substr(std::string_view(Team).size());
  return true;
}

}  // namespace Quelt::Interactables
