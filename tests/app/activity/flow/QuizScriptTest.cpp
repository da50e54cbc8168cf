// Scripts that give people a quiz.
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/LearnersTest.h"

using namespace Quelt::Creator;

namespace {

PerRun<Event<>> crossed;  // the edge of an area

class CrossesTrigger final : public FeatureTrigger {
  void Hook() override { Hear(*crossed, &CrossesTrigger::OnCross); }
  void OnCross() { Fire(); }
};

struct QuizScriptTest : LearnersTest {};

TEST_F(QuizScriptTest, OpensForWhoCrossesItsAreaAsOftenAsTheyMayTakeIt) {
  QuizDef def = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
  def.settings.attempts = 2;
  def.items[0].text.Set("en", "Which one?");
  QuestionTypes::SetWords(def.items[0].data, "choices",
                          {QuestionTypes::Word("a", "en", "This", true), QuestionTypes::Word("b", "en", "That")});
  const auto made = QueltQuizzes::Create(std::move(def));
  ASSERT_TRUE(Until([&] { return made.Done(); }));
  const std::string quiz = made.Result().document->id;
  Enter();
  BlockCommandRegistry::Register<CrossesTrigger>("test_crosses");
  TestPage page;
  const Variable& after = page.Add("after", VariableType::Int);
  page.Run({Script(
      "test_crosses", {},
      {Block("quiz_start",
             {{"quiz", quiz}, {"audience", "User who triggered event"}, {"pacing", "Self paced"}, {"wait", "Wait"}}),
       CountUp("after")})});
  for (int time = 1; time <= 2; ++time) {
    (*crossed)();
    ASSERT_TRUE(Until([] { return QueltQuizzes::Playing(); })) << time;
    QueltQuizzes::Playing()->Finish();
    QuizPlayer::Close();
    EXPECT_TRUE(Until([&] { return after.Int() == time; })) << time;
  }
  (*crossed)();
  EXPECT_FALSE(Until([] { return QueltQuizzes::Playing(); }, 3));
  EXPECT_EQ(after.Int(), 2) << "what comes after it isn't given once more";
}

}  // namespace
