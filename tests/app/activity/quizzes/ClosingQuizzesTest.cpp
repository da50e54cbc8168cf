// Quizzes in which somebody is: they close by hand, with the session or with the room, and keys answer them.
#include "app/Start.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "base/data/Assets.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

struct ClosingQuizzes : testing::Test {
  Stage stage{StartQuelt};
  // Opens a preview with a single question, read from the asset of its type; without that asset it
  // would be a default one. The run of a second lets the card come up before a test touches it.
  void Ask(const std::string& type, const char* style = nullptr) {
    QuizDef quiz = QuizLibrary::Blank("Water", QuizDef::Graded, "en");
    QuizItem item = Record::Read<QuizItem>(Assets::Read("questions/" + type + ".json").value_or("")).OrDefault();
    // Taken over before the blank question is overwritten below.
    item.id = quiz.items[0].id;
    item.type = type;
    if (style) item.data["style"] = style;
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
    // The preview has to be closed in each round, as the next type opens its own.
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
    // Worked out while the card is there; the mouse still moves around this point after it has
    // closed.
    const Vector2 at = Stage::Aim(*stage.Shown("QueltQuizCard").Find(part));
    stage.MoveMouse(at);
    stage.HoldMouse(true);
    stage.MoveMouse(at + Vector2{20, 20});
    // Closes in the middle of the drag: the move and the release that follow reach a grid or row
    // that is no longer in play.
    QuizPlayer::Close();
    stage.MoveMouse(at + Vector2{60, 80});
    stage.HoldMouse(false);
    stage.Run(0.5);
    EXPECT_FALSE(QuizPlayer::IsOpen());
  }
}

// The number that stands beside a row is its key, also after rows have changed places.
TEST_F(ClosingQuizzes, KeysActOnWhatStandsBesideTheirNumber) {
  Ask("order");
  stage.Run(1);
  const auto words = [&](int row) {
    return stage.Shown("Answer_" + std::to_string(row)).AllBelow<Label>(false).back()->text();
  };
  // The first key picks a row, the second the row to change places with.
  const auto swap = [&](Key one, Key other) {
    for (const Key key : {one, other}) {
      stage.Press(key);
      stage.Run(0.3);
    }
  };
  const std::string first = words(0), second = words(1), third = words(2);
  swap(Key::Digit1, Key::Digit3);
  EXPECT_EQ(words(0), third);
  swap(Key::Digit1, Key::Digit2);
  // Rows 1 and 3 gave third, second, first; now rows 1 and 2 of that order change, not those of
  // the beginning.
  EXPECT_EQ(words(0) + words(1) + words(2), second + third + first);

  for (const char* look : {"numbers", "stars", "faces"}) {
    SCOPED_TRACE(look);
    Ask("rating", look);
    stage.Run(1);
    stage.Press(Key::Digit2);
    stage.Run(0.5);
    // One press answers at once, also where stars or faces stand instead of numbers.
    EXPECT_EQ(QueltQuizzes::Playing()->answers.size(), 1u);
  }
}

}  // namespace
