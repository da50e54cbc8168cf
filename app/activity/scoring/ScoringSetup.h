#pragma once
#include <limits>

#include "app/interface/kit/LocText.h"
#include "base/Math.h"
#include "base/data/Record.h"

namespace Quelt::Creator {

// The rules for points in a scene, and how scores are shown: the member "scoring" of its PlayersSetup. Names, values
// and defaults are those of stored scenes.

struct ScoreDef {
  static constexpr const char *Number = "number", *Bar = "bar", *Money = "money";  // shown
  static constexpr const char *Person = "person", *Team = "team", *Room = "room";  // scope
  static constexpr const char *GaugeFaces = "faces", *GaugeBar = "bar";            // gauge
  std::string id;
  LocText name;
  float start = 0;
  std::optional<float> min, max;
  std::string shown = Number;
  std::string scope = Person;  // who has it
  std::string color = "#22D3EE";
  bool onHud = true;
  std::string gauge = GaugeFaces;
  bool highGood = true;
  FIELDS(id, name, start, min, max, shown, scope, color, onHud, gauge, highGood)

  static ScoreDef Points();
  std::string Name() const { return name.IsEmpty() ? id : name.Get(); }
  Color Colour() const;
  bool IsPersonal() const { return scope != Team && scope != Room; }
  float Share(float value) const;     // of its range: 0 to 1
  float Goodness(float value) const;  // the same, from bad to good
  float Clamp(float value) const;
};

struct SkillDef {
  std::string id;
  LocText name;
  std::string color = "#22D3EE";
  FIELDS(id, name, color)
  std::string Name() const { return name.IsEmpty() ? id : name.Get(); }
  Color Colour() const;
};

struct ScoreRule {
  static constexpr const char *ForPlayer = "player", *ForTeam = "team", *ForRoom = "room";
  std::string id;
  std::string when, target, detail;  // an event of ScoreEvents, and to what it is limited
  std::string score = "points";
  float amount = 10;
  bool useValue = false;  // the event's own, in place of the amount
  std::string skill;      // is counted too
  float possible = 0;     // 0: as much as the change
  std::string forWho = ForPlayer;
  FIELDS(id, when, target, detail, score, amount, useValue, skill, possible, Named("for", forWho))
};

struct BadgeDef {
  static constexpr const char *SpotClean = "spotClean", *ScoreReaches = "scoreReaches", *ListUnder = "listUnder",
                              *NoHints = "noHints", *AllClues = "allClues", *Script = "script";
  static constexpr std::array<const char*, 6> Conditions{SpotClean, ScoreReaches, ListUnder, NoHints, AllClues, Script};
  std::string id;
  LocText name;
  std::string icon = "celebration";
  std::string color = "#34D399";
  std::string when = Script, target;
  float n = 100;  // the score to reach, or minutes
  bool secret = false;
  bool team = false;  // the whole team gets it
  FIELDS(id, name, icon, color, when, target, n, secret, team)
  std::string Name() const { return name.IsEmpty() ? id : name.Get(); }
  Color Colour() const;
};

struct GradeSetup {
  static constexpr const char *Stars = "stars", *Letters = "letters", *Pass = "pass", *OnSkills = "skills";
  bool on = false;
  std::string style = Stars;
  std::string basis = OnSkills;  // or a score
  std::vector<float> thresholds{40, 65, 85};
  FIELDS(on, style, basis, thresholds)
};

struct LeaderboardSetup {
  static constexpr const char *People = "people", *Teams = "teams", *OnScreens = "screens", *ResultsOnly = "results";
  std::string by = "points";  // a score; empty: no leaderboard
  std::string between = People;
  std::string shown = OnScreens;
  FIELDS(by, between, shown)
};

struct ScoringSetup {
  static constexpr const char *Live = "live", *AtEnd = "end", *Nothing = "none";
  std::vector<ScoreDef> scores{ScoreDef::Points()};
  std::vector<SkillDef> skills;
  std::vector<ScoreRule> rules;
  bool onlyRules = false;  // without a rule nothing counts; else some things do by themselves
  GradeSetup grade;
  std::string visibility = Live;  // when players see their scores
  bool used = false;
  bool details = true;  // of results
  LeaderboardSetup leaderboard;
  std::vector<BadgeDef> badges;
  void ListFields(RecordFields& fields);

  // None for an unknown or empty id.
  const ScoreDef* Score(std::string_view id) const [[clang::lifetimebound]];
  const SkillDef* Skill(std::string_view id) const [[clang::lifetimebound]];
  const BadgeDef* Badge(std::string_view id) const [[clang::lifetimebound]];
};

// How well somebody did. Its words are in today's language.
struct GradeResult {
  std::string words;
  int stars = 0;
  bool passed = false;
  float value = 0;  // from which it was made; no number while there is nothing to grade
};

}  // namespace Quelt::Creator
