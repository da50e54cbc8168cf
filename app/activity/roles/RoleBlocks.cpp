// The blocks that give roles and teams, and those that hear of them.
#include "app/activity/roles/RoleBlocks.h"

#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/players/RoleDesk.h"
#include "app/activity/roles/QueltNameBadge.h"
#include "app/activity/roles/QueltOpeningScreen.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/BuildsOn.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/blocks/language/ScriptEngine.h"
#include "app/blocks/language/events/RoomPlayerEvents.h"
#include "app/network/hub/PlayValues.h"
#include "app/space/nodes/UseWords.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using People = QueltPlayers;

namespace {

std::vector<RoomPlayer*> PlayersOf(const Choice& audience, const ScriptRun& run) {
  return CreatorFlowBlocks::PlayersOf(audience, run, Audience::TriggeringPlayer);
}

void GiveRole(ScriptRun run, Choice audience, Choice role) {
  // No team is passed on, so this gives only the role; SetTeam does it the other way round.
  for (const RoomPlayer* player : PlayersOf(audience, run)) People::Assign(player, role, std::nullopt, true);
}

void SetTeam(ScriptRun run, Choice audience, Choice team) {
  for (const RoomPlayer* player : PlayersOf(audience, run)) People::Assign(player, std::nullopt, team, true);
}

void OpenPicker(ScriptRun run, Choice audience) {
  RoleDesk::LetChoose(PlayersOf(audience, run), RoomPlayerEvents::BeginsPage(ScriptEngine::Entering()));
}

void ShowBriefing(ScriptRun run, Choice role, Choice audience) {
  People::ShowBriefingTo(role, PlayersOf(audience, run));
}

void BalanceTeams(ScriptRun) { People::BalanceTeams(true); }

// Waits only for who reads it here.
Task<> ShowBadge(ScriptRun run, std::string title, Choice audience, std::optional<Choice> wait) {
  constexpr float LongestWait = 60;  // seconds
  const std::vector<RoomPlayer*> players = PlayersOf(audience, run);
  QueltNameBadge::ShowTo(title, players);
  // For everybody else who is shown the badge, the script here goes straight on, as it does when
  // waiting wasn't chosen.
  if (!std::ranges::count(players, Net::Me()) || !WaitChosen(wait)) co_return;
  // Looks once a frame and ends as soon as the badge is closed, or after 60 seconds, so that a
  // badge left open can't hold up the script for good.
  for (const double until = Clock::RealTime() + LongestWait; QueltNameBadge::IsOpen() && Clock::RealTime() < until;)
    co_await NextFrame(run.Token);
}

// Each time that the person who plays here gets a role, or joins a team. Who has it already as the page starts counts
// as well; who comes back with it doesn't count again.
class RoleTrigger : public FeatureTrigger {
 public:
  // The flag picks both the input to read and, in Hook, the event to hear, so the two always
  // belong together.
  RoleTrigger(BlockParameters& inputs, bool team) : team_(team), chosen_(inputs.GetDropdown(team ? "team" : "role")) {}

