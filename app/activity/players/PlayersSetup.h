#pragma once
#include "app/interface/kit/LocText.h"
#include "base/Math.h"
#include "base/data/Draft.h"

namespace Quelt::Creator {

// Which roles and teams a scene has, how people get them, and what goes for all players. Kept once in a scene, as the
// block "players". Names, values and defaults are those of stored scenes.

struct RoleLimit {
  int room = 0, perTeam = 0;  // places; below 1: as many as come
  bool Any() const { return room > 0 || perTeam > 0; }
  FIELDS(room, perTeam)
};

struct RoleOutfit {
  static constexpr const char *TintRole = "role", *TintTeam = "team", *TagNameRole = "nameRole", *TagName = "name";
  std::vector<std::string> accessories;  // in the order in which they were put on
  std::string tint = TintRole;           // or a colour
  std::string tag = TagNameRole;
  FIELDS(accessories, tint, tag)
};

struct RoleCan {
  static constexpr const char *ScoresScene = "scene", *ScoresOwn = "own", *ScoresAll = "all", *ScoresNone = "none";
  std::vector<std::string> tools;     // of the kit; none named: all of them
  std::vector<std::string> controls;  // none named: all of them
  ByName<bool> gates;                 // open or shut for this role; others follow their own rules
  std::vector<std::string> docs;      // beside those of the scene
  std::string seesScores = ScoresScene;
  bool pickUp = true, talk = true;
  bool counted = true;  // for scores and results
  FIELDS(tools, controls, gates, docs, seesScores, pickUp, talk, counted)
};

struct RoleBriefing {
  static constexpr const char *None = "none", *Card = "card", *Sheet = "sheet";
  std::string kind = None;
  LocText title, text;
  std::string sheet;
  bool Shows() const { return kind == Card ? !title.IsEmpty() || !text.IsEmpty() : kind == Sheet && !sheet.empty(); }
  FIELDS(kind, title, text, sheet)
};

struct RoleDoes {
  static constexpr const char *VoiceNormal = "normal", *VoiceTeam = "team";
  std::string objectives;  // a list that begins with the role
  RoleBriefing briefing;
  std::vector<std::string> items, clues;
  std::string voice = VoiceNormal;
  FIELDS(objectives, briefing, items, clues, voice)
};

struct RoleDef {
  std::string id;
  LocText name;
  std::string color = "#22D3EE";
  LocText desc;
  bool host = false;
  RoleLimit limit;
  RoleOutfit outfit;
  RoleCan can;
  RoleDoes does;
  std::string Name() const { return name.IsEmpty() ? id : name.Get(); }
  Color Colour() const;
  FIELDS(id, name, color, desc, host, limit, outfit, can, does)
};

struct TeamDef {
  std::string id;
  LocText name;
  std::string color = "#3F6FD8";
  int max = 0;  // below 1: as many as come
  std::string Name() const { return name.IsEmpty() ? id : name.Get(); }
  Color Colour() const;
  FIELDS(id, name, color, max)
};

struct RolePreset {
  std::string user;                  // the account
  std::optional<std::string> label;  // the person's name
  std::optional<std::string> role, team;
  FIELDS(user, label, role, team)
};

struct AssignRules {
  static constexpr const char *Choose = "choose", *Host = "host", *Auto = "auto";  // how one gets a role or team
  static constexpr const char *Balanced = "balanced", *Random = "random", *InOrder = "order";  // auto
  static constexpr const char *OnArrival = "arrival", *OnStart = "start";                      // when
  static constexpr const char *ChangeByHost = "host", *ChangeFromMenu = "menu";                // change
  static constexpr const char *HostsAsHost = "host", *HostsLikeEveryone = "same";              // hosts
  std::string roles = Choose, teams = Auto;
  std::string auto_ = Balanced, when = OnArrival;
  int timeout = 30;  // seconds to choose; 0: no limit
  std::string change = ChangeByHost, hosts = HostsAsHost;
  std::vector<RolePreset> preset;
  FIELDS(roles, teams, Named("auto", auto_), when, timeout, change, hosts, preset)
};

struct OpeningScreenDef {
  bool on = false;
  std::optional<std::string> picture, pictureName;
  std::string colour = "#000000";
  float seconds = 3;
  FIELDS(on, picture, pictureName, colour, seconds)
};

struct PlayersSetup {
  static constexpr const char* Block = "players";
  static constexpr const char *HeadsetItemsHand = "hand", *HeadsetItemsPrompt = "prompt";
  static constexpr const char *NoticesAll = "all", *NoticesImportant = "important";
  std::vector<RoleDef> roles;
  std::vector<TeamDef> teams;
  AssignRules assign;
  int bagSlots = 12;  // 0: as many as one likes
  bool bagEmpty = false;
  Json kit, scoring;  // read by the features whose settings they are
  OpeningScreenDef opening;
  bool ownTag = false;
  std::string headsetItems = HeadsetItemsHand, notices = NoticesImportant;
  FIELDS(roles, teams, assign, bagSlots, bagEmpty, kit, scoring, opening, ownTag, headsetItems, notices)

  const RoleDef* Role(std::string_view id) const [[clang::lifetimebound]];  // none for an unknown one
  const TeamDef* Team(std::string_view id) const [[clang::lifetimebound]];
  const RoleDef* HostRole() const;
  bool HasRoles() const { return !roles.empty(); }
  bool HasTeams() const { return !teams.empty(); }

  // Everybody who opens the scene can read its setup, and older ones name people with their e-mail addresses.
  bool DropAddresses();  // whether there were any
  static std::string WithoutAddresses(std::string label);

  static std::string NewId(std::string_view name);  // of a role or team of that name
  static std::string Slug(std::string_view name);   // "Équipe Rouge!": "equipe_rouge"
};

}  // namespace Quelt::Creator
