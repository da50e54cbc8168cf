/*
 * Tests a player against a rule and lists the rules to choose from, built from the roles and teams
 * of the setup, so that a rule chosen from Choices is one that Allows can read back.
 */
#include "app/activity/players/WhoRule.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/interface/kit/QueltLoc.h"

namespace Quelt::Creator {

namespace {
constexpr std::string_view Role = "role:", Team = "team:";
}  // namespace

bool WhoRule::Allows(std::string_view rule, const RoomPlayer* player) {
  if (rule == Host) return QueltPlayers::IsHost(player);
  // "role:cook" leaves "cook" after its first five characters are cut, and that must equal the
  // player's role exactly.
  if (rule.starts_with(Role)) return QueltPlayers::RoleOf(player) == rule.substr(Role.size());
  if (rule.starts_with(Team)) return QueltPlayers::TeamOf(player) == rule.substr(Team.size());
  return true;
}

std::vector<WhoRule::Choice> WhoRule::Choices() {
  std::vector<Choice> choices{{All, UI::QueltLoc::Get("players.who.all")}, {Host, QueltPlayers::HostWord()}};
  for (const RoleDef& role : QueltPlayers::Setup().roles)
    choices.push_back({std::string(Role) + role.id, UI::QueltLoc::Get("players.who.role", {role.Name()})});
  for (const TeamDef& team : QueltPlayers::Setup().teams)
    choices.push_back({std::string(Team) + team.id, UI::QueltLoc::Get("players.who.team", {team.Name()})});
  return choices;
}

}  // namespace Quelt::Creator
