// What a class reached in a quiz is said in five places. All say the same, whatever became of somebody's line.
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/results/QueltQuizReview.h"
#include "app/activity/results/PastSessions.h"
#include "app/activity/results/ScoreHost.h"
#include "app/activity/results/SessionExport.h"
#include "app/activity/screens/ScreenLists.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/blocks/pages/PageManager.h"
#include "app/network/hub/QueltSessions.h"
#include "engine/interface/graphics/Label.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/SavedTable.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// The person here leads. Each learner has a program of their own.
struct ClassResultTest : AmongLearnersTest {
  // One row of expectations. The numbers are kept as text because they are compared with table
  // cells and labels. Where the quiz is passed, all is 10 more than points, which is what the task
  // brings: cleo has 30 in the quiz and 40 altogether.
  struct Learner {
    std::string name;
    std::vector<std::string> does;
    std::string points, all, tasks, mark;  // points: in the quiz; all: also for its task
    std::unique_ptr<OtherDevice> device = {};
  };

  ClassResultTest() { PlainWorld::LetHost(backend.service, "tester"); }

  // Two questions to which "a" is right, and one that the trainer reads. 24 of the 40 points are enough.
  std::string MakeQuiz() {
    QuizDef def = QuizLibrary::Blank("Weather", QuizDef::Graded, "en");
    def.items.push_back(QuizLibrary::NewQuestion(def, "single", "s1"));
    def.items.push_back(QuizLibrary::NewQuestion(def, "text", "s1"));
    const char* asked[]{"What falls from clouds?", "What does a rainbow need beside the sun?", "What is fog made of?"};
    for (size_t i = 0; i < def.items.size(); ++i) {
      QuizItem& item = def.items[i];
      item.text.Set("en", asked[i]);
      if (item.type == "single")
        QuestionTypes::SetWords(item.data, "choices",
                                {QuestionTypes::Word("a", "en", "Rain", true), QuestionTypes::Word("b", "en", "Sun")});
    }
    // This answer gets its points only once somebody decides on it. It is worth as much as the two
    // choices together, so both of those right make 20 and still fall short of 24: nobody passes
    // before the decision.
    def.items[2].data = {{"check", "host"}};
    def.items[2].points = 20;
    const auto made = QueltQuizzes::Create(std::move(def));
    EXPECT_TRUE(Until([&] { return made.Done(); }));
    return made.Result().document ? made.Result().document->id : "";
  }

  static RoomPlayer* Find(const std::string& name) {
    const auto& all = Net::EveryoneNow();
    const auto found = std::ranges::find(all, name, &RoomPlayer::nickname);
    return found == all.end() ? nullptr : *found;
  }
  // The separator keeps the texts of neighbouring labels apart, so a search can't find words that
  // are half in one label and half in the next.
  static std::string WordsOf(const Node& node) {
    std::string words;
    for (const Label* label : node.AllBelow<Label>(false)) words += label->text() + "; ";
    return words;
  }
  // Rows of the trainer's desk with this name, and what they say.
  std::vector<std::string> Rows(const std::string& called) {
    std::vector<std::string> rows;
    for (const Box* box : stage.Find("QueltScoreHost").AllBelow<Box>(false)) {
      if (box->node().name.starts_with(called)) rows.push_back(WordsOf(box->node()));
    }
    return rows;
  }
  // Looks for the words anywhere in a row, not only for a name; the second test hands it a result
  // such as "10 / 40". The first row that has them wins, and "" means that there is none.
  static std::string RowOf(const std::vector<std::string>& rows, const std::string& name) {
    const auto row = std::ranges::find_if(rows, [&](const auto& one) { return one.find(name) != one.npos; });
    return row == rows.end() ? "" : *row;
  }
  // The whole space: a task that is done by passing the quiz, which a host starts.
  static std::string TaskOf(const std::string& quiz) {
    return R"({"objectives":{"name":"Weather","tasks":[{"id":"t1","title":{"en":"Pass the quiz"},)"
           R"("done":{"kind":"quiz","extra":"host","target":")" +
           quiz + "\"}}]}}";
  }
  // Goes the whole way from the service to the finished file, so it holds just what the service
  // knows at that moment. A session that can't be read gives "", and the caller's loop then tries
  // again.
  std::string Table() {
    const auto read = QueltCreatorApi::Get("Sessions/get/" + QueltSessions::Current());
    EXPECT_TRUE(Until([&] { return read.Done(); }));
    const std::optional<PastSession> past = PastSession::Read(read.Result().data);
    if (!past) return "";
    const auto written = SessionExport::Table(*past);
    EXPECT_TRUE(Until([&] { return written.Done(); }));
    return written.Result().text();
  }
};

