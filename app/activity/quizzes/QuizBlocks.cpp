// The blocks that start, move and stop quizzes, and those that hear of them.
#include "app/activity/quizzes/QuizBlocks.h"

#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/flow/PersonValues.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizDesk.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/BuildsOn.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/LastingScripts.h"
#include "app/blocks/language/ScriptEngine.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/space/nodes/UseWords.h"
#include "base/Text.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using Options = DropdownList::Options;
using Shared = CreatorFlowBlocks;
using UI::QueltLoc;

namespace {

// Connects quizzes with scripts: RegisterQuizBlocks hands the functions and classes above it to
// the registries for dropdowns, commands, triggers and reporters. Dropdown values are ids, either
// a quiz id or "quiz/item", and names are looked up when a value has to be shown. Starting a quiz
// can hold the script back until the run has ended, through the waiter registered under QuizRun.
// Right answers take their own path: ShowAnswer publishes those given here, and AnsweredRight
// reads them back when it is asked about somebody else.
constexpr const char *QuizList = "creator.quizzes", *QuestionList = "creator.quiz_questions", *QuizRun = "quiz";

// The questions come from the same quizzes, so a change to one list makes the other stale, too.
void ListsChanged() {
  for (const char* list : {QuizList, QuestionList}) DynamicDropdownRegistry::Changed(list);
}

// ---- what one can choose

std::vector<const QuizDef*> ByName() {
  // The callers copy ids out of these pointers at once and don't keep them, as they lead into the
  // list that Here() gives.
  std::vector<const QuizDef*> quizzes;
  for (const QuizDef& quiz : QueltQuizzes::Here()) quizzes.push_back(&quiz);
  // Stable, so quizzes with equal names keep their order from Here().
  std::ranges::stable_sort(quizzes, [](const auto* a, const auto* b) { return Text::Order(a->Name(), b->Name()) < 0; });
  return quizzes;
}

Options Quizzes() {
  Options ids;
  for (const QuizDef* quiz : ByName()) ids.push_back(quiz->id);
  return ids;
}
std::string SayQuiz(const std::string& id, const std::string&) {
  if (id.empty()) return id;
  return QuizLibrary::Library().NameOf(id);
}

Options Questions() {
  Options values;
  for (const QuizDef* quiz : ByName()) {
    // Item "a" of quiz "q1" becomes "q1/a". Split takes this form apart, and AnsweredTrigger and
    // ShowAnswer build it again, so all four have to change together.
    for (const QuizItem* item : quiz->Questions()) values.push_back(quiz->id + "/" + item->id);
  }
  return values;
}

struct Place {
  std::string quiz, item;
};
Place Split(const std::string& value) {
  const size_t slash = value.find('/');
  // Cuts at the first slash, so a quiz id can't contain one. A value without a slash gives an
  // empty item, which AnsweredRight takes as not right.
  return slash == std::string::npos ? Place{value, ""} : Place{value.substr(0, slash), value.substr(slash + 1)};
}

std::string SayQuestion(const std::string& value, const std::string&) {
  if (value.empty()) return value;
  const Place place = Split(value);
  const auto quiz = QuizLibrary::Library().FindHere(place.quiz);
  if (!quiz) return QuizLibrary::Library().NameOf(place.quiz);
  const QuizItem* item = quiz->Item(place.item);
  if (!item) return QueltLoc::Get("flow.quizzes.unknownQuestion");
  const std::vector<const QuizItem*> questions = quiz->Questions();
  // Counts from 1. The search compares pointers, so it relies on Item() and Questions() handing
  // out the same objects.
  const auto number = std::ranges::find(questions, item) - questions.begin() + 1;
  std::string text = QuestionTypes::Say(item->text, QueltLoc::Language());
  // A text of 30 stays whole; one of 31 is cut to 28 and gets three dots.
  if (Text::Length(text) > 30) text = Text::Cut(text, 28) + "...";
  return std::to_string(number) + ". " + text + " (" + quiz->Name() + ")";
}

// ---- what blocks do

std::vector<QuizRunState> RunsOf(const std::string& quiz) {
  // A list of its own, so callers can stop or advance runs while they loop over it.
  std::vector<QuizRunState> runs = QueltQuizzes::Runs();
  std::erase_if(runs, [&](const QuizRunState& run) { return run.quiz != quiz; });
  return runs;
}

// Looks twice a second in real time. It gets by with the run's id, which StartQuiz passes to
// LastingScripts.
Task<> UntilOver(std::string run, Cancel cancel) {
  while (!QueltQuizzes::EveryoneEnded(run)) co_await RealSeconds(0.5f, cancel);
  if (QueltQuizzes::EveryoneLeft(run)) throw Cancelled();  // what follows was meant for those who did it
}

Task<> StartQuiz(ScriptRun run, Choice quiz, std::optional<Choice> audience, std::optional<Choice> pacing,
                 std::optional<Choice> wait) {
  // Taken before the first co_await, because another script may be entering by the time this one
  // resumes.
  const Own<RunningScript> script(ScriptEngine::Entering());
  LaunchOptions options;
  // Case and outer spaces don't matter, and only the beginning counts: " Live run" is live.
  // Without a pacing it is not.
  options.live = Text::Lower(Text::Trim(pacing ? std::string(*pacing) : std::string())).starts_with("live");
  options.goesOn = true;  // the script gave it to everybody; a host who plays, too, may not know that they lead it
  options.byScript = true;
  const bool everyone = !audience || ScriptAuthority::ParseAudience(*audience) == Audience::Everyone;
  if (!everyone && Net::Online()) {
    // An empty list means that nobody was found, whereas no list at all means everyone, or that we
    // are offline.
    options.to.emplace();
    for (const RoomPlayer* player : Shared::PlayersOf(audience, run)) options.to->push_back(player->actor);
    if (options.to->empty()) co_return Shared::Missing("Start quiz", "there is nobody to give it to.");
  }
  const bool waits = WaitChosen(wait);
  const RoomPlayer* me = Net::Me();  // the script may run here for others: what is open here doesn't matter to them
  // Only for those whose own screen gets the quiz. With actors 2 and 5 chosen, the device of 5
  // goes through these checks and that of 3 launches at once.
  if (!everyone && (!options.to || (me && std::ranges::count(*options.to, me->actor)))) {
    // Counted before the wait and compared after it: 1 before and 2 after means that the quiz was
    // finished while the screen was busy.
    const int finished = QueltQuizzes::TimesFinished(quiz);
    co_await ScreenBusy::UntilFree(run.Token);
    if (QueltQuizzes::TimesFinished(quiz) > finished) co_return;  // they have just done it
    // People who cross an area again don't get a test that they can't repeat. The script goes on as if they had taken
    // it.
    if (const bool isAlone = !options.to || options.to->size() == 1; isAlone && !QueltQuizzes::MayTake(quiz)) {
      // A script that waits ends here, since its next blocks are meant for after the quiz.
      if (waits) throw Cancelled();
      co_return;
    }
  }
  const std::optional<QuizRunState> launched = co_await QueltQuizzes::Launch(quiz, options).Until(run.Token);
  if (!launched) co_return Shared::Missing("Start quiz", "it could not start (no such quiz, or nobody to give it to).");
  if (!waits) co_return;
  if (launched->Over()) throw Cancelled();  // they can't take it again
  // QuizRun and the run's id lead to UntilOver, so the key has to be the one registered below.
  co_await LastingScripts::Until(script, run.Token, QuizRun, launched->run);
}

// Offline the whole run is stopped, whatever the audience. Online a narrower audience is taken out
// of each run of the quiz.
void StopQuiz(ScriptRun run, Choice quiz, std::optional<Choice> audience) {
  const bool everyone = !audience || ScriptAuthority::ParseAudience(*audience) == Audience::Everyone;
  for (const QuizRunState& one : RunsOf(quiz)) {
    if (everyone || !Net::Online())
      QueltQuizzes::Stop(one.run);
    else
      QueltQuizzes::StopFor(one.run, Shared::PlayersOf(audience, run));
  }
}

// Moves every live run of the quiz on. Runs at people's own pace are dropped first, and the phase
// of each remaining one decides what Advance is given.
void NextQuestion(ScriptRun, Choice quiz) {
  std::vector<QuizRunState> runs = RunsOf(quiz);
  std::erase_if(runs, [](const QuizRunState& run) { return !run.live; });
  if (runs.empty()) return Shared::Missing("Next question", "that quiz is not running live here.");
  for (const QuizRunState& run : runs)
    QueltQuizzes::Advance(run.run, run.phase == QuizRunState::Question ? QuizDesk::Next : "");
}

// ---- what scripts hear

class FinishedTrigger final : public FeatureTrigger {
 public:
  explicit FinishedTrigger(BlockParameters& inputs) : quiz_(inputs.GetDropdown("quiz")) {}

