/*
 * Answers who has which role and team in a scene, what that allows, and how many places are left.
 * The setup comes from the scene's "players" record through ReadSetup(), while each player's role
 * and team are properties in the room that are looked up in that setup at every question. Changes
 * are not made here: the methods send requests through Net, and HearPlayer() announces new
 * properties when they come in. Boot() hooks these answers into other parts of the program, and
 * OnFrame() keeps asking for a missing role or team.
 */
#include "app/activity/players/QueltPlayers.h"

#include "app/activity/players/RoleDesk.h"
#include "app/backend/access/ScenePermissionService.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltNotices.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/SceneRecord.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/nodes/QueltHiddenRecord.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc;

namespace {

// The first is the pause between two requests of OnFrame(), the second the least wait after the
// setup has changed.
constexpr double AskAgainAfter = 8, Settle = 4;  // seconds

// No player means this device's own. The questions built on this, such as RoleOf() and TeamOf(),
// take null in that sense.
std::string_view Value(const RoomPlayer* player, std::string_view key) {
  return Net::Info(player ? player : Net::Me(), key);
}

// A player who is ignored doesn't count, so that somebody's present place is not held against
// them. With null, everybody counts.
template <class F>
int Count(const RoomPlayer* ignoring, F fits) {
  int count = 0;
  for (const RoomPlayer* player : Net::EveryoneNow()) count += player != ignoring && fits(player);
  return count;
}

template <class F>
std::vector<RoomPlayer*> Chosen(F fits) {
  std::vector<RoomPlayer*> chosen;
  for (RoomPlayer* player : Net::EveryoneNow()) {
    if (fits(player)) chosen.push_back(player);
  }
  return chosen;
}

}  // namespace

// ---- who somebody is

const RoleDef* QueltPlayers::RoleDefOf(Player player) { return Setup().Role(Value(player, RoleDesk::Role)); }
const TeamDef* QueltPlayers::TeamDefOf(Player player) { return Setup().Team(Value(player, RoleDesk::Team)); }

// Empty without a role, and also when the stored id is no longer in the setup. The view points
// into the setup, so don't keep it beyond the next ReadSetup().
std::string_view QueltPlayers::RoleOf(Player player) {
  const RoleDef* role = RoleDefOf(player);
  return role ? std::string_view(role->id) : std::string_view();
}

std::string_view QueltPlayers::TeamOf(Player player) {
  const TeamDef* team = TeamDefOf(player);
  return team ? std::string_view(team->id) : std::string_view();
}

// Offline the permissions of this device answer, whoever is asked about. In a room each player's
// property does, as the text "True".
bool QueltPlayers::MayHost(Player player) {
  if (!Net::Online()) return ScenePermissionService::Instance().CanHost();
  return Value(player, RoleDesk::MayHost) == "True";
}

bool QueltPlayers::MayEdit(Player player) {
  if (!Net::Online()) {
    const ScenePermissionService& may = ScenePermissionService::Instance();
    return may.canEditScene || may.canEditScenarios || ScenePermissionService::IsOwnerOrGlobalAdmin();
  }
  return Value(player, RoleDesk::MayEdit) == "True";
}

// A role decides by itself. The permission counts only for people without one, and only where no
// role in the setup is for hosts: where there is one, a person has to get it first.
bool QueltPlayers::IsHost(Player player) {
  if (const RoleDef* role = RoleDefOf(player)) return role->host;
  return !Setup().HostRole() && MayHost(player);
}

// Unlike in most questions here, null doesn't mean this device in a room.
bool QueltPlayers::IsHostOrMaster(Player by) {
  if (!by) return !Net::Online();  // in a room, somebody who has left
  return Net::IsDecider(by) || HostsHere(by);
}

// Where nobody present hosts, everyone leads, so that a session without a host is not stuck.
bool QueltPlayers::Leads(Player player) {
  return HostsHere(player) || std::ranges::none_of(Net::EveryoneNow(), [](Player one) { return HostsHere(one); });
}

