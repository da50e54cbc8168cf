// What quizzes say of people: to the rules and skills, to whoever leads the class, and in the results.
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizMemory.h"
#include "app/activity/results/HostWork.h"
#include "app/activity/results/ResultFigures.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/results/ScoreSources.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/making/hub/QueltSessions.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Choices = std::vector<ScoreEventDef::Choice>;

namespace {

Choices Quizzes() {
  Choices choices;
  for (const QuizDef& quiz : QueltQuizzes::Here()) choices.push_back({quiz.id, quiz.Name()});
  return choices;
}

// Nobody may learn from points who answered what in an anonymous one.
bool Counts(const QuizAttempt& attempt) {
  return !attempt.preview && !attempt.def->Anonymous() &&
         (attempt.def->settings.scoreAttempts != QuizSettings::First || attempt.attempt < 2);
}

void Tell(const QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer, bool right) {
  ScoreEvents::Raise({.id = right ? "quiz.right" : "quiz.wrong",
                      .target = attempt.def->id,
                      .detail = item.id,
                      .value = answer.points,
                      .why = {right ? "score.why.quizRight" : "score.why.quizWrong", {attempt.def->Name()}},
                      .skill = item.skill.value_or(""),
                      .earned = answer.points,
                      .possible = item.points});
}

// People who leave a quiz and begin it again earn nothing a second time.
bool IsFirst(const QuizAttempt& attempt, const QuizItem& item) {
  if (!attempt.run || attempt.def->settings.scoreAttempts != QuizSettings::First) return true;
  const std::string key = QuizRuns::ScoredKey + attempt.run->run, what = item.id + "." + std::to_string(attempt.Pass());
  std::vector<std::string> scored = Text::Split(QueltCreatorNet::Info(QueltCreatorNet::Me(), key), ",");
  if (std::ranges::count(scored, what)) return false;
  std::erase(scored, "");
  scored.push_back(what);
  QueltCreatorNet::SetInfo(QueltCreatorNet::Me(), key, Text::Join(scored, ","));
  return true;
}

void HearAnswer(QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer) {
  if (Counts(attempt) && !answer.skipped && answer.held <= 0 && IsFirst(attempt, item))
    Tell(attempt, item, answer, answer.right);
}

// A host has given points that were held back.
void HearReview(QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer) {
  if (Counts(attempt)) Tell(attempt, item, answer, true);
}

void HearFinish(QuizAttempt& attempt, const QuizResult& result) {
  if (!Counts(attempt)) return;
  ScoreEvents::Raise({.id = "quiz.finished",
                      .target = result.quiz,
                      .value = static_cast<float>(result.score),
                      .why = {"score.why.quizFinished", {attempt.def->Name(), std::to_string(result.percent)}}});
}

// Looks through the quizzes that were started for somebody, the newest first, until `fits` finds it in one.
template <class F>
std::optional<bool> InQuizOf(const RoomPlayer& player, const ScoreHappened& happened, F fits) {
  std::vector<QuizRunState> runs = QuizRuns::All();
  if (happened.session != QueltSessions::Current()) std::ranges::copy(QuizRuns::Ended(), std::back_inserter(runs));
  for (const QuizRunState& run : std::views::reverse(runs)) {
    if (run.quiz != happened.target || !run.IsFor(&player)) continue;
    const auto quiz = QuizRuns::Ready(run);
    if (!quiz) return std::nullopt;
    if (*quiz && fits(**quiz)) return true;
  }
  return false;
}

std::optional<bool> CheckAnswer(const RoomPlayer& by, ScoreHappened& happened) {
  return InQuizOf(by, happened, [&](const QuizDef& quiz) {
    const QuizItem* item = quiz.Item(happened.detail);
    if (!item) return false;
    happened.value = std::clamp(happened.value, std::min(item->points, 0.0f), std::max(item->points, 0.0f));
    happened.skill = item->skill.value_or("");
    happened.earned = happened.value;
    happened.possible = item->points;
    return true;
  });
}

std::optional<bool> CheckFinish(const RoomPlayer& by, ScoreHappened& happened) {
  happened.skill.clear();
  return InQuizOf(by, happened, [&](const QuizDef& quiz) {
    float most = 0;
    for (const QuizItem& item : quiz.items) most += std::max(item.points, 0.0f);
    if (!quiz.links.empty()) most *= QuizAttempt::MostPasses;
    happened.value = std::clamp(happened.value, 0.0f, most);
    return true;
  });
}

bool AtFirst(const QuizAnswer& answer) { return answer.right && !answer.skipped && answer.tries <= 1; }

// Each answer of the first time that the player here had each quiz. The question: none where the quiz isn't known here.
template <class F>
void EachAnswer(F call) {
  for (const std::string& id : QuizMemory::Played()) {
    const std::vector<QuizResult>& results = QuizMemory::Results(id);
    if (results.empty()) continue;
    const QuizLibrary::Quiz quiz = QueltQuizzes::Known(id);
    for (const QuizAnswer& answer : results.front().answers) {
      const QuizItem* item = quiz ? quiz->Item(answer.q) : nullptr;
      if (!quiz || (item && QuestionTypes::IsGraded(item->type))) call(id, quiz.get(), item, answer);
    }
  }
}

}  // namespace

