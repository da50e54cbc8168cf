// What people see of their scores, and what remains of a session.
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/results/PastSessions.h"
#include "app/activity/results/QueltGauges.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/results/ScoreSetupPanel.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/workspace/canvas/BlockDrag.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltSessions.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/scene/Clock.h"
#include "service/storage/Database.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Follows scores from their setup to what people read: written values, a past session, pills,
// results, gauges and the setup panel. The first two tests feed values or a record straight to the
// code. The others enter a room whose level carries a scoring setup as JSON and wait until it is
// loaded. They then change scores or settings and let CatchUp, Until or some stage time pass
// before they look, since changes don't show at once.
TEST(ScoreWords, SayValuesAsTheirScoresShowThem) {
  Stage stage{StartQuelt};
  ScoreDef score;
  const auto say = [&](const char* shown, float value) {
    // The same score is used for every call, so its range stays as last set while the way it is
    // shown changes.
    score.shown = shown;
    return ScoreHud::Words(score, value);
  };
  EXPECT_EQ(say(ScoreDef::Money, 1234.5f), "1,234.50 €");
  EXPECT_EQ(say(ScoreDef::Bar, 12.5f), "12%");
  EXPECT_EQ(say(ScoreDef::Number, 1.257f), "1.26");
  // Larger numbers lose their decimals: 1.257 keeps two of them, 26.74 is rounded to 27.
  EXPECT_EQ(say(ScoreDef::Number, 26.74f), "27");
  // A range without width leaves nothing to divide by, so the bar says 0% even though the value is
  // at its maximum.
  score.min = score.max = 5;
  EXPECT_EQ(say(ScoreDef::Bar, 5), "0%");
  // The language changes the decimal mark of plain numbers, while money keeps its format.
  Quelt::UI::QueltLoc::SetLanguage("fr");
  EXPECT_EQ(say(ScoreDef::Number, 2.5f), "2,5");
  EXPECT_EQ(say(ScoreDef::Money, 1234.5f), "1,234.50 €");
}

TEST(PastSession, IsReadAsItWasSetUpThen) {
  Stage stage{StartQuelt};
  const auto session = PastSession::Read(Json::parse(R"({"id":"s","openedAt":"2026-03-03T08:05:00Z",
    "playedFrom":"2026-03-03T08:15:00Z","endedAt":null,
    "setup":{"scoring":{"scores":[{"id":"a","name":{"en":"Safety"}}],"skills":[{"id":"k"}],
                        "grade":{"on":true,"style":"letters","basis":"a","thresholds":[10,20,30]}}},
    "players":[{"user":1,"name":"Ann","host":true},
               {"user":2,"name":"Ben","grade":"D","scores":{"a":5},"skills":{"k":[1,4]},"badges":["x"],
                "held":{"sc":"{\"v\":{\"a\":25},\"t\":{}}","bd":"x,y"}},
               {"user":3,"name":"ben","skills":{"k":[0,0]}}]})"));
  ASSERT_TRUE(session);
  EXPECT_EQ(session->setup.Score("a")->Name(), "Safety");
  EXPECT_EQ(session->players.back().name, "Ann") << "hosts last";
  const PastSession::Player& ben = *session->Find(2);
  // The scores in "held" win over the 5 in "scores".
  EXPECT_EQ(ben.scores.at("a"), 25) << "what he had when he left";
  // The grade is worked out anew from the held 25, not taken from the stored D: 25 has passed the
  // thresholds 10 and 20 but not 30, which makes a B.
  EXPECT_EQ(ben.grade, "B");
  // The badge "x" is in both lists and counts once, beside "y".
  EXPECT_EQ(ben.badges.size(), 2u);
  // Skills are kept as a pair of points won and points possible, so 1 of 4 gives 25 percent. With
  // 0 possible there is no percentage, and the next line expects NaN rather than 0.
  EXPECT_EQ(ben.SkillOf("k"), 25);
  EXPECT_TRUE(std::isnan(session->Find(3)->SkillOf("k")));
  // Names are compared without regard to case, so "Ben" and "ben" clash and the user number is
  // added.
  EXPECT_EQ(session->NameOf(2), "Ben  #2") << "there are two";
  // Time runs from playedFrom at 08:15:00, not from openedAt, which would give 12:05. What
  // happened before play began is negative.
  EXPECT_EQ(session->ClockAt({{"at", "2026-03-03T08:17:05Z"}}), "2:05") << "as its length is counted";
  EXPECT_EQ(session->ClockAt({{"at", "2026-03-03T08:14:00Z"}}), "-1:00");
}

// Has exactly two scores, which the waits for a loaded setup count on. The score "air" starts at
// 50, in the middle of its range, so the tests can lower it without meeting a limit.
constexpr const char* Scored = R"({"players":{"scoring":{"used":true,"visibility":"live",
  "scores":[{"id":"points"},{"id":"air","min":0,"max":100,"start":50}],
  "badges":[{"id":"one"},{"id":"two"}],"grade":{"on":true,"basis":"points"}}}})";