bool QueltPlayers::ByScript(Player by, std::initializer_list<std::string_view> blocks) {
  return SceneBlocks::Allow(by, std::span(blocks.begin(), blocks.size()));
}

// People without a role count. A host's role doesn't, whatever its own setting says.
bool QueltPlayers::Counted(Player player) {
  const RoleDef* role = RoleDefOf(player);
  return !role || (!role->host && role->can.counted);
}

// No value means that the role says nothing about this gate. The role is tested before the
// iterators are compared, because without one there is no map to compare with.
std::optional<bool> QueltPlayers::GateRule(std::string_view gate, Player player) {
  const RoleDef* role = RoleDefOf(player);
  const auto rule = role ? role->can.gates.find(std::string(gate)) : ByName<bool>::const_iterator();
  return role && rule != role->can.gates.end() ? std::optional(rule->second) : std::nullopt;
}

bool QueltPlayers::MayUse(std::string_view control, Player player) {
  const RoleDef* role = RoleDefOf(player);
  // An empty list allows every control, and so does having no role.
  return !role || role->can.controls.empty() || std::ranges::count(role->can.controls, control);
}

// ---- whom

bool QueltPlayers::In(const Audience& audience, const ScriptRun* cause, Player player) {
  switch (audience.Kind) {
    case Audience::Kinds::Everyone: return true;
    // The test for an empty id matters: RoleOf() is empty for people without a role, and they
    // would match a group that names none.
    case Audience::Kinds::Role: return !audience.Id.empty() && RoleOf(player) == audience.Id;
    case Audience::Kinds::Team: return !audience.Id.empty() && TeamOf(player) == audience.Id;
    case Audience::Kinds::TriggeringPlayer: break;
  }
  const RoomPlayer* who = player ? player : Net::Me();
  // Without a cause there is nobody to single out, so the group takes in everyone.
  return !cause || !who || cause->IsAbout(who->actor);
}

std::vector<RoomPlayer*> QueltPlayers::Of(const Audience& audience, const ScriptRun* cause) {
  // Offline there is no RoomPlayer. The single null stands for this device, so callers must expect
  // it in the list.
  if (!Net::Online()) return {nullptr};
  return Chosen([&](Player player) { return In(audience, cause, player); });
}

// An empty team means any team, but an empty role finds nobody.
std::vector<RoomPlayer*> QueltPlayers::InRole(std::string_view role, std::string_view team) {
  return Chosen([&](Player player) {
    return !role.empty() && RoleOf(player) == role && (team.empty() || TeamOf(player) == team);
  });
}

std::vector<RoomPlayer*> QueltPlayers::InTeam(std::string_view team) {
  return Chosen([&](Player player) { return !team.empty() && TeamOf(player) == team; });
}

// ---- in words

std::string QueltPlayers::RoleName(std::string_view role) {
  // An unknown role gets the word for the default one, whereas TeamName() gives an empty text.
  const RoleDef* def = Setup().Role(role);
  return def ? def->Name() : QueltLoc::Get("players.defaultRole");
}

std::string QueltPlayers::TeamName(std::string_view team) {
  const TeamDef* def = Setup().Team(team);
  return def ? def->Name() : std::string();
}

std::string QueltPlayers::HostWord() {
  const RoleDef* host = Setup().HostRole();
  return host ? host->Name() : QueltLoc::Get("players.hostWord");
}

// ---- places

namespace {

// For whoever has no team yet, there are those in all teams together. 0: teams don't limit it.
int PlacesInTeams(const RoleDef& role, std::string_view team) {
  // With 2 places per team and 3 teams, somebody without a team has 6 to choose from, somebody in
  // a team 2. Without any teams the product is 0, and the limit falls away.
  const int teams = team.empty() ? static_cast<int>(QueltPlayers::Setup().teams.size()) : 1;
  return std::max(role.limit.perTeam, 0) * teams;
}

}  // namespace

