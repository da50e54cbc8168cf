// Scripts that give people a quiz.
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/LastingScripts.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/SpaceScripts.h"

using namespace Quelt::Creator;

namespace {

// Takes the place of a real area: the test raises it by hand, and CrossesTrigger passes it on
// through Fire. So the script starts without a figure that has to walk anywhere.
PerRun<Event<>> areaCrossed;  // the edge of an area

class CrossesTrigger final : public FeatureTrigger {
  void Hook() override { Hear(*areaCrossed, &CrossesTrigger::OnCross); }
  void OnCross() { Fire(); }
};

struct QuizScriptTest : LearnersTest {};

// A quiz of one question. Its id, once it is kept; `here` goes on meanwhile.
template <class Here>
std::string MakeQuiz(Here& here, int attempts = 0) {
  // Gives the id, or "" if the quiz isn't kept before Until gives up. The id is what a quiz_start
  // block names, so callers make the quiz before they write their script.
  QuizDef def = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
  // 0 leaves the number of attempts as Blank has set it.
  if (attempts) def.settings.attempts = attempts;
  def.items[0].text.Set("en", "Which one?");
  QuestionTypes::SetWords(def.items[0].data, "choices",
                          {QuestionTypes::Word("a", "en", "This", true), QuestionTypes::Word("b", "en", "That")});
  const auto made = QueltQuizzes::Create(std::move(def));
  return here.Until([&] { return made.Done(); }) ? made.Result().document->id : "";
}

TEST_F(QuizScriptTest, OpensForWhoCrossesItsAreaAsOftenAsTheyMayTakeIt) {
  const std::string quiz = MakeQuiz(*this, 2);
  Enter();
  // The script below names "test_crosses", so the block has to be registered before the page runs.
  BlockCommandRegistry::Register<CrossesTrigger>("test_crosses");
  TestPage page;
  const Variable& after = page.Add("after", VariableType::Int);
  page.Run({Script(
      "test_crosses", {},
      {Block("quiz_start",
             {{"quiz", quiz}, {"audience", "User who triggered event"}, {"pacing", "Self paced"}, {"wait", "Wait"}}),
       CountUp("after")})});
  // Each round is one whole attempt: cross, play, finish, close. CountUp stands behind a
  // quiz_start that waits, so `after` moves to 1 and then 2, each time not before the quiz is
  // done.
  for (int time = 1; time <= 2; ++time) {
    (*areaCrossed)();
    ASSERT_TRUE(Until([] { return QueltQuizzes::Playing(); })) << time;
    QueltQuizzes::Playing()->Finish();
    QuizPlayer::Close();
    EXPECT_TRUE(Until([&] { return after.Int() == time; })) << time;
  }
  (*areaCrossed)();
  // Both attempts are used up by now. The short wait is meant to run out, as it gives a third quiz
  // the time to open if one were going to.
  EXPECT_FALSE(Until([] { return QueltQuizzes::Playing(); }, 3));
  EXPECT_EQ(after.Int(), 2) << "what comes after it isn't given once more";
}

// The other device has started the script that waits for the quiz of all. It dies meanwhile.
TEST(QuizScripts, GoOnAfterTheQuizThoughWhoStartedItHasGone) {
  OwnSpace space(ElementsTest::Level());
  const std::string quiz = MakeQuiz(space);
  // The script is kept before either device enters, since it has to run on the other one as well
  // as here.
  ASSERT_TRUE(SpaceScripts::Keep(
      space, {"after"},
      {Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", "12"}},
              {Block("quiz_start",
                     {{"quiz", quiz}, {"audience", "All users connected"}, {"pacing", "Self paced"}, {"wait", "Wait"}}),
               CountUp("after")})}));
  ASSERT_TRUE(space.Enter());
  OtherDevice other(space.service.address(), space.scene);
  const auto there = [&](const char* command) { return other.Ask(command, space); };
  ASSERT_EQ(there("enter"), "there");
  there("play");
  const auto after = [] { return SpaceScripts::Count("after"); };
  // The count has to read 0 before the first click, or the 1 at the end would prove nothing.
  ASSERT_TRUE(space.Until([&] { return after() == 0; }));
  // Clicks are repeated until a run shows up and stop from then on. The run's existence is the
  // sign that the script has started over there.
  ASSERT_TRUE(space.Until([&] {
    if (QueltQuizzes::Runs().empty()) there("click 12");  // its script may not listen yet
    return !QueltQuizzes::Runs().empty();
  }));
  const std::string run = QueltQuizzes::Runs()[0].run;
  const auto waiting = [] { return QueltCreatorNet::RoomInfoStartingWith(LastingScripts::Key).size(); };
  // One entry under LastingScripts::Key says that one script is waiting. Without it in the room,
  // nobody else could go on with the script once its device is dead.
  ASSERT_TRUE(space.Until([&] { return waiting() == 1; }, 10));
  space.Until([] { return false; }, 1.5);  // by then the room also knows what the script waits for
  other.Kill();
  space.Until([] { return false; }, 1);
  // The death of the device doesn't end the quiz, so the script still waits.
  EXPECT_EQ(after(), 0);
  // Whoever started the script is gone, so the count can rise only if somebody else carries it on
  // when the run ends.
  QueltQuizzes::Stop(run);
  EXPECT_TRUE(space.Until([&] { return after() == 1; }, 10));
}

// The script runs here and waits for both. The other one leaves without an answer.
TEST(QuizScripts, WaitForNobodyWhoHasLeft) {
  OwnSpace space(ElementsTest::Level());
  const std::string quiz = MakeQuiz(space);
  ASSERT_TRUE(SpaceScripts::Keep(
      space, {"after"},
      {Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", "12"}},
              {Block("quiz_start",
                     {{"quiz", quiz}, {"audience", "All users connected"}, {"pacing", "Self paced"}, {"wait", "Wait"}}),
               CountUp("after")})}));
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  OtherDevice other(space.service.address(), space.scene);
  ASSERT_EQ(other.Ask("enter", space), "there");
  other.Ask("play", space);
  const auto thing = [] { return SpaceVisit::Element("12").node().Get<WorldPointerListener>(); };
  // A click raised before the script listens would reach nobody. The listener itself may not be
  // there yet either, so it is looked for first.
  ASSERT_TRUE(space.Until([&] { return thing() && thing()->HasClick(); }));
  thing()->Clicked();
  ASSERT_TRUE(space.Until([] { return QueltQuizzes::Playing(); }));
  QueltQuizzes::Playing()->Finish();
  QuizPlayer::Close();
  // Time for a wrong count to show: this device has finished, but the other one hasn't, and the
  // script waits for both.
  space.Until([] { return false; }, 2);
  EXPECT_EQ(SpaceScripts::Count("after"), 0);
  // Nobody answers after this. The wait has to end because the other one no longer counts among
  // those it waits for.
  other.Tell("leave");
  EXPECT_TRUE(space.Until([] { return SpaceScripts::Count("after") == 1; }, 10));
}

}  // namespace
