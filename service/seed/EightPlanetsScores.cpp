// What the lesson counts: did one look before one spoke, think before one typed, and work with the others?
#include "service/seed/EightPlanets.h"

// Reads lost_ and stars_, so the things they stand for must be in the scene before this is called.
Json EightPlanets::Scoring(const Library& talks) const {
  // What is given in "more" is laid over the entry last and wins over a key of the same name.
  const auto named = [this](const char* id, const char* colour, Json more = Json::object()) {
    Json entry{{"id", id}, {"name", words_.value(id, Json::object())}, {"color", colour}};
    entry.update(more);
    return entry;
  };
  Json rules = Json::array();
  const auto rule = [&](const char* when, const std::string& target, const char* score, double amount,
                        Json more = Json::object()) {
    // Rules are numbered by their place: the first is "l.1". A rule put in between shifts the ids
    // of all after it.
    Json made{{"id", "l." + std::to_string(rules.size() + 1)},
              {"when", when},
              {"target", target},
              {"score", score},
              {"amount", amount}};
    made.update(more);
    rules.push_back(std::move(made));
  };
  // Each stand counts twice, once for the person and once for the team. With three lost balls
  // these are the rules l.1 to l.6.
  for (const Lost& lost : lost_) {
    rule("spot.complete", lost.stand, "e.points", 20, {{"skill", "e.observe"}, {"possible", 10}});
    rule("spot.complete", lost.stand, "e.team", 20);
  }
  rule("hunt.found", stars_, "e.points", 5);
  rule("hunt.found", stars_, "e.team", 5);
  // The amount is 0 because useValue takes the points from the choice itself. Without this
  // conversation the rule is left out.
  if (const auto hugo = talks.find("hugo"); hugo != talks.end())
    rule("dialogue.choice", hugo->second, "e.points", 0, {{"useValue", true}, {"skill", "e.reason"}, {"possible", 10}});
  rule("quiz.right", "", "e.points", 0, {{"useValue", true}});
  // What nobody sent them to look at: a card that is handed out takes no curiosity.
  for (const char* clue : {"i.mars", "i.jupiter", "i.neptune", "i.tomato", "x.pea"})
    rule("clue.found", clue, "e.curious", 20);
  rule("code.right", "", "e.points", 10, {{"skill", "e.reason"}, {"possible", 10}});
  // The bar of "e.curious" ends at 100, which is just what the five clues at 20 each add up to.
  // The grade rests on the skills, not on the points: 70 would pass the marks 40 and 65, but not
  // 85. Only "b.eye" carries its own condition, and it looks at the first stand alone; the check
  // for an empty lost_ keeps the index valid. The other badges are handed out by Reward under the
  // same ids.
  return {{"used", true},
          {"scores",
           {named("e.points", "#22D3EE"), named("e.team", "#C2475F", {{"scope", "team"}}),
            named("e.curious", "#A78BFA", {{"shown", "bar"}, {"min", 0}, {"max", 100}, {"gauge", "bar"}})}},
          {"skills", {named("e.observe", "#34D399"), named("e.reason", "#60A5FA"), named("e.together", "#A78BFA")}},
          {"rules", std::move(rules)},
          {"grade", {{"on", true}, {"style", "stars"}, {"basis", "skills"}, {"thresholds", {40, 65, 85}}}},
          {"leaderboard", {{"by", "e.points"}, {"between", "people"}, {"shown", "results"}}},
          {"badges",
           {named("b.eye", "#FBBF24",
                  {{"icon", "visibility"}, {"when", "spotClean"}, {"target", lost_.empty() ? "" : lost_[0].stand}}),
            named("b.lie", "#A78BFA", {{"icon", "lightbulb"}}), named("b.far", "#34D399", {{"icon", "explore"}}),
            named("b.north", "#60A5FA", {{"icon", "route"}, {"team", true}}),
            named("b.mind", "#F97316", {{"icon", "groups"}}),
            named("b.tomato", "#EC4899", {{"icon", "celebration"}, {"secret", true}})}}};
}