 private:
  void Hook() override {
    Hear(team_ ? *People::TeamChanged : *People::RoleChanged, &RoleTrigger::OnChange);
    Hear(*PlayValues::PersonForgets, &RoleTrigger::BeginAnew);
    // last_ has to be empty before the call below, or a role they already have would look
    // unchanged and be passed over.
    BeginAnew();
    OnChange(Net::Me(), std::string(team_ ? People::TeamOf() : People::RoleOf()));
  }
  // After this, the next role or team heard is treated like the first since the page started, even
  // if it is the same one.
  void BeginAnew() {
    last_.clear();
    hadOne_ = false;
  }
  void OnChange(RoomPlayer* who, const std::string& now) {
    // Passes over other people, a value heard twice, and the loss of a role. The loss is still
    // kept in last_, so "a", then nothing, then "a" again counts as a new change. For other people
    // last_ isn't touched, because the check for them comes first.
    if ((who && who != Net::Me()) || std::exchange(last_, now) == now || now.empty()) return;
    const bool changes = std::exchange(hadOne_, true);  // else they may have come back with it
    // Someone who has the chosen role at the start fires if it is their first time. Coming back
    // with it, neither half holds and nothing fires. If they switch away and get it again later,
    // hadOne_ is already true and it fires.
    if (now == chosen_ && (FirstTime({}) || changes)) Tell().Forget();
  }
  Task<> Tell() {
    // Holds the blocks back until the opening screen is gone, so that they don't play unseen
    // behind it. OnChange doesn't wait for this and goes on hearing changes.
    if (QueltOpeningScreen::Showing()) co_await QueltOpeningScreen::WhenGone(run().Token);
    Fire();
  }
  const bool team_;
  std::string chosen_, last_;
  bool hadOne_ = false;  // since the page started
};
struct GetsRole final : RoleTrigger {
  explicit GetsRole(BlockParameters& inputs) : RoleTrigger(inputs, false) {}
};
struct JoinsTeam final : RoleTrigger {
  explicit JoinsTeam(BlockParameters& inputs) : RoleTrigger(inputs, true) {}
};

class EveryoneHasRole final : public FeatureTrigger {
  void Hook() override { Hear(*People::EveryoneHasRole, &EveryoneHasRole::OnAll); }
  void OnAll() { FireForRoom(); }
};

// Offline, only the person here can count, so the result is 1 or 0. The empty id has to be caught
// first: it would equal the empty role of somebody who has none and count as 1.
float Count(std::string_view id, std::string_view mine, std::vector<RoomPlayer*> everybody) {
  if (id.empty()) return 0;
  return Net::Online() ? static_cast<float>(everybody.size()) : mine == id ? 1.0f : 0.0f;
}

template <class List>
void ListGroups(const char* id, List PlayersSetup::* list, const char* goneKey) {
  // Reads the setup each time it is called, so new names and groups come through without
  // registering the list again.
  const auto all = [list] {
    std::vector<NamedRecord> groups;
    for (const auto& one : People::Setup().*list) groups.push_back({one.id, one.Name()});
    return groups;
  };
  RecordLists::Add(id, all, goneKey);
}

}  // namespace

void RegisterRoleBlocks() {
  ListGroups("creator.roles", &PlayersSetup::roles, "flow.creator.roleGone");
  ListGroups("creator.teams", &PlayersSetup::teams, "flow.creator.teamGone");
  // The menus have to be told, as the lists themselves are only read when somebody asks for them.
  People::SetupChanged->Listen(Action<>([] {
    for (const char* list : {"creator.roles", "creator.teams"}) DynamicDropdownRegistry::Changed(list);
  }));
  // The names stand in the order of the function's parameters after the run. Audience and role
  // have the same type, so swapping them on one side only would still compile and mix them up.
  BlockCommandRegistry::Register("players_give_role", {"audience", "role"}, &GiveRole);
  BlockCommandRegistry::Register("players_set_team", {"audience", "team"}, &SetTeam);
  BlockCommandRegistry::Register("players_open_picker", {"audience"}, &OpenPicker);
  UseWords::Add("players_open_picker", "use.role");
  BlockCommandRegistry::Register("players_show_briefing", {"role", "audience"}, &ShowBriefing);
  BlockCommandRegistry::Register("players_show_badge", {"title", "audience", "wait"}, &ShowBadge);
  BlockCommandRegistry::Register("players_balance_teams", {}, &BalanceTeams);
  BlockCommandRegistry::Register<GetsRole>("trigger_player_gets_role");
  BlockCommandRegistry::Register<JoinsTeam>("trigger_player_joins_team");
  BlockCommandRegistry::Register<EveryoneHasRole>("trigger_everyone_has_role");
  ValueReporters::Register(
      "reporter_players_with_role",
      [](ExecutableContext*, const std::string& id) { return Count(id, People::RoleOf(), People::InRole(id)); },
      "creator.roles");
  ValueReporters::Register(
      "reporter_players_in_team",
      [](ExecutableContext*, const std::string& id) { return Count(id, People::TeamOf(), People::InTeam(id)); },
      "creator.teams");
  // An empty id is refused for the same reason as in Count: it would match everybody without a
  // role.
  BoolReporters::Register(
      "reporter_i_have_role",
      [](const RoomPlayer* who, const std::string& id) { return !id.empty() && People::RoleOf(who) == id; },
      "creator.roles");
  BoolReporters::Register(
      "reporter_i_am_in_team",
      [](const RoomPlayer* who, const std::string& id) { return !id.empty() && People::TeamOf(who) == id; },
      "creator.teams");
  // The first entry is the shared beginning of both counting reporters; the other two are whole
  // names.
  BuildsOn::Add("players", {"reporter_players_", "reporter_i_have_role", "reporter_i_am_in_team"});
}

}  // namespace Quelt::Creator