// Gives the smaller of what both limits leave, or -1 if neither applies. With 5 places in the room
// and 3 taken, 2 are left; if the team has 2 with 1 taken, the answer is 1.
int QueltPlayers::FreeFor(std::string_view role, std::string_view team, Player ignoring) {
  const RoleDef* def = Setup().Role(role);
  int free = -1;
  const auto limit = [&](int places, int taken) {
    // More people than places can have the role, for instance after the limit was lowered. That
    // must give 0, since below 0 means no limit.
    const int left = std::max(places - taken, 0);
    free = free < 0 ? left : std::min(free, left);
  };
  if (def && def->limit.room > 0)
    limit(def->limit.room, Count(ignoring, [&](Player player) { return RoleOf(player) == role; }));
  if (const int places = def ? PlacesInTeams(*def, team) : 0) {
    limit(places, Count(ignoring, [&](Player player) {
            return RoleOf(player) == role && (team.empty() || TeamOf(player) == team);
          }));
  }
  return free;
}

// The number of places, taken or not; -1 for no limit or an unknown role. With 5 in the room and 2
// per team, it is 2 when a team is given and otherwise 5.
int QueltPlayers::PlacesOf(std::string_view role, std::string_view team) {
  const RoleDef* def = Setup().Role(role);
  if (!def) return -1;
  if (def->limit.perTeam > 0 && !team.empty()) return def->limit.perTeam;
  if (def->limit.room > 0) return def->limit.room;
  const int places = PlacesInTeams(*def, team);
  return places ? places : -1;
}

bool QueltPlayers::TeamHasRoom(std::string_view team, Player ignoring) {
  const TeamDef* def = Setup().Team(team);
  // An unknown team and a maximum below 1 set no limit.
  return !def || def->max < 1 || Count(ignoring, [&](Player player) { return TeamOf(player) == team; }) < def->max;
}

// ---- the setup

const PlayersSetup& QueltPlayers::Setup() { return setup_; }

bool QueltPlayers::Ready() { return !Net::Online() || (SceneMaker::Instance && !(*Net::NotReady)()); }

// As everybody has it in the scene; while its things are still on their way, as the scene was saved.
void QueltPlayers::ReadSetup() {
  const RuntimeMadeObject* record = QueltRecords::OfScene(PlayersSetup::Block);
  if (record) QueltHiddenRecord::On(*record);
  std::optional<Json> block = record ? QueltRecords::Read(*record, PlayersSetup::Block) : std::nullopt;
  const SceneMaker* maker = SceneMaker::Instance.Get();
  if (!record && maker && maker->myTP && !maker->IsSceneFullyLoaded) {
    const auto saved = QueltRecords::Saved(PlayersSetup::Block);
    // If several records were saved, the smallest number decides, so that the choice doesn't hang
    // on their order.
    const auto first = std::ranges::min_element(saved, {}, [](const auto& one) { return one.record->randomNumber; });
    if (first != saved.end()) block = first->block;
  }
  Json now = std::move(block).value_or(Json());
  // Being called often costs little: an unchanged block ends here, and SetupChanged is not raised
  // for it.
  if (now == *read_) return;
  // Kept before it is read, so that an unreadable block is reported once and not at each call.
  read_ = std::move(now);
  Reading<PlayersSetup> setup = Record::Read<PlayersSetup>(*read_, Record::Blocks);
  if (!setup) Log::Warning("[QueltPlayers] Could not read the scene's roles: " + setup.why);
  // A block that can't be read gives the default setup. Pointers from Role() and Team() into the
  // old setup end here.
  setup_ = std::move(setup).OrDefault();
  setup_->DropAddresses();
  // The new setup must be in place by now, as whoever hears of the change may ask Setup() at once.
  AudienceDropdownProvider::NotifyGroupsChanged();
  ++*CreatorLists::documentsRead;  // pages offer its roles and teams
  (*SetupChanged)();
}

