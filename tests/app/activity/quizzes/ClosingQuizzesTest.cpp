// Quizzes that close while somebody is at them: by hand, with the session, or with the room.
#include "app/Start.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "base/data/Assets.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

struct ClosingQuizzes : testing::Test {
  Stage stage{StartQuelt};
  void Ask(const std::string& type) {
    QuizDef quiz = QuizLibrary::Blank("Water", QuizDef::Graded, "en");
    QuizItem item = Record::Read<QuizItem>(Assets::Read("questions/" + type + ".json").value_or("")).OrDefault();
    item.id = quiz.items[0].id;
    item.type = type;
    quiz.items[0] = std::move(item);
    QueltQuizzes::Preview(quiz, "", "en");
    stage.Run(1);
  }
};

TEST_F(ClosingQuizzes, EndNothingElseOnAPhone) {
  Screen::Set({1600, 720});
  AsPhone(stage);
  for (const Own<IQuestionType>& type : QuestionTypes::All()) {
    SCOPED_TRACE(type->Id());
    Ask(std::string(type->Id()));
    stage.Tap("QueltQuizCard/Card/Head/Close");
    stage.Run(0.5);
    EXPECT_FALSE(QuizPlayer::IsOpen());
  }
}

// A host begins a new session while somebody drags.
TEST_F(ClosingQuizzes, MayBeHeldByTheMouse) {
  constexpr std::pair<const char*, const char*> held[]{
      {"order", "Answer_1"}, {"words", "Grid"}, {"highlight", "Passage"}};
  for (const auto& [type, part] : held) {
    SCOPED_TRACE(type);
    Ask(type);
    const Vector2 at = Stage::Aim(*stage.Shown("QueltQuizCard").Find(part));
    stage.MoveMouse(at);
    stage.HoldMouse(true);
    stage.MoveMouse(at + Vector2{20, 20});
    QuizPlayer::Close();
    stage.MoveMouse(at + Vector2{60, 80});
    stage.HoldMouse(false);
    stage.Run(0.5);
    EXPECT_FALSE(QuizPlayer::IsOpen());
  }
}

}  // namespace
