// What quizzes say of people: to the rules and skills, to whoever leads the class, and in the results.
#include <set>

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizVerdict.h"
#include "app/activity/quizzes/results/QuizMemory.h"
#include "app/activity/results/HostWork.h"
#include "app/activity/results/ResultFigures.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/results/ScoreSources.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/documents/LibrarySort.h"
#include "app/network/hub/QueltSessions.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Choices = std::vector<ScoreEventDef::Choice>;

namespace {

Choices Quizzes() {
  Choices choices;
  for (const QuizDef& quiz : QueltQuizzes::Here()) choices.push_back({quiz.id, quiz.Name()});
  return choices;
}

// Then a later attempt raises no events here (Counts) and answer names leave out the attempt's id
// (NameOf), while IsNamed accepts only a limited number of names for each question.
bool OnlyFirst(const QuizDef& quiz) { return quiz.settings.scoreAttempts == QuizSettings::First; }

// Nobody may learn from points who answered what in an anonymous one.
bool Counts(const QuizAttempt& attempt) {
  // Where only the first attempt scores, one numbered 2 or higher raises nothing; otherwise the
  // number doesn't matter.
  return !attempt.preview && !attempt.def->Anonymous() && (!OnlyFirst(*attempt.def) || attempt.attempt < 2);
}

// The sending and the checking side must agree on these. CheckFinish tells later points from the
// end of a quiz by More, and CheckAnswer demands Back of whatever is undone and no prefix of the
// rest.
constexpr const char *More = "more.", *Back = "back.";  // before the name of an answer

// An answer by its place among all that somebody gives. Links can ask a question again, and so can hosts.
std::string NameOf(const QuizAttempt& attempt, const QuizAnswer& answer) {
  // Counts the answers to the same question that stand before this one. `answer` must be an
  // element of attempt.answers and not a copy, since its address is the end of the range.
  const auto before =
      std::count_if(attempt.answers.data(), &answer, [&](const auto& one) { return one.q == answer.q; });
  // The second answer to question "a" has one before it, so its place is "a.2". That is the whole
  // name where only the first attempt scores; otherwise it becomes "<attempt id>.a.2", so that
  // another attempt at the same question has a name of its own.
  const std::string place = answer.q + "." + std::to_string(before + 1);
  return OnlyFirst(*attempt.def) ? place : attempt.id + "." + place;
}

void Tell(const QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer) {
  // Points that are held back wait for a host: HearReview calls this again once they are decided.
  // A skipped answer is neither right nor wrong, so it raises nothing.
  if (answer.skipped || answer.held > 0) return;
  // A wrong answer sends its points too, as it can have earned a part of them: 1 of 3 goes out as
  // earned 1, possible 3.
  ScoreEvents::Raise({.id = answer.right ? "quiz.right" : "quiz.wrong",
                      .target = attempt.def->id,
                      .detail = item.id,
                      .value = answer.points,
                      .why = {answer.right ? "score.why.quizRight" : "score.why.quizWrong", {attempt.def->Name()}},
                      .skill = item.skill.value_or(""),
                      .earned = answer.points,
                      .possible = item.points,
                      .once = NameOf(attempt, answer)});
}

// True only while a live run is in its question phase and stands at this very item. Once the run
// moves to another phase or item, the answer may be told.
bool IsOpen(const QuizAttempt& attempt, const QuizItem& item) {
  return attempt.Live() && attempt.run->phase == QuizRunState::Question && attempt.run->Item() == item.id;
}

// The points of a live question come with its answer: before, they would say who was right while others still think.
void HearAnswer(QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer) {
  // An answer to a question that is still open isn't lost: HearRun tells it when the run has moved
  // on.
  if (Counts(attempt) && !IsOpen(attempt, item)) Tell(attempt, item, answer);
}

// Prefers the attempt that is being played, if it belongs to this run, and otherwise builds one
// from what QuizMemory kept. The result is empty if nothing was kept or the quiz isn't here, and
// HearRun then does nothing.
Own<QuizAttempt> AttemptIn(const QuizRunState& run) {
  QuizAttempt* now = QueltQuizzes::Playing();
  if (now && now->run && now->run->run == run.run) return Own<QuizAttempt>(now);
  const QuizAttempt::Kept* kept = QuizMemory::Find(run.run);  // they have left it
  const QuizAttempt::Quiz quiz = kept ? QuizRuns::Here(run) : nullptr;
  return quiz ? Make<QuizAttempt>(quiz, run, *kept) : Own<QuizAttempt>();
}

void HearRun(const QuizRunState& run, const QuizRunState*) {
  const Own<QuizAttempt> attempt = run.live ? AttemptIn(run) : Own<QuizAttempt>();
  if (!attempt || !Counts(*attempt)) return;
  // A run changes many times while its answers stay, so without this set each change would raise
  // them all again.
  static PerRun<std::set<std::string>> told;
  for (const QuizAnswer& answer : attempt->answers) {
    const QuizItem* item = attempt->def->Item(answer.q);
    const bool open = run.phase == QuizRunState::Question && run.Item() == answer.q;
    // The insertion has to come last in this condition. An answer whose question is still open
    // must not be marked as told, or its points would never be raised when the question closes.
    // Held answers do get marked, though Tell passes over them, because HearReview raises those
    // itself.
    if (item && !open && told->insert(attempt->id + NameOf(*attempt, answer)).second) Tell(*attempt, *item, answer);
  }
}

// A host has decided after the end.
void TellMore(const QuizAttempt& attempt, const QuizAnswer& answer, float points, const char* why) {
  // Before the end there is nothing to add, as HearFinish has yet to send the score. A change of 0
  // points isn't worth an event either.
  if (!attempt.Over() || points == 0) return;
  // Uses the event of the finish again, marked as `more`, because the score at the end went out
  // already and this only corrects it. Negative points take something away.
  ScoreEvents::Raise({.id = "quiz.finished",
                      .target = attempt.def->id,
                      .value = points,
                      .why = {why, {attempt.def->Name()}},
                      .once = More + NameOf(attempt, answer),
                      .more = true});
}

// A host has decided on points that were held back.
void HearReview(QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer) {
  // Two events can follow. For 3 points granted after the end, Tell raises "quiz.right" or
  // "quiz.wrong" with 3, and TellMore raises "quiz.finished" with 3 more. During the attempt only
  // the first one goes out.
  if (!Counts(attempt)) return;
  Tell(attempt, item, answer);
  TellMore(attempt, answer, answer.points, "score.why.quizRight");
}

// A host doesn't accept an answer that had its points at once.
void HearRefusal(QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer) {
  // While the question is open its points haven't been told, so there is nothing to take back.
  if (!Counts(attempt) || IsOpen(attempt, item)) return;
  // Decides what becomes of the possible points. For a 2-point question that is asked again,
  // possible is 2, as the next answer brings its own 2. Where it isn't asked again, possible is 0,
  // so the question still counts as one that could have been earned.
  const bool comesBack = !attempt.Over() && !attempt.Live();  // then the next answer counts in its place
  ScoreEvents::Raise({.id = "quiz.right",
                      .target = attempt.def->id,
                      .detail = item.id,
                      .value = answer.points,
                      .why = {"score.why.quizRefused", {attempt.def->Name()}},
                      .skill = item.skill.value_or(""),
                      .earned = answer.points,
                      .possible = comesBack ? item.points : 0,
                      .once = Back + NameOf(attempt, answer),
                      .undone = true});
  // After the end the points are in the finished score as well, so they are taken from there too.
  TellMore(attempt, answer, -answer.points, "score.why.quizRefused");
}

void HearFinish(QuizAttempt& attempt, const QuizResult& result) {
  if (!Counts(attempt)) return;
  // One fixed name where only the first attempt scores, the same that CheckFinish puts in;
  // otherwise each attempt has its own.
  ScoreEvents::Raise({.id = "quiz.finished",
                      .target = result.quiz,
                      .value = static_cast<float>(result.score),
                      .why = {"score.why.quizFinished", {attempt.def->Name(), std::to_string(result.percent)}},
                      .once = OnlyFirst(*attempt.def) ? "end" : attempt.id});
}

// Looks through the quizzes that were started for somebody, the newest first, until `fits` finds it in one.
template <class F>
std::optional<bool> InQuizOf(const RoomPlayer& player, const ScoreHappened& happened, F fits) {
  // Gives three answers: true when `fits` accepts a run, false when no run does, and nothing when
  // a quiz that matters can't be read yet, so that nobody mistakes "not yet" for "no".
  std::vector<QuizRunState> runs = QuizRuns::All();
  // What happened in another session may belong to a run that is over by now, so the ended ones
  // are searched as well.
  if (happened.session != QueltSessions::Current()) std::ranges::copy(QuizRuns::Ended(), std::back_inserter(runs));
  for (const QuizRunState& run : std::views::reverse(runs)) {
    if (run.quiz != happened.target || !run.IsFor(&player)) continue;
    const auto quiz = QuizRuns::Ready(run);
    // Stops here rather than going on to older runs: this one might have been the match.
    if (!quiz) return std::nullopt;
    if (*quiz && fits(**quiz, run)) return true;
  }
  return false;
}

// How often hosts have refused an answer to this question.
int Refusals(const QuizRunState& run, const QuizItem& item) {
  // A decision that doesn't say whether it accepted the answer counts as accepted, so only
  // explicit refusals are counted.
  const Json& decisions = QuizRuns::Read(QuizRuns::DecisionsKey + run.run);
  return static_cast<int>(std::count_if(decisions.begin(), decisions.end(), [&](const Json& one) {
    return TextOf(one, "q") == item.id && !FlagOf(one, "accepted", true);
  }));
}

// A learner's program can't earn points again by giving them another name: a question is only asked again by links and
// by hosts who refuse an answer.
bool IsNamed(std::string_view name, const std::string& prefix, const QuizDef& quiz, const QuizRunState& run,
             const QuizItem& item) {
  if (!OnlyFirst(quiz)) {  // each attempt has a name of its own
    // The item's id must stand between two dots, as in "run7.q2.1" for q2. The dots are replaced
    // before the check for plain characters because they are part of the name's form.
    return name.starts_with(prefix) && name.find("." + item.id + ".") != std::string_view::npos &&
           LibrarySort::IsPlain(Text::Replace(std::string(name), ".", "_"));
  }
  // Every refusal allows one more round. Without links and after one refusal this is 1 * (1 + 1) =
  // 2, so "q2.1" and "q2.2" are accepted and "q2.3" is not.
  const int most = (quiz.links.empty() ? 1 : QuizAttempt::MostPasses) * (1 + Refusals(run, item));
  for (int i = 1; i <= most; ++i) {
    if (name == prefix + item.id + "." + std::to_string(i)) return true;
  }
  return false;
}

std::optional<bool> CheckAnswer(const RoomPlayer& by, ScoreHappened& happened) {
  // Fields are only rewritten once the name and any refusal have been checked. From then on the
  // quiz supplies the skill and the limits, whatever the event said.
  return InQuizOf(by, happened, [&](const QuizDef& quiz, const QuizRunState& run) {
    const QuizItem* item = quiz.Item(happened.detail);
    if (!item || !IsNamed(happened.once, happened.undone ? Back : "", quiz, run, *item)) return false;
    // Points can only be taken back where a host's refusal of this question is on record.
    if (happened.undone && !Refusals(run, *item)) return false;
    happened.more = false;
    // Works for questions that cost points too: 3 points allow 0 to 3, and -2 points allow -2 to
    // 0.
    happened.value = std::clamp(happened.value, std::min(item->points, 0.0f), std::max(item->points, 0.0f));
    happened.skill = item->skill.value_or("");
    happened.earned = happened.value;
    // The only choice left to the sender is the one HearRefusal makes: an undone answer may have 0
    // possible points. Everything else gets the item's own.
    happened.possible = happened.undone && happened.possible <= 0 ? 0 : item->points;
    return true;
  });
}

std::optional<bool> CheckFinish(const RoomPlayer& by, ScoreHappened& happened) {
  // The skills were already counted answer by answer, so the end of a quiz carries none.
  happened.skill.clear();
  return InQuizOf(by, happened, [&](const QuizDef& quiz, const QuizRunState& run) {
    const auto item = std::ranges::find_if(
        quiz.items, [&](const QuizItem& one) { return IsNamed(happened.once, More, quiz, run, one); });
    // Later points need both the mark and a name that fits one of the questions; without either,
    // this is treated as an ordinary finish. The branch below relies on that when it reads `item`.
    happened.more = happened.more && item != quiz.items.end();
    if (happened.more) {
      // Both signs are allowed, as a review adds points and a refusal removes them: for a 3-point
      // question, -3 to 3.
      const float points = std::abs(item->points);
      happened.value = std::clamp(happened.value, -points, points);
      return true;
    }
    // Whatever name was sent, there is only one for the end of such a quiz.
    if (OnlyFirst(quiz)) happened.once = "end";
    // Questions that cost points don't lower the limit: 2, 3 and -1 make 5. With links the same
    // questions can come up again, so the limit is multiplied by the passes that are allowed.
    float most = 0;
    for (const QuizItem& one : quiz.items) most += std::max(one.points, 0.0f);
    if (!quiz.links.empty()) most *= QuizAttempt::MostPasses;
    happened.value = std::clamp(happened.value, 0.0f, most);
    return true;
  });
}

// How somebody did in each quiz, for the record of the session.
void DescribeQuizzes(RoomPlayer* player, Json& state) {
  constexpr std::string_view Key = QuizRuns::ResultKey;
  Json quizzes = Json::array();
  // What follows the prefix in each key is the id of a quiz.
  for (const auto& [key, text] : QueltCreatorNet::InfoStartingWith(player, Key)) {
    const std::string id = key.substr(Key.size());
    std::optional<QuizResult> result = QueltQuizzes::ResultOf(id, player);
    if (!result) continue;
    // The record keeps the summary of each quiz, not the single answers.
    result->answers.clear();
    Json one = Record::ToTree(*result, Record::Blocks);
    if (const auto quiz = QueltQuizzes::Known(id)) one["name"] = quiz->Name();
    quizzes.push_back(std::move(one));
  }
  if (!quizzes.empty()) state["quizzes"] = std::move(quizzes);
}

bool AtFirst(const QuizAnswer& answer) { return answer.right && !answer.skipped && answer.tries <= 1; }

// Each answer of the first time that the player here had each quiz. The question: none where the quiz isn't known here.
template <class F>
void EachAnswer(F call) {
  for (const std::string& id : QuizMemory::Played()) {
    // The results of one quiz; the first of them is the first time it was played.
    const std::vector<QuizResult>& results = QuizMemory::Results(id);
    if (results.empty()) continue;
    const QuizLibrary::Quiz quiz = QueltQuizzes::Known(id);
    std::set<std::string_view> seen;
    for (const QuizAnswer& answer : results.front().answers) {
      if (!seen.insert(answer.q).second) continue;  // it was asked again
      const QuizItem* item = quiz ? quiz->Item(answer.q) : nullptr;
      // Where the quiz isn't known, each answer is passed on with neither quiz nor item, so
      // callers must check for null. Where it is known, questions that it no longer has and those
      // that aren't graded are left out.
      if (!quiz || (item && QuestionTypes::IsGraded(item->type))) call(id, quiz.get(), item, answer);
    }
  }
}

}  // namespace

