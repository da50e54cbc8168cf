/*
 * Checks the single choice question from its editor to its player. Each test starts from one quiz
 * whose only item has the answers Paris, Rome and Oslo, the first of them right. Editor tests type
 * and click, then read the quiz's own data back as a short string; player tests build the view
 * from a copy of the item and look at the sent answers and at how each button looks.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/activity/questions/QuestionEditor.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "engine/interface/controls/TextField.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

struct SingleChoices : testing::Test {
  // Stands first because members are built in the order of their declaration and the screen is
  // added to this stage.
  Stage stage{StartQuelt};
  Node& screen = stage.Add("Screen");
  std::shared_ptr<QuizDef> quiz = std::make_shared<QuizDef>();
  const IQuestionType& type = *QuestionTypes::Get("single");
  SingleChoices() {
    screen.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
    screen.Add<PointerTester>();
    QuizItem item;
    item.id = "q1";
    // The empty and the blank text are dropped before ids are given, so Rome is b and Oslo is c.
    type.FromRow(item, {"Paris", "", " ", "Rome", "Oslo"}, "en");
    quiz->items.push_back(std::move(item));
  }
  QuizItem& item() { return quiz->items[0]; }
  Node& Column() {
    Box& column = CreatorUI::Column(screen, "Column", 8);
    column.SetSize({900, 900});
    return column;
  }
  // The callback keeps a reference to the caller's list, so that list must outlive the returned
  // context.
  auto Asked(std::vector<Json>& answers) {
    auto play = Make<QuizPlayContext>();
    play->item = QuizItem(item());
    play->language = "en";
    play->Answer = [&](const Json& answer) { answers.push_back(answer); };
    return play;
  }
  // Writes each answer as id, plus or minus for right or wrong, text and a space, as in "a+Paris
  // b-Rome ". An answer without text still shows, as "d- ".
  std::string Texts() {
    std::string texts;
    for (const QuizWord& word : QuestionTypes::Words(item().data, "choices"))
      texts += word.Id() + (word.right ? "+" : "-") + word.text.In("en") + " ";
    return texts;
  }
};

TEST_F(SingleChoices, GradeWhateverComesAndCountOnlyWhatExists) {
  EXPECT_EQ(Texts(), "a+Paris b-Rome c-Oslo ");
  // Only a plain string with a known id names an answer. Anything else, even the right id inside a
  // list, is graded as one mistake and described by an empty text.
  struct {
    const char* answer;
    bool right;
    const char* text;
  } cases[] = {{R"("a")", true, "Paris"}, {R"("b")", false, "Rome"},  {"null", false, ""},
               {R"(["a"])", false, ""},   {R"({"a": 1})", false, ""}, {R"("")", false, ""}};
  std::vector<Json> answers;
  for (const auto& one : cases) {
    answers.push_back(Json::parse(one.answer));
    const QuizGrade grade = type.Grade(item(), answers.back());
    EXPECT_EQ(grade.right, one.right) << one.answer;
    EXPECT_EQ(grade.mistakes, one.right ? 0 : 1) << one.answer;
    EXPECT_EQ(type.Describe(item(), answers.back(), "en"), one.text) << one.answer;
  }
  // Every choice has a bar, also Oslo, which nobody picked. The null and the unknown z are counted
  // nowhere.
  const std::vector<QuizBar> chart = type.Summary(item(), {"a", "a", "b", nullptr, "z"}, "en");
  ASSERT_EQ(chart.size(), 3u);
  EXPECT_EQ(chart[0].value, 2);
  EXPECT_TRUE(chart[0].right);
  EXPECT_EQ(chart[1].value, 1);
}

TEST_F(SingleChoices, SayWhatIsNotFinished) {
  item().data = type.CreateDefault("en");
  EXPECT_TRUE(type.Validate(item()).empty());
  QuizWords one;
  one.push_back(QuestionTypes::Word("a", "en", "x"));
  QuestionTypes::SetWords(item().data, "choices", one);
  // A lone answer that is not right breaks two rules at once, and they are reported in this order.
  // The question can still be played; only data without any answers stops that.
  EXPECT_EQ(type.Validate(item()), (std::vector<std::string_view>{"quiz.check.twoAnswers", "quiz.check.oneRight"}));
  EXPECT_TRUE(type.CanBeAnswered(item()));
  item().data = Json::array();
  EXPECT_FALSE(type.CanBeAnswered(item()));
}

// Four answers: text, Enter, text, Enter.
TEST_F(SingleChoices, AreWrittenWithoutTheMouse) {
  item().data = type.CreateDefault("en");
  QuestionEditor::Make(Column(), quiz, "q1", "en", {});
  stage.Run(0.1);
  // Typing is started once only. From here on Enter alone has to carry the cursor to the next
  // field, or the later names would not land in rows of their own.
  screen.Below<TextField>()->StartTyping();
  for (const char* text : {"Paris", "Rome", "Oslo", "Bern"}) {
    stage.Type(text);
    stage.Press(Key::Enter);
    stage.Run(0.1);
  }
  // Only the beginning is compared, so a further empty row after the last Enter does no harm.
  EXPECT_TRUE(Texts().starts_with("a+Paris b-Rome c-Oslo d-Bern ")) << Texts();
}

TEST_F(SingleChoices, AnEmptyLastRowGoesOnceTheCursorIsElsewhere) {
  QuestionEditor::Make(Column(), quiz, "q1", "en", {});
  stage.Run(0.1);
  stage.Click("quiz.edit.addAnswer");
  stage.Run(0.1);
  ASSERT_EQ(Texts(), "a+Paris b-Rome c-Oslo d- ");
  // Whoever writes on meanwhile loses nothing.
  const Ref<TextField> first(screen.Below<TextField>());
  stage.Click(first->node());
  stage.Type(" or");
  stage.Run(0.1);
  EXPECT_EQ(Texts(), "a+Paris b-Rome c-Oslo ");
  ASSERT_TRUE(first && first->typing());
  stage.Type(" Lyon");
  stage.Click("quiz.edit.addAnswer");
  stage.Run(0.1);
  // The new row is e, since d was already given to the row that went away.
  EXPECT_EQ(Texts(), "a+Paris or Lyon b-Rome c-Oslo e- ");
}

// The field commits its text as the pointer goes down; the button must still be there when it is let go.
TEST_F(SingleChoices, AClickThatEndsTheTypingReachesItsButton) {
  QuestionEditor::Make(Column(), quiz, "q1", "en", {});
  stage.Run(0.1);
  screen.Below<TextField>()->StartTyping();
  stage.Type("!");
  stage.Click("quiz.edit.addAnswer");
  stage.Run(0.1);
  EXPECT_EQ(Texts(), "a+Paris! b-Rome c-Oslo d- ");
}

TEST_F(SingleChoices, AnswerOnceTheQuestionHasStoodForAMoment) {
  std::vector<Json> answers;
  // The wrong try at c comes from the state, so its button looks wrong before anything is pressed
  // in this view.
  const auto play = Asked(answers);
  (*play->state)["wrongPicks"] = Json::array({"c"});
  Node& column = Column();
  type.BuildPlayer(column, *play);
  stage.Click("Answer_0");  // the second half of a double click on the question before
  EXPECT_TRUE(answers.empty());
  // After this pause presses count, and the click on Rome below is sent.
  stage.Run(0.4);
  EXPECT_EQ(QuizLook::Of(*stage.Find("Answer_2").Get<QueltButton>()), QuizLook::Wrong);
  stage.Click("Answer_1");
  EXPECT_EQ(answers, std::vector<Json>{"b"});

  CreatorUI::Clear(column);
  stage.Frame();
  play->given = "b";
  play->reveal = play->showRight = true;
  type.BuildPlayer(column, *play);
  // Paris was right but not picked, Rome was picked and is wrong, and Oslo was neither. The
  // earlier wrong try at Oslo no longer marks it here.
  const QuizLook::State looks[] = {QuizLook::Missed, QuizLook::Wrong, QuizLook::Rest};
  for (size_t i = 0; i < 3; ++i)
    EXPECT_EQ(QuizLook::Of(*stage.Find("Answer_" + std::to_string(i)).Get<QueltButton>()), looks[i]) << i;
}

// It lights up at once, and goes out if the finger only moves the list.
TEST_F(SingleChoices, LookChosenOnlyIfTheyAre) {
  std::vector<Json> answers;
  const auto play = Asked(answers);
  CreatorUI::List list = CreatorUI::Scroll(screen, "List");
  // At 120 units the list is too low for its answers, so a moving finger can scroll it.
  list.view.node().Need<Box>().SetSize({900, 120});
  type.BuildPlayer(list.content, *play);
  stage.Run(1);
  const auto look = [&] { return QuizLook::Of(*stage.Find("Answer_0").Get<QueltButton>()); };
  const Vector2 at = stage.Reach("Answer_0");
  stage.Touch(at);
  EXPECT_EQ(look(), QuizLook::Selected);
  // Moving 50 units turns the press into a scroll. The button must let go of its look now, not
  // just when the finger lifts, and no answer may be sent.
  stage.Touch(at + Vector2{0, 50});
  EXPECT_EQ(look(), QuizLook::Rest);
  stage.LiftFinger();
  EXPECT_EQ(look(), QuizLook::Rest);
  EXPECT_TRUE(answers.empty());
}

// Its author has just added the last one.
TEST_F(SingleChoices, OfferNoAnswerThatIsStillBeingWritten) {
  QuizPlayContext play;
  play.item = QuizItem(item());
  play.language = "en";
  QuizWords words = QuestionTypes::Words(play.item.data, "choices");
  // This word has an id but no text, so the player builds buttons for the three others only.
  words.push_back({.id = "d"});
  QuestionTypes::SetWords(play.item.data, "choices", words);
  type.BuildPlayer(Column(), play);
  EXPECT_TRUE(stage.Has("Answer_2"));
  EXPECT_FALSE(stage.Has("Answer_3"));
}

TEST_F(SingleChoices, StandInPairsWhenTheyAreManyAndShort) {
  QuizPlayContext play;
  play.width = 600;
  auto rows = [&](size_t count, size_t length) {
    const std::vector<Node*> slots =
        QuestionTypes::AnswerSlots(screen, play, std::vector<std::string>(count, std::string(length, 'x')));
    // Answers in a pair share a parent node, so counting distinct nodes counts the rows: seven
    // answers in pairs make 4. When they do not pair, all slots are the same node and the count is
    // 1.
    return std::set<Node*>(slots.begin(), slots.end()).size();
  };
  // At a width of 600, 28 letters still fit beside another answer and 29 do not. Five answers stay
  // in one list however short they are. At 976 there is room for 64 letters, and six answers make
  // 3 pairs.
  EXPECT_EQ(rows(7, 28), 4u);
  EXPECT_EQ(rows(7, 29), 1u);
  EXPECT_EQ(rows(5, 3), 1u);
  play.width = 976;
  EXPECT_EQ(rows(6, 64), 3u);
}

}  // namespace