 private:
  void Hook() override { Hear(*QueltQuizzes::Finished, &FinishedTrigger::OnFinished); }
  void OnFinished(QuizAttempt& attempt, const QuizResult&) {
    // Trying a quiz out in a preview doesn't set off scripts.
    if (!attempt.preview && attempt.def->id == quiz_) Fire();
  }
  const std::string quiz_;
};

class AnsweredTrigger final : public FeatureTrigger {
 public:
  explicit AnsweredTrigger(BlockParameters& inputs) : question_(inputs.GetDropdown("question")) {}

 private:
  void Hook() override { Hear(*QueltQuizzes::Answered, &AnsweredTrigger::OnAnswered); }
  void OnAnswered(QuizAttempt& attempt, const QuizItem& item, const QuizAnswer&) {
    if (!attempt.preview && attempt.def->id + "/" + item.id == question_) Fire();
  }
  const std::string question_;
};

class AllFinishedTrigger final : public FeatureTrigger {
 public:
  explicit AllFinishedTrigger(BlockParameters& inputs) : quiz_(inputs.GetDropdown("quiz")) {}

 private:
  void Hook() override { Hear(*QueltQuizzes::AllFinished, &AllFinishedTrigger::OnAllFinished); }
  // Hears of a run as a whole, not of one person's attempt, so it fires for the room with the
  // run's id.
  void OnAllFinished(const QuizRunState& run) {
    if (run.quiz == quiz_) FireForRoom(run.run);
  }
  const std::string quiz_;
};

// ShowAnswer writes under this key and AnsweredRight reads it.
constexpr const char* RightAnswers = "right";  // questions that somebody has answered so

bool AnsweredRight(const RoomPlayer* who, const std::string& question) {
  // Others are known only by what their device has published; nothing published counts as not
  // right.
  if (PersonValues::IsOther(who)) return PersonValues::Of(who, RightAnswers, question).value_or(0) > 0;
  const Place place = Split(question);
  if (place.item.empty()) return false;
  QuizAttempt* playing = QueltQuizzes::Playing();
  if (playing && !playing->preview && playing->def->id == place.quiz) {
    // The attempt in progress goes before an earlier result, but only for questions it already has
    // an answer to.
    if (const QuizAnswer* answer = playing->AnswerTo(place.item)) return answer->right;
  }
  const std::optional<QuizResult> result = QueltQuizzes::ResultOf(place.quiz);
  bool right = false;
  for (const QuizAnswer& answer : result ? result->answers : std::vector<QuizAnswer>()) {
    // No break, because a question can be asked more than once and the last record counts: wrong,
    // then right, gives true.
    if (answer.q == place.item) right = answer.right;
  }
  return right;
}

void ShowAnswer(QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer) {
  // For an anonymous quiz the reporter therefore stays false about other people, while one's own
  // answers are still found here.
  if (attempt.preview || attempt.def->Anonymous()) return;
  PersonValues::Show(RightAnswers, attempt.def->id + "/" + item.id, answer.right);
}

}  // namespace

