// The blocks that change scores, show them, and hear of them.
#include "app/activity/results/ScoreBlocks.h"

#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/results/QueltGauges.h"
#include "app/blocks/language/BuildsOn.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/RecordLists.h"
#include "app/blocks/language/values/SharedValues.h"
#include "app/blocks/workspace/canvas/BlockDrag.h"
#include "app/space/nodes/UseWords.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Flow = CreatorFlowBlocks;
using Net = QueltCreatorNet;
using Score = QueltScore;

namespace {

// Doubles as a guard for the blocks below: a score that was deleted is reported, and the block
// then does nothing.
const ScoreDef* Find(const Choice& score) {
  const ScoreDef* found = Score::Setup().Score(score);
  if (!found) Flow::Missing("Score", "no such score in this scene.");
  return found;
}

// The person's own words win over the standard reason. The page is only known when the run has a
// context.
ScoreReason Why(const ScriptRun& run, const std::string& typed = {}) {
  ScoreReason why = typed.empty() ? ScoreReason("score.why.script", {}) : ScoreReason(typed);
  if (run.Context) why.page = run.Context->PageId();
  return why;
}

void Add(ScriptRun run, float n, Choice score, std::optional<Choice> audience, std::optional<std::string> why) {
  // The words are trimmed first, so a field with nothing but spaces counts as empty and gets the
  // standard reason.
  if (Find(score)) Score::Add(score, n, Flow::PlayersOf(audience, run), Why(run, Text::Trim(why.value_or(""))));
}

void Set(ScriptRun run, float n, Choice score, std::optional<Choice> audience) {
  if (Find(score)) Score::Set(score, n, Flow::PlayersOf(audience, run), Why(run));
}

void CountSkill(ScriptRun run, float n, float max, Choice skill, std::optional<Choice> audience) {
  Score::CountSkill(Flow::PlayersOf(audience, run), skill, n, max, {"score.why.script", {}});
}

void GiveBadge(ScriptRun run, Choice badge, std::optional<Choice> audience) {
  Score::GiveBadge(badge, Flow::PlayersOf(audience, run));
}

void ShowResults(ScriptRun run, std::optional<Choice> audience) { Score::ShowResults(Flow::PlayersOf(audience, run)); }
void EndSession(ScriptRun) { Score::EndSession(true); }

void ShowOver(ScriptRun run, Choice score, Choice character, std::optional<Choice> audience) {
  if (Find(score)) QueltGauges::Show(score, character, Flow::PlayersOrAll(audience, run));
}
void ShowOnScreen(ScriptRun run, Choice score, std::optional<Choice> audience) {
  // An empty character is how QueltGauges says "on the screen", while ShowOver passes one on to
  // put the gauge beside it.
  if (Find(score)) QueltGauges::Show(score, "", Flow::PlayersOrAll(audience, run));
}
void HideGauge(ScriptRun run, Choice score, std::optional<Choice> audience) {
  // QueltGauges::Hide takes an empty score to mean all of them. Find stops a choice that names no
  // score before it gets there, so this block can't clear everything by accident.
  if (Find(score)) QueltGauges::Hide(score, Flow::PlayersOrAll(audience, run));
}

// ---- what they hear

// Each time that somebody's score, a team's or the room's rises to a value.
class ReachesTrigger final : public FeatureTrigger {
 public:
  explicit ReachesTrigger(BlockParameters& inputs) : score_(inputs.GetDropdown("score")), n_(inputs.GetFloat("n")) {}

 private:
  void Hook() override {
    // The order matters: old values are dropped, the first look notes how things stand, and only
    // then does the trigger listen. A score that is past the goal when the trigger starts
    // therefore doesn't set it off.
    values_.clear();
    Look();
    Hear(*Net::PlayerChanged, &ReachesTrigger::OnPlayer);
    Hear(*Net::RoomChanged, &ReachesTrigger::OnRoom);
  }
  void OnPlayer(RoomPlayer* player, const RoomTable& changes) {
    // Only changes to the person here count, and only those that touch scores. Everyone else's
    // personal scores are passed over.
    if ((!player || player == Net::Me()) && changes.Find(Score::ScoresKey)) Look();
  }
  // Not filtered by what changed: a look at unchanged values sets nothing off, because Rises
  // compares them with the last ones.
  void OnRoom(const RoomTable&) { Look(); }