namespace {

void SaySaved(bool saved) {
  if (!saved) UI::QueltToasts::ShowKey("players.saveFailed", UI::ToastKind::Error);
}

// Removes the addresses that older versions stored: the setup that is read here has none, nor has the one that is
// written.
void DropStoredAddresses(const RuntimeMadeObject& record, Draft<PlayersSetup>& draft) {
  const Json block = QueltRecords::Read(record, PlayersSetup::Block).value_or(Json::object());
  const Reading<PlayersSetup> stored = Record::Read<PlayersSetup>(block, Record::Blocks);
  // Tried on a copy, because stored must keep its addresses: the draft follows it first, and
  // removing them afterwards is then a change of the draft.
  if (!stored || !PlayersSetup(*stored).DropAddresses()) return;
  draft.Follow(*stored);
  draft->DropAddresses();
}

}  // namespace

void QueltPlayers::SaveSetup(Draft<PlayersSetup>& draft) {
  // The stored block is looked at, not setup_, from which ReadSetup() has already taken the
  // addresses.
  if (const RuntimeMadeObject* record = QueltRecords::OfScene(PlayersSetup::Block)) DropStoredAddresses(*record, draft);
  SceneRecord::Save(PlayersSetup::Block, "players.record", draft, Action<bool>(&SaySaved));
}

// ---- the session

void QueltPlayers::Boot() {
  QueltRecords::Add<PlayersRecord>(PlayersSetup::Block);
  QueltRecords::Changed->Listen(Action<std::string_view, RuntimeMadeObject&>([](std::string_view kind, auto&) {
    if (kind == PlayersSetup::Block) ReadSetup();
  }));
  SceneBlocks::mayDecide = &IsHostOrMaster;
  QueltSessions::DescribePlayer->Listen(
      Action<RoomPlayer*, Json&>([](RoomPlayer* player, Json& state) { state["host"] = IsHost(player); }));
  QueltNotices::WantsAll = [] { return Setup().notices == PlayersSetup::NoticesAll; };
  // In a room, an actor who can't be found is in no group. Passing the null on to In() would
  // answer for this device instead.
  Audience::Membership = [](const Audience& group, int32_t actor) {
    const RoomPlayer* player = Net::Online() ? Net::WhoIs(actor) : nullptr;
    return (player || !Net::Online()) && In(group, nullptr, player);
  };
  // Groups are listed in their written form, which GroupName below parses again to find the name.
  AudienceDropdownProvider::Groups = [] {
    std::vector<std::string> groups;
    for (const RoleDef& role : Setup().roles) groups.push_back(Audience{Audience::Kinds::Role, role.id}.Write());
    for (const TeamDef& team : Setup().teams) groups.push_back(Audience{Audience::Kinds::Team, team.id}.Write());
    return groups;
  };
  AudienceDropdownProvider::GroupName = [](const std::string& group) {
    const Audience audience = ScriptAuthority::ParseAudience(group);
    const RoleDef* role = audience.Kind == Audience::Kinds::Role ? Setup().Role(audience.Id) : nullptr;
    return role ? role->Name() : audience.Kind == Audience::Kinds::Team ? TeamName(audience.Id) : std::string();
  };
  RoleDesk::Boot();
}

void QueltPlayers::OnCreate() {
  Net::PlayerChanged->Listen(this, &QueltPlayers::HearPlayer);
  Net::InRoomChanged->Listen(this, &QueltPlayers::HearRoom);
  Net::MasterChanged->Listen(this, &QueltPlayers::HearMaster);
  // If the one person without a role leaves, everybody who remains may have one.
  Net::PlayerLeft->Listen(Action<RoomPlayer&>(this, [this](RoomPlayer&) { CheckEveryone(); }));
  // Taking the later time never shortens a wait. With the next request due at 108, a change at 101
  // leaves it there, and one at 106 moves it to 110.
  SetupChanged->Listen(Action<>(this, [this] { askAt_ = std::max(askAt_, Clock::RealTime() + Settle); }));
  QueltLoc::Changed().Listen(Action<>(this, [] { AudienceDropdownProvider::NotifyGroupsChanged(); }));
}

void QueltPlayers::HearRoom(bool in) {
  // After a rejoin the arrival and the wait go on as they were. Any other entry, and leaving too,
  // starts afresh.
  if (in && *Net::Rejoined) return;
  arrived_ = everybodyHadRole_ = false;
  askAt_ = 0;
  ReadSetup();
}

