/*
 * Checks question types that are answered by marking, pairing, setting or combining things, both
 * by grading JSON directly and through the player on screen. Use fills the fixture's item and has
 * to come before Play, which copies that item into a new context and builds the player from it.
 * Clicks and drags then change the context's state, and an answer that is confirmed or complete
 * lands in the fixture's list.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/activity/questions/QuestionEditor.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/activity/questions/highlight/HighlightText.h"
#include "app/activity/questions/sliders/StopTrack.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

// Highlights, keys and locks, sliders and offers: what answers are worth, and that they can be given.
struct Marking : testing::Test {
  Stage stage{StartQuelt};
  Node& screen = stage.Add("Screen");
  QuizItem item;
  std::vector<Json> answers;
  // Kept in the fixture because the player still works with this context after Play has returned,
  // and the tests read its state.
  Own<QuizPlayContext> play;
  Marking() {
    screen.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
    screen.Add<PointerTester>();
  }
  const IQuestionType& Use(const char* type, const std::string& data) {
    item.id = "q1";
    item.type = type;
    item.data = Json::parse(data);
    return *QuestionTypes::Get(type);
  }
  void Play(const IQuestionType& type) {
    play = Make<QuizPlayContext>();
    play->item = QuizItem(item);
    play->language = "en";
    play->Answer = [this](const Json& answer) { answers.push_back(answer); };
    type.BuildPlayer(CreatorUI::Column(screen, "Column", 8).SetSize({900, 900}), *play);
    stage.Run(0.4);
  }
  struct Case {
    const char* answer;
    bool right;
    float fraction;
    int mistakes;
  };
  void Check(const IQuestionType& type, std::initializer_list<Case> cases) {
    for (const Case& one : cases) {
      const QuizGrade grade = type.Grade(item, Json::parse(one.answer));
      EXPECT_EQ(grade.right, one.right) << one.answer;
      EXPECT_FLOAT_EQ(grade.fraction, one.fraction) << one.answer;
      EXPECT_EQ(grade.mistakes, one.mistakes) << one.answer;
    }
  }
};

TEST_F(Marking, TextsAreCutIntoWordsAndPlaces) {
  // Writes out how tokens join: a slash before one that starts a new line, a plus before one glued
  // to its neighbour, otherwise a space. The number behind a token is the bracketed place it
  // belongs to.
  auto cut = [](const char* passage) {
    std::string text;
    for (const HighlightText::Token& token : HighlightText::Parse(passage)) {
      text += token.lineBreak ? "/" : token.glued ? "+" : " ";
      text += token.text + (token.part < 0 ? "" : std::to_string(token.part));
    }
    return text;
  };
  EXPECT_EQ(cut("The [brown  fox]."), " The brown0 fox0+.");
  EXPECT_EQ(cut("a\n \n\nb"), " a/b");
  // The inner bracket opens a place of its own and the first closing one ends it, so c belongs to
  // none. In the next check the empty brackets use up number 0, and the unclosed bracket runs to
  // the end of the text.
  EXPECT_EQ(cut("[a [b] c]"), " a0 b1 c");
  EXPECT_EQ(cut("[] [fox"), " fox1");
}

TEST_F(Marking, HighlightsEarnAPartAndStraysCost) {
  // 0 The, 1 quick, 2 brown, 3 fox, 4 jumps, 5 over, 6 the, 7 lazy, 8 the full stop, 9 dog
  const IQuestionType& type =
      Use("highlight", R"({"passage": {"en": "The [quick brown] fox jumps over the [lazy]. dog"}})");
  // A place counts when it is marked in full, and each of the two is worth a half, so word 1 alone
  // earns nothing. Neighbouring stray words make one mistake, which costs a quarter here: 1, 2, 3,
  // 4 gives 0.5 - 0.25 = 0.25, with the missed "lazy" as the second mistake. Words 0, 3 and 5 lie
  // apart and make three mistakes, plus two for the missed places. Numbers outside the text and
  // entries of other kinds are ignored.
  Check(type, {{R"({"lang": "en", "on": [1, 2, 7]})", true, 1, 0},
               {R"({"lang": "en", "on": [1, 2, 7, 8]})", true, 1, 0},  // the pen has touched the full stop
               {R"({"lang": "en", "on": [1, 2, 7, 4]})", false, 0.75f, 1},
               {R"({"lang": "en", "on": [1, 2, 3, 4]})", false, 0.25f, 2},
               {R"({"lang": "en", "on": [1]})", false, 0, 2},
               {R"({"on": [0, 3, 5, -1, 99, "x", {}]})", false, 0, 5},
               {"7", false, 0, 2}});
  const Json answer = Json::parse(R"({"lang": "en", "on": [1, 2, 7]})");
  EXPECT_EQ(type.Describe(item, answer, "en"), "quick brown | lazy");
  const std::vector<QuizBar> chart = type.Summary(item, {answer, Json::parse(R"({"on": [7]})"), Json()}, "en");
  ASSERT_EQ(chart.size(), 2u);
  EXPECT_EQ(chart[0].value, 1);
  EXPECT_EQ(chart[1].value, 2);
  EXPECT_TRUE(type.Validate(item).empty());
  Use("highlight", R"({"passage": {"en": "No place", "fr": " "}})");
  EXPECT_EQ(type.Validate(item), std::vector<std::string_view>{"quiz.check.highlight"});
}

TEST_F(Marking, HighlightsAreMadeWithThePen) {
  const IQuestionType& type = Use("highlight", R"({"passage": {"en": "<b>Aaaaaaaaaaaa [bbbbbbbbbbbb] cccccccccccc"}})");
  Play(type);
  ::Label& text = *stage.Find("Passage").Below<::Label>();
  EXPECT_NE(text.layout().text().find("<"), std::string::npos);  // nobody's text is markup
  const Rect box = text.box().rect();
  const Vector2 middle = stage.Reach(text.node());
  // Walks along the last line of the text in steps of 4 until the link there carries the index,
  // then turns that spot into an offset from the middle of the box. The added 8 leads from the
  // word's edge into the word.
  auto word = [&](int index) {
    for (float x = box.x; x < box.x + box.width; x += 4) {
      const std::string* link = text.LinkAt({x, box.y + box.height - 14});
      if (link && *link == std::to_string(index)) return middle + Vector2{x + 8 - (box.x + box.width / 2), 0};
    }
    ADD_FAILURE() << index;
    return middle;
  };
  stage.Drag(word(0), word(2));
  EXPECT_EQ((*play->state)["on"], Json::parse("[0, 1, 2]"));
  // A stroke that starts on a marked word erases, and this one stays inside word 0. The click that
  // follows takes word 2 back, which leaves 1.
  stage.Drag(word(0), word(0) + Vector2{4, 0});  // wipes it away again
  stage.ClickAt(word(2));
  stage.Click("Confirm");
  EXPECT_EQ(answers, std::vector<Json>{Json::parse(R"({"lang": "en", "on": [1]})")});
}

constexpr const char* Keys = R"({"instant": true,
  "keys": [{"id": "k1", "text": {"en": "Red"}}, {"id": "k2", "text": {"en": "Blue"}}, {"id": "k3", "text": {"en": "Green"}}],
  "locks": [{"id": "l1", "text": {"en": "Door"}, "group": "k1"}, {"id": "l2", "text": {"en": "Gate"}, "group": "k2"},
            {"id": "l3", "text": {"en": "Box"}, "group": "k3"}]})";

TEST_F(Marking, KeysAreWorthLessAfterWrongTries) {
  const IQuestionType& type = Use("keys", Keys);
  // Each wrong try costs 0.2, so two leave 0.6, and a negative count is taken as 0. In the third
  // case l2 has the wrong key and l3 has none: one lock of three is right, with two mistakes. The
  // unknown lock zz is ignored.
  Check(type, {{R"({"pairs": {"l1": "k1", "l2": "k2", "l3": "k3"}, "mistakes": 2})", true, 0.6f, 2},
               {R"({"pairs": {"l1": "k1", "l2": "k2", "l3": "k3"}, "mistakes": -3})", true, 1, 0},
               {R"({"pairs": {"l1": "k1", "l2": "k1", "zz": "k3"}})", false, 1 / 3.0f, 2},
               {R"({"pairs": ["k1"]})", false, 0, 3},
               {"null", false, 0, 3}});
  const Json answer = Json::parse(R"({"pairs": {"l1": "k1"}})");
  EXPECT_EQ(type.Describe(item, answer, "en"), "Door > Red · Gate >  · Box > ");
  EXPECT_EQ(dynamic_cast<const IShowsRight&>(type).RightWords(item, "en"), "Red  ·  Blue  ·  Green");
  EXPECT_TRUE(type.Validate(item).empty());
  item.data["locks"][1]["group"] = "k1";
  EXPECT_EQ(type.Validate(item), std::vector<std::string_view>{"quiz.check.keys.reuse"});
  EXPECT_FALSE(type.CanBeAnswered(item));  // the key is gone once it has opened the first lock
  item.data["reuse"] = true;
  EXPECT_TRUE(type.CanBeAnswered(item));
}

TEST_F(Marking, KeysOpenTheirLocksAtOnce) {
  Play(Use("keys", Keys));
  // k2 does not fit the first lock, which is the one mistake, but it stays in hand and opens the
  // second lock with the next click.
  for (const char* press : {"Key_k2", "Answer_0", "Answer_1", "Key_k1", "Answer_0", "Key_k3"}) stage.Click(press);
  EXPECT_TRUE(answers.empty());
  stage.Click("Answer_2");
  EXPECT_EQ(answers,
            std::vector<Json>{Json::parse(R"({"pairs": {"l2": "k2", "l1": "k1", "l3": "k3"}, "mistakes": 1})")});
}

TEST_F(Marking, KeysMoveUntilTheAnswerIsConfirmed) {
  const IQuestionType& type = Use("keys", Keys);
  item.data["instant"] = false;
  Play(type);
  // Without reuse a key can be in one lock at a time, so k1 moves from the first to the second.
  // Two locks are then empty, and Confirm sends nothing.
  for (const char* press : {"Key_k1", "Answer_0", "Key_k1", "Answer_1", "Confirm"}) stage.Click(press);
  EXPECT_EQ((*play->state)["pairs"], Json::parse(R"({"l2": "k1"})"));
  EXPECT_TRUE(answers.empty());
  for (const char* press : {"Answer_1", "Key_k3", "Answer_0", "Key_k2", "Answer_1", "Key_k1", "Answer_2", "Confirm"})
    stage.Click(press);
  ASSERT_EQ(answers.size(), 1u);
  // The pairs are wrong and are sent all the same, now that each lock has a key.
  EXPECT_EQ(answers[0]["pairs"], Json::parse(R"({"l1": "k3", "l2": "k2", "l3": "k1"})"));
}

TEST_F(Marking, ANewLockHasTheKeyThatItShows) {
  auto quiz = std::make_shared<QuizDef>();
  Use("keys", R"({"keys": [{"id": "k1"}, {"id": "k2"}], "locks": [{"id": "l1", "group": "k1"}]})");
  quiz->items.push_back(QuizItem(item));
  QuestionEditor::Make(CreatorUI::Column(screen, "Column", 8).SetSize({900, 900}), quiz, "q1", "en", {});
  stage.Run(0.1);
  stage.Click("quiz.keys.addLock");
  stage.Run(0.1);
  const QuizWords locks = QuestionTypes::Words(quiz->items[0].data, "locks");
  ASSERT_EQ(locks.size(), 2u);
  // The first lock has taken k1, so the new one gets the key that is still free.
  EXPECT_EQ(locks[1].group, "k2");
}

constexpr const char* Sliders = R"({"sliders": [
  {"id": "s1", "title": {"en": "Heat"}, "steps": [{"label": {"en": "low"}, "right": true}, {"label": {"en": "high"}}]},
  {"id": "s2", "title": {"en": "Time"}, "steps": [{"label": {"en": "short"}}, {"label": {"en": "long"}, "right": true}]}]})";

TEST_F(Marking, SlidersCountOneByOne) {
  const IQuestionType& type = Use("sliders", Sliders);
  // Stops count from 0. Both -1 and 9 are off their scales and count as unset, and s3 is no slider
  // of this question, so two mistakes remain.
  Check(type, {{R"({"s1": 0, "s2": 1})", true, 1, 0},
               {R"({"s1": 0, "s2": 0})", false, 0.5f, 1},
               {R"({"s1": -1, "s2": 9, "s3": 1})", false, 0, 2},
               {R"([0, 1])", false, 0, 2}});
  EXPECT_EQ(type.Describe(item, Json::parse(R"({"s1": 1, "s2": 5})"), "en"), "Heat : high · Time : -");
  const std::vector<QuizBar> chart = type.Summary(item, {Json::parse(R"({"s1": 1, "s2": 1})"), Json()}, "en");
  ASSERT_EQ(chart.size(), 4u);
  EXPECT_EQ(chart[1].label, "Heat · high");
  EXPECT_EQ(chart[0].value + chart[2].value, 0);
  EXPECT_EQ(chart[1].value + chart[3].value, 2);
  item.data = type.CreateDefault("en");
  EXPECT_EQ(type.Validate(item), std::vector<std::string_view>{"quiz.check.sliders.right"});
}

TEST_F(Marking, SlidersStartUnsetAndTakeTheirFirstStop) {
  Play(Use("sliders", Sliders));
  stage.Click("Confirm");
  EXPECT_TRUE(answers.empty());
  stage.Click("Slider_s1/Track/Bar/Stop0");
  stage.Click("Slider_s2/Track/Bar/Stop1");
  stage.Click("Confirm");
  EXPECT_EQ(answers, std::vector<Json>{Json::parse(R"({"s1": 0, "s2": 1})")});
}

TEST_F(Marking, AFingerThatScrollsOverASliderChoosesNothing) {
  const IQuestionType& type = Use("sliders", Sliders);
  play = Make<QuizPlayContext>();
  play->item = QuizItem(item);
  // Play would put the sliders in a plain column. Here they need a list lower than its content, or
  // the finger would have nothing to scroll.
  const CreatorUI::List list = CreatorUI::Scroll(screen, "List");
  list.view.node().Get<Box>()->SetAnchors({0.5f, 0.5f}).SetSize({900, 200});
  type.BuildPlayer(list.content, *play);
  stage.Run(0.4);
  ASSERT_GT(list.view.Overflow().y, 50);
  const Vector2 stop = stage.Reach(stage.Find("Slider_s1/Track/Bar/Stop1"));
  for (const float up : {0.0f, 30.0f, 60.0f}) stage.Touch(stop + Vector2{0, up});
  stage.LiftFinger();
  EXPECT_FALSE(play->state->contains("at")) << *play->state;
  stage.Run(2);
  list.view.SetPosition({0, 1});
  stage.Run(0.1);
  // The same kind of touch without the movement does choose a stop, so it was the scrolling that
  // kept the state empty before.
  stage.Tap("Slider_s1/Track/Bar/Stop0");
  EXPECT_EQ((*play->state)["at"], Json::parse(R"({"s1": 0})"));
}

TEST_F(Marking, OffersNeedTheirWorthAndWhatIsRequired) {
  const IQuestionType& type = Use("offer", R"({"full": 100, "pass": 60, "choices": [
    {"id": "a", "text": {"en": "A"}, "value": 40}, {"id": "b", "text": {"en": "B"}, "value": 30},
    {"id": "c", "text": {"en": "C"}, "value": -10}]})");
  // The score is the sum of the picked values over full: 40 + 30 of 100 is 0.7. With c it is 60,
  // which still reaches the pass mark, though picking a negative value is a mistake. A repeated a
  // counts once, and -10 alone is held at 0.
  Check(type, {{R"(["a", "b"])", true, 0.7f, 0},
               {R"(["a", "b", "c"])", true, 0.6f, 1},
               {R"(["a", "a", "a"])", false, 0.4f, 0},
               {R"(["c"])", false, 0, 1},
               {R"({"a": 1})", false, 0, 0}});
  EXPECT_EQ(type.Describe(item, Json::parse(R"(["b", "a"])"), "en"), "A + B");
  item.data["choices"][2]["right"] = true;
  // A choice marked right is required: a and b are worth 70 and would pass, yet without c they
  // earn 0.
  Check(type, {{R"(["a", "b"])", false, 0, 1}});
  item.data = type.CreateDefault("en");
  EXPECT_EQ(type.Validate(item), std::vector<std::string_view>{"quiz.check.offer.worth"});
}

TEST_F(Marking, OffersAreSentOnceSomethingIsPicked) {
  Play(Use("offer", R"({"choices": [{"id": "a", "text": {"en": "A"}}, {"id": "b", "text": {"en": "B"}}]})"));
  // The first Confirm has nothing to send. Answer_1 is picked and then dropped, which leaves a.
  for (const char* press : {"Confirm", "Answer_1", "Answer_0", "Answer_1", "Confirm"}) stage.Click(press);
  EXPECT_EQ(answers, std::vector<Json>{Json::parse(R"(["a"])")});
}

}  // namespace
