/*
 * Tries the effects that answers carry, from plain arithmetic up to what is on screen. The fixture
 * fills the first question of a blank graded quiz with two answers: "a" takes 5 points and has a
 * reply, "b" gives 2. One test hands picked answers straight to QuizReactions; the others open a
 * preview of the quiz and look at the stage, after a second in which the question settles.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/reactions/QuizReactions.h"
#include "app/activity/results/QueltGauges.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

struct Reactions : testing::Test {
  Stage stage{StartQuelt};
  QuizDef quiz = QuizLibrary::Blank("Safety", QuizDef::Graded, "en");

  Reactions() {
    quiz.settings.shuffleAnswers = false;
    QuizWords words{QuestionTypes::Word("a", "en", "Run"), QuestionTypes::Word("b", "en", "Walk", true)};
    words[0].effects["points"] = -5;
    words[0].reply.Set("en", "Careful!");
    words[1].effects["points"] = 2;
    quiz.items[0].text.Set("en", "How do you leave?");
    QuestionTypes::SetWords(quiz.items[0].data, "choices", words);
  }
};

TEST_F(Reactions, CountWhatIsPickedOnce) {
  const QuizItem& item = quiz.items[0];
  // "a" is picked twice but counts once: -5 + 2 = -3, where counting it again would give -8. An
  // answer that isn't a list, like 7, adds up to nothing.
  EXPECT_EQ(QuizReactions::Sum(item, Json::array({"a", "b", "a"})), (ByName<float>{{"points", -3}}));
  EXPECT_TRUE(QuizReactions::Sum(item, 7).empty());
}

// Its author tries it out: the gauges show what would happen, until the next question.
TEST_F(Reactions, AreOnlyShownInAPreview) {
  std::vector<std::string> said;
  QuizReactions::Replied->Listen(
      Action<const std::string&>([&said](const std::string& words) { said.push_back(words); }));
  QueltQuizzes::Preview(quiz, "", "en");
  stage.Run(1);  // until a press is meant for this question
  const float before = QueltScore::Get("points");
  stage.Click("Answer_0");
  stage.Run(0.1);
  EXPECT_EQ(said.size(), 1u);
  EXPECT_NE(QueltGauges::Pending("points"), 0);
  EXPECT_EQ(QueltScore::Get("points"), before);
}

TEST_F(Reactions, StandBelowTheChoicesOfAnOffer) {
  quiz.items[0].type = "offer";
  QueltQuizzes::Preview(quiz, "", "en");
  stage.Run(1);
  const struct {
    const char *button, *effect;
  } cases[]{{"Answer_0", "5"}, {"Answer_1", "+2"}};
  // The loss is looked for as a bare "5", so the way its minus is written doesn't matter; the gain
  // must show its plus.
  for (const auto& [button, effect] : cases) {
    std::string text;
    for (const Label* label : stage.Find(button).AllBelow<Label>()) text += label->text();
    EXPECT_NE(text.find(QueltScore::Setup().Score("points")->Name()), std::string::npos) << text;
    EXPECT_NE(text.find(effect), std::string::npos) << text;
  }
}

}  // namespace
