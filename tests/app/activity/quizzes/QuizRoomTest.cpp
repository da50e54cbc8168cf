// Quizzes that people in one room take, whatever becomes of their lines and of who decides.
#include "app/activity/flow/PersonValues.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizDesk.h"
#include "app/activity/quizzes/QuizHost.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/quizzes/results/QueltQuizReview.h"
#include "app/activity/quizzes/results/QuizMemory.h"
#include "app/activity/quizzes/studio/QuizzesSection.h"
#include "app/activity/results/HostWork.h"
#include "app/activity/results/ResultFigures.h"
#include "app/activity/results/ScoreHost.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/backend/session/TPSaver.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltSessions.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/pictures/QueltPictureViewer.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/PlainWorld.h"
#include "tests/support/app/RoomsTest.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;
using QuizStep = QuizAttempt::Step;
using namespace std::string_literals;

namespace {

// This device came first, and decides. Its person has a quiz with two questions, for a second each; "a" is right.
struct QuizRoomTest : RoomsTest {
  // Id of the stored quiz that Launch starts. Tests that need other settings store a draft of
  // their own and put its id here before they launch.
  std::string quiz;
  // Null until a test calls Come for her, mostly through Open. It is not owned here, so a test
  // that removes the guest has to set it again.
  Guest* lena = nullptr;
  QuizRoomTest() { PlainWorld::LetOnlyPlay(backend.service, ""); }

