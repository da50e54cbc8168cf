/*
 * Keeps the catalogue of events that can earn points, and sends word of them to the deciding
 * device. Raise adds people and session and makes the request; there Get, Rules and Matches tell
 * which rules apply.
 */
#include "app/activity/scoring/ScoreEvents.h"

#include "app/activity/scoring/QueltScore.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/network/hub/QueltSessions.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

const ScoreEventDef* ScoreEvents::Get(std::string_view id) {
  const auto found = std::ranges::find(All(), id, &ScoreEventDef::id);
  // Points into the list itself, so don't keep it across a Register, which moves entries.
  return found == All().end() ? nullptr : &*found;
}

const BadgeCondition* ScoreEvents::Condition(std::string_view when) {
  const auto found = std::ranges::find(*Conditions, when, &BadgeCondition::when);
  return found == Conditions->end() ? nullptr : &*found;
}

void ScoreEvents::Register(ScoreEventDef def) {
  // Keeps ids unique, so Rules makes at most one default rule for an event.
  std::erase_if(*all_, [&](const ScoreEventDef& other) { return other.id == def.id; });
  all_->push_back(std::move(def));
}

void ScoreEvents::Raise(ScoreHappened happened) { Raise(std::move(happened), {Net::Me()}); }

void ScoreEvents::Raise(ScoreHappened happened, const People& people) {
  if (!Net::Online()) return;
  for (const RoomPlayer* player : people) {
    if (player) happened.actors.push_back(player->person);
  }
  // Stamped on sending, as the session may change before the word arrives.
  happened.session = QueltSessions::Current();
  if (!happened.actors.empty()) Net::Request(QueltScore::EventRequest, happened);
}

std::vector<ScoreRule> ScoreEvents::Rules(const ScoringSetup& setup) {
  constexpr std::string_view Gives[]{"score_add", "score_set"};
  // Default rules need a score to count for, and onlyRules turns them off.
  if (!setup.rules.empty() || setup.onlyRules || setup.scores.empty()) return setup.rules;
  const bool scripted = SceneBlocks::HasAny(Gives);
  std::vector<ScoreRule> rules;
  for (const ScoreEventDef& event : All()) {
    // Events without triggers never count by themselves.
    if (event.triggers.empty() || (scripted && SceneBlocks::HasAny(event.triggers))) continue;
    rules.push_back(
        {.id = event.id, .when = event.id, .score = setup.scores.front().id, .useValue = !event.valueKey.empty()});
  }
  return rules;
}

// A rule may name a task by its list's id, "/" and its own.
bool ScoreEvents::Matches(const ScoreRule& rule, const ScoreHappened& happened) {
  if (rule.when != happened.id) return false;
  // Target "list1" with detail "t3" fits a rule for "list1/t3".
  const bool isTask = happened.id.starts_with("task.") && rule.target == happened.target + "/" + happened.detail;
  if (!rule.target.empty() && rule.target != happened.target && !isTask) return false;
  return rule.detail.empty() || rule.detail == happened.detail;
}

}  // namespace Quelt::Creator