struct ResultsTest : LearnersTest {
  // Any other setup passed here needs two scores as well, since the wait below ends on that count.
  void Open(const char* setup = Scored) {
    TP level = Level();
    level.Textes[0].properties = setup;
    Enter();
    Furnish(level);
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && QueltScore::Setup().scores.size() == 2; }));
  }
  // Joins the text of all labels below a node, with a space after each, so that a search for " 15
  // " finds a whole label and not a part of 115. A node that doesn't exist yet gives an empty
  // text, which lets callers wait for it.
  std::string Value(const char* pill) {
    const Node* node = Scenes::Find(pill);
    std::string all;
    for (const Label* label : node ? node->AllBelow<Label>() : std::vector<Label*>()) all += label->text() + " ";
    return all;
  }
};

TEST_F(ResultsTest, ARankingOnlyForTheResultsShowsThere) {
  Open(R"({"players":{"scoring":{"used":true,"scores":[{"id":"points"},{"id":"air"}],
    "leaderboard":{"by":"points","shown":"results"}}}})");
  EXPECT_EQ(ScoreHud::Place(ScoreHud::When::Playing), 0);
  EXPECT_EQ(ScoreHud::Place(ScoreHud::When::Results), 1);
}

TEST_F(ResultsTest, PillsAndResultsFollowTheScores) {
  Open();
  EXPECT_TRUE(Until([&] { return Value("Score_points").find(" 0 ") != std::string::npos; })) << Value("Score_points");
  // Two gains before the next frame are shown as one: the pill says 15 and "+15", not "+10" and
  // "+5".
  QueltScore::Add("points", 10);
  QueltScore::Add("points", 5);
  CatchUp();
  stage.Frame();
  const std::string now = Value("Score_points");
  EXPECT_NE(now.find(" 15 "), std::string::npos) << now;
  EXPECT_NE(now.find("+15"), std::string::npos) << now;

  // Static, so the lambda can read it without a capture and it stays valid for as long as the
  // lambda is kept.
  static bool inQuiz;
  inQuiz = true;
  ScreenBusy::With->Add([] { return inQuiz; });
  // A call while the screen is busy is put off, not dropped: the results open once inQuiz turns
  // false, without a second call.
  ScoreResults::Show("");
  CatchUp();
  EXPECT_FALSE(ScoreResults::IsOpen()) << "they cover the end of the quiz";
  inQuiz = false;
  ASSERT_TRUE(Until(&ScoreResults::IsOpen));
  const auto says = [&](const char* words) { return Value("QueltResults").find(words) != std::string::npos; };
  EXPECT_TRUE(Until([&] { return says("15"); })) << Value("QueltResults");  // it rises to that
  QueltScore::Add("points", 7);                                             // the last answer was still on its way
  CatchUp();
  stage.Frame();
  // An open card keeps following the score, so 15 and the late 7 show as 22.
  EXPECT_TRUE(says("22")) << Value("QueltResults");
}

TEST_F(AmongLearnersTest, WhoLeadsHasResultsIfTheyPlayedAlong) {
  PlainWorld::LetHost(backend.service, "tester");
  TP level = Level();
  level.Textes[0].properties = Scored;
  Enter();
  Furnish(level);
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && QueltScore::Setup().scores.size() == 2; }));
  Guest& lena = Come("lena");
  // The first call of Show must meet a settled room, where Lena has arrived as a player and this
  // user is the host. Otherwise it could fail to open for some other reason.
  ASSERT_TRUE(Until([&] { return Net::Find(lena.actor()) && !QueltPlayers::IsHost(Net::Find(lena.actor())); }));
  ASSERT_TRUE(Until([] { return QueltPlayers::IsHost(); }));
  ScoreResults::Show("");
  // Time passes before the look, so a card that opens a little late would be noticed.
  stage.Run(1);
  EXPECT_FALSE(ScoreResults::IsOpen());
  // Points of their own are what makes the host a player here; the same call that did nothing
  // before now opens the results.
  QueltScore::Add("points", 10);
  CatchUp();
  ScoreResults::Show("");
  ASSERT_TRUE(Until(&ScoreResults::IsOpen));
  // Called while the card is still open. One click on the button must be enough, and the two
  // seconds after it would reveal a card that opens again for this second call.
  ScoreResults::Show("");  // the next round is over, too
  stage.Run(1.5);
  stage.Click("QueltResults/Card/Footer/score.results.back");
  stage.Run(2);
  EXPECT_FALSE(ScoreResults::IsOpen()) << "they have seen both";
}