  // Blank already brings one question; the second is added here, so both get the same words and
  // the same time. Shuffling is off so that "a" is the first answer on the card, which the tests
  // that press the first button rely on.
  static QuizDef Draft(int seconds) {
    QuizDef def = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
    def.settings.shuffleAnswers = false;
    def.items.push_back(QuizLibrary::NewQuestion(def, "single", "s1"));
    for (QuizItem& item : def.items) {
      item.text.Set("en", "Which one?");
      item.options.timeSec = seconds;
      QuestionTypes::SetWords(item.data, "choices",
                              {QuestionTypes::Word("a", "en", "This", true), QuestionTypes::Word("b", "en", "That")});
    }
    return def;
  }
  // Waits until the quiz is stored, as the result is read right after. Gives an empty id if no
  // document came back. The check is an EXPECT because gtest's ASSERT macros can't be used in a
  // function that returns a value.
  std::string Store(QuizDef def) {
    const auto made = QueltQuizzes::Create(std::move(def));
    EXPECT_TRUE(Until([&] { return made.Done(); }));
    return made.Result().document ? made.Result().document->id : "";
  }
  // The quiz is stored before the room is entered, and this device enters before lena, which makes
  // it the one that decides.
  void Open(int seconds = 0) {
    quiz = Store(Draft(seconds));
    Enter();
    lena = &Come("lena");
  }
  // The state returned is a copy from the moment of the launch; use Now for what has become of the
  // run. A launch that yields nothing gives a state with an empty run id.
  QuizRunState Launch(LaunchOptions options = {}) {
    const auto launched = QueltQuizzes::Launch(quiz, std::move(options));
    EXPECT_TRUE(Until([&] { return launched.Done(); }));
    return launched.Result().value_or(QuizRunState());
  }
  // Looks the run up afresh at each call. The run must be known to QueltQuizzes, since the result
  // is dereferenced at once.
  static const QuizRunState& Now(const QuizRunState& run) { return *QueltQuizzes::State(run.run); }
  // Sends a message straight from the guest's client to the device that decides, past everything
  // her own program would check. That lets tests send claims that an honest program would not
  // make.
  void Say(Guest& guest, const char* kind, const std::string& text) {
    guest.client->post.Raise(70, RoomList{kind, text}, Protocol::To::Master);
  }
  // Answers whatever question the run is at now, so it has to be called while that question is up.
  // The answer is put in quotes and can only be the id of a choice; null and objects go through
  // Say. The 99 points are a claim that must not count.
  void Answer(Guest& guest, const QuizRunState& run, const char* answer) {
    Say(guest, QuizDesk::SayAnswer,
        R"({"run":")" + run.run + R"(","q":")" + Now(run).Item() + R"(","answer":")" + answer + R"(","points":99})");
  }
  // Waits until the attempt on this device belongs to the given run; an attempt at another quiz
  // doesn't satisfy it.
  bool Playing(const QuizRunState& run) {
    return Until([&] { return QueltQuizzes::Playing() && QueltQuizzes::Playing()->run->run == run.run; });
  }
};

TEST_F(QuizRoomTest, KeepsTheTimeOfALiveQuestionThoughTheTrainerDoesNotPlay) {
  Open(1);
  Guest& milo = Come("milo");
  // Milo never answers, so the question can't end because everybody is done; only its time can end
  // it. This device isn't among the players, and still has to keep that time.
  const QuizRunState run = Launch({.to = std::vector<int32_t>{lena->actor(), milo.actor()}, .live = true});
  EXPECT_EQ(run.phase, QuizRunState::Question);
  Answer(*lena, run, "b");
  Answer(*lena, run, "a");  // the first one counts
  CatchUp();
  EXPECT_EQ(IntOf(QuizRuns::CountsOf(run.run, run.Item()), QuizDesk::Number), 1);
  ASSERT_EQ(QuizRuns::ScoresOf(run.run).size(), 1u);
  EXPECT_EQ(QuizRuns::ScoresOf(run.run)[0].points, 0) << "what her program says of itself counts for nothing";
  ASSERT_TRUE(Until([&] { return Now(run).phase == QuizRunState::Reveal; }));
  // The check comes as soon as the reveal is seen, so startedAt must still be the start of the
  // question. One second of time plus a margin for answers on their way makes at least 1500 ms.
  EXPECT_GE(QuizRunState::ServerMs() - Now(run).startedAt, 1500);
  EXPECT_FALSE(QuizPlayer::IsOpen());
}

TEST_F(QuizRoomTest, GoesOnByItselfWhereNobodyLeads) {
  // With 1000 seconds per question, time can't be what moves this run on within the waits below.
  Open(1000);
  const QuizRunState run = Launch({.live = true});
  ASSERT_FALSE(run.IsLed());
  ASSERT_TRUE(Playing(run));
  EXPECT_FALSE(Now(run).IsMine()) << "the buttons are for hosts";
  // One of two answers is in, so the question has to stay up. It closes within five seconds of the
  // second one.
  Answer(*lena, run, "a");
  CatchUp();
  EXPECT_EQ(Now(run).phase, QuizRunState::Question);
  QueltQuizzes::Playing()->Answer("a");
  ASSERT_TRUE(Until([&] { return Now(run).phase == QuizRunState::Reveal; }, 5)) << "all have answered";
  EXPECT_TRUE(Until([&] { return Now(run).phase == QuizRunState::Board; }, 20));
  EXPECT_TRUE(Until([&] { return Now(run).index == 1 && Now(run).phase == QuizRunState::Question; }, 20));
}

// Somebody at the next table may look over.
TEST_F(QuizRoomTest, ALiveAnswerIsMarkedOnceAllHaveGivenTheirs) {
  Open(1000);
  const QuizRunState run = Launch({.live = true});
  ASSERT_TRUE(Playing(run));
  stage.Run(0.5);
  // A wrong answer, given first. The card must not show a result until lena has answered too, or a
  // neighbour could read it from the screen.
  QueltQuizzes::Playing()->Answer("b");
  stage.Run(0.5);
  EXPECT_FALSE(stage.Find("QueltQuizCard").Find("Result"));
  Answer(*lena, run, "a");
  EXPECT_TRUE(Until([&] { return stage.Find("QueltQuizCard").Find("Result"); }, 10));
}

TEST_F(QuizRoomTest, TheFirstOnesStandOnStepsWhereTheirPlacesMayBeSeen) {
  Open(1000);
  const struct {
    bool showScore, leaderboard;
    size_t stand;
  } cases[]{{true, true, 2}, {true, false, 0}, {false, true, 0}};
  // Places are shown only if both the score and the leaderboard are. Two people have points, so
  // the podium has two steps in the first case and is missing in the others.
  for (const auto& [showScore, leaderboard, stand] : cases) {
    const QuizRunState run = Launch({.live = true, .showScore = showScore, .leaderboard = leaderboard});
    ASSERT_TRUE(Playing(run));
    Answer(*lena, run, "a");
    QueltQuizzes::Playing()->Answer("a");
    // Both scores must have arrived before the run is stopped, or the podium might have fewer than
    // two steps.
    ASSERT_TRUE(Until([&] { return QuizRuns::ScoresOf(run.run).size() == 2; }));
    QueltQuizzes::Stop(run.run);
    ASSERT_TRUE(Until([] { return QueltQuizzes::Playing()->Over(); }));
    stage.Run(0.2);
    const Node* podium = stage.Find("QueltQuizCard").Find("Podium");
    EXPECT_EQ(podium ? podium->children().size() : 0, stand) << showScore << leaderboard;
    // The next round looks for a podium on a card of its own, not on what this one left.
    QuizPlayer::Close();
  }
}

// Whoever leads asks "Who took B?".
TEST_F(QuizRoomTest, ItsHostReadsTheLettersOfEverybodysCard) {
  Open(1000);
  // Six shuffled answers make it unlikely that two independent orders agree by chance. Stored
  // below, this draft replaces the one that Open has made.
  QuizDef def = Draft(1000);
  def.settings.shuffleAnswers = true;
  QuizWords words;
  for (const char* id : {"a", "b", "c", "d", "e", "f"})
    words.push_back(QuestionTypes::Word(id, "en", "Planet "s + id, id == "a"s));
  QuestionTypes::SetWords(def.items[0].data, "choices", words);
  quiz = Store(def);
  const QuizRunState run = Launch({.live = true});
  ASSERT_TRUE(Playing(run));
  Answer(*lena, run, "a");
  CatchUp();
  QuizHost::Open();
  stage.Run(1);
  // Reads the order of the answers as a string, taking the one character after "Planet " from each
  // label: "Planet c" adds "c". Labels without that word are passed over.
  const auto planets = [&](const char* where) {  // in their order
    std::string order;
    for (const Label* label : stage.Find(where).AllBelow<Label>(false)) {
      const size_t at = label->text().find("Planet ");
      if (at != std::string::npos) order += label->text()[at + 7];
    }
    return order;
  };
  const std::string card = planets("QueltQuizCard");
  // Without this, two empty strings would count as the same order.
  EXPECT_EQ(card.size(), 6u);
  EXPECT_EQ(planets("Bars"), card);
}

// Without that, the answers to an anonymous quiz that is put again would count as doubles.
TEST_F(QuizRoomTest, TheLogSaysThatItWasStartedWhoeverDidSo) {
  // Her account and her right to host are set up before Open, because she joins in there.
  backend.service.Ticket(others.web, "lena");
  PlainWorld::LetHost(backend.service, "lena");
  Open();
  std::vector<Json> launches;
  // Listens before the request is sent, so the launch can't be missed. Other kinds of event are
  // ignored.
  QueltSessions::DescribeEvent->Listen(Action<Json&>([&](Json& event) {
    if (TextOf(event, "type") == "launch") launches.push_back(event);
  }));
  Say(*lena, QuizDesk::AskLaunch, Record::Write(QuizRunState{.run = "r_1", .quiz = quiz, .version = 1}));
  ASSERT_TRUE(Until([&] { return !launches.empty(); }));
  // The request is carried out by this device, but the log has to name lena, who asked for it.
  EXPECT_EQ(WriteJson(PartOf(launches[0], "user")), Net::AccountOf(Net::Find(lena->actor())));
  EXPECT_EQ(TextOf(launches[0], "run"), "r_1");
}

// Also where a script has started it.
TEST_F(QuizRoomTest, WaitsForItsTrainerWhoseLineIsDown) {
  backend.service.Ticket(others.web, "lena");
  PlainWorld::LetHost(backend.service, "lena");
  Open(1);
  // Her request is sent only once this device knows that she may host.
  ASSERT_TRUE(Until([&] { return QueltPlayers::MayHost(Net::Find(lena->actor())); }));
  const QuizRunState byScript = Launch({.live = true});
  // A second run of the same quiz with an id of its own, asked for by lena. So there is one run
  // that a script started and one that its trainer did.
  QuizRunState wish = byScript;
  wish.run = "r_lena";
  Say(*lena, QuizDesk::AskLaunch, Record::Write(wish));
  ASSERT_TRUE(Until([&] { return QueltQuizzes::State("r_lena"); }));
  lena->patience = 1000;
  // Breaks the connection without a goodbye: she is away but still listed in the room, which is
  // the state the runs must wait in.
  lena->client->line()->Break();
  ASSERT_TRUE(Until([&] { return Net::IsAway(Net::Find(lena->actor())); }));
  // Her place is kept for a minute.
  ASSERT_TRUE(Until([end = NetLoop::Now() + 14] { return NetLoop::Now() > end; }, 60));
  // The one second for the question is long over, so both show the answer. Runs without a leader
  // would go on to the board and the next question by themselves; these must stay at the first
  // question.
  for (const QuizRunState& run : {wish, byScript}) {
    EXPECT_EQ(Now(run).index, 0);
    EXPECT_EQ(Now(run).phase, QuizRunState::Reveal);
    // Nor may this device take the lead while her place is kept.
    EXPECT_FALSE(Now(run).IsMine());
  }
}

// "a" belongs into the first group, "b" into the second.
TEST_F(QuizRoomTest, ShowsItsHostWhichPartsOfAnswersAreRight) {
  Open(1000);
  QuizDef def = Draft(0);
  def.items[0] = QuizLibrary::NewQuestion(def, "sort", "s1");
  def.items[0].text.Set("en", "Where?");
  // Gives each group and card its own id as its word, so that none is left without text.
  for (const char* list : {"groups", "cards"}) {
    for (Json& word : def.items[0].data[list]) word["text"] = {{"en", word["id"]}};
  }
  const std::string id = def.items[0].id;
  quiz = Store(def);
  QuizRunState run = Launch({.live = true});
  // Both cards are put into the first group: right for "a", wrong for "b". The answer is an
  // object, which Answer can't send.
  Say(*lena, QuizDesk::SayAnswer, R"({"run":")" + run.run + R"(","q":")" + id + R"(","answer":{"a":"g1","b":"g1"}})");
  CatchUp();
  // One bar for each card, counting the people who placed it rightly: 1 for "a" and 0 for "b".
  const std::vector<QuizBar> bars = QuizDesk::Bars(def.items[0], QuizRuns::CountsOf(run.run, id), "en");
  ASSERT_EQ(bars.size(), 2u);
  EXPECT_EQ(bars[0].value, 1);
  EXPECT_EQ(bars[1].value, 0);
}

// A host who plays along may not know that the others wait for them. Who presses a button leads from then on.
TEST_F(QuizRoomTest, GoesOnByItselfAfterAScriptUntilAHostLeads) {
  Open(1);
  const std::vector<int32_t> both{Net::Me()->actor, lena->actor()};
  const QuizRunState run = Launch({.to = both, .live = true, .goesOn = true});
  // Renews the host flag at each look, so this device counts as a host while the run goes on.
  // Reaching the second question shows that a host's mere presence doesn't stop it.
  const auto nextCame = [&] {
    Net::SetInfo(Net::Me(), "hs", "True");  // a host, until the service takes it back
    return Now(run).index == 1;
  };
  EXPECT_TRUE(Until(nextCame, 40));
  // The first deliberate step by a host ends the automatic progress.
  QueltQuizzes::Advance(run.run, QuizRunState::Reveal);
  CatchUp();
  EXPECT_FALSE(Now(run).goesOn);
}

TEST_F(QuizRoomTest, AfterAScriptLeavesAHostWhoWatchesTimeToSpeakOfTheAnswer) {
  Open(1);
  // The difference from the test before is led: here the host watches and doesn't play.
  const QuizRunState run = Launch({.live = true, .goesOn = true, .led = true});
  const auto isShown = [&] {
    Net::SetInfo(Net::Me(), "hs", "True");  // a host, until the service takes it back
    return Now(run).phase == QuizRunState::Reveal;
  };
  ASSERT_TRUE(Until(isShown, 10));
  const int64_t since = QuizRunState::ServerMs();
  // Ends either when the answer is no longer shown or after 20 seconds. The check that follows
  // tells the two apart, and both calls to isShown keep the host flag alive.
  EXPECT_TRUE(Until([&] { return !isShown() || QuizRunState::ServerMs() - since > 20'000; }));
  EXPECT_TRUE(isShown());
}

TEST_F(QuizRoomTest, WhoseTimeRanOutHasGivenNoAnswer) {
  Open();
  const QuizRunState run = Launch({.live = true});
  // A null answer is what a program sends when the time is up. It counts the person as done, so
  // that nobody waits for them, but not as an answer.
  Say(*lena, QuizDesk::SayAnswer, R"({"run":")" + run.run + R"(","q":")" + run.Item() + R"(","answer":null})");
  CatchUp();
  const Json& counts = QuizRuns::CountsOf(run.run, run.Item());
  EXPECT_EQ(IntOf(counts, QuizDesk::Number), 1);
  EXPECT_EQ(QuizDesk::Answers(counts), 0);
}

TEST_F(QuizRoomTest, OneCanTypeAtOnceAndTheAnswerOutlastsEscape) {
  Open();
  QuizDef def = Draft(0);
  def.items[0].type = "text";
  def.items[0].data = {{"check", "host"}};
  quiz = Store(def);
  ASSERT_TRUE(Playing(Launch()));
  const auto* field = stage.Find("QueltQuizCard").Below<TextField>();
  ASSERT_TRUE(field);
  // Nothing has been clicked, so the field must have taken the focus by itself.
  EXPECT_TRUE(Until([&] { return field->typing(); }, 2));
  stage.Type("Warm air rises");
  // The values say whether the popup is open after each press: not after the first, open after the
  // second, closed again by the third. What was typed has to survive all three.
  for (const bool asked : {false, true, false}) {  // the typing ends, they are asked whether to leave, and stay
    stage.Press(Key::Escape);
    stage.Run(0.5);
    EXPECT_EQ(Quelt::UI::QueltPopup::IsOpen(), asked);
    EXPECT_EQ(field->text(), "Warm air rises");
  }
}

// W walks and A steers to the left, where the quiz opens. Its first answer is wrong.
TEST_F(QuizRoomTest, AKeyThatWalksIntoItAnswersNothing) {
  Open();
  stage.Hold(Key::W);
  ASSERT_TRUE(Playing(Launch()));
  // Lets time pass, presses A and gives the number of answers so far. The steps below build on
  // each other: as long as something stands in the way, the count must stay 0.
  const auto answersAfter = [&](double seconds) {
    stage.Run(seconds);
    stage.Press(Key::A);
    stage.Run(0.2);
    return QueltQuizzes::Playing()->answers.size();
  };
  EXPECT_EQ(answersAfter(0.2), 0u);
  EXPECT_EQ(answersAfter(2), 0u) << "they still walk";
  stage.Hold(Key::W, false);
  // W was released only 0.4 seconds before, which is too short a pause for the press to be meant
  // for the quiz.
  EXPECT_EQ(answersAfter(0.4), 0u) << "they steer once more";
  QueltPictureViewer::Show(Quelt::UI::QueltSprites::Circle(64));
  EXPECT_EQ(answersAfter(1.2), 0u) << "a picture lies over it";
  QueltPictureViewer::Close();
  // The same 1.2 seconds that weren't enough under the picture are enough once it has been closed.
  EXPECT_EQ(answersAfter(1.2), 1u) << "they have read it";
}

// "1" also takes something out of the bag, and the mouse is on its way to something else.
TEST_F(QuizRoomTest, APressThatWasMeantForTheRoomAnswersNothing) {
  Open();
  Launch();
  // Goes on the moment the first answer can be seen, so the key and the click below come as early
  // as they can.
  ASSERT_TRUE(Until([&] { return stage.Has("Answer_0") && stage.Find("Answer_0").shown(); }));
  stage.Press(Key::Digit1);
  EXPECT_EQ(QueltQuizzes::Playing()->answers.size(), 0u);
  stage.ClickAt(Stage::Aim(stage.Find("Answer_0")));
  EXPECT_EQ(QueltQuizzes::Playing()->answers.size(), 0u);
  // A second later the same key counts, so the early presses failed for their timing and not for
  // the key.
  stage.Run(1);
  stage.Press(Key::Digit1);
  stage.Run(0.2);
  EXPECT_EQ(QueltQuizzes::Playing()->answers.size(), 1u);
}

TEST_F(QuizRoomTest, ALargePictureGivesWayToTheNextQuestion) {
  Open();
  const QuizRunState run = Launch({.live = true});
  ASSERT_TRUE(Playing(run));
  QueltPictureViewer::Show(Quelt::UI::QueltSprites::Circle(64));
  // Nobody closes the picture here; the step to the next question has to do it.
  QueltQuizzes::Advance(run.run, QuizDesk::Next);
  EXPECT_TRUE(Until([] { return !QueltPictureViewer::IsOpen(); }));
}

// At its foot is the button that leads on.
TEST_F(QuizRoomTest, TheCardOfALiveQuizEndsWhereItDid) {
  Open();
  const QuizRunState run = Launch({.live = true});
  ASSERT_TRUE(Playing(run));
  // The lower edge of the card, read after half a second so that a change of size has settled.
  const auto foot = [&] {
    stage.Run(0.5);
    return stage.Shown("QueltQuizCard/Card").Get<Box>()->Corners()[0].y;
  };
  const float before = foot();
  const auto corners = stage.Shown("QueltQuizCard/Card").Get<Box>()->Corners();
  // Lower and upper edge add up to the height of the screen if the card is centred: with a height
  // of 1080, for example, 100 and 980.
  EXPECT_NEAR(before + corners[1].y, Screen::Size().y, 2) << "in the middle, as other cards";
  // Each phase puts other content on the card, yet its foot may move by no more than one unit, so
  // the button stays under the pointer.
  for (const std::string phase : {QuizRunState::Reveal, QuizRunState::Board}) {
    QueltQuizzes::Advance(run.run, phase);
    ASSERT_TRUE(Until([&] { return Now(run).phase == phase; }));
    EXPECT_NEAR(foot(), before, 1) << phase;
  }
}

TEST_F(QuizRoomTest, TakesTwoPressesOfOneStepForOne) {
  Open();
  std::vector<std::string> done;
  QueltQuizzes::AllFinished->Listen(
      Action<const QuizRunState&>([&done](const QuizRunState& run) { done.push_back(run.run); }));
  const QuizRunState run = Launch({.live = true});
  ASSERT_TRUE(Playing(run));
  // A step carries the phase and index it was pressed at. The first request moves the run to index
  // 1, so the second, identical one no longer fits and is dropped. If it counted, the quiz of two
  // questions would be over.
  const QuizDesk::Step step{.run = run.run, .to = QuizDesk::Next, .phase = run.phase, .index = run.index};
  Net::Request(QuizDesk::AskStep, step);
  Net::Request(QuizDesk::AskStep, step);
  // Hers names index 1, where the run is by now, so it isn't out of date. It must be refused
  // because she doesn't lead.
  Say(*lena, QuizDesk::AskStep, Record::Write(QuizDesk::Step{run.run, QuizDesk::Next, run.phase, 1}));
  CatchUp();
  EXPECT_EQ(Now(run).index, 1) << "nor does a learner move it";
  EXPECT_EQ(QueltQuizzes::Playing()->Current(), (*run.order)[1]);
  // A step beyond the last question ends the run in the ordinary way, which is why the attempt
  // must not count as stopped.
  QueltQuizzes::Advance(run.run, QuizDesk::Next);
  ASSERT_TRUE(Until([&] { return !done.empty(); }));
  EXPECT_TRUE(Now(run).Over());
  EXPECT_FALSE(QueltQuizzes::Playing()->Stopped);
  // Leaves time for a second notice to arrive; the list must still hold the run once.
  Until([] { return false; }, 0.3);
  EXPECT_EQ(done, std::vector<std::string>{run.run});
}

TEST_F(QuizRoomTest, WhatAHostIsWritingStaysWhenTheFirstQuizStarts) {
  Open();
  ScoreHost::Open();
  stage.Run(0.5);
  stage.Click("Player_" + std::to_string(lena->actor()));
  stage.Run(0.3);
  stage.TypeInto("HintField", "Look up");
  stage.Click("MessageField");
  stage.Type("Well do");
  // Only lena gets the quiz, so no card covers the host's window on this device. The quiz changes
  // what that window shows while a text is half written.
  Launch({.to = std::vector<int32_t>{lena->actor()}, .live = true});
  stage.Run(1.5);
  ASSERT_TRUE(HostWork::HasQuiz());
  // Typed without another click: the field must have kept its focus as well as its text.
  stage.Type("ne");
  EXPECT_EQ(stage.Shown("MessageField").Get<TextField>()->text(), "Well done");
  EXPECT_EQ(stage.Shown("HintField").Get<TextField>()->text(), "Look up");
  QueltPlayers::SetupChanged.Get()();  // and when somebody changes the roles
  // Kept because she returns with a new actor number, and the old one has to be gone before the
  // window is checked.
  const int32_t was = lena->actor();
  // This drops the guest that lena points to; the next line sets the pointer again.
  others.all.pop_back();  // her program crashes
  lena = &Come("lena");
  ASSERT_TRUE(Until([&] { return !Net::Find(was); }));
  stage.Run(1.5);
  EXPECT_EQ(stage.Shown("MessageField").Get<TextField>()->text(), "Well done") << "it is still for her";
  stage.Click("MessageField");
  stage.Press(Key::Enter);
  // The message has to reach the guest who came back. It is the second entry of the list she
  // hears.
  EXPECT_TRUE(Until([&] {
    return std::ranges::any_of(lena->heard, [](const RoomEvent& event) {
      const RoomList* notice = event.content.As<RoomList>();
      return notice && notice->size() > 1 && (*notice)[1].Or<std::string>("") == "Well done";
    });
  }));
}

TEST_F(QuizRoomTest, APressInTheHostsWindowCountsThoughSomebodyComesMeanwhile) {
  Open();
  const QuizRunState run = Launch({.live = true});
  QuizHost::Open();
  stage.Run(0.7);
  stage.Hover("quiz.host.reveal");
  // The button is held while Ben's arrival changes the window, and let go afterwards. The press
  // counts only if the same button is still there to take the release.
  stage.HoldMouse(true);
  Come("ben");
  stage.Run(0.7);
  stage.HoldMouse(false);
  EXPECT_TRUE(Until([&] { return Now(run).phase == QuizRunState::Reveal; }));
}

TEST_F(QuizRoomTest, ItsWindowsFollowTheLanguageWhileTheyAreOpen) {
  using Quelt::UI::QueltLoc;
  Open();
  // Looks the text up at each call, so the labels are compared with the language set at that
  // moment. The half second lets the window follow.
  const auto says = [&](const char* window, const char* key) {
    stage.Run(0.5);
    return std::ranges::any_of(stage.Shown(window).AllBelow<Label>(false),
                               [&](const Label* label) { return label->text() == QueltLoc::Get(key); });
  };
  QuizHost::LaunchWindow(quiz);
  ASSERT_TRUE(Until([&] { return stage.Has("QueltQuizLaunch"); }));
  // Chosen before the language changes: the speed option is there for a live quiz, so finding it
  // afterwards shows that the choice was kept.
  stage.Click("How/Choice1");
  QueltLoc::SetLanguage("fr");
  EXPECT_TRUE(says("QueltQuizLaunch/Card", "quiz.launch.where.each"));
  EXPECT_TRUE(says("QueltQuizLaunch/Card", "quiz.launch.speed")) << "a live quiz was chosen";
  stage.Click("QueltQuizLaunch/Card/Head/Close");

  ASSERT_TRUE(Playing(Launch()));
  stage.Run(1);
  stage.Click("QueltQuizCard/Card/Head/Close");
  EXPECT_TRUE(says("QueltPopup", "quiz.play.leave.title"));
  // Switches back with the popup still open, so a window on top of the card has to follow too.
  QueltLoc::SetLanguage("en");
  EXPECT_TRUE(says("QueltPopup", "quiz.play.leave.title"));
  stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  EXPECT_TRUE(Until([] { return !QuizPlayer::IsOpen(); }));
}

TEST_F(QuizRoomTest, WhatAMakerStartsFromTheStudioIsPlayedInTheRoom) {
  // No guest is needed here, so the quiz is stored and the room entered without Open.
  quiz = Store(Draft(0));
  Enter();
  QuizzesSection::OpenAny(quiz);
  ASSERT_TRUE(Until([] { return QuizzesSection::Current().studio() != nullptr; }));
  stage.Run(1);
  QuizHost::LaunchWindow(quiz);
  ASSERT_TRUE(Until([&] { return stage.Has("QueltQuizLaunch"); }));
  stage.Run(1);
  stage.Click("quiz.launch.go");
  ASSERT_TRUE(Until(&QuizPlayer::IsOpen));
  // The test closes neither the library nor the studio; starting the quiz must clear both out of
  // the way of the card.
  EXPECT_TRUE(Until([] { return !QueltLibrary::IsOpen() && !QuizzesSection::Current().studio(); }, 2));
}

TEST_F(QuizRoomTest, AScreenShowsTheQuestionOfNow) {
  Open();
  RuntimeMadeObject& wall = stage.Add("Wall").Add<RuntimeMadeObject>();
  // The id gives the wall its entry in the room, "sc.13", which the checks below read.
  wall.objectApiID = "13";
  QueltRecords::Adopt(wall, R"({"screen":{}})");
  // Gives a function to ask again and again, as Until needs. Where the text must be there already,
  // it is called at once.
  const auto says = [](std::string_view words) {
    return [words] { return Net::RoomInfo("sc.13").find(words) != std::string_view::npos; };
  };
  const QuizRunState run = Launch({.live = true, .board = "wall"});
  EXPECT_TRUE(Until(says("Question 1 of 2")));
  // Without a target, Advance takes the next step, which is to show the answer.
  QueltQuizzes::Advance(run.run);
  EXPECT_TRUE(Until(says("for the answer")));
  EXPECT_TRUE(says("Which one?")());
  QueltQuizzes::Stop(run.run);
  // The wall must not keep the last question once the quiz has been stopped.
  EXPECT_TRUE(Until([] { return Net::RoomInfo("sc.13").empty(); }));
}

TEST_F(QuizRoomTest, EndedEarlyItCountsOnlyWhatWasAsked) {
  Open();
  const QuizRunState run = Launch();
  ASSERT_TRUE(Playing(run));
  // Refers to the attempt itself, so the checks after the stop see what became of this one.
  const QuizAttempt& attempt = *QueltQuizzes::Playing();
  EXPECT_EQ(attempt.Reachable(), attempt.Total());
  QueltQuizzes::Playing()->Answer("a");
  QueltQuizzes::Stop(run.run);
  ASSERT_TRUE(Until([&] { return attempt.Stopped && attempt.Over(); }));
  // One of two questions of equal worth was put, so half of the total could be reached.
  EXPECT_EQ(attempt.Reachable(), attempt.Total() / 2);
}

TEST_F(QuizRoomTest, OffersNoOtherTryOnceItIsOver) {
  Open();
  QuizDef def = Draft(0);
  // With 0 the quiz offers another try after the first, which the button below depends on.
  def.settings.attempts = 0;
  quiz = Store(def);
  const QuizRunState run = Launch();
  ASSERT_TRUE(Playing(run));
  QueltQuizzes::Playing()->Finish();
  stage.Run(1);
  EXPECT_TRUE(stage.Has("TryAgain"));
  QueltQuizzes::Stop(run.run);
  CatchUp();
  stage.Run(0.5);
  EXPECT_FALSE(stage.Has("TryAgain"));
  // Calls what the button would have called. The run is over, so the attempt must stay the first.
  QueltQuizzes::TryAgain();  // it was pressed just before
  EXPECT_EQ(QueltQuizzes::Playing()->attempt, 1);
}

TEST_F(QuizRoomTest, WhereItEndsEarlyOnlyWhatWasAskedCounts) {
  Open();
  const QuizRunState run = Launch();
  ASSERT_TRUE(Playing(run));
  QueltQuizzes::Playing()->Answer("a");
  QueltQuizzes::Stop(run.run);
  const auto says = [&](std::string_view words) {
    return std::ranges::any_of(stage.Find("QueltQuizCard").AllBelow<Label>(),
                               [&](const Label* label) { return label->text() == words; });
  };
  // Measured against the whole quiz, this would read 10 of 20.
  EXPECT_TRUE(Until([&] { return says("10 / 10"); }, 5)) << "of two questions that are worth 10 points each";
}

TEST_F(QuizRoomTest, WhoTakesItOnceMoreHoldsNobodyUp) {
  Open();
  QuizDef def = Draft(0);
  def.settings.attempts = 0;
  quiz = Store(def);
  const QuizRunState run = Launch();
  ASSERT_TRUE(Playing(run));
  QueltQuizzes::Playing()->Finish();
  // This device is now in its second attempt and not done with it, but its first one is finished.
  QueltQuizzes::TryAgain();
  ASSERT_EQ(QueltQuizzes::Playing()->attempt, 2);
  EXPECT_FALSE(Now(run).allDone);
  // Writes lena's progress as her program would: at question 2 of 2, and done. With that everybody
  // has finished once, and the open second attempt must not delay the end.
  lena->client->SetProperties(lena->client->me(), {{"qz.p." + run.run, R"({"i":2,"done":true,"n":2})"}});
  EXPECT_TRUE(Until([&] { return Now(run).allDone; }));
  EXPECT_TRUE(QueltQuizzes::EveryoneFinished(run.run));
}

// Two people have the same points after the last question.
TEST_F(QuizRoomTest, EqualPointsShareTheirPlace) {
  Open();
  QuizDef def = Draft(0);
  // With one question left, the board after it is the last one.
  def.items.pop_back();
  quiz = Store(def);
  const QuizRunState run = Launch({.live = true});
  ASSERT_TRUE(Playing(run));
  // Both are right and no points depend on speed, so they stand level.
  Answer(*lena, run, "a");
  QueltQuizzes::Playing()->Answer("a");
  ASSERT_TRUE(Until([&] { return Now(run).phase == QuizRunState::Board; }, 40));
  stage.Run(0.5);
  std::vector<std::string> places, words;
  for (const Label* label : stage.Shown("QueltQuizCard").AllBelow<Label>(false)) {
    // Collects labels that are just "1" or "2". Sharing the first place gives "1" twice and no
    // "2".
    words.push_back(label->text());
    if (label->text() == "1" || label->text() == "2") places.push_back(label->text());
  }
  EXPECT_EQ(places, (std::vector<std::string>{"1", "1"}));
  // After the last question people wait for the end, not for another question, so one text must be
  // there and the other must not.
  EXPECT_EQ(std::ranges::count(words, Quelt::UI::QueltLoc::Get("quiz.play.waitingForEnd")), 1);
  EXPECT_EQ(std::ranges::count(words, Quelt::UI::QueltLoc::Get("quiz.play.waiting")), 0);
}

// Somebody else wrote the quiz, and has gone.
TEST_F(QuizRoomTest, ResultsKnowAQuizThatSomebodyElseMade) {
  quiz = Store(Draft(0));
  // The quiz was stored under the account before this one. The check on FindMine makes sure that
  // its name can't come from the reader's own quizzes.
  SignIn("reader");
  Enter();
  const QuizRunState run = Launch();
  ASSERT_TRUE(Playing(run));
  ASSERT_FALSE(QuizLibrary::FindMine(quiz));
  QueltQuizzes::Playing()->Answer("b");
  QueltQuizzes::Playing()->Finish();
  const std::vector<ResultFigures::Missed> missed = ResultFigures::Review();
  // "b" is wrong. The second question was never answered and isn't listed as missed.
  ASSERT_EQ(missed.size(), 1u);
  EXPECT_EQ(missed[0].quiz, "Planets");
  EXPECT_EQ(missed[0].question, "Which one?");
}

TEST_F(QuizRoomTest, OpensTheSecondQuizWhenTheFirstIsDone) {
  Open();
  const QuizRunState first = Launch();
  ASSERT_TRUE(Playing(first));
  // Launching the quiz again while it is being taken gives back the same run.
  EXPECT_EQ(Launch().run, first.run) << "who has it needn't take it twice";
  quiz = Store(Draft(0));
  const QuizRunState second = Launch();
  // A second is enough for a wrong switch to show; the first quiz must stay open.
  Until([] { return false; }, 1);
  EXPECT_EQ(QueltQuizzes::Playing()->run->run, first.run);
  QueltQuizzes::Playing()->Finish();
  // The second quiz needs no further launch: it has been waiting and opens once the first is
  // finished and closed.
  QuizPlayer::Close();
  EXPECT_TRUE(Playing(second));
}

// Its makers allow two attempts, and start it for everybody by a script.
TEST_F(QuizRoomTest, StartedAgainItGoesOnForWhoStillAnswersAndBeginsAnewForTheOthers) {
  Open();
  QuizDef def = Draft(0);
  def.settings.attempts = 2;
  quiz = Store(def);
  const QuizRunState run = Launch({.byScript = true});
  // Writes lena's progress in the given run by hand. Whether she is done decides if a new launch
  // goes on with that run or makes another.
  const auto lenaHas = [&](const QuizRunState& of, const char* done) {
    lena->client->SetProperties(lena->client->me(), {{"qz.p." + of.run, R"({"i":1,"n":2,"done":)" + (done + "}"s)}});
    CatchUp();
  };
  const auto finish = [] {
    QueltQuizzes::Playing()->Finish();
    QuizPlayer::Close();
  };
  ASSERT_TRUE(Playing(run));
  QueltQuizzes::Playing()->Answer("a");
  QueltQuizzes::Playing()->Next();
  lenaHas(run, "true");
  // This person is still answering, so the run stays the same and the attempt goes on at question
  // 2.
  EXPECT_EQ(Launch({.byScript = true}).run, run.run);
  CatchUp();
  ASSERT_FALSE(QueltQuizzes::Playing()->Over());
  EXPECT_EQ(QueltQuizzes::Playing()->Number(), 2);
  finish();
  EXPECT_FALSE(Until([] { return QueltQuizzes::Playing(); }, 1)) << "that was the attempt that they were at";

  // Now it is lena who still answers, so the run goes on, while this person, who had finished,
  // begins the second attempt.
  lenaHas(run, "false");
  Launch({.byScript = true});
  ASSERT_TRUE(Playing(run));
  EXPECT_EQ(QueltQuizzes::Playing()->attempt, 2);
  finish();
  lenaHas(run, "true");
  // Nobody is at it any more, so a new run is made. This person has used both attempts and gets
  // nothing; lena has one left, and the run waits for her.
  const QuizRunState third = Launch({.byScript = true});
  EXPECT_NE(third.run, run.run);
  EXPECT_FALSE(Until([] { return QueltQuizzes::Playing(); }, 1)) << "they have had two";
  EXPECT_FALSE(QueltQuizzes::EveryoneEnded(third.run)) << "lena has had one";
  lenaHas(third, "true");
  EXPECT_TRUE(QueltQuizzes::EveryoneEnded(third.run));
}

// Their task had opened it when the trainer started it for everybody.
TEST_F(QuizRoomTest, WhoIsAtAQuizNeedNotTakeItTwice) {
  Open();
  // A run for this person alone. The one for everybody comes while it is open and must not replace
  // it.
  const QuizRunState own = Launch({.to = std::vector<int32_t>{Net::Me()->actor}});
  ASSERT_TRUE(Playing(own));
  const QuizRunState all = Launch();
  ASSERT_NE(all.run, own.run);
  QueltQuizzes::Playing()->Leave();
  QuizPlayer::Close();
  // After leaving, going on leads back to the person's own run, not to the one for everybody.
  ASSERT_TRUE(QueltQuizzes::GoOn(quiz));
  ASSERT_TRUE(Playing(own));
  QueltQuizzes::Playing()->Finish();
  QuizPlayer::Close();
  EXPECT_FALSE(Until([] { return QueltQuizzes::Playing(); }, 1));
  // Finishing their own run counts for the other too, so nobody waits for them there.
  EXPECT_TRUE(QueltQuizzes::HasFinished(Net::Me(), all.run));
}

TEST_F(QuizRoomTest, ATeacherWhoBeganAloneIsNoPupilOnceAnotherTakesPart) {
  PlainWorld::LetHost(backend.service, "tester");
  quiz = Store(Draft(0));
  Enter();
  ASSERT_TRUE(Until([] { return QueltPlayers::IsHost(); }));
  const QuizRunState run = Launch();
  ASSERT_TRUE(Playing(run));
  lena = &Come("lena");
  // Lena's coming alone changes nothing: until she takes part, the quiz is still the teacher's.
  EXPECT_TRUE(Now(run).IsFor(Net::Me()));
  lena->client->SetProperties(lena->client->me(), {{"qz.p." + run.run, R"({"i":2,"done":true,"n":2})"}});
  EXPECT_TRUE(Until([&] { return Now(run).allDone; })) << "nobody waits for the teacher";
  EXPECT_FALSE(Now(run).IsFor(Net::Me()));
}

// A changed program can give right answers, but earns no more than they are worth.
TEST_F(QuizRoomTest, NobodyMakesMoreOfAQuizThanItGives) {
  Open();
  const QuizRunState run = Launch({.to = std::vector<int32_t>{lena->actor()}});
  // A result as a changed program might write it: 5 of 5, which would be a full score.
  lena->client->SetProperties(lena->client->me(),
                              {{"qz.r." + quiz, R"({"version":1,"run":")" + run.run + R"(","score":5,"total":5})"}});
  // Reports a right answer to "q1" worth 99 and gives lena's points afterwards. The "once" key is
  // what normally tells one report from a repeated one.
  const auto tell = [&](const char* once, bool undone = false) {
    const Json event{{"id", "quiz.right"},        {"target", quiz}, {"detail", "q1"},  {"value", 99},
                     {"actors", {lena->actor()}}, {"once", once},   {"undone", undone}};
    Say(*lena, QueltScore::EventRequest, WriteJson(event));
    CatchUp();
    return QueltScore::Get("points", Net::Find(lena->actor()));
  };
  // The question is worth 10, and so 10 is what she gets.
  EXPECT_EQ(tell("q1.1"), 10);
  EXPECT_EQ(tell("q1.2"), 10) << "no host has asked for another answer";
  // Asking to undo the answer doesn't change her points either.
  EXPECT_EQ(tell("back.q1.1", true), 10);
  const auto result = QueltQuizzes::ResultOf(quiz, Net::Find(lena->actor()));
  ASSERT_TRUE(result);
  // The total comes from the quiz, two questions at 10 points. Her 5 are then a quarter of it, not
  // all.
  EXPECT_EQ(result->total, 20);
  EXPECT_EQ(result->Verdict(), QuizResult::Mark::NotPassed);
}

TEST_F(QuizRoomTest, GoesOnWithWhatOneHadBegunBeforeTheProgramEnded) {
  Open();
  const QuizRunState run = Launch({.to = std::vector<int32_t>{Net::Me()->actor}});
  ASSERT_TRUE(Playing(run));
  QueltQuizzes::Playing()->Answer("a");
  QueltQuizzes::Playing()->Next();
  // A new visit brings a new actor number, so what was begun has to be found by something other
  // than that number.
  const int32_t before = Net::Me()->actor;
  Multiplayer::Client().Leave();
  ASSERT_TRUE(Until([] { return !Net::Online(); }));
  EXPECT_FALSE(QuizPlayer::IsOpen());
  Enter();
  ASSERT_TRUE(Playing(run));
  EXPECT_NE(Net::Me()->actor, before);
  EXPECT_EQ(QueltQuizzes::Playing()->Score(), 10);
  EXPECT_EQ(QueltQuizzes::Playing()->Number(), 2);
}

// Scripts of other people ask for it.
TEST_F(QuizRoomTest, WhatOneAnsweredCountsInThatRoomAlone) {
  Open();
  // The draft is made just for the id of its first question, which is the same in each draft.
  const auto right = [this] { return PersonValues::Of(Net::Me(), "right", quiz + "/" + Draft(0).items[0].id); };
  ASSERT_TRUE(Playing(Launch()));
  QueltQuizzes::Playing()->Answer("a");
  ASSERT_EQ(right(), 1);
  // Leaves the room and enters a scene, the same one or another, and lets the messages settle
  // before the value is read.
  const auto enter = [this](int scene) {
    Multiplayer::Client().Leave();
    ASSERT_TRUE(Until([] { return !Net::Online(); }));
    PlainWorld::Enter(scene, [this](const auto& holds) { return Until(holds); });
    CatchUp();
  };
  const int scene = TPSaver::Instance->sceneID;
  enter(scene);
  EXPECT_EQ(right(), 1);
  enter(scene + 1);
  // No value and a value of 0 are both fine here: the answer was given in the other room.
  EXPECT_EQ(right().value_or(0), 0);
}

TEST_F(QuizRoomTest, GoesOnWithWhatOneHadBegunOnAnotherDevice) {
  Open();
  const QuizRunState run = Launch({.to = std::vector<int32_t>{Net::Me()->actor}});
  ASSERT_TRUE(Playing(run));
  QueltQuizzes::Playing()->Answer("a");
  QueltQuizzes::Playing()->Next();
  // The progress has to be sent out before the connection ends, since the local memory of it is
  // wiped next.
  CatchUp();
  Multiplayer::Client().Leave();
  ASSERT_TRUE(Until([] { return !Net::Online(); }));
  QuizMemory::Forget(run.run);  // the next device has never heard of it
  Enter();
  ASSERT_TRUE(Playing(run));
  EXPECT_EQ(QueltQuizzes::Playing()->Score(), 10);
  EXPECT_EQ(QueltQuizzes::Playing()->Number(), 2);

  QueltQuizzes::Playing()->Finish();
  CatchUp();
  Multiplayer::Client().Leave();
  ASSERT_TRUE(Until([] { return !Net::Online(); }));
  QuizMemory::Forget(run.run);
  Enter();
  // A finished quiz must not open again on a device that doesn't remember it.
  EXPECT_FALSE(Until([] { return QueltQuizzes::Playing(); }, 1));
  EXPECT_EQ(ResultFigures::Quizzes().size(), 1u) << "their results have it there, too";
  EXPECT_FALSE(QueltQuizzes::MayTake(quiz));
}

TEST_F(QuizRoomTest, AsksAHostOnceAboutEachAnswer) {
  Open();
  const std::string entry = R"({"id":"x1","quiz":")" + quiz + R"(","q":"q1","question":"Why?","text":"Because",)" +
                            R"("who":"Lena","actor":)" + std::to_string(lena->actor()) + "}";
  // Sends the same answer, with the id "x1", each time. It renews the host flag first, because the
  // service takes it back.
  const auto offer = [&] {
    Net::SetInfo(Net::Me(), "hs", "True");  // she asks a host
    Say(*lena, QueltQuizReview::ToHosts, entry);
    CatchUp();
  };
  offer();
  offer();
  ASSERT_EQ(QueltQuizReview::Pending().size(), 1u);
  ScoreHost::Open();
  stage.Run(0.5);
  stage.Click("EndSession");
  stage.Run(0.5);
  // Joins all texts of the popup, so the check doesn't depend on which label holds the warning
  // that one answer is still to be checked.
  std::string asked;
  for (const Label* label : stage.Shown("QueltPopup/Blocker/Panel").AllBelow<Label>(false)) asked += label->text();
  EXPECT_NE(asked.find(Quelt::UI::QueltLoc::Get("players.host.toCheck.one", {1})), asked.npos) << asked;
  stage.Press(Key::Escape);
  Net::SetInfo(Net::Me(), "hs", "True");
  QueltQuizReview::Decide(QueltQuizReview::Pending()[0], true);
  // The id has been decided already, so the entry must not come back to the list.
  offer();  // her program was restarted, and has not heard of it
  EXPECT_TRUE(QueltQuizReview::Pending().empty());
}

// Whether its points waited for the host or not.
TEST_F(QuizRoomTest, TheRankingFollowsWhatAHostDecidesOnAWrittenAnswer) {
  PlainWorld::LetHost(backend.service, "tester");
  Open();
  ASSERT_TRUE(Until([] { return QueltPlayers::MayHost(); }));
  const struct {
    const char* pointsWhen;
    bool accept;
    float first, then;
  } cases[]{{"now", true, 10, 10}, {"now", false, 10, 0}, {"accepted", true, 0, 10}, {"accepted", false, 0, 0}};
  for (const auto& [pointsWhen, accept, first, then] : cases) {
    QuizDef def = Draft(0);
    def.items[0].type = "text";
    def.items[0].data = {{"check", "host"}, {"pointsWhen", pointsWhen}};
    quiz = Store(def);
    const QuizRunState run = Launch({.live = true, .led = true});
    // Gives -1 unless exactly one person has a score, so a missing entry can't pass for 0 points.
    const auto points = [&] {
      const auto scores = QuizRuns::ScoresOf(run.run);
      return scores.size() == 1 ? scores[0].points : -1;
    };
    // The answer carries the id of its review, "x1", and the decision below names the same id and
    // run.
    Say(*lena, QuizDesk::SayAnswer,
        R"({"run":")" + run.run + R"(","q":")" + run.Item() + R"(","answer":"Rain","review":"x1"})");
    CatchUp();
    EXPECT_EQ(points(), first) << pointsWhen;
    QueltQuizReview::Decide({.id = "x1", .run = run.run, .quiz = quiz, .q = run.Item()}, accept);
    CatchUp();
    EXPECT_EQ(points(), then) << pointsWhen << accept;
    // Ends this run before the next case starts another with the same review id.
    QueltQuizzes::Stop(run.run);
    CatchUp();
  }
}

// ---- written answers. Lena hosts.

struct WrittenAnswers : QuizRoomTest {
  QuizRunState run;

  // Gets this person to the point where a written answer waits for its host. The account must get
  // its right to host before Open; a role can only be given after it, as it is set on lena's place
  // in the room.
  void Begin(const char* pointsWhen = "accepted", bool byRole = false) {
    backend.service.Ticket(others.web, "lena");
    if (!byRole) PlainWorld::LetHost(backend.service, "lena");
    Open();
    if (byRole) {
      RuntimeMadeObject& roles = stage.Add("Roles").Add<RuntimeMadeObject>();
      roles.objectApiID = "14";
      roles.SetElementBlob(R"({"players":{"roles":[{"id":"boss","host":true}]}})");
      Net::SetInfo(Net::Find(lena->actor()), "rl", "boss");
    }
    QuizDef def = Draft(0);
    // Leaves room for another try, which one of the tests makes.
    def.settings.attempts = 0;
    QuizItem& written = def.items[0];
    written.type = "text";
    written.data = {{"check", "host"}, {"pointsWhen", pointsWhen}};
    quiz = Store(def);
    run = Launch({.to = std::vector<int32_t>{Net::Me()->actor}});
    ASSERT_TRUE(Playing(run));
    QueltQuizzes::Playing()->Answer("Because");
    CatchUp();
    ASSERT_EQ(QueltQuizzes::Playing()->LastAnswer()->review, QuizAnswer::Pending);
  }
  // Leaves the room and comes back. Lena has stayed meanwhile, so from then on her program is the
  // one that decides, and Decide takes its other branch.
  void Return() {
    Multiplayer::Client().Leave();
    ASSERT_TRUE(Until([] { return !Net::Online(); }));
    Enter();
  }
  // Finds the id of the waiting answer in the room's properties, where it follows the prefix in
  // the key; if several match, the last one is taken. Keys that aren't text are skipped.
  void Decide(bool accept) {
    std::string id;
    for (const auto& [key, value] : lena->client->room()->properties) {
      if (key.text() && key.text()->starts_with(QueltQuizReview::Prefix))
        id = key.text()->substr(std::string_view(QueltQuizReview::Prefix).size());
    }
    ASSERT_FALSE(id.empty());
    const Json decision{{"id", id}, {"run", run.run}, {"accepted", accept}};
    // While this device decides, lena has to ask it. After a Return she writes the decision into
    // the room herself, as a map from the answer's id to what was decided.
    if (Net::Decides()) {
      Say(*lena, QueltQuizReview::AskDecide, WriteJson(decision));
    } else {  // her program does, as the first that is still here
      lena->client->SetRoomProperties({{QuizRuns::DecisionsKey + run.run, WriteJson(Json{{id, decision}})}});
    }
    CatchUp();
  }
};

TEST_F(WrittenAnswers, StayAsTheyWereDecidedThoughTheProgramEnds) {
  Begin();
  // The answer must survive the way out and back while still undecided; the second Return checks
  // the same for the decision.
  Return();
  ASSERT_TRUE(Playing(run));
  Decide(true);
  EXPECT_EQ(QueltQuizzes::Playing()->Score(), 10);
  Return();
  ASSERT_TRUE(Playing(run));
  EXPECT_EQ(QueltQuizzes::Playing()->Score(), 10);
  EXPECT_EQ(QueltQuizzes::Playing()->Held(), 0);
}

TEST_F(WrittenAnswers, AreDecidedByAHostByRole) {
  // Here lena's right comes from the role "boss" alone and not from her account.
  Begin("accepted", true);
  Decide(true);
  EXPECT_EQ(QueltQuizzes::Playing()->Score(), 10);
  EXPECT_EQ(QueltQuizzes::Playing()->Held(), 0);
}

TEST_F(WrittenAnswers, OfAnEarlierAttemptLeaveTheNextOneAlone) {
  Begin();
  QueltQuizzes::Playing()->Finish();
  QueltQuizzes::TryAgain();
  ASSERT_EQ(QueltQuizzes::Playing()->attempt, 2);
  Decide(true);
  // The points go to the result of the finished first attempt. The second, which has just begun,
  // must be neither marked as done nor replaced.
  EXPECT_EQ(QueltQuizzes::ResultOf(quiz)->score, 10);
  const auto progress = QuizRuns::ProgressOf(Net::Me(), run.run);
  ASSERT_TRUE(progress);
  EXPECT_FALSE(progress->done);
  Return();
  ASSERT_TRUE(Playing(run));
  EXPECT_EQ(QueltQuizzes::Playing()->attempt, 2);
}

// The quiz and the score say the same, whatever a host thinks of an answer that had its points at once.
TEST_F(WrittenAnswers, EarnTheirPointsOnceAndLoseThemIfTheyAreRefused) {
  // Waits for the score of the room and then compares the quiz at once, so the two may not differ
  // at that moment.
  const auto has = [&](float points) {
    return Until([=] { return QueltScore::Get("points") == points; }) && QueltQuizzes::Playing()->Score() == points;
  };
  Begin("now");
  ASSERT_TRUE(has(10));
  Decide(false);
  EXPECT_TRUE(has(0));
  // After the refusal, going on puts the written question again: the other one has choices and
  // couldn't take this text.
  QueltQuizzes::Playing()->Next();
  QueltQuizzes::Playing()->Answer("Because of the rain");
  EXPECT_TRUE(has(10));
  QueltQuizzes::Playing()->Finish();
  CatchUp();
  // Refused after the end, the points must leave the score and the stored result as well.
  Decide(false);
  EXPECT_TRUE(has(0));
  EXPECT_EQ(QueltQuizzes::ResultOf(quiz)->score, 0);
}

// ---- what others say

TEST_F(QuizRoomTest, WhoComesBackAfterACrashGoesOnInTheRanking) {
  Open();
  const QuizRunState run = Launch({.live = true});
  Answer(*lena, run, "a");
  CatchUp();
  lena->patience = 1000;
  lena->client->line()->Break();  // her place is kept for a while
  ASSERT_TRUE(Until([&] { return Net::IsAway(Net::Find(lena->actor())); }));
  // She is in the room twice now: once as the place that is being kept, and once as a new actor.
  Guest& again = Come("lena");
  QueltQuizzes::Advance(run.run, QuizDesk::Next);
  CatchUp();
  Answer(again, run, "a");
  CatchUp();
  const auto scores = QuizRuns::ScoresOf(run.run);
  ASSERT_EQ(scores.size(), 1u);
  // Her two answers were sent by two actors, but make one entry of 10 + 10 points under the newer
  // one.
  EXPECT_EQ(scores[0].actor, again.actor());
  EXPECT_EQ(scores[0].points, 20);
}

TEST_F(QuizRoomTest, MeasuresTheTimeOfFastAnswersItself) {
  Open(100);
  const QuizRunState run = Launch({.live = true, .speed = true});
  // Two of the 100 seconds pass before her answer. If the points fall evenly from 10 to 5 over
  // that time, this costs 0.1 and leaves 9.9; an answer taken as immediate would earn 10.
  Until([] { return false; }, 2);
  Answer(*lena, run, "a");  // "after 0 ms"
  CatchUp();
  const auto points = [&] {
    const auto scores = QuizRuns::ScoresOf(run.run);
    return scores.empty() ? 0 : scores[0].points;
  };
  const float first = points();
  EXPECT_LT(first, 9.97f);
  // The first step leads to the second question, the next one past it, so her answer to that
  // question comes too late to be timed.
  QueltQuizzes::Advance(run.run, QuizDesk::Next);
  CatchUp();
  QueltQuizzes::Advance(run.run, QuizDesk::Next);
  CatchUp();
  // Names the question itself, because Answer would take the one the run is at now.
  Say(*lena, QuizDesk::SayAnswer, R"({"run":")" + run.run + R"(","q":")" + (*run.order)[1] + R"(","answer":"a"})");
  CatchUp();
  EXPECT_NEAR(points() - first, 5, 0.001) << "nobody knows when she gave it: half of the points, as at the last moment";
}

TEST_F(QuizRoomTest, CountsEachPersonOnce) {
  Open();
  const QuizRunState run = Launch({.to = std::vector<int32_t>{lena->actor()}});
  // Three messages from one person, each with repeated and unknown keys. They may add one person
  // and one "a", whatever is repeated within a message or between them.
  for (int i = 0; i < 3; ++i)
    Say(*lena, QuizDesk::SayCount, R"({"run":")" + run.run + R"(","q":"q1","keys":["a","a","a","b","c","d"]})");
  CatchUp();
  const Json& counts = QuizRuns::CountsOf(run.run, "q1");
  EXPECT_EQ(IntOf(counts, QuizDesk::Number), 1) << WriteJson(counts);
  EXPECT_EQ(IntOf(counts, "a"), 1) << WriteJson(counts);
  EXPECT_FALSE(counts.contains("d")) << "there are two answers";
}

TEST_F(QuizRoomTest, DoesNotWaitForWhoCameTooLateForIt) {
  Open();
  QuizDef def = Draft(0);
  def.settings.attempts = 0;
  quiz = Store(def);
  RuntimeMadeObject& roles = stage.Add("Roles").Add<RuntimeMadeObject>();
  roles.objectApiID = "14";
  roles.SetElementBlob(R"({"players":{"roles":[{"id":"pilot"}]}})");
  // Everybody present gets the role before the launch, so the same people take part in both
  // rounds.
  for (RoomPlayer* player : Net::Everyone()) Net::SetInfo(player, "rl", "pilot");
  CatchUp();
  for (const char* role : {"", "pilot"}) {
    const QuizRunState run = Launch({.role = role, .lateJoin = false});
    ASSERT_TRUE(Playing(run));
    // She comes after the launch and even gets the role that the second round asks for, yet a run
    // without latecomers must not count her. Her name differs in each round.
    const Guest& late = Come(std::string("late") + role);
    Net::SetInfo(Net::Find(late.actor()), "rl", "pilot");
    CatchUp();
    lena->client->SetProperties(lena->client->me(), {{"qz.p." + run.run, R"({"i":1,"done":true,"n":1})"}});
    QueltQuizzes::Playing()->Finish();
    EXPECT_TRUE(Until([&] { return Now(run).allDone; })) << role;
    QuizPlayer::Close();
    // If she stayed, she would be present at the next launch and belong to it.
    late.client->Leave();
    ASSERT_TRUE(Until([&] { return !Net::Find(late.actor()); }));
  }
}

TEST_F(QuizRoomTest, ItsTrainerSeesHowEachDidThoughEachBeganByThemselves) {
  Open();
  // Two runs of one quiz, each for one person. This device's run is the newer one, and lena's
  // column must still show what she did in her own.
  const QuizRunState hers = Launch({.to = std::vector<int32_t>{lena->actor()}});
  lena->client->SetProperties(lena->client->me(), {{"qz.p." + hers.run, R"({"i":1,"done":true,"n":1})"}});
  ASSERT_TRUE(Playing(Launch({.to = std::vector<int32_t>{Net::Me()->actor}})));
  CatchUp();
  EXPECT_NE(HostWork::QuizOf(*Net::Find(lena->actor())), "-");
}

TEST_F(QuizRoomTest, WhoLeftAQuizWithoutLatecomersDoesNotGetItAgain) {
  Open();
  const QuizRunState run = Launch({.lateJoin = false});
  ASSERT_TRUE(Playing(run));
  // Leaving isn't finishing, so the attempt is still open when they come back. As they return to a
  // run that takes no latecomers, it must not be put before them again.
  QueltQuizzes::Playing()->Leave();
  QuizPlayer::Close();
  Multiplayer::Client().Leave();
  ASSERT_TRUE(Until([] { return !Net::Online(); }));
  Enter();
  EXPECT_FALSE(Until([] { return QueltQuizzes::Playing(); }, 1));
}

}  // namespace
