/*
 * Decides on one device who gets which role and team, in answer to the requests that Boot
 * registers. Each handler works out a pair of names and passes it to a Decision, which sets the
 * person's own values at once and writes the room's memory by account when it ends. Arrivals and
 * the start of a session run through Decide, which tries what was held before, presets, the role
 * for hosts and automatic picks in that order, then sends a picker or a waiting notice if
 * something is still open. The free places are asked of QueltPlayers.
 */
#include "app/activity/players/RoleDesk.h"

#include "app/activity/players/QueltPlayers.h"
#include "base/Random.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using People = QueltPlayers;

namespace {

// In the memory, in place of a role or team: a host has taken the person out. They stay out until they are placed,
// choose, or the session starts.
constexpr std::string_view Out = "-";

// Stands as the third entry after role and team.
constexpr std::string_view Lent = "lent";  // in the memory: the team of somebody who may host, while they are alone

struct Names {
  std::string role, team;
  bool lent = false;  // they didn't choose the team, and leave it once there are learners to lead
  // Compares the loan too, so that Give also writes the memory when nothing but the loan has
  // ended.
  bool operator==(const Names&) const = default;
};

// One decision. It writes what people get at once, and what the room remembers when it ends.
class Decision {
 public:
  // Reads the whole memory once, and the destructor writes the whole of it back. Handlers that
  // decide for several people share one Decision: of two that overlap, the later to end would
  // overwrite what the other noted.
  Decision() { memory_ = Record::Read<ByName<std::vector<std::string>>>(Net::RoomInfo(RoleDesk::Memory)).OrDefault(); }
  ~Decision() {
    if (changed_) Net::SetRoomInfo(RoleDesk::Memory, Record::Write(memory_));
  }

  // A role or team that was deleted from the setup reads as empty here, so its people count as
  // having none.
  static Names Now(const RoomPlayer* who) {
    return {std::string(People::RoleOf(who)), std::string(People::TeamOf(who))};
  }

  Names Remembered(const RoomPlayer* who) const {
    // Found by account, so it still fits somebody who left and came back. Outside a room nothing
    // is remembered.
    const auto found = memory_.find(Net::AccountOf(who));
    if (!Net::Online() || found == memory_.end()) return {};
    const auto& names = found->second;
    return {names.empty() ? "" : names[0], names.size() < 2 ? "" : names[1], names.size() > 2 && names[2] == Lent};
  }

  // The person's role and team, marked as Out where a host removed them.
  Names Kept(const RoomPlayer* who) const {
    // A mark of Out counts only while that place is empty, and a loan only while the team is the
    // one remembered: lent "red" and now in "blue" means no longer lent.
    Names now = Now(who);
    const Names before = Remembered(who);
    if (now.role.empty() && before.role == Out) now.role = Out;
    if (now.team.empty() && before.team == Out) now.team = Out;
    now.lent = before.lent && now.team == before.team;
    return now;
  }

  // The person's values never hold Out, just an empty value; the mark itself goes to the memory.
  // The comparison is with the raw value, not with Now, so the id of a deleted role is cleared as
  // well.
  void Give(RoomPlayer* who, const Names& names) {
    RoomTable changes;
    const auto note = [&](const char* key, std::string_view wanted) {
      if (wanted == Out) wanted = {};
      if (Net::Info(who, key) != wanted) changes[key] = wanted.empty() ? RoomValue() : RoomValue(wanted);
    };
    note(RoleDesk::Role, names.role);
    note(RoleDesk::Team, names.team);
    if (!changes.empty()) Net::SetInfo(who, std::move(changes));
    const std::string account = Net::AccountOf(who);
    if (!Net::Online() || account.empty() || Remembered(who) == names) return;
    // Replaces the whole entry, which also drops an earlier Lent; it is added again only if the
    // loan goes on.
    memory_[account] = {names.role, names.team};
    if (names.lent) memory_[account].emplace_back(Lent);
    changed_ = true;
  }