// The ids passed on are looked up in the setup first, so a role that it doesn't have is announced
// as empty. The single changes are told before EveryoneHasRole.
void QueltPlayers::HearPlayer(RoomPlayer* player, const RoomTable& changes) {
  const bool role = changes.Find(RoleDesk::Role), team = changes.Find(RoleDesk::Team);
  if (role) (*RoleChanged)(player, std::string(RoleOf(player)));
  if (team) (*TeamChanged)(player, std::string(TeamOf(player)));
  if (role || team) CheckEveryone();
}

void QueltPlayers::CheckEveryone() {
  const auto& everyone = Net::EveryoneNow();
  const bool all = Setup().HasRoles() && !everyone.empty() &&
                   std::ranges::none_of(everyone, [](Player player) { return RoleOf(player).empty(); });
  // Raised once when the last role is given. The flag falls as soon as somebody has none, so a
  // newcomer makes it possible again.
  if (all && !std::exchange(everybodyHadRole_, true)) (*EveryoneHasRole)();
  if (!all) everybodyHadRole_ = false;
}

// A team is not missed by somebody for whom RoleDesk::OnlyLeads() holds.
bool QueltPlayers::Needs() const {
  return (Setup().HasRoles() && !RoleDefOf()) ||
         (Setup().HasTeams() && !TeamDefOf() && !RoleDesk::OnlyLeads(Net::Me(), RoleOf()));
}

// Asks for what is missing until it is there: a place may become free, and the device that decides may change.
void QueltPlayers::OnFrame() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  const void* level = maker ? maker->myTP.get() : nullptr;
  const bool loaded = maker && maker->IsSceneFullyLoaded;
  // When the level differs, loaded_ is compared a frame later. That may cost a second reading,
  // which ends early if the block is the same.
  if (level != std::exchange(level_, level) || loaded != std::exchange(loaded_, loaded)) ReadSetup();
  const double now = Clock::RealTime();
  if (!Net::Online() || !Ready() || !PlayerNetworkSetup::Instance.Get()) return;
  // Raised once for each stay, and not before the scene and the player's setup are there.
  if (!std::exchange(arrived_, true)) (*Arrived)();
  if (now < askAt_) return;
  // Editing and being busy don't move askAt_, so the request goes out in the first frame after
  // they end.
  if (!Needs() || EditMode::IsOn() || (*Busy)()) return;
  askAt_ = now + AskAgainAfter;
  Net::Request(RoleDesk::AskArrive);
}

// ---- what is asked of the device that decides

void QueltPlayers::Assign(Player player, std::optional<std::string> role, std::optional<std::string> team,
                          bool byScript) {
  // This asks and returns at once; RoleOf() and TeamOf() change when the player's properties do.
  // No player is sent as person 0.
  Net::Request(RoleDesk::AskPlace, PlaceWish{player ? player->person : 0, byScript, std::move(role), std::move(team)});
}

void QueltPlayers::Take(std::optional<std::string> role, std::optional<std::string> team) {
  Net::Request(RoleDesk::AskTake, TakeWish{std::move(role), std::move(team)});
}

void QueltPlayers::ChooseForMe() { Net::Request(RoleDesk::AskAuto); }
void QueltPlayers::BalanceTeams(bool byScript) { Net::Request(byScript ? RoleDesk::AskBalance : RoleDesk::AskShuffle); }
void QueltPlayers::StartTheSession() { Net::Request(RoleDesk::AskStart); }
// A property of the room, not of a player, so that those who come later see it as well.
bool QueltPlayers::SessionStarted() { return Net::RoomInfo(RoleDesk::Started) == "True"; }

void QueltPlayers::OpenPickerFor(const std::vector<RoomPlayer*>& players) { RoleDesk::LetChoose(players, false); }

void QueltPlayers::ShowBriefingTo(const std::string& role, const std::vector<RoomPlayer*>& players) {
  Net::Notice(RoleDesk::SayBriefing, role, players);
}

}  // namespace Quelt::Creator