void ScoreSources::AddQuizzes() {
  const std::vector<std::string_view> triggers{"trigger_quiz_answered", "trigger_quiz_finished"};
  // This is the only one of the three that can be undone: HearRefusal always takes points back
  // through it. The finish is corrected by negative values instead.
  ScoreEvents::Register({.id = "quiz.right",
                         .targets = &Quizzes,
                         .valueKey = "score.value.answerPoints",
                         .check = &CheckAnswer,
                         .triggers = triggers,
                         .canBeUndone = true});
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
  QueltQuizzes::Refused->Listen(Answer(&HearRefusal));
  QueltQuizzes::Finished->Listen(Action<QuizAttempt&, const QuizResult&>(&HearFinish));
  QuizRuns::Changed->Listen(Action<const QuizRunState&, const QuizRunState*>(&HearRun));
  QueltSessions::DescribePlayer->Listen(Action<RoomPlayer*, Json&>(&DescribeQuizzes));
}

// ---- for whoever leads the class

bool HostWork::HasQuiz() { return !QueltQuizzes::Runs(true).empty(); }

std::string HostWork::QuizOf(const RoomPlayer& player) {
  const QuizRunState* latest = nullptr;
  for (const QuizRunState& run : QuizRuns::All()) {
    // Later runs overwrite earlier ones, so this ends with the last run in which the player has
    // any progress.
    if (QuizRuns::ProgressOf(&player, run.run)) latest = &run;
  }
  if (!latest) return "-";
  const QuizRuns::Progress progress = *QuizRuns::ProgressOf(&player, latest->run);
  // Someone can be done without a result to read; then the plain word for "done" is shown below.
  const auto result = progress.done ? QueltQuizzes::ResultOf(latest->quiz, &player) : std::nullopt;
  if (result) return QuizVerdict::Standing(*result);
  if (progress.done) return UI::QueltLoc::Get("score.host.done");
  // The player's own number of questions comes first; 0 means it isn't known, and the run's number
  // stands in.
  const int of = progress.questions ? progress.questions : latest->Questions();
  return UI::QueltLoc::Get("score.host.quiz.answers", {std::to_string(progress.answered) + " / " + std::to_string(of)});
}

