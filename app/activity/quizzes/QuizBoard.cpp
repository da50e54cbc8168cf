/*
 * Draws the ranking of a live run, in the board between questions and for the podium at its end.
 * Each drawing takes fresh scores through Ranked, which drops whoever isn't to be listed; RankOf
 * then gives the number and DrawRow the row. The order of the last drawing is kept in places:
 * Follow has to store the new one before Glide can move a row from its old place. Everything here
 * relies on scores that come with the best first. Buttons for the run are drawn only for whoever
 * leads it.
 */
#include "app/activity/quizzes/QuizBoard.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizHost.h"
#include "app/activity/quizzes/QuizVerdict.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/SaidLine.h"
#include "app/people/players/PlayerFace.h"
#include "base/PerRun.h"
#include "engine/animation/Tween.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;

namespace {

// Glide moves rows in steps of both together, 68, so the list has to be spaced by Gap too.
constexpr float RowHeight = 60, Gap = 8;

// Who stood where, so that one sees who passes whom.
struct Places {
  std::string run;
  std::vector<int32_t> before, now;  // actors, the best first
  double since = 0;                  // real time: when they changed
};
PerRun<Places> places;

// Another run starts with both orders alike, so its first board stands still. The same order again
// leaves the time alone: otherwise a redraw would start the glide from the beginning.
void Follow(const std::string& run, const std::vector<QuizRuns::Score>& scores) {
  std::vector<int32_t> order;
  for (const QuizRuns::Score& score : scores) order.push_back(score.actor);
  if (places->run != run) *places = {run, order, order};
  if (places->now == order) return;
  places->before = std::exchange(places->now, std::move(order));
  places->since = Clock::RealTime();
}

// From the place before to that of now. A board that is drawn anew meanwhile goes on where it was.
void Glide(Box& row, int32_t actor, size_t place) {
  constexpr double Lasts = 0.9;  // seconds
  // The share of the glide that is still to come: 0.5 after 0.45 seconds, and 0 or less once it is
  // over.
  const double left = 1 - (Clock::RealTime() - places->since) / Lasts;
  const auto before = std::ranges::find(places->before, actor);
  if (left <= 0 || before == places->before.end() || UI::QueltMotion::Reduced()) return;
  // Whoever was further down starts from the row just below the best five, not from far outside
  // the board.
  const auto from = std::min<size_t>(before - places->before.begin(), QuizBoard::Best);
  const float below = static_cast<float>(from) - static_cast<float>(place);
  // From the fourth row to the second with half of the time left: 2 * 68 * 0.5, so it starts 68
  // below its place and takes 0.45 seconds.
  row.SetAnchoredPosition({0, -below * (RowHeight + Gap) * static_cast<float>(left)});
  Tween::MoveTo(row, {0, 0}, static_cast<float>(left * Lasts)).SetEase(Ease::InOutQuad).InRealTime();
}

// Those who are still here. Whoever leads the class isn't ranked among learners, nor is who doesn't count for scores.
std::vector<QuizRuns::Score> Ranked(const std::string& run) {
  std::vector<QuizRuns::Score> scores = QuizRuns::ScoresOf(run);
  if (!Net::Online()) return scores;
  const auto learns = [](const QuizRuns::Score& one) {
    const RoomPlayer* player = Net::Find(one.actor);
    return player && !QueltPlayers::IsHost(player) && QueltPlayers::Counted(player);
  };
  // If no learner has a score, as when a teacher tries the quiz alone, all who are still in the
  // room are ranked instead of nobody.
  const bool areLearners = std::ranges::any_of(scores, learns);
  std::erase_if(scores, [&](const auto& one) { return areLearners ? !learns(one) : !Net::Find(one.actor); });
  return scores;
}

// Those who read the same points share it, though one was a moment faster.
size_t RankOf(const std::vector<QuizRuns::Score>& scores, const QuizRuns::Score& one) {
  // If 9.4 and 9.1 read alike, both are first and the next one is third: only those count as
  // better who have more points and also read differently.
  const std::string read = QuizVerdict::Points(one.points);
  const auto better = std::ranges::count_if(scores, [&](const QuizRuns::Score& other) {
    return other.points > one.points && QuizVerdict::Points(other.points) != read;
  });
  return static_cast<size_t>(better) + 1;
}

// The first three lie on their metal; one's own is the light one with an edge.
Box& DrawRow(Node& list, size_t rank, const QuizRuns::Score& score, float most, bool mine) {
  constexpr const auto& Medals = Podium::Medals;
  Box& place = Factory::Rect(list, "Place");
  Factory::Size(place, -1, RowHeight, 1);
  Box& card = CreatorUI::Card(place, "Rank", mine ? ColorRole::Surface : ColorRole::SurfaceSunken, 10, 0, 0);
  card.Fill();
  Box& row = CreatorUI::Row(card, "Row", 14, RowHeight);
  row.node().Get<RowLayout>()->SetPadding({13, 20, 0, 0});
  // By rank, not by row: two who share the first rank both get the first metal.
  const bool medal = rank <= Medals.size();
  Image& disc = CreatorUI::Dot(row, medal ? Medals[rank - 1] : UI::QueltPaper::At(row, ColorRole::SurfaceRaised), 40);
  ::Label& number =
      CreatorUI::Words(disc.node(), std::to_string(rank), medal ? TextRole::Subheading : TextRole::BodyStrong,
                       mine ? ColorRole::TextPrimary : ColorRole::TextSecondary);
  if (medal) {
    // The theme has to let go of the colour first, since Ink is to stay the same in each theme.
    // The card's ground below is handled likewise.
    number.node().Get<UI::QueltThemedText>()->manageColor = false;
    number.SetColor(SaidLine::Ink);  // on bright metal
    if (!mine) {
      card.node().Get<UI::QueltThemedImage>()->SetEnabled(false);
      Image& ground = *card.node().Get<Image>();
      ground.SetColor(Lerp(ground.color(), Medals[rank - 1], 0.3f));
    }
  }
  number.SetAlign(AlignX::Center, AlignY::Middle).box().Fill();

  // Without a room there is nobody to look up: the row then has no face, and NameOf is asked with
  // null.
  RoomPlayer* player = Net::Online() ? Net::Find(score.actor) : nullptr;
  if (player) PlayerFace::Add(row, *player, 40);
  Box& middle = CreatorUI::Column(row, "Middle", 4);
  Factory::Size(middle, -1, -1, 1).SetMinWidth(10);
  const std::string name = Net::NameOf(player);
  ::Label& who = CreatorUI::Words(middle, name, TextRole::BodyStrong);
  who.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(who, -1, 26, 1).SetMinWidth(10);
  // The best one fills the bar, and 30 points against 40 fill three quarters. While nobody has
  // points, this avoids dividing by zero.
  auto& bar = UI::ProgressBar::Add(middle, "Track", most > 0 ? score.points / most : 0);
  if (medal) bar.SetColor(Medals[rank - 1]);

  ::Label& points = CreatorUI::Words(row, QuizVerdict::Points(score.points), TextRole::Subheading);
  Factory::Size(points.SetWrap(false).SetAlign(AlignX::Right, AlignY::Middle), 70, -1, 0);
  if (mine) {
    // It covers the whole card, so it mustn't catch the pointer.
    Image& edge = Factory::Rect(card, "Own").node().Add<Image>([](Image& made) { made.pointerTarget = false; });
    edge.SetSprite(UI::QueltSprites::RoundedOutline(10, 3)).SetMode(Image::Mode::Sliced);
    edge.SetColor(medal ? Medals[rank - 1] : UI::QueltPaper::At(card, ColorRole::Info));
    CreatorUI::Loose(edge);
    edge.box().Fill();
  }
  return card;
}

}  // namespace