TEST_F(ClassResultTest, IsTheSameOnCardsBoardRankingPageAndInTheFile) {
  const std::string quiz = MakeQuiz();
  Enter();
  // The learners get the same description of the space as the level below. Without it their
  // programs would know nothing of the task that passing the quiz fulfils.
  const std::string enter = "enter " + TaskOf(quiz);
  TP level = Level();
  level.Textes[0].properties = TaskOf(quiz);
  Furnish(level);
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  maker->node().Need<PageManager>();  // the others wait to hear which scripts run
  // Each way through the quiz is a case of its own. Anna gets everything wrong. Ben leaves the
  // quiz and the space after one question and goes on with the second: 10 + 10 + 20 = 40. Cleo
  // loses her connection and gets one choice wrong: 10 + 0 + 20 = 30, still above 24. Dora has no
  // trouble. Emil stops after his first 10 points.
  Learner learners[]{
      {"anna", {"quiz answer b", "quiz answer b", "quiz answer No idea"}, "0", "0", "0", "Not passed"},
      {"ben",
       {"quiz answer a", "quiz leave", "leave", enter, "quiz answer a", "quiz answer Clouds"},
       "40",
       "50",
       "1",
       "Passed"},
      {"cleo", {"quiz answer a", "drop", "quiz answer b", "quiz answer Clouds"}, "30", "40", "1", "Passed"},
      {"dora", {"quiz answer a", "quiz answer a", "quiz answer Clouds"}, "40", "50", "1", "Passed"},
      {"emil", {"quiz answer a", "quiz leave"}, "10", "10", "0", "Not finished"},
  };
  // All are told to enter before anybody is waited for, so the programs start side by side. The
  // answers are fetched in a second loop, before the next thing is asked of them.
  for (Learner& one : learners) {
    one.device = std::make_unique<OtherDevice>(backend.service, one.name, "42");
    one.device->Tell(enter);
  }
  for (Learner& one : learners) {
    ASSERT_TRUE(Until([&] { return one.device->Answered(); }, 90));
    one.device->Answer();
  }
  const auto launched = QueltQuizzes::Launch(quiz, {.led = true});
  ASSERT_TRUE(Until([&] { return launched.Done(); }));
  // The learners act one after another, each to the end of their list. A deed that finds no open
  // question is reported with the name and the deed.
  for (Learner& one : learners) {
    for (const std::string& deed : one.does)
      EXPECT_NE(one.device->Ask(deed, *this), "nothing is asked") << one.name << deed;
  }
  ASSERT_TRUE(Until([] { return QueltQuizReview::Pending().size() == 4; })) << "all but emil have written something";
  // Dora's choices are both right, yet her card must not show a final result while her text is
  // undecided.
  EXPECT_NE(learners[3].device->Ask("quiz card", *this).find("Waiting"), std::string::npos);
  // Goes through a copy, because deciding may change the list that Pending returns. Anna's text is
  // refused and the other three are accepted, which gives those 20 points each.
  for (const QuizReviewEntry& entry : std::vector(QueltQuizReview::Pending()))
    QueltQuizReview::Decide(entry, entry.who != "anna");

  ScoreHost::Open();
  std::string written;
  SavedTable table("");
  // A learner's line counts as right only if all five cells agree. The quiz has its own columns
  // beside the total, so a mistake in the task's points can be told from one in the quiz.
  const auto isInTable = [&](const Learner& one) {
    return table.Cell(one.name, "Points") == one.all && table.Cell(one.name, "Weather: points") == one.points &&
           table.Cell(one.name, "Weather: points in all") == "40" &&
           table.Cell(one.name, "Weather: result") == one.mark && table.Cell(one.name, "Tasks done") == one.tasks;
  };
  // Fetches the table anew about once a second, up to 20 times, and stops as soon as all the lines
  // are right. It doesn't fail by itself: the last table is kept and checked for each learner
  // below, where the message can show it. The ranking and the board are read after this wait
  // because they are looked at only once.
  for (int tries = 0; tries < 20 && !std::ranges::all_of(learners, isInTable); ++tries) {
    Until([] { return false; }, 1);  // what people did last may be on its way
    written = Table();
    table = SavedTable(written);
  }
  const auto ranking = ScreenLists::Get("leaderboard")->rows("points", 9);
  EXPECT_EQ(ranking.size(), std::size(learners)) << "the trainer isn't one of them";
  // Taken as text now, since the desk turns to the past sessions next and these rows needn't
  // outlive that.
  const std::vector<std::string> board = Rows("Player_");
  ScoreHost::Open("past");
  const std::string session = "Session_" + QueltSessions::Current();
  ASSERT_TRUE(Until([&] { return stage.Find("QueltScoreHost").Find(session); }));
  stage.Run(0.3);
  stage.Click(*stage.Find("QueltScoreHost").Find(session));
  ASSERT_TRUE(Until([&] { return !Rows("Person").empty(); }));
  stage.Run(0.3);
  const std::vector<std::string> page = Rows("Person");
  for (Learner& one : learners) {
    EXPECT_TRUE(isInTable(one)) << one.name << " in\n" << written;
    const auto place = std::ranges::find(ranking, one.name, &ScreenLists::Row::left);
    EXPECT_TRUE(place != ranking.end() && place->right == one.all) << one.name << " in the ranking";
    // Emil's line in the table and his place in the ranking are checked before this; only the
    // search for a final result is left out, as he has none.
    if (one.mark == "Not finished") continue;  // the others say how far emil is
    // The card comes from the learner's own program, the board and the page from the trainer's
    // desk. For cleo all three must say "30 / 40" and "Passed".
    const std::string result = one.points + " / 40", card = one.device->Ask("quiz card", *this);
    for (const std::string& words : {card, RowOf(board, one.name), RowOf(page, one.name)}) {
      EXPECT_NE(words.find(result), words.npos) << one.name << ": " << words;
      EXPECT_NE(words.find(one.mark), words.npos) << one.name << ": " << words;
    }
  }
}