TEST_F(ResultsTest, TheCardOfScoresClosesWithTheRoom) {
  Open();
  ScoreHud::Open();
  ASSERT_TRUE(ScoreHud::IsOpen());
  // Leaves the room with the card still open; nothing in the test closes it.
  Multiplayer::Client().Leave();
  EXPECT_TRUE(Until([] { return !ScoreHud::IsOpen(); }));
}

TEST_F(ResultsTest, AGaugeShowsWhatAnAnswerWouldChange) {
  Open();
  QueltGauges::Show("air", "", QueltScore::Mine());
  // Showing the same gauge again must not add another, as the count of 1 below checks.
  QueltGauges::Show("air", "", QueltScore::Mine());
  CatchUp();
  EXPECT_EQ(QueltGauges::Mine().size(), 1u);
  // A preview moves the gauge alone: it shows 50 - 20 = 30 while the score stays at 50.
  // CommitPreview then applies that change to the score.
  QueltGauges::Preview({{"air", -20}, {"points", 0.00005f}});
  EXPECT_EQ(QueltGauges::ShownValue("air"), 30);
  EXPECT_EQ(QueltScore::Get("air"), 50);
  // The gauge must still say 30 afterwards. If the preview stayed on top of the new score, it
  // would say 10.
  QueltGauges::CommitPreview({});
  CatchUp();
  EXPECT_EQ(QueltScore::Get("air"), 30);
  EXPECT_EQ(QueltGauges::ShownValue("air"), 30);
  QueltGauges::Hide("", QueltScore::Mine());
  CatchUp();
  EXPECT_TRUE(QueltGauges::Mine().empty());
}

// Whoever decides needn't play the quiz.
TEST_F(ResultsTest, PointsOfOnePersonAreAlwaysSomebodysDoing) {
  Open(R"({"players":{"scoring":{"used":true,"scores":[{"id":"points"},{"id":"all","scope":"room"}]}}})");
  // A score of one person counts as caused by somebody, one with the scope "room" does not. The
  // block is the same in both rounds, so its "score" input alone decides.
  for (const auto& [score, isCaused] : {std::pair{"points", true}, {"all", false}}) {
    const Own<BlockView> event = Make<BlockView>(*BlockCatalog::Find("trigger_score_reaches"));
    event->Input("score")->value = score;
    EXPECT_EQ((*BlockDrag::IsCaused)(*event), isCaused) << score;
  }
}

TEST_F(ResultsTest, AnAnswerOfALearnerChangesTheirGauge) {
  QuizDef talk = QuizLibrary::Blank("Talk", QuizDef::Graded, "en");
  talk.items[0].text.Set("en", "What do you say?");
  QuizWords words{QuestionTypes::Word("a", "en", "Wait outside."), QuestionTypes::Word("b", "en", "Come in!", true)};
  // This is the one effect on "air" that the quiz allows, and the requests below are measured
  // against it.
  words[0].effects["air"] = -20;
  QuestionTypes::SetWords(talk.items[0].data, "choices", words);
  const auto made = QueltQuizzes::Create(std::move(talk));
  // The launch needs the id of the stored quiz, so creating it has to be done first.
  ASSERT_TRUE(Until([&] { return made.Done(); }));
  Open();
  Guest& lena = Come("lena");
  const auto launched = QueltQuizzes::Launch(made.Result().document->id, {.to = std::vector<int32_t>{lena.actor()}});
  ASSERT_TRUE(Until([&] { return launched.Done(); }));
  // Sends a score request from Lena's client to the master and returns her score as this side then
  // has it. It goes past the quiz window, so what gets tested is the check on the receiving side.
  const auto after = [&](int change) {
    const Json wish{{"op", "add"}, {"actors", {lena.actor()}}, {"id", "air"}, {"n", change}};
    lena.client->post.Raise(70, RoomList{QueltScore::OpRequest, WriteJson(wish)}, Protocol::To::Master);
    CatchUp();
    return QueltScore::Get("air", Net::Find(lena.actor()));
  };
  // A refused request leaves the score at 50 and doesn't apply a part of it. The next one matches
  // the -20 of the first answer and brings it to 30.
  EXPECT_EQ(after(-50), 50) << "no answer does that";
  EXPECT_EQ(after(-20), 30);
}

TEST(ScoreSetup, AGradeGoesByTheFirstScoreWhereThereAreNoSkills) {
  OwnSpace space{ElementsTest::Level()};
  ASSERT_TRUE(space.Enter());
  ScoreSetupPanel::Open();
  space.stage.Run(0.5);
  // Only the switch is clicked and no basis is chosen, so the panel has to fill one in.
  space.stage.Click("score.setup.grade.on/Switch");
  ASSERT_TRUE(space.Until([] { return QueltScore::Setup().grade.on; }, 5));
  EXPECT_EQ(QueltScore::Setup().grade.basis, QueltScore::Setup().scores[0].id);
}

