// Grades, places and who sees what: what QueltScore makes of everybody's values.
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/scoring/AverageOf.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/interface/kit/QueltLoc.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc;

// Where this gives no number, GradeOf takes it as nothing to grade.
float QueltScore::SkillsAverage(Player player) {
  return AverageOf(Setup().skills, [&](const SkillDef& skill) { return Skill(skill.id, player); });
}

std::optional<GradeResult> QueltScore::Grade(Player player) {
  const GradeSetup& setup = Setup().grade;
  if (!setup.on) return std::nullopt;
  // Nobody fails for want of a score that was deleted.
  const float none = std::numeric_limits<float>::quiet_NaN();
  // The basis is either the skills or the id of a score. An id that finds no score gives NaN and
  // not 0, because a 0 would be graded like a bad result.
  return GradeOf(setup, setup.basis == GradeSetup::OnSkills ? SkillsAverage(player)
                        : Setup().Score(setup.basis)        ? Get(setup.basis, player)
                                                            : none);
}

GradeResult QueltScore::GradeOf(const GradeSetup& setup, float value) {
  // This has to come first: NaN reaches no threshold, so it would end up as a D or as not passed.
  if (std::isnan(value)) return {.words = QueltLoc::Get("score.grade.none"), .value = value};
  const auto reached = [value](float threshold) { return threshold <= value; };
  // Thresholds are counted, so their order doesn't matter, and a value equal to one reaches it.
  // With 40, 65 and 85, a value of 70 reaches two: a B, two stars or a pass.
  const int count = static_cast<int>(std::ranges::count_if(setup.thresholds, reached));
  GradeResult grade{.stars = count, .value = value};
  if (setup.style == GradeSetup::Letters) {
    // With more than three thresholds, the best letter is still A.
    grade.words = std::string("DCBA").substr(static_cast<size_t>(std::min(count, 3)), 1);
  } else if (setup.style == GradeSetup::Pass) {
    // One threshold is enough, so the lowest decides. In the other styles passed stays false,
    // whatever the value.
    grade.passed = count > 0;
    grade.words = QueltLoc::Get(grade.passed ? "score.grade.passed" : "score.grade.notYet");
  } else {
    grade.stars = std::min(count, 3);
    grade.words = QueltLoc::Plural("score.grade.stars", grade.stars, {grade.stars});
  }
  return grade;
}

std::vector<QueltScore::Entry> QueltScore::Board() {
  const LeaderboardSetup& setup = Setup().leaderboard;
  std::vector<Entry> board;
  const ScoreDef* by = Setup().Score(setup.by);
  // An empty id or a deleted score gives an empty board, and Rank then answers 0.
  if (!by) return board;
  if (setup.between == LeaderboardSetup::Teams) {
    const std::string_view own = QueltPlayers::TeamOf();
    // A team's entry has an id and no player, a person's has a player and no team id. Rank tells
    // them apart by this.
    for (const TeamDef& team : QueltPlayers::Setup().teams)
      board.push_back({team.Name(), GetTeam(setup.by, team.id), team.id == own, nullptr, team.id});
    BestFirst(board, *by);
    return board;
  }
  for (RoomPlayer* player : Net::EveryoneNow()) {
    if (QueltPlayers::IsHost(player) || !QueltPlayers::Counted(player)) continue;
    board.push_back(
        {Net::NameOf(player), Get(setup.by, player), player == Net::Me(), player, {}, When(setup.by, player)});
  }
  BestFirst(board, *by);
  return board;
}

void QueltScore::BestFirst(std::vector<Entry>& board, const ScoreDef& score) {
  // Entry::Before sees just two entries and not the score, so each carries the direction. It must
  // be set before sorting, and Rank relies on it again afterwards.
  for (Entry& one : board) one.lowWins = !score.highGood;
  std::ranges::stable_sort(board, &Entry::Before);
}

// Counts the entries that come before one's own, so equals share a place: after two firsts comes a
// 3. Somebody who isn't on the board, such as a host, gets 0.
int QueltScore::Rank(Player player) {
  const std::vector<Entry> board = Board();
  const std::string_view team = QueltPlayers::TeamOf(player);
  const Player who = player ? player : Net::Me();
  const auto own = std::ranges::find_if(board, [&](const Entry& entry) {
    // Offline the player asked for is ignored, and the entry marked as one's own counts.
    if (!Net::Online()) return entry.mine;
    // The check for an empty id keeps somebody without a team from matching an entry that has none
    // either.
    return entry.player ? entry.player == who : !entry.team.empty() && entry.team == team;
  });
  if (own == board.end()) return 0;
  return static_cast<int>(std::ranges::count_if(board, [&](const Entry& one) { return one.Before(*own); })) + 1;
}

QueltScore::View QueltScore::Visibility(Player player) {
  const LeaderboardSetup& board = Setup().leaderboard;
  const bool others = !board.by.empty() && board.shown == LeaderboardSetup::OnScreens;
  const RoleDef* role = QueltPlayers::RoleDefOf(player);
  // What the role says goes before the scene: with ScoresOwn or ScoresAll, scores are live even if
  // the scene shows them at the end. The leaderboard's setting counts just in the last case.
  const std::string_view sees = role ? std::string_view(role->can.seesScores) : RoleCan::ScoresScene;
  if (sees == RoleCan::ScoresOwn) return {ScoringSetup::Live, false};
  if (sees == RoleCan::ScoresAll) return {ScoringSetup::Live, true};
  if (sees == RoleCan::ScoresNone) return {ScoringSetup::Nothing, false};
  return {Setup().visibility.empty() ? std::string_view(ScoringSetup::Live) : Setup().visibility, others};
}

}  // namespace Quelt::Creator
