/*
 * Decides whether a player fits a rule kept as a word, and offers the rules the scene's setup
 * allows; Allows cuts off the same prefixes that Choices puts before an id, so the two must change
 * together.
 */
#include "app/activity/players/Who.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/interface/kit/QueltLoc.h"

namespace Quelt::Interactables {

using Creator::QueltPlayers, UI::QueltLoc;

bool Who::Allows(std::string_view rule, const RoomPlayer* player) {
  if (rule == Host) return QueltPlayers::HostsHere(player);
  if (rule.starts_with(Role)) return QueltPlayers::RoleOf(player) == rule.substr(std::string_view(Role).size());
  if (rule.starts_with(Team)) return QueltPlayers::TeamOf(player) == rule.substr(std::string_view(Team).size());
  // All ends here, and so does a word that fits no form above, such as an empty rule.
  return true;
}

std::vector<std::pair<std::string, std::string>> Who::Choices() {
  std::vector<std::pair<std::string, std::string>> choices{{All, QueltLoc::Get("lab.who.all")},
                                                           {Host, QueltPlayers::HostWord()}};
  for (const Creator::RoleDef& role : QueltPlayers::Setup().roles)
    choices.emplace_back(Role + role.id, QueltLoc::Get("lab.who.role", {role.Name()}));
  for (const Creator::TeamDef& team : QueltPlayers::Setup().teams)
    choices.emplace_back(Team + team.id, QueltLoc::Get("lab.who.team", {team.Name()}));
  return choices;
}

}  // namespace Quelt::Interactables