TEST(ScoreSetup, WhoeverAddsAScoreOrASkillTypesItsNameAtOnce) {
  OwnSpace space{ElementsTest::Level()};
  ASSERT_TRUE(space.Enter());
  ScoreSetupPanel::Open();
  for (const char* what : {"Score", "Skill"}) {
    space.stage.Run(0.5);
    space.stage.Click(std::string("Add") + what);
    space.stage.Run(0.3);
    // Typed without clicking a field first, so the new entry must already have the focus. Enter
    // finishes the name before the next round adds its entry.
    space.stage.Type(std::string("My ") + what);
    space.stage.Press(Key::Enter);
  }
  // The skill is added second, so the wait is for that one.
  EXPECT_TRUE(space.Until([] { return !QueltScore::Setup().skills.empty(); }, 5));
  EXPECT_EQ(QueltScore::Setup().scores.back().Name(), "My Score");
  EXPECT_EQ(QueltScore::Setup().skills.back().Name(), "My Skill");
}

// Somebody has deleted the score by which a grade, a rule and a badge went.
TEST(ScoreSetup, WhatWentByADeletedScoreTakesAnotherAndFailsNobody) {
  TP level = ElementsTest::Level();
  level.Textes[0].properties = R"({"players":{"scoring":{"onlyRules":true,"scores":[{"id":"points"}],
    "rules":[{"id":"dock","when":"zone.entered","score":"gone"}],
    "badges":[{"id":"five","when":"scoreReaches","n":5}],
    "grade":{"on":true,"basis":"gone","style":"pass","thresholds":[60]}}}})";
  OwnSpace space{level};
  ASSERT_TRUE(space.Enter());
  // A reference and not a copy, so that the waits below see each change as it is saved.
  const ScoringSetup& now = QueltScore::Setup();
  ASSERT_TRUE(space.Until([&] { return now.grade.on; }));
  // A basis that no longer exists gives no grade, instead of counting as 0 and missing the
  // threshold of 60.
  EXPECT_EQ(QueltScore::Grade()->words, QueltLoc::Get("score.grade.none"));

  // Picks the first entry of the dropdown in a row. The stage runs first, so that the row is there
  // to be found.
  const auto chooseFirst = [&](const char* row) {
    space.stage.Run(0.5);
    space.stage.Find(row).Below<DropDown>()->SetValue(0);
  };
  ScoreSetupPanel::Open();
  chooseFirst("score.setup.grade.basis");
  // The first entry stands for the skills, not for the score that is left.
  EXPECT_TRUE(space.Until([&] { return now.grade.basis == GradeSetup::OnSkills; }, 5));
  ScoreSetupPanel::Open(ScoreSetupPanel::Page::Rules);
  space.stage.Run(0.5);  // the window has opened
  space.stage.Click("Rule_dock");
  chooseFirst("score.rules.score");
  // The same step in a rule gives "points", as this list begins with the scores.
  EXPECT_TRUE(space.Until([&] { return now.rules[0].score == "points"; }, 5));
  ScoreSetupPanel::Open(ScoreSetupPanel::Page::Badges);
  // The badge had no target, and nothing is chosen here: opening the page is enough to save the
  // score it shows.
  EXPECT_TRUE(space.Until([&] { return now.badges[0].target == "points"; }, 5)) << "which the page shows";
}

// Two makers at once, and a learner who plays meanwhile.
TEST_F(ResultsTest, WhatTwoMakersChangeStaysBoth) {
  Open();
  // Taken before the other maker saves, so this draft still has the old icon of the second badge.
  Draft<ScoringSetup> mine(QueltScore::Setup());
  mine->badges[0].icon = "flag";
  Draft<PlayersSetup> theirs = QueltPlayers::Edit();
  ScoringSetup changed = QueltScore::Setup();
  changed.badges[1].icon = "bolt";
  // The other maker writes the whole scoring setup, not just the changed badge.
  theirs->scoring = Record::ToTree(changed, Record::Blocks);
  QueltPlayers::SaveSetup(theirs);
  // The new draft below must start from the other maker's saved work, so that has to arrive first.
  ASSERT_TRUE(Until([] { return QueltScore::Setup().badges[1].icon == "bolt"; }));
  Draft<PlayersSetup> players = QueltPlayers::Edit();
  // Lays just the changes of this draft on the newest setup: the flag goes to the first badge and
  // the bolt on the second stays. Saving the old draft whole would take the bolt away again.
  players->scoring = mine.Onto(players->scoring);
  QueltPlayers::SaveSetup(players);
  EXPECT_TRUE(Until([] { return QueltScore::Setup().badges[0].icon == "flag"; }));
  EXPECT_EQ(QueltScore::Setup().badges[1].icon, "bolt");
}

}  // namespace
