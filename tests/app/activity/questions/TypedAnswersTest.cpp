/*
 * Checks how answers that people type are read and graded: as numbers, as free text and by
 * keywords. Most tests put a kind of question and its JSON data into one shared item, then grade
 * answers, chart them or look for unfinished parts. The last two build real fields on a stage, one
 * for authors and one for players, and type into them. There the interface has to be built and the
 * stage has to run before a field takes keys.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/activity/questions/QuestionEditor.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/number/TypedNumber.h"
#include "app/activity/questions/text/FreeText.h"
#include "engine/interface/controls/TextField.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

struct TypedAnswers : testing::Test {
  Stage stage{StartQuelt};
  QuizItem item;
  // Replaces both the type and the data of the shared item, so nothing of an earlier case is left
  // when the returned type grades it.
  const IQuestionType& Use(const char* type, const char* data) {
    item.type = type;
    item.data = Json::parse(data);
    return *QuestionTypes::Get(type);
  }
};

// The result lists the possible readings, the likelier first, and is empty for what is no number.
// One separator before exactly three digits is ambiguous: "1,000" gives 1000, then 1. "0,125" has
// one reading, as no group starts with a lone zero. Where both separators occur, the last is the
// decimal one: "1.000,5" is 1000.5.
TEST(TypedNumbers, AreReadAsPeopleWriteThem) {
  struct {
    const char* text;
    std::vector<double> values;
  } cases[] = {
      {"3,5", {3.5}},
      {" 12 cm", {12}},
      {"5 m2", {5}},
      {".5", {0.5}},
      {"5.", {5}},
      {"−4", {-4}},
      {"-0.25", {-0.25}},
      {"1 000", {1000}},
      {"1 000,5 kg", {1000.5}},
      {"1,000.5", {1000.5}},
      {"1.000,5", {1000.5}},
      {"1,000", {1000, 1}},
      {"1.000", {1, 1000}},
      {"1,000,000", {1000000}},
      {"0,125", {0.125}},
      {"1’000", {1000}},
      {"2e3", {2000}},
      {"299,792,458", {299792458}},
      {"3 to 4", {}},
      {"3-4", {}},
      {"1/2", {}},
      {"3 × 10^8", {}},
      {"90 km/h", {90}},
      {"--1", {}},
      {"-", {}},
      {"", {}},
      {"ten", {}},
      {"1,00,0", {}},
  };
  for (const auto& one : cases) EXPECT_EQ(ReadTypedNumber(one.text), one.values) << one.text;
  // In French the comma is first of all a decimal one, so the same two readings change places.
  EXPECT_EQ(ReadTypedNumber("1,000", "fr"), (std::vector<double>{1, 1000}));
}

TEST_F(TypedAnswers, ANumberIsRightWithinItsMargin) {
  struct {
    const char *data, *answer;
    bool right;
  } cases[] = {
      {R"({"value": 3.5})", "3,50 m", true},
      {R"({"value": 3.5})", "3.6", false},
      {R"({"value": 1000})", "1,000", true},
      {R"({"value": 1})", "1,000", true},
      {R"({"value": 100, "margin": -5})", "95", true},
      {R"({"value": 100, "margin": 5})", "94.9", false},
      {R"({"value": 0.1, "margin": 0.2})", "0.3", true},
      {R"({"value": 299792458})", "299792440", false},
      {R"({"value": 0.000002})", "0", false},
  };
  // One fitting reading is enough: "1,000" is right for 1000 and for 1. A margin of -5 works like
  // 5, so 95 passes for 100. As floats, 299792458 and 299792440 would both become 299792448;
  // telling them apart takes doubles.
  for (const auto& one : cases)
    EXPECT_EQ(Use("number", one.data).Grade(item, one.answer).right, one.right) << one.data << one.answer;
  const IQuestionType& type = Use("number", R"({"value": 12.5, "margin": 0.5, "unit": "cm"})");
  // An answer has to be the typed text; an object that holds the right value earns nothing.
  EXPECT_FALSE(type.Grade(item, Json::parse(R"({"value": 12.5})")).right);
  EXPECT_EQ(dynamic_cast<const IShowsRight&>(type).RightWords(item, "fr"), "12,5 (± 0,5) cm");
  // Answers are counted by the number they stand for: "12.5" and "12,50 cm" share a bar of 2, "7"
  // has its own, and "?" and null have none.
  const std::vector<QuizBar> chart = type.Summary(item, {"7", "12.5", "12,50 cm", "?", nullptr}, "en");
  ASSERT_EQ(chart.size(), 2u);
  EXPECT_EQ(chart[0].label, "12.5");
  EXPECT_EQ(chart[0].value, 2);
  EXPECT_TRUE(chart[0].right);
}

TEST_F(TypedAnswers, AcceptedTextsForgiveWhatMakesNoDifference) {
  // Case, accents and punctuation don't count, but further words do: "Paris, France" is wrong. A
  // slash parts two accepted texts, and the whole stays accepted too, so both "km" and "km/h" fit.
  // An accepted "?" still differs from "!", although both are nothing but punctuation.
  struct {
    const char *accepted, *answer;
    bool right;
  } cases[] = {{"Paris / Lutèce", "Paris !", true},
               {"Paris / Lutèce", " lutece.", true},
               {"Paris / Lutèce", "Paris, France", false},
               {"Paris", "", false},
               {"l'eau", "L’eau", true},
               {"cœur", "coeur", true},
               {"km/h", "km/h", true},
               {"km/h", "km", true},
               {"?", " ? ", true},
               {"?", "!", false}};
  for (const auto& one : cases) {
    // Starts from empty data, so that the text accepted in the round before is gone.
    Use("text", "{}");
    item.data["accepted"]["fr"] = one.accepted;
    EXPECT_EQ(QuestionTypes::Get("text")->Grade(item, one.answer).right, one.right) << one.accepted << one.answer;
  }
  const IQuestionType& type = Use("text", R"({"accepted": {"en": "Paris"}})");
  const std::vector<QuizBar> chart = type.Summary(item, {"Lyon", "Paris", "paris."}, "en");
  ASSERT_EQ(chart.size(), 2u);
  EXPECT_EQ(chart[0].label, "Paris");
  EXPECT_TRUE(chart[0].right);
}

TEST_F(TypedAnswers, KeywordsEarnAPart) {
  const IQuestionType& type = Use("text", R"({"check": "keywords", "need": 2, "groups": [
      {"words": {"en": "photo*"}}, 7, {"words": {"en": "carbon dioxide, CO2"}}, {"words": {"fr": "lumière"}}]})");
  // Two groups are needed, so one hit earns 1 / 2. The 7 among the groups is passed over. "photo*"
  // fits the start of a word, not "telephoto"; "carbon dioxide" needs its words in that order.
  // Groups in different languages add up: "La lumiere, co2" hits two.
  const std::pair<const char*, int> cases[] = {{"Photosynthesis", 1},
                                               {"telephoto", 0},
                                               {"Carbon-dioxide!", 1},
                                               {"dioxide of carbon", 0},
                                               {"La lumiere, co2", 2}};
  for (const auto& [answer, hits] : cases) {
    const QuizGrade grade = type.Grade(item, answer);
    EXPECT_EQ(grade.right, hits == 2) << answer;
    EXPECT_FLOAT_EQ(grade.fraction, static_cast<float>(hits) / 2) << answer;
  }
}

TEST_F(TypedAnswers, AGroupWithoutWordsIsNotFinished) {
  // Without "need", the group that has no words stands in the way; with 1 needed, the group with
  // "sun" is enough. No groups at all is unfinished too.
  const std::pair<const char*, bool> cases[] = {
      {R"({"check": "keywords", "groups": [{"words": {"en": "sun"}}, {"words": {}}]})", false},
      {R"({"check": "keywords", "need": 1, "groups": [{"words": {"en": "sun"}}, {"words": {}}]})", true},
      {R"({"check": "keywords"})", false}};
  for (const auto& [data, finished] : cases) {
    const IQuestionType& type = Use("text", data);
    EXPECT_EQ(type.Validate(item).empty(), finished) << data;
  }
}

TEST_F(TypedAnswers, TheRightNumberIsStoredAsItIsWritten) {
  Node& screen = stage.Add("Screen");
  screen.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  auto quiz = std::make_shared<QuizDef>();
  Use("number", R"({"value": 7})");
  item.id = "q1";
  // The quiz gets its own copy, and that copy is what the editor changes and the checks read.
  quiz->items.push_back(QuizItem(item));
  QuestionEditor::Make(CreatorUI::Column(screen, "Column", 8).SetSize({900, 900}), quiz, "q1", "en", {});
  stage.Run(0.1);
  TextField& field = *screen.Below<TextField>();
  // The cases share one field and build on each other: "ten" is no number, so the 1250 of the case
  // before stays. An emptied field means 0.
  const std::tuple<const char*, double, const char*> cases[] = {
      {"1,250", 1250, "1250"}, {"ten", 1250, "1250"}, {"1.6e-19", 1.6e-19, "1.6E-19"}, {"", 0, "0"}};
  for (const auto& [typed, value, shown] : cases) {
    field.StartTyping();
    field.SelectAll();
    field.EraseBack();
    field.Insert(typed);
    field.StopTyping();
    // The value comes back with the precision of a float; 1.6e-19 as a double would not be equal
    // to it.
    EXPECT_EQ(NumberOf(quiz->items[0].data, "value"), static_cast<float>(value)) << typed;
    EXPECT_EQ(field.text(), shown) << typed;
  }
}

TEST_F(TypedAnswers, EnterSendsOnceTheTextIsLongEnough) {
  const IQuestionType& type = Use("text", R"({"check": "none", "minLetters": 5})");
  Node& screen = stage.Add("Screen");
  screen.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  screen.Add<PointerTester>();
  // Declared before play, whose callback refers to it, so that it outlives that callback.
  std::vector<Json> answers;
  auto play = Make<QuizPlayContext>();
  play->item = QuizItem(item);
  play->Answer = [&](const Json& answer) { answers.push_back(answer); };
  type.BuildPlayer(CreatorUI::Column(screen, "Column", 8).SetSize({900, 900}), *play);
  stage.Run(0.4);
  // Only 4 letters once the blanks around them are dropped, so Enter sends nothing. The text stays
  // in the field, and the "y" is added to it.
  stage.Type(" rain ");
  stage.Press(Key::Enter);
  EXPECT_TRUE(answers.empty());
  screen.Below<TextField>()->StartTyping();
  stage.Type("y");
  stage.Press(Key::Enter);
  EXPECT_EQ(answers, std::vector<Json>{"rain y"});
}

}  // namespace
