#pragma once
#include "base/data/Record.h"

class RoomPlayer;

namespace Quelt::Creator {

struct TakeWish {
  std::optional<std::string> role, team;
  FIELDS(role, team)
};
struct PlaceWish {
  int actor = 0;
  bool script = false;
  std::optional<std::string> role, team;  // none: as it is; empty: out of it
  FIELDS(actor, script, role, team)
};
struct InviteWish {
  std::vector<int> actors;
  bool begins = false;  // the scene begins, and asks everybody
  FIELDS(actors, begins)
};
struct PickNotice {
  int timeout = 0;  // seconds; 0: no limit
  bool teams = false, roles = true, change = false;
  FIELDS(timeout, teams, roles, change)
};

// Gives people their roles and teams. Works on the device that decides, from the room's values alone: whoever decides
// next goes on from them.
class RoleDesk {
 public:
  // Values of players: role, team, and whether they may host and edit. The service alone writes the last two.
  static constexpr const char *Role = "rl", *Team = "tm", *MayHost = "hs", *MayEdit = "ed";
  // Values of the room: who had which role and team, by account; whether the session has started; which accounts have
  // chosen their role in it; and "ri." with a player's number while that player may choose once more.
  static constexpr const char *Memory = "rs", *Started = "ss", *Chosen = "rc", *Invited = "ri.";
  static constexpr const char *AskArrive = "players.arrive", *AskTake = "players.take", *AskAuto = "players.auto",
                              *AskPlace = "players.place", *AskShuffle = "players.shuffle",
                              *AskBalance = "players.balance", *AskStart = "players.start",
                              *AskInvite = "players.invite";
  static constexpr const char *SayPick = "players.pick", *SayWait = "players.wait", *SayRefused = "players.refused",
                              *SayBriefing = "players.briefing";

  // Leads the others here, with a role for hosts or in a scene without one: they need no team.
  static bool OnlyLeads(const RoomPlayer* who, std::string_view role);
  // Each may choose a role once more. As a scene begins, only those are asked who haven't chosen for this session yet.
  static void LetChoose(const std::vector<RoomPlayer*>& players, bool sceneBegins);
  static void Boot();
};

}  // namespace Quelt::Creator