 private:
  ByName<std::vector<std::string>> memory_;
  bool changed_ = false;
};

bool IsHostRole(std::string_view role) {
  const RoleDef* def = People::Setup().Role(role);
  return def && def->host;
}

// Scenes without a role for hosts: there, who may host leads the learners, and tries things out like one of them alone.
bool MayLead(const RoomPlayer* who) {
  const PlayersSetup& setup = People::Setup();
  return !setup.HostRole() && setup.assign.hosts != AssignRules::HostsLikeEveryone && People::MayHost(who);
}

// Leaves out the person being placed, so that their own place doesn't count against a team: three
// members with them among it count as two.
int Members(std::string_view team, const RoomPlayer* ignoring) {
  const auto all = People::InTeam(team);
  return static_cast<int>(all.size()) - static_cast<int>(std::ranges::count(all, ignoring));
}

// One of those that are open, by the rule of the scene: at random, the first, or the emptiest.
template <class Def, class F>
std::string Pick(const std::vector<const Def*>& open, F filled) {
  // Any rule but Random and InOrder means the emptiest, and on a tie the first in the setup:
  // filled 2, 1, 1 gives the second. With nothing open the result is empty, which callers take as
  // "none".
  const std::string& rule = People::Setup().assign.auto_;
  if (open.empty()) return {};
  if (rule == AssignRules::Random)
    return open[static_cast<size_t>(Random::Shared().Below(static_cast<int>(open.size())))]->id;
  return rule == AssignRules::InOrder ? open[0]->id : (*std::ranges::min_element(open, {}, filled))->id;
}

// Whoever has a role already may be one too many of it there.
bool CanJoin(const TeamDef& team, const std::string& role, const RoomPlayer* who) {
  // Compares with 0 and not "greater than 0", as -1 stands for unlimited places.
  return People::TeamHasRoom(team.id, who) && (role.empty() || People::FreeFor(role, team.id, who) != 0);
}

std::string PickTeam(const RoomPlayer* who, const std::string& role) {
  std::vector<const TeamDef*> open;
  for (const TeamDef& team : People::Setup().teams) {
    if (CanJoin(team, role, who)) open.push_back(&team);
  }
  return Pick(open, [who](const TeamDef* team) { return Members(team->id, who); });
}

// Roles with limited places fill up before the others.
double Filled(const RoleDef& role, const std::string& team, const RoomPlayer* who) {
  // Keeps roles without a limit behind the limited ones: one person on four places gives 0.25,
  // while an unlimited role with nobody in it already gives 1000, and the lowest is picked.
  constexpr double Unlimited = 1000;
  // A limit per team is counted within that team, any other across all teams.
  const auto all = People::InRole(role.id, role.limit.perTeam > 0 ? std::string_view(team) : std::string_view());
  const auto count = static_cast<double>(all.size()) - static_cast<double>(std::ranges::count(all, who));
  const int places = People::PlacesOf(role.id, team);
  return places > 0 ? count / places : count + Unlimited;
}

// Roles for hosts are left out here, so that an automatic pick can't make somebody a host.
std::string PickRole(const RoomPlayer* who, const std::string& team) {
  std::vector<const RoleDef*> open;
  for (const RoleDef& role : People::Setup().roles) {
    if (!role.host && People::FreeFor(role.id, team, who) != 0) open.push_back(&role);
  }
  return Pick(open, [&](const RoleDef* role) { return Filled(*role, team, who); });
}

// An invitation to change has no time limit and offers roles even where the scene assigns them
// itself.
PickNotice PickerNotice(bool change) {
  const AssignRules& rules = People::Setup().assign;
  return {.timeout = change ? 0 : rules.timeout,
          .teams = rules.teams == AssignRules::Choose && People::Setup().HasTeams(),
          .roles = change || rules.roles == AssignRules::Choose,
          .change = change};
}

// The roles that a returning person gets back, as far as there is still room.
Names Back(const RoomPlayer* who, const Names& before) {
  // The team comes first, because the places of the role are counted in it. If the old team is
  // full, the role is tried without a team.
  Names back;
  if (People::Setup().Team(before.team) && People::TeamHasRoom(before.team, who)) back.team = before.team;
  if (People::Setup().Role(before.role) && People::FreeFor(before.role, back.team, who) != 0 &&
      (!IsHostRole(before.role) || People::MayHost(who)))
    back.role = before.role;
  back.lent = before.lent && !back.team.empty();
  return back;
}

// Fills only what the person lacks; a role or team they hold stays, except for a lent team. With
// `starting`, the marks of Out are ignored, so people who were taken out are placed again.
void Decide(Decision& decision, RoomPlayer* who, bool starting) {
  const PlayersSetup& setup = People::Setup();
  const AssignRules& rules = setup.assign;
  const Names before = Decision::Now(who), remembered = starting ? Names() : decision.Remembered(who);
  const bool roleOut = remembered.role == Out, teamOut = remembered.team == Out;
  Names names = before;
  // Back is only for somebody with neither role nor team. For the others just the loan is looked
  // up, since Now can't tell it.
  if (before == Names())
    names = Back(who, decision.Remembered(who));
  else
    names.lent = decision.Kept(who).lent;

  const std::string account = Net::AccountOf(who);
  const auto preset = std::ranges::find(rules.preset, account, &RolePreset::user);
  // A preset goes before the role for hosts and automatic picks, but not before what somebody has
  // or a mark of Out. Places aren't counted for it.
  if (!account.empty() && preset != rules.preset.end()) {
    if (names.role.empty() && !roleOut && setup.Role(preset->role.value_or(""))) names.role = *preset->role;
    if (names.team.empty() && !teamOut && setup.Team(preset->team.value_or(""))) names.team = *preset->team;
  }
  const RoleDef* hosts = setup.HostRole();
  if (names.role.empty() && !roleOut && hosts && rules.hosts != AssignRules::HostsLikeEveryone && People::MayHost(who))
    names.role = hosts->id;

  // Automatic picks wait for the start unless the rule says on arrival. Where there is just one
  // team or role to choose, it is given below without waiting.
  const bool picks = starting || People::SessionStarted() || rules.when == AssignRules::OnArrival;
  // Can be settled here, as the steps below give no role for hosts. Somebody alone in a lent "red"
  // loses it at this point once a learner is present.
  const bool asHost = RoleDesk::OnlyLeads(who, names.role);
  if (asHost && std::exchange(names.lent, false)) names.team.clear();
  // Asked anew at each use, because the team may be filled in between.
  const auto needsTeam = [&] { return setup.HasTeams() && names.team.empty() && !asHost; };
  // The team is settled before the role, since PickRole counts the places in that team.
  if (needsTeam() && !teamOut) {
    if (picks && rules.teams == AssignRules::Auto) names.team = PickTeam(who, names.role);
    if (rules.teams == AssignRules::Choose && setup.teams.size() == 1 && People::TeamHasRoom(setup.teams[0].id, who))
      names.team = setup.teams[0].id;
    names.lent = !names.team.empty() && MayLead(who);
  }
  if (setup.HasRoles() && names.role.empty() && !roleOut) {
    if (picks && rules.roles == AssignRules::Auto) names.role = PickRole(who, names.team);
    // May be the end of the list. It is used only after the count has shown that there is exactly
    // one such role.
    const auto only = std::ranges::find(setup.roles, false, &RoleDef::host);
    if (rules.roles == AssignRules::Choose && std::ranges::count(setup.roles, false, &RoleDef::host) == 1 &&
        People::FreeFor(only->id, names.team, who) != 0)
      names.role = only->id;
  }
  const bool needsRole = setup.HasRoles() && names.role.empty();
  // Keeps the mark of Out as long as the place is still empty; without it, the next Decide would
  // fill it.
  decision.Give(who, {roleOut && names.role.empty() ? std::string(Out) : names.role,
                      teamOut && names.team.empty() ? std::string(Out) : names.team, names.lent});
  if (!needsRole && !needsTeam()) return;

  // The picker only opens where there is something to choose.
  PickNotice notice = PickerNotice(false);
  // Somebody taken out isn't offered that choice. If neither teams nor roles remain to choose
  // from, they get the waiting notice instead.
  notice.teams = notice.teams && needsTeam() && !teamOut &&
                 std::ranges::any_of(setup.teams, [&](const TeamDef& one) { return CanJoin(one, names.role, who); });
  notice.roles = notice.roles && needsRole && !roleOut && std::ranges::any_of(setup.roles, [&](const RoleDef& one) {
                   return (!one.host || People::MayHost(who)) && People::FreeFor(one.id, names.team, who) != 0;
                 });
  if (notice.roles || notice.teams)
    Net::Notice(RoleDesk::SayPick, notice, who);
  else
    Net::Notice(RoleDesk::SayWait, "", who);
}

// ---- what is asked

std::string InvitedKey(const RoomPlayer* who) { return RoleDesk::Invited + std::to_string(who ? who->person : 0); }

// Notes that somebody chooses. True: they have done so before in this session.
bool ChoosesAgain(const RoomPlayer* who) {
  const std::string account = Net::AccountOf(who);
  if (!Net::Online() || account.empty()) return false;
  // Asking also notes the account: the first call returns false and adds it, later ones return
  // true and write nothing.
  auto accounts = Record::Read<std::vector<std::string>>(Net::RoomInfo(RoleDesk::Chosen)).OrDefault();
  if (std::ranges::count(accounts, account)) return true;
  accounts.push_back(account);
  Net::SetRoomInfo(RoleDesk::Chosen, Record::Write(accounts));
  return false;
}

void Refuse(RoomPlayer* who, const char* reason) { Net::Notice(RoleDesk::SayRefused, reason, who); }

// Requests may be read after their sender has left.
bool IsGone(const RoomPlayer* who) { return !who && Net::Online(); }

void Arrive(RoomPlayer* who, const std::string&) {
  if (IsGone(who)) return;
  if (!People::Setup().HasRoles() && !People::Setup().HasTeams()) return;
  Decision decision;
  // People with a lent team give it back before the newcomer is placed, so that the team has room
  // again.
  for (RoomPlayer* other : Net::Everyone()) {
    if (other != who && decision.Remembered(other).lent && RoleDesk::OnlyLeads(other, People::RoleOf(other)))
      Decide(decision, other, false);
  }
  Decide(decision, who, false);
}

void Take(RoomPlayer* who, const TakeWish& wish) {
  if (IsGone(who)) return;
  const PlayersSetup& setup = People::Setup();
  const Names now = Decision::Now(who);
  // Only replacing something counts as a change. A first choice, from no role to "cook", is open
  // to everybody; from "cook" to "guard" needs an invitation, the menu rule or a host's rights.
  const bool changes = (wish.role && !now.role.empty() && *wish.role != now.role) ||
                       (wish.team && !now.team.empty() && *wish.team != now.team);
  const bool invited = !Net::RoomInfo(InvitedKey(who)).empty();
  if (changes && !invited && setup.assign.change != AssignRules::ChangeFromMenu && !People::HostsHere(who))
    return Refuse(who, "change");
  // The role is checked in the team they would end up in. All refusals come before the Decision,
  // so a wish is granted whole or not at all.
  const std::string team = wish.team.value_or(now.team);
  if (wish.role) {
    if (IsHostRole(*wish.role) && !People::MayHost(who)) return Refuse(who, "host");
    if (!setup.Role(*wish.role) || People::FreeFor(*wish.role, team, who) == 0) return Refuse(who, "full");
  }
  if (wish.team && (!setup.Team(team) || !People::TeamHasRoom(team, who))) return Refuse(who, "teamFull");
  if (wish.team && !wish.role && !now.role.empty() && People::FreeFor(now.role, team, who) == 0)
    return Refuse(who, "teamFull");  // it has its captain
  Decision decision;
  // Built from Now and not Kept, so choosing lifts the marks of Out and ends a loan.
  const Names names{wish.role.value_or(now.role), team};
  decision.Give(who, names);
  // Used up only by a wish that was granted; after a refusal they may try again.
  if (invited) Net::SetRoomInfo(InvitedKey(who), nullptr);
  if (wish.role) ChoosesAgain(who);
  if (names.role.empty() && setup.HasRoles()) Decide(decision, who, false);
}

// Picks only what is missing, by the scene's rule, even where people would otherwise choose for
// themselves.
void ChooseFor(RoomPlayer* who, const std::string&) {
  if (IsGone(who)) return;
  const PlayersSetup& setup = People::Setup();
  Names names = Decision::Now(who);
  if (names.team.empty() && setup.HasTeams() && !RoleDesk::OnlyLeads(who, names.role))
    names.team = PickTeam(who, names.role);
  if (names.role.empty() && setup.HasRoles()) names.role = PickRole(who, names.team);
  Decision().Give(who, names);
  ChoosesAgain(who);
  if (names.role.empty() && setup.HasRoles()) Refuse(who, "full");  // nobody waits for an answer that doesn't come
}

void Place(RoomPlayer* by, const PlaceWish& wish) {
  RoomPlayer* who = Net::Online() ? Net::WhoIs(wish.actor) : nullptr;
  // In a room, no player means they have left. Going on would act on oneself instead.
  if (Net::Online() && !who) return;
  // Checked here because Boot lets anybody ask. The flag `script` alone isn't enough: ByScript
  // must agree too.
  if (!People::IsHostOrMaster(by) && !(wish.script && People::ByScript(by, {"players_give_role", "players_set_team"})))
    return Refuse(by, "notHost");
  const PlayersSetup& setup = People::Setup();
  Decision decision;
  const Names now = decision.Kept(who);
  // With "red" before: no wish keeps "red", an empty one gives Out, a known "blue" gives "blue",
  // and an unknown id keeps "red".
  const auto wanted = [](const std::optional<std::string>& name, const std::string& before, bool known) {
    return !name ? before : name->empty() ? std::string(Out) : known ? *name : before;
  };
  decision.Give(who, {wanted(wish.role, now.role, setup.Role(wish.role.value_or(""))),
                      wanted(wish.team, now.team, setup.Team(wish.team.value_or(""))), !wish.team && now.lent});
}

// Everybody gets a new team. Where a role has few places in each team, its people look for theirs first.
void Shuffle(RoomPlayer*, const std::string&) {
  const PlayersSetup& setup = People::Setup();
  if (!setup.HasTeams()) return;
  const auto perTeam = [&](const RoomPlayer* player) {
    const RoleDef* role = People::RoleDefOf(player);
    return role && role->limit.perTeam > 0 ? role->limit.perTeam : std::numeric_limits<int>::max();
  };
  std::vector<RoomPlayer*> players = Net::Online() ? Net::Everyone() : std::vector<RoomPlayer*>{nullptr};
  std::erase_if(players, [](const RoomPlayer* player) { return RoleDesk::OnlyLeads(player, People::RoleOf(player)); });
  Random::Shared().Shuffle(players);
  // Stable, so people with the same limit stay in random order.
  std::ranges::stable_sort(players, {}, perTeam);

  Decision decision;
  // Starts empty: the teams people are in now don't count, as they are all dealt out again.
  std::map<std::string, std::vector<std::string>> roles;  // of the people in each team so far
  for (RoomPlayer* player : players) {
    const std::string role(People::RoleOf(player));
    const TeamDef* chosen = nullptr;
    std::pair<bool, size_t> best;
    for (const TeamDef& team : setup.teams) {
      const auto& members = roles[team.id];
      if (team.max > 0 && members.size() >= static_cast<size_t>(team.max)) continue;
      // False sorts before true, so a team with a place for the role wins over a smaller one
      // without: (false, 2) beats (true, 1). If no team has a place, the smallest still takes
      // them.
      const std::pair now{std::ranges::count(members, role) >= perTeam(player), members.size()};
      if (chosen && now >= best) continue;
      chosen = &team;
      best = now;
    }
    if (chosen) roles[chosen->id].push_back(role);
    // Where all teams are full, the person ends up without one. A mark of Out on their role stays.
    decision.Give(player, {decision.Kept(player).role, chosen ? chosen->id : std::string(), chosen && MayLead(player)});
  }
}

void StartSession(RoomPlayer*, const std::string&) {
  Net::SetRoomInfo(RoleDesk::Started, true);
  Decision decision;
  for (RoomPlayer* player : Net::Online() ? Net::Everyone() : std::vector<RoomPlayer*>{nullptr})
    Decide(decision, player, true);
}

void Invite(RoomPlayer*, const InviteWish& wish) {
  for (const int actor : wish.actors) {
    RoomPlayer* player = Net::Online() ? Net::WhoIs(actor) : nullptr;
    if (Net::Online() && !player) continue;
    // The order matters: ChoosesAgain notes the account, so it is asked only about people who have
    // a role. Those without one get the picker in any case.
    if (wish.begins && !People::RoleOf(player).empty() && ChoosesAgain(player)) continue;
    Net::SetRoomInfo(InvitedKey(player), true);
    Net::Notice(RoleDesk::SayPick, PickerNotice(true), player);
  }
}

void Forget(RoomPlayer& gone) {
  if (Net::Decides() && !Net::WhoIs(gone.person) && !Net::RoomInfo(InvitedKey(&gone)).empty())
    Net::SetRoomInfo(InvitedKey(&gone), nullptr);
}

}  // namespace

