/*
 * Checks question types that are answered by choosing: one or several choices, pictures, true or
 * false, polls and ratings. Most tests fill the fixture's item with a type name and JSON data,
 * then ask the matching question type to grade, describe, chart or import it. Two tests go through
 * the screen instead: they build the player on a canvas, click its buttons by name and collect
 * what the play context's Answer receives.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

// Use overwrites the one item of the test. A question type fetched earlier then works on the new
// data, because it is handed the item with each call.
struct Choosing : testing::Test {
  Stage stage{StartQuelt};
  QuizItem item;
  const IQuestionType& Use(const char* type, const char* data) {
    item.type = type;
    item.data = Json::parse(data);
    return *QuestionTypes::Get(type);
  }
  static std::string Chart(const IQuestionType& type, const QuizItem& item, const char* answers) {
    std::string text;
    for (const QuizBar& bar : type.Summary(item, Json::parse(answers).get<std::vector<Json>>(), "en"))
      text += bar.label + (bar.right ? "+" : "-") + std::to_string(static_cast<int>(bar.value)) + " ";
    return text;
  }
};

constexpr const char* Several = R"({"choices": [{"id": "a", "text": "Ice", "right": true},
    {"id": "b", "text": "Rivers", "right": true}, {"id": "c", "text": "Seas"}, {"id": "d", "text": "Salt"}]})";

TEST_F(Choosing, SeveralAnswersEarnAPart) {
  const IQuestionType& type = Use("multi", Several);
  // The score is right picks less wrong picks, divided by the number of right choices and held at
  // 0. With a and b right, picking a, b and c gives (2 - 1) / 2 = 0.5. Mistakes add missed choices
  // to wrong picks, so c and d make 2 + 2 = 4. A repeated id counts once, the unknown zz is a
  // wrong pick, and entries that are not text drop out.
  struct {
    const char* answer;
    bool right;
    float fraction;
    int mistakes;
  } cases[] = {{R"(["a", "b"])", true, 1, 0},
               {R"(["a"])", false, 0.5f, 1},
               {R"("a")", false, 0.5f, 1},
               {R"(["a", "a", "a"])", false, 0.5f, 1},
               {R"(["a", "c"])", false, 0, 2},
               {R"(["a", "b", "c"])", false, 0.5f, 1},
               {R"(["c", "d"])", false, 0, 4},
               {"[]", false, 0, 2},
               {R"(["a", "b", "zz"])", false, 0.5f, 1},
               {R"([{"a": 1}, null])", false, 0, 2}};
  for (const auto& one : cases) {
    const QuizGrade grade = type.Grade(item, Json::parse(one.answer));
    EXPECT_EQ(grade.right, one.right) << one.answer;
    EXPECT_FLOAT_EQ(grade.fraction, one.fraction) << one.answer;
    EXPECT_EQ(grade.mistakes, one.mistakes) << one.answer;
  }
  EXPECT_EQ(type.Describe(item, Json::parse(R"(["c", "a"])"), "en"), "Ice + Seas");
  // One device that names an answer twice is still one person.
  EXPECT_EQ(Chart(type, item, R"([["a", "a"], ["a", "c"], null])"), "Ice+2 Rivers+0 Seas-1 Salt-0 ");
  Json state = Json::object();
  dynamic_cast<const IKeepsRight&>(type).KeepRight(item, Json::parse(R"(["c", "a"])"), state);
  EXPECT_EQ(state["picked"], Json::parse(R"(["a"])"));
  // The first cell holds the right answers, split at the slash and trimmed. The next cells are
  // wrong ones, and a blank cell makes no choice.
  type.FromRow(item, {" Ice / Rivers", "Seas", " "}, "en");
  EXPECT_EQ(Chart(type, item, "[]"), "Ice+0 Rivers+0 Seas-0 ");
}

// Nobody could pick it.
TEST_F(Choosing, ARowThatWasLeftEmptyIsNoRightAnswer) {
  // b is marked right but has neither text nor picture. If it counted, a alone would earn a half
  // and not be right.
  const IQuestionType& type = Use("multi", R"({"choices": [{"id": "a", "text": "Ice", "right": true},
      {"id": "b", "right": true}, {"id": "c", "text": "Seas"}]})");
  EXPECT_TRUE(type.Grade(item, Json::parse(R"(["a"])")).right);
}

TEST_F(Choosing, SeveralAnswersAreConfirmed) {
  const IQuestionType& type = Use("multi", Several);
  Node& screen = stage.Add("Screen");
  screen.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  screen.Add<PointerTester>();
  Node& column = CreatorUI::Column(screen, "Column", 8).SetSize({900, 900});
  std::vector<Json> answers;
  auto play = Make<QuizPlayContext>();
  play->item = QuizItem(item);
  play->Answer = [&](const Json& answer) { answers.push_back(answer); };
  type.BuildPlayer(column, *play);
  stage.Run(0.4);
  stage.Click("Confirm");
  EXPECT_TRUE(answers.empty());  // nothing is picked
  // A second click takes a pick back, so Answer_2 ends up off. The names count from 0, which makes
  // the remaining Answer_1 the choice b.
  for (const char* name : {"Answer_2", "Answer_1", "Answer_2"}) stage.Click(name);
  CreatorUI::Clear(column);  // the card is built anew, and keeps the pick
  type.BuildPlayer(column, *play);
  stage.Run(0.4);
  EXPECT_EQ(QuizLook::Of(*stage.Find("Answer_1").Get<QueltButton>()), QuizLook::Selected);
  stage.Click("Confirm");
  EXPECT_EQ(answers, std::vector<Json>{Json::parse(R"(["b"])")});
}

TEST_F(Choosing, PicturesAnswerWithOneOrSeveral) {
  const IQuestionType& type =
      Use("picture", R"({"choices": [{"id": "a", "right": true}, {"id": "b", "text": "Sea"}]})");
  const std::pair<const char*, bool> cases[] = {
      {R"("a")", true}, {R"(["a"])", true}, {R"(["a", "b"])", false}, {"{}", false}};
  for (const auto& [answer, right] : cases) EXPECT_EQ(type.Grade(item, Json::parse(answer)).right, right) << answer;
  EXPECT_EQ(type.Describe(item, Json::parse(R"(["b", "a"])"), "en"), "A + Sea");
  EXPECT_EQ(type.Validate(item), std::vector<std::string_view>{"quiz.check.pictures"});
  // The second right choice turns this into a question with several answers, so a alone now earns
  // 1 / 2.
  Use("picture", R"({"choices": [{"id": "a", "right": true}, {"id": "b", "right": true}, {"id": "c"}]})");
  EXPECT_FLOAT_EQ(type.Grade(item, Json::parse(R"(["a"])")).fraction, 0.5f);
}

// Results name it by that letter, so it is the same wherever the picture is shown.
TEST_F(Choosing, APictureWithoutWordsKeepsItsLetter) {
  for (const char* kind : {"single", "multi", "picture"}) {
    const IQuestionType& type = Use(kind, R"({"choices": [{"id": "x", "picture": "x.png", "right": true},
        {"id": "y", "picture": "y.png"}, {"id": "z", "picture": "z.png", "text": "Sea"}]})");
    EXPECT_EQ(type.Describe(item, "y", "en"), "B") << kind;
    EXPECT_EQ(Chart(type, item, R"(["y", "z"])"), "A+0 B-1 Sea-1 ") << kind;
    const QuizWords words = QuestionTypes::Words(item.data, "choices");
    // The shown order is z, x, y. Looked up in the stored order these are places 2, 0 and 1, so
    // shuffling does not change a letter.
    EXPECT_EQ(QuestionTypes::Letters({words[2], words[0], words[1]}, words), (std::vector<int>{2, 0, 1})) << kind;
  }
}

TEST_F(Choosing, TrueOrFalse) {
  const IQuestionType& type = Use("truefalse", R"({"answer": false})");
  EXPECT_TRUE(type.Grade(item, false).right);
  // Grading wants a JSON boolean: the text "false" and the number 0 are wrong although the answer
  // is false.
  for (const Json& wrong : {Json(true), Json("false"), Json(0), Json()}) EXPECT_FALSE(type.Grade(item, wrong).right);
  // The live chart gets its answers as texts.
  EXPECT_EQ(Chart(type, item, R"([true, false, "False", "true", "maybe", 1])"), "True-2 False+2 ");
  EXPECT_EQ(dynamic_cast<const IShowsRight&>(type).RightWords(item, "fr"), "Faux");
  // Spaces and case do not matter, and the French word is understood in an English row. An empty
  // cell and "2" both come out as true.
  const std::pair<const char*, bool> cells[] = {
      {" FAUX ", false}, {"0", false}, {"No", false}, {"", true}, {"2", true}};
  for (const auto& [cell, truth] : cells) {
    type.FromRow(item, {cell}, "en");
    EXPECT_EQ(type.Grade(item, true).right, truth) << cell;
  }
}

TEST_F(Choosing, OpinionsAreNeverWrong) {
  const IQuestionType& poll = Use("poll", R"({"choices": [{"id": "a", "text": "Yes"}, {"id": "b", "text": "No"}]})");
  EXPECT_TRUE(poll.Grade(item, "zz").right);
  EXPECT_EQ(Chart(poll, item, R"(["a", "a", "zz", null])"), "Yes-2 No-0 ");
  const std::pair<const char*, bool> kinds[] = {
      {"graded", false}, {"practice", false}, {"poll", true}, {"survey", true}};
  for (const auto& [kind, offered] : kinds) {
    EXPECT_EQ(poll.OfferedIn(kind), offered) << kind;
    EXPECT_TRUE(QuestionTypes::Get("multi")->OfferedIn(kind)) << kind;
    EXPECT_EQ(QuestionTypes::Get("single")->OfferedIn(kind), std::string_view(kind) != "poll") << kind;
  }
  // A max of 2 is raised to 3, hence three bars. The number 3 and the text "3" are counted
  // together, while 4, 0, -1 and null fall outside the scale.
  const IQuestionType& rating = Use("rating", R"({"max": 2, "style": "faces"})");
  EXPECT_EQ(Chart(rating, item, R"([1, 3, "3", 4, 0, -1, null])"), "1-1 2-0 3-2 ");
  EXPECT_EQ(rating.Describe(item, 2, "en"), "2 / 3");
}

TEST_F(Choosing, ADoubleClickOnOneQuestionRatesNotTheNext) {
  const IQuestionType& type = Use("rating", R"({"max": 5, "style": "stars"})");
  Node& screen = stage.Add("Screen");
  screen.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  screen.Add<PointerTester>();
  std::vector<Json> answers;
  auto play = Make<QuizPlayContext>();
  play->item = QuizItem(item);
  play->Answer = [&](const Json& answer) { answers.push_back(answer); };
  type.BuildPlayer(CreatorUI::Column(screen, "Column", 8).SetSize({900, 900}), *play);
  // This click comes straight after the build, as the second half of a double click would, and is
  // ignored. Once 0.4 seconds have passed, the same button sends 4, since its name counts from 0.
  stage.Click("Answer_3");
  EXPECT_TRUE(answers.empty());
  stage.Run(0.4);
  stage.Click("Answer_3");
  EXPECT_EQ(answers, std::vector<Json>{4});
}

}  // namespace
