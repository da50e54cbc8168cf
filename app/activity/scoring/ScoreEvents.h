#pragma once
#include <functional>

#include "app/activity/scoring/ScoreReason.h"
#include "app/activity/scoring/ScoringSetup.h"
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Creator {

struct ScoreHappened;

// Something that can earn points: a right answer, a zone entered. Lists are asked for when somebody chooses from them.
struct ScoreEventDef {
  struct Choice {
    std::string id, label;
    bool operator==(const Choice&) const = default;
  };
  std::string id;  // its name is the text "score.event." with the id
  std::function<std::vector<Choice>()> targets;
  std::function<std::vector<Choice>(const std::string& target)> details;  // none: it has no details
  std::string detailKey, valueKey;                                        // names of the detail and of the value
  // For what a learner's device says: puts in the place of its value and of its skill what this event can truly give.
  // False: there is no such thing. None: that has to be read first. Without it, the event has neither.
  std::function<std::optional<bool>(const RoomPlayer& by, ScoreHappened& happened)> check;
  // Not empty: it counts without a rule, unless a script gives points and waits for it with one of these blocks.
  std::vector<std::string_view> triggers;
  bool canBeUndone = false;
  std::string LabelKey() const { return "score.event." + id; }
};

struct ScoreHappened {
  std::string id, target, detail;
  float value = 0;
  ScoreReason why;
  std::vector<int> actors;  // to whom it happened, together
  // A result for a skill, beside the rules.
  std::string skill;
  float earned = 0, possible = 0;
  bool forBadges = false;  // somebody of their team did it: it earns badges, but no points
  std::string once;        // not empty: what has this name counts once for each person, however often it is told
  bool more = false;    // `value` comes on top of one that has counted: rules with an amount of their own pass it over
  bool undone = false;  // it happened before, and doesn't count any more: takes back what it gave
  std::string session;  // in which it happened: that may have ended before the word of it arrives
  FIELDS(id, target, detail, value, why, actors, skill, earned, possible, forBadges, once, more, undone, session)
};

// What earns a badge. A feature adds a row for its own.
struct BadgeCondition {
  std::string when;   // as BadgeDef has it
  std::string event;  // that makes one look
  std::string slip;   // an event that speaks against it: it must not have happened before. Empty: none
  std::string targetKey;
  std::function<std::vector<ScoreEventDef::Choice>()> targets;
  // None: when the event is about the badge's target.
  std::function<bool(const BadgeDef& badge, const ScoreHappened& happened, RoomPlayer* player)> holds;
};

// The catalogue of what can earn points, and the way on which it is told. The device that decides something raises it,
// once with all whom it concerns; the room's deciding device then applies the scene's rules and looks at its badges.
//
//   ScoreEvents::Raise({.id = "zone.entered", .target = zone.Id(), .why = {"score.why.zone", {zone.Name()}}});
class ScoreEvents {
 public:
  using People = std::vector<RoomPlayer*>;
  static const std::vector<ScoreEventDef>& All() { return all_.Get(); }
  static const ScoreEventDef* Get(std::string_view id);
  static void Register(ScoreEventDef def);  // in place of one with this id

  static void Raise(ScoreHappened happened);  // to the player here
  static void Raise(ScoreHappened happened, const People& people);
  static bool Matches(const ScoreRule& rule, const ScoreHappened& happened);
  // The scene's own. As long as there are none, some events count by themselves for its first score.
  static std::vector<ScoreRule> Rules(const ScoringSetup& setup);

  static inline PerRun<std::vector<BadgeCondition>> Conditions;
  static const BadgeCondition* Condition(std::string_view when);

  // Raised on the deciding device, after the rules, for each of the people.
  static inline PerRun<Event<const ScoreHappened&, RoomPlayer*>> Happened;
  // From a learner's device counts what happened to that learner. What it tells of others counts if somebody finds it
  // right: "yes, these have a dialogue together".
  static inline PerRun<AnyOf<const RoomPlayer*, const ScoreHappened&>> Together;

 private:
  static inline PerRun<std::vector<ScoreEventDef>> all_;
};

}  // namespace Quelt::Creator