// Needs an attempt that has a run.
void QuizBoard::Draw(CreatorModal& modal, const QuizAttempt& attempt) {
  const QuizRunState& run = *attempt.run;
  modal.Kicker(attempt.def->title.Get(attempt.language));
  modal.title->SetText(QueltLoc::Get("quiz.play.leaderboard"));
  Node& body = modal.body->node();
  CreatorUI::Label(body, "quiz.play.afterQuestion", TextRole::BodySmall, ColorRole::TextSecondary,
                   {run.index + 1, run.Questions()});
  const std::vector<QuizRuns::Score> scores = Ranked(run.run);
  // Offline, answers are scored under actor 0, so one's own row is found there as well.
  const int32_t me = Net::Me() ? Net::Me()->actor : 0;
  // Before any row is drawn, as Glide compares with what this stores.
  Follow(run.run, scores);
  Box& list = CreatorUI::Column(body, "Ranking", Gap);
  size_t shown = 0;
  for (size_t i = 0; i < scores.size(); ++i) {
    const bool mine = scores[i].actor == me;
    // Whoever is twelfth sees six rows: the best five and their own, which still says 12.
    if (i >= Best && !mine) continue;
    Box& row = DrawRow(list.node(), RankOf(scores, scores[i]), scores[i], scores[0].points, mine);
    // Counts the rows on the board, not the places in the ranking: the twelfth's own row is at 5,
    // not 11.
    Glide(row, scores[i].actor, shown++);
  }
  if (scores.empty()) CreatorUI::Hint(list, "quiz.play.noScores");
  if (!run.IsMine())  // whoever leads it isn't to wait: the next question comes when they want
    CreatorUI::Label(body, WaitsFor(run), TextRole::BodySmall, ColorRole::TextMuted);
  Node& footer = modal.footer->node();
  AddEnd(footer, attempt);
  CreatorUI::Spring(footer);
  RunnerControls(footer, attempt);
  // Other hosts see the footer too, as it tells them who leads the run.
  footer.SetActive(run.IsMine() || QueltPlayers::HostsHere());
}