  void Look() {
    // Looked up each time, as the setup can change while the trigger listens. Without the score
    // there is nothing to compare.
    const ScoreDef* score = Score::Setup().Score(score_);
    if (!score) return;
    if (score->IsPersonal()) {
      // A personal score fires for the person here alone, while those of the room and the teams go
      // through FireForRoom under the holder's name.
      if (Rises("me", Score::Get(score_))) Fire();
    } else if (score->scope == ScoreDef::Room) {
      if (Rises("room", Score::GetRoom(score_))) FireForRoom("room");
    } else {
      // Looks at every team, not just one's own, and keeps a last value for each, so that two
      // teams can reach the goal independently. The run is then about the members of that team.
      for (const TeamDef& team : QueltPlayers::Setup().teams) {
        if (Rises("team:" + team.id, Score::GetTeam(score_, team.id)))
          FireForRoom("team:" + team.id, ScriptRun::About(QueltPlayers::InTeam(team.id)));
      }
    }
  }
  // The first look only learns how it stands.
  bool Rises(const std::string& holder, float now) {
    // A holder seen for the first time is stored and never fires, which also covers a team that is
    // added later.
    const auto [known, fresh] = values_.try_emplace(holder, now);
    // The new value is stored whether or not it fires. With a goal of 10, going from 7 to 10 fires
    // and from 10 to 12 doesn't; after a fall to 8, reaching 10 fires again. The goal is read at
    // each look, but a score that stands still can't fire even if the goal moves.
    const float before = std::exchange(known->second, now), goal = n_.GetValue();
    return !fresh && before < goal && goal <= now;
  }

  std::string score_;
  VariableParameter n_;
  std::map<std::string, float> values_;
};

class BadgeTrigger final : public FeatureTrigger {
 public:
  explicit BadgeTrigger(BlockParameters& inputs) : badge_(inputs.GetDropdown("badge")) {}

 private:
  void Hook() override { Hear(*Score::BadgeEarned, &BadgeTrigger::OnBadge); }
  void OnBadge(const std::string& badge) {
    // The event comes for any badge earned, so the others are filtered out here.
    if (badge == badge_) Fire();
  }
  std::string badge_;
};

// ---- what they tell

float Sum(const std::string& score, const std::vector<RoomPlayer*>& people) {
  float sum = 0;
  for (const RoomPlayer* player : people) sum += Score::Get(score, player);
  return sum;
}

float MyScore(const RoomPlayer* who, const std::string& score) { return Score::Get(score, who); }

HeldBy HolderOf(const std::string& score) {
  const ScoreDef* def = Score::Setup().Score(score);
  // A score that doesn't exist is treated as the room's.
  if (!def || def->scope == ScoreDef::Room) return HeldBy::Room;
  return def->scope == ScoreDef::Team ? HeldBy::Team : HeldBy::Person;
}
HeldBy HolderInTeam(const std::string& score) {
  const HeldBy holder = HolderOf(score);
  // Follows TeamScore, which adds up a personal score over the team but falls back to the person's
  // own where they are in none. Without any teams it is simply the person's.
  return holder == HeldBy::Person && !QueltPlayers::Setup().teams.empty() ? HeldBy::TeamOrPerson : holder;
}

float TeamScore(const RoomPlayer* who, const std::string& score) {
  const ScoreDef* def = Score::Setup().Score(score);
  const std::string_view team = QueltPlayers::TeamOf(who);
  // Only a personal score is added up: team-mates with 4 and 6 give 10. A score that a team or the
  // room holds is already one value, and adding it per member would count it several times.
  if (!def || !def->IsPersonal() || team.empty()) return Score::Get(score, who);
  return Sum(score, QueltPlayers::InTeam(team));
}

float RoomScore(ExecutableContext*, const std::string& score) {
  const ScoreDef* def = Score::Setup().Score(score);
  // An unknown score reads as 0, so a calculation that uses it still has a number.
  if (!def) return 0;
  if (def->scope == ScoreDef::Room) return Score::GetRoom(score);
  if (def->scope == ScoreDef::Team) {
    float sum = 0;
    // Each team's score is taken once, however many members the team has.
    for (const TeamDef& team : QueltPlayers::Setup().teams) sum += Score::GetTeam(score, team.id);
    return sum;
  }
  // Without a connection, the person here is the whole room.
  if (!Net::Online()) return Score::Get(score);
  std::vector<RoomPlayer*> learners = Net::Everyone();
  // Hosts lead and don't take part, so their scores stay out of the sum.
  std::erase_if(learners, [](const RoomPlayer* player) { return QueltPlayers::IsHost(player); });
  return Sum(score, learners);
}

float SkillLevel(const RoomPlayer* who, const std::string& skill) {
  const float level = Score::Skill(skill, who);
  // The level is NaN where there is none. Blocks get 0 instead, because NaN would make every
  // comparison with it false.
  return std::isnan(level) ? 0 : Numbers::Round(level);
}

float Grade(const RoomPlayer* who, const std::string&) {
  const std::optional<GradeResult> grade = Score::Grade(who);
  return !grade ? 0 : grade->passed ? 1 : static_cast<float>(grade->stars);
}

float Rank(const RoomPlayer* who, const std::string&) { return static_cast<float>(Score::Rank(who)); }
bool HasBadge(const RoomPlayer* who, const std::string& badge) { return Score::Has(badge, who); }

template <class T>
std::vector<NamedRecord> Records(const std::vector<T>& all) {
  std::vector<NamedRecord> records;
  for (const T& one : all) records.push_back({one.id, one.Name()});
  return records;
}

}  // namespace