// They are in no team, unless they choose one: it would be full too early, or wait for them.
bool RoleDesk::OnlyLeads(const RoomPlayer* who, std::string_view role) {
  // Without a role for hosts, this depends on who is present: two people who may host are both
  // treated like learners, and once somebody comes who may not, both only lead.
  return IsHostRole(role) || (MayLead(who) && !std::ranges::all_of(Net::EveryoneNow(), &People::MayHost));
}

void RoleDesk::LetChoose(const std::vector<RoomPlayer*>& players, bool sceneBegins) {
  InviteWish wish{.begins = sceneBegins};
  // Outside a room there is no player, and 0 stands for oneself.
  for (const RoomPlayer* player : players) wish.actors.push_back(player ? player->actor : 0);
  Net::Request(AskInvite, wish);
}

void RoleDesk::Boot() {
  Net::OnRequest(AskArrive, &Arrive, &Net::Anybody);
  Net::OnRequest(AskTake, &Take, &Net::Anybody);
  Net::OnRequest(AskAuto, &ChooseFor, &Net::Anybody);
  Net::OnRequest(AskPlace, &Place, &Net::Anybody);
  Net::OnRequest(AskShuffle, &Shuffle, &People::IsHostOrMaster);
  Net::OnRequest(AskStart, &StartSession,
                 [](const RoomPlayer* by) { return People::IsHostOrMaster(by) || People::Leads(by); });
  // Does the same as AskShuffle, but is open to scripts of a scene that has the block.
  Net::OnRequest(AskBalance, &Shuffle,
                 [](const RoomPlayer* by) { return People::ByScript(by, {"players_balance_teams"}); });
  Net::OnRequest(AskInvite, &Invite,
                 [](const RoomPlayer* by) { return People::ByScript(by, {"players_open_picker"}); });
  Net::PlayerLeft->Listen(Action<RoomPlayer&>(&Forget));
  for (const char* notice : {SayPick, SayBriefing, SayRefused}) Net::KeepUntilHeard(notice);
}

}  // namespace Quelt::Creator