void ScoreSources::AddQuizzes() {
  const std::vector<std::string_view> triggers{"trigger_quiz_answered", "trigger_quiz_finished"};
  ScoreEvents::Register({.id = "quiz.right",
                         .targets = &Quizzes,
                         .valueKey = "score.value.answerPoints",
                         .check = &CheckAnswer,
                         .triggers = triggers});
  ScoreEvents::Register({.id = "quiz.wrong",
                         .targets = &Quizzes,
                         .valueKey = "score.value.partPoints",
                         .check = &CheckAnswer,
                         .triggers = triggers});
  ScoreEvents::Register(
      {.id = "quiz.finished", .targets = &Quizzes, .valueKey = "score.value.quizScore", .check = &CheckFinish});
  using Answer = Action<QuizAttempt&, const QuizItem&, const QuizAnswer&>;
  QueltQuizzes::Answered->Listen(Answer(&HearAnswer));
  QueltQuizzes::Reviewed->Listen(Answer(&HearReview));
  QueltQuizzes::Finished->Listen(Action<QuizAttempt&, const QuizResult&>(&HearFinish));
}

// ---- for whoever leads the class

bool HostWork::HasQuiz() { return !QueltQuizzes::Runs(true).empty(); }

std::string HostWork::QuizOf(const RoomPlayer& player) {
  std::vector<QuizRunState> runs = QueltQuizzes::Runs(true);
  std::erase_if(runs, [&](const QuizRunState& run) { return !run.IsFor(&player); });  // scripts start one for each
  const auto progress = runs.empty() ? std::nullopt : QuizRuns::ProgressOf(&player, runs.back().run);
  if (!progress) return "-";
  const auto points = [](float value) { return UI::QueltNumbers::Say(value, "0.#"); };
  const QuizLibrary::Quiz quiz = QuizRuns::Here(runs.back());
  if (progress->done && quiz && quiz->HasPoints() && progress->score && *progress->score)
    return UI::QueltLoc::Get("score.host.quiz.points",
                             {points(**progress->score) + " / " + points(quiz->TotalPoints())});
  if (progress->done) return UI::QueltLoc::Get("score.host.done");
  const int of = progress->questions ? progress->questions : runs.back().Questions();
  return UI::QueltLoc::Get("score.host.quiz.answers",
                           {std::to_string(progress->answered) + " / " + std::to_string(of)});
}

// ---- in the results

ResultFigures::Tried ResultFigures::FirstTry(const std::set<std::string>* quizzes) {
  Tried tried;
  EachAnswer([&](const std::string& quiz, const QuizDef*, const QuizItem*, const QuizAnswer& answer) {
    if (quizzes && !quizzes->contains(quiz)) return;
    ++tried.asked;
    tried.right += AtFirst(answer);
  });
  return tried;
}

std::pair<double, double> ResultFigures::PointsIn(const std::set<std::string>& quizzes) {
  std::pair<double, double> points;
  for (const std::string& quiz : quizzes) {
    const std::vector<QuizResult>& results = QuizMemory::Results(quiz);
    if (results.empty()) continue;
    points.first += results.front().score;
    points.second += static_cast<double>(results.front().total);
  }
  return points;
}

std::vector<ResultFigures::Missed> ResultFigures::Review() {
  std::vector<Missed> missed;
  EachAnswer([&](const std::string&, const QuizDef* quiz, const QuizItem* item, const QuizAnswer& answer) {
    if (item && !AtFirst(answer))
      missed.push_back({quiz->Name(), Short(QuestionTypes::Say(item->text, UI::QueltLoc::Language()), 90, 87)});
  });
  return missed;
}

}  // namespace Quelt::Creator