void RegisterScoreBlocks() {
  // These lists are functions, so they read the setup anew whenever they are asked and never hold
  // on to an old one.
  RecordLists::Add("creator.scores", [] { return Records(Score::Setup().scores); }, "flow.score.unknown");
  RecordLists::Add("creator.skills", [] { return Records(Score::Setup().skills); }, "flow.score.unknown");
  RecordLists::Add("creator.badges", [] { return Records(Score::Setup().badges); }, "flow.score.unknown");
  // Scores, skills and badges can all change with the setup, so the dropdowns that show them are
  // told to refresh.
  QueltPlayers::SetupChanged->Listen(Action<>([] {
    for (const char* list : {"creator.scores", "creator.skills", "creator.badges"})
      DynamicDropdownRegistry::Changed(list);
  }));
  using Blocks = BlockCommandRegistry;
  // The names stand in the order of the function's parameters after the run, here and in the
  // registrations below. Whoever changes one must change the other.
  Blocks::Register("score_add", {"n", "score", "audience", "why"}, &Add);
  Blocks::Register("score_set", {"n", "score", "audience"}, &Set);
  Blocks::Register("score_skill", {"n", "max", "skill", "audience"}, &CountSkill);
  Blocks::Register("score_badge", {"badge", "audience"}, &GiveBadge);
  Blocks::Register("score_results", {"audience"}, &ShowResults);
  UseWords::Add("score_results", "use.results");
  Blocks::Register("score_end", {}, &EndSession);
  UseWords::Add("score_end", "use.results");
  Blocks::Register<ReachesTrigger>("trigger_score_reaches");
  BlockDrag::IsCaused->Add([](BlockView& event) {
    const BlockSlot* chosen = event.definition->blockId == "trigger_score_reaches" ? event.Input("score") : nullptr;
    // Says yes only for a personal score, in line with ReachesTrigger: that is the one case in
    // which a single person sets it off. An event with no score chosen, or one that is gone, gives
    // no.
    const ScoreDef* score = chosen ? Score::Setup().Score(chosen->value) : nullptr;
    return score && score->IsPersonal();
  });
  Blocks::Register<BadgeTrigger>("trigger_score_badge");
  Blocks::Register("gauge_show_over", {"score", "character", "audience"}, &ShowOver);
  Blocks::Register("gauge_show_screen", {"score", "audience"}, &ShowOnScreen);
  Blocks::Register("gauge_hide", {"score", "audience"}, &HideGauge);
  ValueReporters::Register("reporter_score_mine", &MyScore, "creator.scores");
  ValueReporters::Register("reporter_score_team", &TeamScore, "creator.scores");
  ValueReporters::Register("reporter_score_room", &RoomScore, "creator.scores");
  ValueReporters::Register("reporter_score_skill", &SkillLevel, "creator.skills");
  ValueReporters::Register("reporter_score_grade", &Grade);
  ValueReporters::Register("reporter_score_rank", &Rank);
  BuildsOn::Add("score", {"reporter_score_"});
  // The two reporters need different answers for the same score: a personal one is the person's
  // own in the first, but the team's sum in the second.
  SharedValues::Add("reporter_score_mine", &HolderOf);
  SharedValues::Add("reporter_score_team", &HolderInTeam);
  BoolReporters::Register("reporter_score_has_badge", &HasBadge, "creator.badges");
}

}  // namespace Quelt::Creator
