/*
 * Times a quiz at three moments: a whole class answering at once, another device taking over from
 * one that was killed, and the results window opening on a large store of events. Each measure
 * first stores a quiz as Mila; the first two then launch it live and follow its run by the id that
 * Launch returns. Waiting is done through Mila or the learners, so that their programs go on
 * running meanwhile. Whatever fails on the way gives NoResult.
 */
#include <algorithm>

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizDesk.h"
#include "app/activity/quizzes/results/QuizResults.h"
#include "engine/scene/Scene.h"
#include "rooms/net/NetLoop.h"
#include "service/storage/Database.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Learners.h"
#include "tests/support/app/OtherDevice.h"

using namespace Quelt::Creator;

namespace {

// Far above any real time, so a failure can't pass for a fast run.
constexpr double NoResult = 1e9;

// Mila's, with so many questions.
std::string Store(Visitor& mila, int questions, int seconds) {
  QuizDef quiz = QuizLibrary::Blank("Measured", QuizDef::Graded, "en");
  // Starts at 1 because the blank quiz is counted as having its first question already; the loop
  // below then fills in that one too.
  for (int i = 1; i < questions; ++i) quiz.items.push_back(QuizLibrary::NewQuestion(quiz, "single", "s1"));
  for (QuizItem& item : quiz.items) {
    item.text.Set("en", "Which one?");
    item.options.timeSec = seconds;
    QuestionTypes::SetWords(item.data, "choices",
                            {QuestionTypes::Word("a", "en", "This", true), QuestionTypes::Word("b", "en", "That")});
  }
  const auto made = QueltQuizzes::Create(std::move(quiz));
  mila.Until([&] { return made.Done(); });
  // An empty id tells the caller that the quiz wasn't stored in time or was refused.
  return made.Done() && made.Result().document ? made.Result().document->id : "";
}

std::string Launch(Visitor& mila, const std::string& quiz, LaunchOptions options) {
  const auto launched = QueltQuizzes::Launch(quiz, std::move(options));
  mila.Until([&] { return launched.Done(); });
  return launched.Done() && launched.Result() ? launched.Result()->run : "";
}

}  // namespace

// 19 learners answer a question of their teacher at once: until each of them sees "19 of 19". The longest of 19
// questions.
MEASURE("quiz.answer", "ms") {
  Visitor mila;
  if (!mila.EnterStudio() || !mila.Appear()) return NoResult;
  constexpr int People = 19, Questions = 20;
  const std::string quiz = Store(mila, Questions, 60);
  Learners learners(mila);
  if (!learners.Come(People)) return NoResult;
  const std::string run = Launch(mila, quiz, {.live = true});
  if (run.empty()) return NoResult;
  double longest = 0;
  for (int question = 0; question < Questions; ++question) {
    const std::string item = QueltQuizzes::State(run)->Item();
    // Everybody gives the same answer, so it is written once, before the clock starts.
    const std::string answer = Record::Write(QuizDesk::Given{.run = run, .q = item, .answer = "a", .ms = 900});
    const double start = NetLoop::Now();
    for (const Own<Guest>& guest : learners.guests.all)
      guest->client->post.Raise(70, RoomList{QuizDesk::SayAnswer, answer}, Protocol::To::Master);
    // For a question q1 this is "q1":{"_n":19, the start of its entry in the counts. It is looked
    // for in each guest's own copy of the room, so the time ends when the last one has it.
    const std::string all = "\"" + item + "\":{\"_n\":" + std::to_string(People);
    const auto sees = [&](const Own<Guest>& guest) {
      const auto* counts = guest->client->room()->properties.Get<std::string>(QuizRuns::CountsKey + run);
      return counts && counts->find(all) != std::string::npos;
    };
    if (!learners.Until([&] { return std::ranges::all_of(learners.guests.all, sees); }, 10)) return NoResult;
    if (question) longest = std::max(longest, NetLoop::Now() - start);  // the first time, the card is made
    QueltQuizzes::Advance(run, QuizDesk::Next);
    // The next round reads the current question at its start, so the run has to have moved on by
    // then.
    learners.Until([&] { return QueltQuizzes::State(run)->Item() != item; }, 10);
  }
  return longest * 1000;
}

// The deciding device is killed while a question is open: by how much its answer is shown too late.
MEASURE("quiz.takeover", "ms") {
  Visitor mila;
  // The other device enters first, so that it decides. If this one decides all the same, there is
  // nothing to take over and no result.
  OtherDevice first(Visitor::Service(), "mila", "Morning in the studio");
  first.Ask("enter");
  if (!mila.EnterStudio() || !mila.Appear() || QueltCreatorNet::Decides()) return NoResult;
  const std::string run = Launch(mila, Store(mila, 2, 4), {.live = true});
  if (run.empty()) return NoResult;
  first.Kill();
  if (!mila.Until([&] { return QueltQuizzes::State(run)->phase == QuizRunState::Reveal; }, 20)) return NoResult;
  const QuizRunState& now = *QueltQuizzes::State(run);
  // Only the delay is left when the question's time and the wait for last answers are taken off. A
  // question of 4,000 ms that is revealed 4,700 ms and LastAnswersMs after its start gives 700.
  return static_cast<double>(QuizRunState::ServerMs() - now.startedAt - now.durationMs - QuizRunState::LastAnswersMs);
}

// 5,000 answers to one quiz, among 200,000 events that the service keeps: until the window shows them.
MEASURE("quiz.results", "s") {
  Visitor mila;
  const std::string quiz = Store(mila, 20, 0), scene = mila.FindScene("Morning in the studio").Id.value_or("");
  {
    // The events go straight into the service's database, since sending 200,000 of them would take
    // far longer than the measure itself.
    Database database(Visitor::Service().Certificate().parent_path() / "quelt.db", Database::Use::Write);
    database.Run("INSERT INTO sessions (id, scene, room) VALUES ('measured', ?, 'scene-measured')", scene);
    // Every fortieth event carries this quiz's id, which makes 5,000. The user is i / 800 in whole
    // numbers, so user 1 has the events 800 to 1560 of this quiz, one for each question from q1 to
    // q20. The times lie a second apart.
    database.Run(
        "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 200000)"
        " INSERT INTO sessionEvents (session, id, content) SELECT 'measured', 'e' || i, json_object("
        "'eid', 'e' || i, 'at', strftime('%Y-%m-%dT%H:%M:%SZ', 1700000000 + i, 'unixepoch'), 'sys', 'quiz',"
        " 'type', 'answer', 'ref', iif(i % 40 = 0, ?1, 'q_' || i % 40), 'run', 'r_1', 'user', i / 800, 'data', "
        "json_object("
        "'q', 'q' || (1 + i / 40 % 20), 'qtype', 'single', 'answer', 'a', 'text', 'This', 'right', json('true'),"
        " 'points', 10, 'ms', 900, 'attempt', 1, 'tries', 1, 'skipped', json('false'))) FROM n",
        quiz);
  }
  // The clock starts only now, so filling the database isn't counted.
  const double start = NetLoop::Now();
  QuizResults::Open(quiz);
  const auto shown = [] { return Scenes::Kept().Find("Tiles"); };
  if (!mila.Until(shown, 30)) return NoResult;
  return NetLoop::Now() - start;
}