// ---- in the results

ResultFigures::Tried ResultFigures::FirstTry(const std::set<std::string>* quizzes) {
  // If no answer qualifies, asked stays 0, so callers must look at it before they use Percent,
  // which divides by it.
  Tried tried;
  EachAnswer([&](const std::string& quiz, const QuizDef*, const QuizItem*, const QuizAnswer& answer) {
    if (quizzes && !quizzes->contains(quiz)) return;
    ++tried.asked;
    tried.right += AtFirst(answer);
  });
  return tried;
}

std::vector<ResultFigures::Quiz> ResultFigures::Quizzes() {
  std::vector<Quiz> quizzes;
  for (const std::string& id : QuizMemory::Played()) {
    const std::optional<QuizResult> result = QueltQuizzes::ResultOf(id);
    const QuizLibrary::Quiz quiz = QueltQuizzes::Known(id);
    // A quiz that shows nothing at its end must not give its result away here either.
    if (!result || !quiz || !quiz->IsGraded() || quiz->settings.endShows == QuizSettings::Nothing) continue;
    // Passed and failed are asked separately because both can be false, where the verdict is
    // neither of the two.
    quizzes.push_back({quiz->Name(), QuizVerdict::Standing(*result), result->Verdict() == QuizResult::Mark::Passed,
                       result->Verdict() == QuizResult::Mark::NotPassed});
  }
  return quizzes;
}

// Goes through Quizzes, so a failed quiz whose result is kept from people doesn't show up here.
bool ResultFigures::Failed() { return std::ranges::any_of(Quizzes(), &Quiz::failed); }

std::vector<ResultFigures::Missed> ResultFigures::Review() {
  std::vector<Missed> missed;
  EachAnswer([&](const std::string&, const QuizDef* quiz, const QuizItem* item, const QuizAnswer& answer) {
    // An item is only there when its quiz is known, so this check also covers the use of `quiz`
    // below.
    if (item && !AtFirst(answer))
      missed.push_back({quiz->Name(), Short(QuestionTypes::Say(item->text, UI::QueltLoc::Language()), 90, 87)});
  });
  return missed;
}

}  // namespace Quelt::Creator