// Gives everybody who has points, in order and with shared ranks, and doesn't stop at three.
Podium::Winners QuizBoard::Winners(const QuizAttempt& attempt) {
  Podium::Winners winners;
  if (!attempt.Live() || !attempt.run->leaderboard) return winners;
  const std::vector<QuizRuns::Score> scores = Ranked(attempt.run->run);
  for (const QuizRuns::Score& score : scores) {
    if (score.points > 0) winners.push_back({score.actor, RankOf(scores, score), QuizVerdict::Points(score.points)});
  }
  return winners;
}

void QuizBoard::DrawOthers(Node& body, const QuizAttempt& attempt, bool all) {
  const std::vector<QuizRuns::Score> scores = Ranked(attempt.run->run);
  const int32_t me = Net::Me() ? Net::Me()->actor : 0;
  Box& list = CreatorUI::Column(body, "Ranking", Gap);
  // Begins after as many people as there are medals. This goes by position, so a fourth who shares
  // the third rank is drawn here, on metal.
  for (size_t i = Podium::Medals.size(); i < scores.size(); ++i) {
    const bool mine = scores[i].actor == me;
    if (mine || (all && i < Best)) DrawRow(list.node(), RankOf(scores, scores[i]), scores[i], scores[0].points, mine);
  }
  // Whoever has no row to see is left without an empty column in the body.
  if (list.node().children().empty()) DestroyNow(list.node());
}

std::string_view QuizBoard::WaitsFor(const QuizRunState& run) {
  // The index begins at 0: of 10 questions, 8 still has one after it, and 9 is the last.
  return run.index + 1 < run.Questions() ? "quiz.play.waiting" : "quiz.play.waitingForEnd";
}

void QuizBoard::RunnerControls(Node& bar, const QuizAttempt& attempt) {
  const QuizRunState& run = *attempt.run;
  if (!run.live || run.Over()) return;
  if (!run.IsMine()) {  // somebody else who could lead wonders where the buttons are
    const RoomPlayer* runner = QueltPlayers::HostsHere() ? run.Runner() : nullptr;
    if (runner)
      CreatorUI::Label(bar, "quiz.host.ledBy", TextRole::BodySmall, ColorRole::TextSecondary, {Net::NameOf(runner)});
    return;
  }
  // Keeps the id, not the run, which may have been written anew by the time somebody presses. Both
  // buttons below do the same; the phase only decides which one is shown.
  const auto advance = [id = run.run] { QueltQuizzes::Advance(id); };
  if (run.phase == QuizRunState::Question) {
    CreatorUI::Button(bar, "quiz.host.reveal", ButtonVariant::Secondary, "visibility", Action<>(advance),
                      ControlSize::Medium, "quiz.host.reveal.tip")
        .node()
        .name = "HostReveal";
  } else {
    QuizHost::AddNext(bar, run, Action<>(advance)).node().name = "HostNext";
  }
}

void QuizBoard::AddEnd(Node& footer, const QuizAttempt& attempt) {
  // Live comes first, as the run is read only after it.
  if (!attempt.Live() || attempt.run->Over() || !attempt.run->IsMine()) return;
  CreatorUI::Button(footer, "quiz.host.end", ButtonVariant::Ghost, "flag",
                    Action<>([id = attempt.run->run] { QuizHost::AskEnd(id); }), ControlSize::Medium,
                    "quiz.host.end.tip")
      .node()
      .name = "HostEnd";
}

}  // namespace Quelt::Creator
