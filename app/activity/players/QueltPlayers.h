#pragma once
#include "app/activity/players/PlayersSetup.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/space/elements/QueltRecords.h"
#include "base/AnyOf.h"

namespace Quelt::Creator {

// Knows who the people in a session are: their roles and teams, who is a host, and whom an audience means.
//
//   if (QueltPlayers::IsHost(by)) ...
//   for (RoomPlayer* player : QueltPlayers::Of(audience, &run)) QueltCreatorNet::Notice("clue.show", clue, player);
//
// No player means oneself, also outside a room. People whose line is down count as present.
class QueltPlayers final : public Component {
 public:
  using Player = const RoomPlayer*;

  // ---- who somebody is. Empty where there is none: also for a role or team that was deleted
  static std::string_view RoleOf(Player player = nullptr);
  static std::string_view TeamOf(Player player = nullptr);
  static const RoleDef* RoleDefOf(Player player = nullptr);
  static const TeamDef* TeamDefOf(Player player = nullptr);
  static bool IsHost(Player player = nullptr);   // by their role, or where none is for hosts, who may host
  static bool MayHost(Player player = nullptr);  // may host sessions of this scene
  static bool MayEdit(Player player = nullptr);  // makes this scene with its owner, on whatever device
  // Whether somebody may do what hosts do: hosts by role, people who may host, and makers of the scene.
  static bool HostsHere(Player player = nullptr) { return IsHost(player) || MayHost(player) || MayEdit(player); }
  // Whether somebody may lead what must go on: the same people, and everybody while none of them is here.
  static bool Leads(Player player = nullptr);
  static bool IsHostOrMaster(Player by);  // who may decide for others: `OnRequest("gate.set", &Set, &IsHostOrMaster)`
  // The same, and what a learner's device does in the name of a script, if the scene has such a block.
  static bool ByScript(Player by, std::initializer_list<std::string_view> blocks);
  static bool Counted(Player player = nullptr);                                         // for scores and results
  static std::optional<bool> GateRule(std::string_view gate, Player player = nullptr);  // none: the gate's own rule
  static bool MayUse(std::string_view control, Player player = nullptr);                // as far as the role says

  // ---- whom. `cause` tells who triggered a script; without one that audience means everybody.
  static bool In(const Audience& audience, const ScriptRun* cause, Player player = nullptr);
  static std::vector<RoomPlayer*> Of(const Audience& audience,
                                     const ScriptRun* cause = nullptr);  // {null} outside a room
  static std::vector<RoomPlayer*> InRole(std::string_view role, std::string_view team = {});
  static std::vector<RoomPlayer*> InTeam(std::string_view team);

  // ---- in words
  static std::string RoleName(std::string_view role);
  static std::string TeamName(std::string_view team);
  static std::string HostWord();

  // ---- places. -1: as many as come. Without a team: in all of them
  static int FreeFor(std::string_view role, std::string_view team, Player ignoring = nullptr);
  static int PlacesOf(std::string_view role, std::string_view team);
  static bool TeamHasRoom(std::string_view team, Player ignoring = nullptr);

  // ---- asked of the device that decides. Script: a script of the scene asks, whoever runs it.
  static void Assign(Player player, std::optional<std::string> role, std::optional<std::string> team, bool byScript);
  static void Take(std::optional<std::string> role, std::optional<std::string> team);  // for oneself
  static void ChooseForMe();
  static void BalanceTeams(bool byScript);
  static void StartTheSession();
  static bool SessionStarted();
  static void OpenPickerFor(const std::vector<RoomPlayer*>& players);  // each may then choose once
  static void ShowBriefingTo(const std::string& role, const std::vector<RoomPlayer*>& players);

  // ---- the setup
  static const PlayersSetup& Setup();
  static Draft<PlayersSetup> Edit() { return Draft<PlayersSetup>(Setup()); }
  static void SaveSetup(Draft<PlayersSetup>& draft);  // writes what was changed in the draft, and nothing else
  static bool Ready();                                // the scene's setup is known

  static inline PerRun<Event<RoomPlayer*, const std::string&>> RoleChanged, TeamChanged;  // with the new one's id
  static inline PerRun<Event<>> SetupChanged, EveryoneHasRole;
  static inline PerRun<Event<>> Arrived;  // in a room whose setup is known: once, before one asks for a role
  static inline PerRun<AnyOf<>> Busy;     // something else is on the screen: asking for a role waits

  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  static void ReadSetup();
  void HearPlayer(RoomPlayer* player, const RoomTable& changes);
  void HearRoom(bool in);
  void HearMaster() { askAt_ = 0; }
  void CheckEveryone();
  bool Needs() const;

  static inline PerRun<PlayersSetup> setup_;
  static inline PerRun<Json> read_;  // what the setup was read from
  const void* level_ = nullptr;
  bool loaded_ = false, arrived_ = false, everybodyHadRole_ = false;
  double askAt_ = 0;
};

// The block stands on hidden words of the scene.
class PlayersRecord final : public ElementFeature<PlayersSetup> {
 public:
  bool HidesWords() const override { return true; }
};

}  // namespace Quelt::Creator