// She has gone home, and the session is over: what she wrote can still be read.
TEST_F(ClassResultTest, CountsWhatIsDecidedAfterTheSession) {
  const std::string quiz = MakeQuiz();
  Enter();
  TP level = Level();
  level.Textes[0].properties = TaskOf(quiz);
  Furnish(level);
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  maker->node().Need<PageManager>();
  OtherDevice anna(backend.service, "anna", "42");
  anna.Ask("enter " + TaskOf(quiz), *this);
  const auto launched = QueltQuizzes::Launch(quiz, {.led = true});
  ASSERT_TRUE(Until([&] { return launched.Done(); }));
  // 10 points for "a", none for "b", and the text waits: 10 of 40 until somebody decides.
  for (const char* answer : {"a", "b", "Clouds"}) anna.Ask("quiz answer " + std::string(answer), *this);
  ASSERT_TRUE(Until([] { return QueltQuizReview::Pending().size() == 1; }));
  anna.Ask("leave", *this);
  // Kept because Current names another session as soon as this one is over, and the desk has to
  // find the old one.
  const std::string session = QueltSessions::Current();
  QueltScore::EndSession(true);
  ASSERT_TRUE(Until([&] { return QueltSessions::Current() != session; }));

  const auto says = [&](const char* words) { return !RowOf(Rows("Person"), words).empty(); };
  // The row is looked up again for the click, as the list may have been built anew while the stage
  // ran. A failed ASSERT in here leaves only the lambda; the test itself goes on.
  const auto open = [&] {
    ScoreHost::Open("past");
    ASSERT_TRUE(Until([&] { return stage.Find("QueltScoreHost").Find("Session_" + session); }));
    stage.Run(0.6);
    stage.Click(*stage.Find("QueltScoreHost").Find("Session_" + session));
  };
  open();
  ASSERT_TRUE(Until([&] { return says("10 / 40"); }));
  stage.Run(0.6);
  stage.Click("quiz.review.accept");
  // The page that is open has to change by itself, from 10 to 10 + 20 = 30, and the button goes
  // away with the decision.
  EXPECT_TRUE(Until([&] { return says("30 / 40"); }, 5));
  EXPECT_FALSE(stage.Has("quiz.review.accept"));
  stage.Run(2);
  // Opened afresh, the page can't just repeat what it had on screen; the 30 points must have been
  // kept with the session.
  ScoreHost::Close();
  stage.Run(1);
  open();
  EXPECT_TRUE(Until([&] { return says("30 / 40"); })) << "for everybody who leads";
}

}  // namespace
