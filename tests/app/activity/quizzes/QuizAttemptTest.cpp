/*
 * Checks one person's way through a quiz: which question comes next, what an answer earns, and
 * what the card shows meanwhile. Each test fills the shared quiz, starts an attempt on a copy of
 * it, and then takes turns between giving an answer and going on to the next question. Some tests
 * call the attempt alone; others show it in the player and use keys, taps and the sizes of what is
 * on screen. Live runs are steered from outside by following a run state. The last tests check
 * quiz documents, without any attempt.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/activity/clues/KitTools.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/activity/quizzes/QuizAttempt.h"
#include "app/activity/quizzes/QuizChecks.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/screen/VisualArea.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;
using QuizStep = QuizAttempt::Step;

namespace {

// Questions with one right answer, "a". Each is worth 10 points.
struct Attempts : testing::Test {
  Stage stage{StartQuelt};
  QuizDef quiz;

  // With one question of 10 points, 6 are needed to pass.
  Attempts() { quiz.settings.passMark = 60; }
  // The reference points into the list of items, so it is good only until the next question is
  // added, which may move them all.
  QuizItem& Add(const std::string& id) {
    QuizItem item = QuizLibrary::NewQuestion(quiz, "single", "s1");
    item.id = id;
    item.text.Set("en", "Question " + id);
    quiz.items.push_back(std::move(item));
    return quiz.items.back();
  }
  // Without a run the attempt is a preview. It gets a copy of the quiz, so whatever a test changes
  // in quiz has to be changed before this call.
  Own<QuizAttempt> Start(std::optional<QuizRunState> run = {}) {
    const bool preview = !run;
    auto attempt = Make<QuizAttempt>(std::make_shared<QuizDef>(quiz), std::move(run), preview, "en", 1);
    attempt->Begin();
    return attempt;
  }
  // What stands on the card.
  std::string Card() {
    // Gives the card time to show the present step. The texts are joined with line breaks, so a
    // test can also check that two of them follow each other.
    stage.Run(0.5);
    std::string all;
    for (const Label* label : stage.Shown("QueltQuizCard").AllBelow<Label>(false)) all += label->text() + "\n";
    return all;
  }
  static void Link(QuizDef& quiz, const char* from, const char* to, const char* kind, const char* value = "") {
    QuizLink link{.from = from, .to = to};
    link.when.kind = kind;
    link.when.value = value;
    quiz.links.push_back(std::move(link));
  }
};

// One press of a key is one answer: it doesn't also press "Next" on the card that says whether that was right.
TEST_F(Attempts, ShowWhetherATypedAnswerWasRight) {
  // Two questions, because a key press that also went on to the next one would show as "q2".
  for (const char* id : {"q1", "q2"}) {
    QuizItem& item = Add(id);
    item.type = "number";
    item.data = {{"value", 7}};
  }
  const Own<QuizAttempt> attempt = Start();
  QuizPlayer::Show(*attempt);
  stage.Run(0.5);
  stage.Shown("QueltQuizCard").Below<TextField>()->StartTyping();
  stage.Type("7");
  stage.Press(Key::Enter);
  stage.Run(0.5);
  EXPECT_EQ(attempt->Now(), QuizStep::Revealed);
  EXPECT_EQ(attempt->Current(), "q1");
  stage.Press(Key::Enter);
  stage.Run(0.5);
  EXPECT_EQ(attempt->Current(), "q2");
  // The player was given a reference to the attempt, which ends with this test, so it has to be
  // closed first.
  QuizPlayer::Close();
}

// What a program grades has to be confirmed; what people read would be lost.
TEST_F(Attempts, HandInWordsThatPeopleReadOnceTimeIsUp) {
  // The way of checking serves as the id too, which lets the second loop tell the questions apart.
  for (const char* check : {"host", "exact"}) {
    QuizItem& item = Add(check);
    item.type = "text";
    item.data = {{"check", check}};
    item.options.timeSec = 5;
  }
  const Own<QuizAttempt> attempt = Start();
  QuizPlayer::Show(*attempt);
  for (const char* question : {"host", "exact"}) {
    stage.Run(0.5);
    ASSERT_EQ(attempt->Current(), question);
    stage.Shown("QueltQuizCard").Below<TextField>()->StartTyping();
    stage.Type("Because it is");
    // Longer than the 5 seconds that a question has, with nothing confirmed.
    stage.Run(6);
    ASSERT_EQ(attempt->Now(), QuizStep::Revealed);
    const QuizAnswer& answer = *attempt->AnswerTo(question);
    // The text for the host is handed in as typed. The one that a program compares counts as
    // skipped, and its words are not kept.
    EXPECT_EQ(answer.skipped, question == std::string_view("exact"));
    EXPECT_EQ(AsText(answer.answer).value_or(""), answer.skipped ? "" : "Because it is");
    attempt->Next();
  }
  QuizPlayer::Close();
}

// In the picture in which it says "Right!", too.
TEST_F(Attempts, KeepTheAnswersInSightWhenOneIsGiven) {
  Add("q1");
  const Own<QuizAttempt> attempt = Start();
  QuizPlayer::Show(*attempt);
  stage.Run(1);
  const auto height = [&] { return stage.Shown("QueltQuizCard").Find("Answers")->Get<Box>()->height(); };
  const float before = height();
  EXPECT_GT(before, QuizLook::RowHeight());  // two short ones stand side by side
  attempt->Answer("a");
  // Looks at single frames, since a jump that lasts for one of them would be over after a longer
  // run.
  for (int frame = 0; frame < 5; ++frame) {
    stage.Frame();
    EXPECT_NEAR(height(), before, 1) << frame;
  }
  QuizPlayer::Close();
}

// 7.5 mm of a screen that is 68 mm high, however many they are; a few grow into the free height, and stay in sight.
TEST_F(Attempts, AreAnsweredWithThumbsOnPhones) {
  Screen::Set({1600, 720});
  stage.Add("Device").Add<DeviceManager>([](DeviceManager& made) { made.myDevice = DeviceManager::MOBILE; });
  for (const size_t count : {2u, 3u, 6u}) {
    // The quiz is shared by the rounds, so the question of the last one has to go.
    quiz.items.clear();
    QuizWords words;
    for (size_t i = 0; i < count; ++i)
      words.push_back(QuestionTypes::Word(std::string(1, static_cast<char>('a' + i)), "en", "Planet", i == 0));
    QuestionTypes::SetWords(Add("q1").data, "choices", words);
    const Own<QuizAttempt> attempt = Start();
    QuizPlayer::Show(*attempt);
    stage.Run(1);
    const auto area = [&](const Node& node) { return PixelArea(node, node.Get<Box>()->rect()); };
    const Rect list = area(*stage.Shown("QueltQuizCard").Find("Answers"));
    for (size_t i = 0; i < count; ++i) {
      const Rect answer = area(stage.Find("Answer_" + std::to_string(i)));
      // 720 pixels on 68 mm are about 10.6 to a millimetre, so 7.5 mm are about 79. Up to three
      // answers have room to be a little higher, at least 82.
      EXPECT_GE(answer.height, count < 6 ? 82 : 79) << count;
      // With one pixel to spare for rounding. For six answers only the height is checked, not
      // whether all are in sight.
      if (count < 6) EXPECT_GE(answer.y, list.y - 1) << count;
    }
    QuizPlayer::Close();
    stage.Run(0.5);
  }
}

TEST_F(Attempts, SayWhatTheAuthorSaysToEachChosenAnswer) {
  QuizItem& item = Add("q1");
  item.type = "multi";
  QuizWords words;
  for (const char* id : {"a", "b", "c"}) {
    // The list is empty only for the first word, so "a" alone is right.
    words.push_back(QuestionTypes::Word(id, "en", id, words.empty()));
    words.back().feedback.Set("en", std::string("About ") + id);
  }
  QuestionTypes::SetWords(item.data, "choices", words);
  const Own<QuizAttempt> attempt = Start();
  QuizPlayer::Show(*attempt);
  attempt->Answer({"a", "c"});
  // Both remarks stand one under the other in the order of the answers, and "b", which wasn't
  // chosen, gets none.
  EXPECT_NE(Card().find("About a\nAbout c"), std::string::npos) << Card();
  EXPECT_EQ(Card().find("About b"), std::string::npos);
  QuizPlayer::Close();
}

TEST_F(Attempts, LeaveAsMuchOfEachScreenFreeAsTheirQuestionsCan) {
  // The widest need in the quiz decides for all its pages: with a table as second question the
  // card takes 0.7 of the width already at the first, and so doesn't change its size on the way.
  const struct {
    Vector2 screen;
    std::vector<const char*> types;
    float share;  // of the screen's width
    bool tablet = false;
  } cases[]{{{1920, 1080}, {"single"}, 0.54f},
            {{1600, 900}, {"single", "text"}, 0.54f},
            {{1280, 720}, {"poll"}, 0.54f},
            {{1600, 900}, {"single", "table"}, 0.7f},
            {{1440, 1080}, {"single", "text"}, 0.54f, true}};
  for (const auto& [screen, types, share, tablet] : cases) {
    // Nothing turns the device back, so the tablet has to be the last case.
    if (tablet) AsPhone(stage);
    Screen::Set(screen);
    // The scale follows the height of the screen and has to be set before the card is built.
    Quelt::UI::QueltUiScale::Set(Quelt::UI::QueltUiScale::ForHeight(screen.y));
    quiz.items.clear();
    for (const char* type : types) {
      QuizItem& item = Add("q" + std::to_string(quiz.items.size()));
      item.type = type;
      item.data = QuestionTypes::Get(type)->CreateDefault("en");
    }
    const Own<QuizAttempt> attempt = Start();
    QuizPlayer::Show(*attempt);
    stage.Run(1);
    const auto corners = stage.Shown("QueltQuizCard/Card").Get<Box>()->Corners();
    // Corners 0 and 2 lie opposite each other, so their distance in x is the card's width.
    EXPECT_NEAR((corners[2].x - corners[0].x) / screen.x, share, 0.01f) << types.back() << " at " << screen.x;
    QuizPlayer::Close();
  }
}

TEST_F(Attempts, AreNotAnsweredByAThumbBesideAMagnifier) {
  AsPhone(stage);
  QuizItem& item = Add("q1");
  item.type = "picture";
  item.data = {{"choices", {{{"id", "a"}, {"right", true}}, {{"id", "b"}}}}};
  const Own<QuizAttempt> attempt = Start();
  QuizPlayer::Show(*attempt);
  stage.Run(1);
  const auto corners = stage.Shown("Answer_0/Picture/Zoom").Get<Box>()->Corners();
  // A quarter of the magnifier's width. The tap goes that far past its corner in both directions:
  // near enough to be meant for it, but outside it.
  const float beside = (corners[2].x - corners[0].x) / 4;
  stage.Tap(Vector2{corners[0].x - beside, corners[0].y - beside});
  stage.Run(0.5);
  // The tap beside the magnifier chose nothing. The caption, further away, does answer.
  EXPECT_EQ(attempt->Now(), QuizStep::Asking);
  stage.Tap("Answer_0/Caption");
  stage.Run(0.5);
  EXPECT_EQ(attempt->Now(), QuizStep::Revealed);
  QuizPlayer::Close();
}

TEST_F(Attempts, SpeakTheNewLanguageOnceThatChanges) {
  Add("q1");
  const Own<QuizAttempt> attempt = Start();
  QuizPlayer::Show(*attempt);
  const std::string english = Card();
  // The card stays open; it has to write its texts anew by itself.
  Quelt::UI::QueltLoc::SetLanguage("fr");
  const std::string french = Card();
  for (const char* key : {"quiz.play.preview", "quiz.play.questionOf"}) {
    const std::string in = Quelt::UI::QueltLoc::GetIn("en", key, {1, 1}), out = Quelt::UI::QueltLoc::Get(key, {1, 1});
    EXPECT_NE(english.find(in), std::string::npos) << english;
    EXPECT_NE(french.find(out), std::string::npos) << french;
  }
  QuizPlayer::Close();
}

// The end names the right answer of a question where there is one, in words that people can tell apart.
TEST_F(Attempts, NameWhatWouldHaveBeenRight) {
  // Pictures without a text are named by the letter of their place, not by their id: in the order
  // a, b, x the right ones are A and C, in the order b, a, x they are B and C. An offer has no
  // single right answer to name, hence the null.
  const struct {
    const char *type, *choices, *given, *right, *shuffled = "[]";
  } cases[]{{"multi",
             R"([{"id":"a","text":"Ice","right":true},{"id":"b","text":"Salt"},{"id":"c","text":"Sea","right":true}])",
             R"(["b"])", "Ice + Sea"},
            {"picture", R"([{"id":"a","right":true},{"id":"b"},{"id":"x","right":true}])", R"(["b"])", "A + C"},
            {"picture", R"([{"id":"a","right":true},{"id":"b"},{"id":"x","right":true}])", R"(["b"])", "B + C",
             R"(["b","a","x"])"},
            {"offer", R"([{"id":"a","text":"Ice","right":true,"value":1},{"id":"b","text":"Salt","value":1}])",
             R"(["b"])", nullptr}};
  for (const auto& [type, choices, given, right, shuffled] : cases) {
    quiz.items.clear();
    quiz.settings.shuffleAnswers = Json::parse(shuffled) != Json::array();
    QuizItem& item = Add("q1");
    item.type = type;
    // One set of data serves all three types.
    item.data = {{"choices", Json::parse(choices)}, {"multiple", true}, {"needed", 5}};
    const Own<QuizAttempt> attempt = Start();
    // Puts a known order in place before the card is built, as a random one would change the
    // letters that are expected.
    if (quiz.settings.shuffleAnswers) (*attempt->viewState)["order"] = Json::parse(shuffled);
    QuizPlayer::Show(*attempt);
    attempt->Answer(Json::parse(given));
    attempt->Next();
    ASSERT_TRUE(attempt->Over());
    // A null must not become a string, so an empty one takes its place; the sentence made from it
    // is then expected to be missing.
    const std::string card = Card(), was = Quelt::UI::QueltLoc::Get("quiz.end.rightWas", {right ? right : ""});
    EXPECT_EQ(card.find(was) != std::string::npos, right != nullptr) << type << ": " << card;
    QuizPlayer::Close();
  }
}

TEST_F(Attempts, KeepTheirButtonInItsPlaceFromPageToPage) {
  QuizItem& first = Add("q1");
  QuizWords words;
  for (const char* id : {"a", "b", "c", "d"}) words.push_back(QuestionTypes::Word(id, "en", id, words.empty()));
  QuestionTypes::SetWords(first.data, "choices", words);
  Add("q2").type = "truefalse";
  Add("q3");
  const Own<QuizAttempt> attempt = Start();
  QuizPlayer::Show(*attempt);
  stage.Run(0.5);
  // The y of the card's lower edge.
  const auto foot = [&] { return stage.Shown("QueltQuizCard/Card").Get<Box>()->Corners()[0].y; };
  // Measured on the first page, which has four answers. The later pages have fewer and must not
  // lift the card.
  const float lowest = foot();
  std::vector<float> heights;
  for (const Json& answer : {Json("b"), Json(true)}) {
    attempt->Answer(answer);
    stage.Run(0.5);
    // Taken after the answer, when "Next" is on the card, and before going on, which takes that
    // page away.
    heights.push_back(stage.Reach(stage.Find("Next")).y);
    attempt->Next();
    stage.Run(0.5);
  }
  EXPECT_NEAR(heights[0], heights[1], 1);
  EXPECT_NEAR(foot(), lowest, 1);
  attempt->Answer("a");
  attempt->Next();
  stage.Run(0.5);
  ASSERT_TRUE(attempt->Over());
  EXPECT_NEAR(foot(), lowest, 1) << "the result is as low as the questions were";
  QuizPlayer::Close();
}

TEST_F(Attempts, OfferTheCalculatorUntilTheAnswerIsGiven) {
  // Says yes to the calculator and no to other tools.
  KitTools::Has->Add([](const std::string& tool) { return tool == "calculator"; });
  QuizItem& item = Add("q1");
  item.type = "number";
  item.data = {{"value", 7}};
  const Own<QuizAttempt> attempt = Start();
  QuizPlayer::Show(*attempt);
  stage.Run(0.5);
  EXPECT_TRUE(stage.Has("Calc"));
  attempt->Answer("7");
  stage.Run(0.5);
  EXPECT_FALSE(stage.Has("Calc"));
  QuizPlayer::Close();
}

TEST_F(Attempts, CountWhatTriesCost) {
  // Each wrong try takes its share of the full points: 25% twice leaves 10 - 2 * 2.5 = 5. 60%
  // twice would be more than everything and stops at 0. A right first try costs nothing.
  const struct {
    int cost, wrong;
    float points;
  } cases[] = {{0, 2, 10}, {25, 2, 5}, {60, 2, 0}, {25, 0, 10}};
  Add("q1").options.retryUntilRight = true;
  for (const auto& [cost, wrong, points] : cases) {
    quiz.settings.wrongTryCostPercent = cost;
    const Own<QuizAttempt> attempt = Start();
    for (int i = 0; i < wrong; ++i) {
      attempt->Answer("b");
      // However often one is wrong, the question stays open, as retryUntilRight is set and no
      // limit of tries is.
      EXPECT_EQ(attempt->Now(), QuizStep::TryAgain);
    }
    attempt->Answer("a");
    EXPECT_FLOAT_EQ(attempt->Score(), points) << cost;
    attempt->Next();
    // 60% of 10 points are 6, so the case with 5 fails.
    EXPECT_EQ(attempt->Result().passed, points >= 6);
    // Further tries at a question don't make it count as asked again.
    EXPECT_EQ(attempt->Result().asked, 1);
  }
}

TEST_F(Attempts, ShowTheAnswerAfterSoManyTries) {
  QuizOptions& options = Add("q1").options;
  options.retryUntilRight = true;
  options.revealAfter = 2;
  const Own<QuizAttempt> attempt = Start();
  attempt->Answer("b");
  // The first wrong pick is remembered for the card while the question stays open.
  EXPECT_EQ(PartOf(*attempt->viewState, "wrongPicks"), Json::array({"b"}));
  attempt->Answer("b");
  // The second wrong try reaches the limit, so the answer is shown and the question earns nothing.
  EXPECT_EQ(attempt->Now(), QuizStep::Revealed);
  EXPECT_EQ(attempt->Score(), 0);
}

TEST_F(Attempts, FollowLinksButNeverInCirclesForEver) {
  for (const char* id : {"q1", "q2", "q3"}) Add(id);
  // From q1 the link is taken only after a right answer; after a wrong one the plan goes on with
  // q2, whose own link leads back to q1. Wrong answers alone would go round without end.
  Link(quiz, "q1", "q3", QuizCondition::Right);
  Link(quiz, "q2", "q1", QuizCondition::Always);
  Own<QuizAttempt> attempt = Start();
  attempt->Answer("a");
  attempt->Next();
  EXPECT_EQ(attempt->Current(), "q3");

  attempt = Start();
  std::string way;
  while (!attempt->Over()) {
    way += attempt->Current();
    attempt->Answer("b");
    attempt->Next();
  }
  // Once q1 and q2 have been asked three times each, the link back is no longer followed, and the
  // plan goes on with q3.
  EXPECT_EQ(way, "q1q2q1q2q1q2q3");
  // Three questions of 10 points: what is asked again doesn't raise the total.
  EXPECT_EQ(attempt->Total(), 30);
}

TEST_F(Attempts, ChooseTheWayByWhatWasAnswered) {
  // "B" fits the lone answer "b", but within a list the id has to be written as it is. "5,5" is
  // read as 5.5, which the 10 points of a right answer exceed. "many" is no number, so that link
  // isn't taken even with 0 points. A skipped question counts as wrong.
  const struct {
    const char *kind, *value;
    Json answer;
    bool taken;
  } cases[] = {{QuizCondition::Choice, "B", "b", true},
               {QuizCondition::Choice, "B", Json::array({"b", "c"}), false},
               {QuizCondition::Choice, "b", Json::array({"b", "c"}), true},
               {QuizCondition::ScoreAbove, "5,5", "a", true},
               {QuizCondition::ScoreBelow, "5,5", "a", false},
               {QuizCondition::ScoreBelow, "many", "b", false},
               {QuizCondition::Wrong, "", Json(), true},
               {QuizCondition::Right, "", Json(), false}};
  for (const char* id : {"q1", "q2", "q3"}) Add(id);
  for (const auto& one : cases) {
    // Leaves one link at a time, so that only the case at hand can lead to q3.
    quiz.links.clear();
    Link(quiz, "q1", "q3", one.kind, one.value);
    const Own<QuizAttempt> attempt = Start();
    // A null answer is given as a skipped one.
    attempt->Answer(one.answer, one.answer.is_null());
    attempt->Next();
    EXPECT_EQ(attempt->Current(), one.taken ? "q3" : "q2") << one.kind << " " << one.value << " " << one.answer;
  }
}

TEST_F(Attempts, PlanSectionsAndPools) {
  quiz.sections = {{.id = "s1"}, {.id = "s2"}};
  for (const char* id : {"q1", "q2", "q3", "q4"}) Add(id);
  // Puts q1 into the second section, so it comes last although it was added first.
  quiz.items[0].section = "s2";
  // No section has this id. The question isn't lost: it comes before the sections.
  quiz.items[1].section = "gone";
  QuizItem pool;
  pool.id = "p1";
  pool.type = QuizItem::Pool;
  pool.section = "s1";
  // q3 and q4 are asked through the pool only, not a second time by themselves, and q9 doesn't
  // exist. That makes four in the plan: q2, the two drawn and q1.
  pool.pool = {"q3", "q4", "q9"};
  pool.draw = 2;
  quiz.items.push_back(pool);
  Random random(7);
  std::vector<std::string> plan = QuizAttempt::Plan(quiz, random);
  ASSERT_EQ(plan.size(), 4u);
  EXPECT_EQ(plan[0], "q2");
  EXPECT_EQ(plan[3], "q1");
  // Compared as a set, because the pool may draw its two in either order.
  EXPECT_EQ(std::set<std::string>(plan.begin() + 1, plan.begin() + 3), (std::set<std::string>{"q3", "q4"}));
}

// A live run that starts now and gives 20 seconds for a question. It names q2 before q1, the
// reverse of the quiz, so a test can see that the run's order counts.
QuizRunState LiveRun() {
  return {.run = "r_1",
          .live = true,
          .phase = QuizRunState::Question,
          .startedAt = QuizRunState::ServerMs(),
          .durationMs = 20000,
          .order = {{"q2", "q1"}}};
}

// The room says more than once how a run stands: when somebody else takes the buttons, for example.
TEST_F(Attempts, KeepAnAnswerWhenTheRoomSpeaksOfItsQuestionAgain) {
  Add("q1"), Add("q2");
  QuizRunState run = LiveRun();
  const Own<QuizAttempt> attempt = Start(run);
  EXPECT_EQ(attempt->Current(), "q2");
  attempt->Answer("a");
  run.runner = 4;
  // Only the runner has changed. The same question in the same phase must not be asked anew, or
  // the answer would be lost.
  attempt->Follow(run);
  EXPECT_EQ(attempt->Now(), QuizStep::Revealed);
  ASSERT_EQ(attempt->answers.size(), 1u);
  run.index = 1;
  // Another index does begin a new question.
  attempt->Follow(run);
  EXPECT_EQ(attempt->Now(), QuizStep::Asking);
  run.phase = QuizRunState::Reveal;
  attempt->Follow(run);
  // The room reveals the second question before it was answered, which is recorded as skipped.
  EXPECT_TRUE(attempt->LastAnswer()->skipped);
  run.phase = QuizRunState::Ended;
  attempt->Follow(run);
  EXPECT_TRUE(attempt->Over() && !attempt->Stopped);
  // The 10 points of the first question have outlasted all of these changes.
  EXPECT_EQ(attempt->Result().score, 10);
}

TEST_F(Attempts, TakeNoLiveAnswerAfterItsTime) {
  Add("q1"), Add("q2");
  QuizRunState run = LiveRun();
  // 100 ms more than the 20000 that a question lasts.
  run.startedAt -= 20100;
  const Own<QuizAttempt> attempt = Start(run);
  attempt->Answer("a");
  // An answer is still recorded, but as a skipped one without points.
  EXPECT_TRUE(attempt->answers.at(0).skipped);
  EXPECT_EQ(attempt->Score(), 0);
}

TEST_F(Attempts, GoOnWhereTheyStoodAfterARestart) {
  for (const char* id : {"q1", "q2", "q3"}) Add(id);
  // A second shuffle could give another order, so the plan has to come from what was kept.
  quiz.settings.shuffleQuestions = true;
  const QuizRunState run{.run = "r_1"};
  const Own<QuizAttempt> before = Start(run);
  before->Answer("a");
  before->Next();
  stage.Run(5);
  // Goes through the written form and back, as after a real restart, so a field that isn't written
  // would be missed here.
  const Reading<QuizAttempt::Kept> kept = Record::Read<QuizAttempt::Kept>(Record::Write(before->Keep()));
  ASSERT_TRUE(kept) << kept.why;
  // Made from what was kept, and without Begin, which would be the start of a new attempt.
  const auto after = Make<QuizAttempt>(std::make_shared<QuizDef>(quiz), run, *kept);
  EXPECT_EQ(after->Current(), before->Current());
  EXPECT_EQ(after->plan, before->plan);
  EXPECT_EQ(after->Score(), 10);
  // The question keeps the moment at which it was first shown, although 5 seconds have passed
  // since.
  EXPECT_NEAR(after->ShownAt(), before->ShownAt(), 0.5);
  after->Answer("a");
  after->Next();
  EXPECT_EQ(after->Number(), 3);
}

TEST_F(Attempts, HoldPointsUntilAHostHasReadTheAnswer) {
  QuizItem& item = Add("q1");
  item.type = "text";
  item.data = Json{{"check", "host"}};
  const QuizRunState run{.run = "r_1"};
  Own<QuizAttempt> attempt = Start(run);
  attempt->Answer("Rain");
  EXPECT_EQ(attempt->LastAnswer()->review, QuizAnswer::Unreviewed);
  // With nobody there to read the answer, its points count at once, though it is marked as
  // unreviewed.
  EXPECT_EQ(attempt->Score(), 10);
  // From here on somebody can read answers. The new attempt then holds the 10 points back instead
  // of scoring them.
  QuizAttempt::HasReviewer->Add([] { return true; });
  attempt = Start(run);
  attempt->Answer("Rain");
  EXPECT_EQ(attempt->Held(), 10);
  EXPECT_EQ(attempt->Score(), 0);
}

// It comes after the question now, and then the plan goes on behind that.
TEST_F(Attempts, AskOnceMoreWhatAHostHasRefused) {
  for (const char* id : {"q1", "q2", "q3"}) Add(id);
  for (const char* refused : {"q1", "q2"}) {
    const Own<QuizAttempt> attempt = Start();
    std::string asked;
    while (!attempt->Over()) {
      asked += attempt->Current() + " ";
      attempt->Answer("a");
      // True only once, right after q2 is answered, as the text grows with every question. A
      // refusal in each round would never let the attempt end.
      if (asked == "q1 q2 ") attempt->AskRedo(refused);
      attempt->Next();
    }
    // Whether q1 or q2 is refused, it comes next, and q3 follows. The plan doesn't start again
    // behind the repeated question.
    EXPECT_EQ(asked, "q1 q2 " + std::string(refused) + " q3 ");
  }
}

// ---- documents

TEST_F(Attempts, BeginWithWhatSuitsTheKindOfQuiz) {
  const QuizDef survey = QuizLibrary::Blank("Evening", QuizDef::Survey, "fr", {"en", "fr"});
  // The language that the quiz is made in moves to the front, whatever the order of the list.
  EXPECT_EQ(survey.languages, (std::vector<std::string>{"fr", "en"}));
  EXPECT_EQ(survey.items[0].type, "rating");
  EXPECT_EQ(survey.items[0].points, 0);
  EXPECT_EQ(survey.settings.endShows, QuizSettings::Nothing);
  const QuizDef practice = QuizLibrary::Blank("Again", QuizDef::Practice, "en");
  EXPECT_TRUE(practice.items[0].options.retryUntilRight && practice.settings.attempts == 0);
  EXPECT_EQ(QuizLibrary::Header(practice).tags, (std::vector<std::string>{"lang:en", "questions:1"}));
}

TEST_F(Attempts, AreRefusedForWhatIsNotFinished) {
  // A problem of the whole quiz has no question's id. The last value says whether it blocks.
  EXPECT_EQ(QuizChecks::Of(quiz), (std::vector<QuizCheck>{{"", "quiz.check.noQuestions", true}}));
  quiz.languages = {"en", "fr"};
  QuestionTypes::SetWords(Add("q1").data, "choices",
                          {QuestionTypes::Word("a", "en", "Yes", true), QuestionTypes::Word("b", "en", "No")});
  // French is among the languages, but nothing is written in it yet, so nothing is reported as
  // untranslated.
  EXPECT_TRUE(QuizChecks::Of(quiz).empty()) << "it is only in English";
  QuizDef unwritten = quiz;
  QuestionTypes::SetWords(unwritten.items[0].data, "choices",
                          {QuestionTypes::Word("a", "en", "Yes", true), QuestionTypes::Word("b", "en", "")});
  // Only the copy has the empty answer; the checks below go on with the sound quiz.
  EXPECT_EQ(QuizChecks::Of(unwritten), (std::vector<QuizCheck>{{"q1", "quiz.check.emptyAnswer", true}}));
  quiz.items.push_back(quiz.items[0]);
  quiz.items[1].id = "q2";
  // The first French text in the quiz. From now on q1, which has none, is reported, but as
  // something that doesn't block.
  quiz.items[1].text.Set("fr", "Question");
  EXPECT_EQ(QuizChecks::Of(quiz), (std::vector<QuizCheck>{{"q1", "quiz.check.translation.fr", false}}));
  QuizDef rewritten = quiz;
  rewritten.items[1].text.Set("en", "Another question");
  // The English text of q2 has changed while its French one is still the old one.
  EXPECT_EQ(QuizChecks::Outdated(quiz, rewritten), (std::vector<QuizCheck>{{"q2", "quiz.check.outdated.fr", false}}));
  // "end" is a valid target although no question has that id. The link after it starts at q7,
  // which doesn't exist, and is reported.
  Link(quiz, "q1", "end", QuizCondition::Always);
  Link(quiz, "q7", "q1", QuizCondition::Always);
  quiz.items.push_back({});
  quiz.items.back().id = "p1";
  quiz.items.back().type = QuizItem::Pool;
  quiz.items.back().pool = {"q1"};
  // One more than the pool has to draw from.
  quiz.items.back().draw = 2;
  const std::vector<QuizCheck> checks = QuizChecks::Of(quiz);
  EXPECT_TRUE(QuizChecks::Blocks(checks));
  // Leaves out the first entry, the missing translation of q1 that was checked above.
  EXPECT_EQ(std::vector(checks.begin() + 1, checks.end()),
            (std::vector<QuizCheck>{{"q7", "quiz.check.brokenLink", true}, {"p1", "quiz.check.poolDraw", true}}));
}

}  // namespace