void RegisterQuizBlocks() {
  DynamicDropdownRegistry::Register(QuizList, {.options = &Quizzes, .say = &SayQuiz});
  DynamicDropdownRegistry::Register(QuestionList, {.options = &Questions, .say = &SayQuestion});
  QueltQuizzes::MineChanged().Listen(Action<>(&ListsChanged));
  LastingScripts::Register(QuizRun, &UntilOver);
  using Blocks = BlockCommandRegistry;
  // The names follow the order of StartQuiz's parameters after the run.
  Blocks::Register("quiz_start", {"quiz", "audience", "pacing", "wait"}, &StartQuiz);
  UseWords::Add("quiz_start", "use.quiz");
  Blocks::Register("quiz_stop", {"quiz", "audience"}, &StopQuiz);
  Blocks::Register("quiz_next", {"quiz"}, &NextQuestion);
  Blocks::Register<FinishedTrigger>("trigger_quiz_finished");
  Blocks::Register<AnsweredTrigger>("trigger_quiz_answered");
  Blocks::Register<AllFinishedTrigger>("trigger_quiz_all_finished");
  ValueReporters::Register(
      "reporter_quiz_score",
      [](const RoomPlayer* who, const std::string& quiz) {
        const auto result = QueltQuizzes::ResultOf(quiz, who);
        // Without a result the score is 0, the same as for somebody who got no points.
        return result ? static_cast<float>(result->score) : 0.0f;
      },
      QuizList);
  ValueReporters::Register(
      "reporter_quiz_finishers",
      [](ExecutableContext*, const std::string& quiz) { return static_cast<float>(QueltQuizzes::FinishedCount(quiz)); },
      QuizList);
  BoolReporters::Register(
      "reporter_quiz_passed",
      [](const RoomPlayer* who, const std::string& quiz) {
        const auto result = QueltQuizzes::ResultOf(quiz, who);
        // Reads the stored flag, not Verdict(); without a result it is false.
        return result && result->passed;
      },
      QuizList);
  BoolReporters::Register("reporter_quiz_right", &AnsweredRight, QuestionList);
  BuildsOn::Add("quiz", {"reporter_quiz_"});
  QueltQuizzes::Answered->Listen(Action<QuizAttempt&, const QuizItem&, const QuizAnswer&>(&ShowAnswer));
}

}  // namespace Quelt::Creator
