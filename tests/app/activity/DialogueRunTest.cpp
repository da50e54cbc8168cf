// A dialogue that one person has: lines, replies, pauses, and what is remembered of it.
#include "app/Start.h"
#include "app/activity/dialogues/DialogueMemory.h"
#include "app/activity/dialogues/DialogueVariables.h"
#include "app/activity/dialogues/GroupDecision.h"
#include "app/activity/dialogues/QueltDialogueEvents.h"
#include "app/backend/session/PersonMemory.h"
#include "app/backend/session/UserData.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "base/data/Settings.h"
#include "engine/input/Keyboard.h"
#include "tests/support/app/Talks.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;
using Phase = DialogueRun::Phase;

namespace {

// Plays one dialogue at a time on a started app and notes in told what its listeners hear. Members
// go in reverse order, so run is destroyed before the stage it plays on.
struct DialogueRunTest : testing::Test {
  Stage stage{StartQuelt};
  Own<DialogueRun> run;
  std::string told;  // what others hear of it, in order

  // A heard line adds its node id, a picked reply its own id, an end adds end: and the outcome. A
  // space closes each entry, so the expected strings end in one too.
  DialogueRunTest() {
    QueltDialogues::Ended->Listen(Action<const std::string&, const std::string&, bool>(
        [this](const std::string&, const std::string& outcome, bool) { told += "end:" + outcome + " "; }));
    QueltDialogues::ReplyPicked->Listen(Action<const std::string&, const std::string&, const std::string&, bool>(
        [this](const std::string&, const std::string&, const std::string& reply, bool) { told += reply + " "; }));
    DialogueRun::LineHeard->Listen(Action<const DialogueDef&, const DialogueNode&>(
        [this](const DialogueDef&, const DialogueNode& node) { told += node.id + " "; }));
  }
  void Begin(const Talk& talk, bool preview = false) {
    run = QueltDialogues::Start(talk.Done(), {}, {.preview = preview});
    ASSERT_TRUE(run);
  }
  // Steps the stage by 0.1 s, about 200 times at most for the default 20 s. If the state is
  // reached already, no time passes, so whoever waits for the same phase twice must let the run
  // move on in between.
  bool Until(Phase state, double seconds = 20) {
    for (double left = seconds; run->State() != state && left > 0; left -= 0.1) stage.Run(0.1);
    return run->State() == state;
  }
};

TEST_F(DialogueRunTest, GoesFromLineToChoiceToEnd) {
  Talk talk("d1");
  talk.Line("hi", "Hello", "ask")
      .Choice("ask", {{"five", "Five", "right", 10}, {"six", "Six", "hi", 1, DialogueReply::FirstTime}})
      .Line("right", "Right!", "end")
      .End("end", "counted");
  Begin(talk);
  EXPECT_EQ(run->Showing()->words, "Hello");
  ASSERT_TRUE(Until(Phase::Choosing));
  EXPECT_EQ(run->Offered().size(), 2u);
  run->Pick("seven");
  run->Pick("six");
  // Without this step Until could find the run still at the old choice and return before the line
  // is said again.
  stage.Run(0.1);
  ASSERT_TRUE(Until(Phase::Choosing));
  EXPECT_EQ(run->Offered().size(), 1u) << "the other was for the first time alone";
  run->Pick("five");
  ASSERT_TRUE(Until(Phase::Ended));
  EXPECT_EQ(told, "hi six hi five right end:counted ");
  EXPECT_EQ(run->Outcome(), "counted");
  // Points add up over both picks, 1 for six and 10 for five, while PickedAt holds the last pick
  // at that choice.
  EXPECT_EQ(DialogueMemory::Points("d1"), 11);
  EXPECT_EQ(DialogueMemory::PickedAt("d1", "ask"), "five");
}

TEST_F(DialogueRunTest, TakesItsWayByWhatIsKnown) {
  SceneVariablesManager::Instance().AddVariable("stage", VariableType::Int, "1");
  DialogueMemory::End("other", "Won ", 0);
  // A comma works as the decimal sign, so 1,0 equals the stage of 1 and != fails. An unknown
  // variable fails even under !=. With a dialogue but no outcome, whichever outcome it had will
  // do; without a dialogue the condition fails. Chances of 0 and 100 percent keep the random cases
  // repeatable.
  const struct {
    DialogueCondition condition;
    bool holds;
  } cases[]{{{.variable = "stage", .op = ">=", .value = "1"}, true},
            {{.variable = "stage", .op = "!=", .value = "1,0"}, false},
            {{.variable = "gone", .op = "!=", .value = "1"}, false},
            {{.kind = DialogueCondition::Outcome, .dialogue = "other", .outcome = "won"}, true},
            {{.kind = DialogueCondition::Outcome, .dialogue = "other"}, true},
            {{.kind = DialogueCondition::Outcome, .outcome = ""}, false},
            {{.kind = DialogueCondition::Random, .percent = 0}, false},
            {{.kind = DialogueCondition::Random, .percent = 100}, true},
            {{.kind = "score"}, false}};
  int number = 0;
  for (const auto& [condition, holds] : cases) {
    // Both branches are ends named after the answer, so the outcome tells which way was taken.
    // Nothing here takes time: the run has ended when Begin returns.
    Begin(Talk("way" + std::to_string(++number)).If("if", condition, "yes", "no").End("yes", "yes").End("no", "no"));
    EXPECT_EQ(run->Outcome(), holds ? "yes" : "no") << number;
  }
  Begin(Talk("add")
            .Set("a", "stage", "add", "2", "b")
            .Set("b", "stage", "set", "x", "c")
            .Set("c", "nobody", "set", "1", ""));
  EXPECT_EQ(DialogueVariables::Read("stage"), "3") << "what is no number changes nothing";
  // The two steps lead to each other with no line to wait for, so Start would never return if the
  // run didn't give up by itself.
  Begin(Talk("loop").Set("a", "stage", "add", "1", "b").Set("b", "stage", "add", "1", "a"));
  EXPECT_EQ(run->State(), Phase::Ended) << "it went in circles";
}

TEST_F(DialogueRunTest, BeginsALineAgainAfterAPause) {
  Talk talk("d2");
  talk.Line("hi", "Hello", "ask").Choice("ask", {{"yes", "Yes", "end"}}).End("end", "done");
  Begin(talk);
  run->Pause();
  // No time passes between these calls. The line is announced when it begins and again when the
  // run resumes, hence hi twice in told.
  run->Resume();
  ASSERT_TRUE(Until(Phase::Choosing));
  EXPECT_EQ(told, "hi hi ");
  run->Pause();
  run->Pick("yes");
  run->Resume();
  ASSERT_TRUE(Until(Phase::Choosing)) << "a pick during the pause doesn't count";
  run->Stop();
  stage.Run(1);
  EXPECT_EQ(told, "hi hi end:left ");
  EXPECT_EQ(DialogueMemory::LastOutcome("d2"), "left");
}

TEST_F(DialogueRunTest, WaitsForWhoReadsAndSkipsWhatTheyKnow) {
  Talk talk("d3");
  talk.Line("hi", "Hello", "more").Line("more", "There is more", "end").End("end", "done");
  talk.def.settings.advance = DialogueSettings::OnContinue;
  talk.def.settings.skippable = true;
  Begin(talk);
  run->Continue();
  stage.Run(0.3);
  EXPECT_EQ(run->NodeId(), "hi") << "nobody has heard it yet";
  stage.Run(10);
  EXPECT_TRUE(run->CanContinue());
  run->Continue();
  stage.Run(0.5);
  EXPECT_EQ(run->NodeId(), "more");
  run->Stop();
  // What was heard the first time is remembered past Stop, so hi can be skipped at once and 0.1 s
  // is enough to reach the next line.
  Begin(talk);
  EXPECT_TRUE(run->CanSkip());
  run->Continue();
  stage.Run(0.1);
  EXPECT_EQ(run->NodeId(), "more");
}

TEST_F(DialogueRunTest, OneAtATime) {
  const Talk first = Talk("d4").Line("hi", "Hello"), second = Talk("d5").Line("ho", "Ho");
  Begin(first);
  // While a dialogue is being had, Start returns nothing. A paused one doesn't block: the new one
  // takes its place, and the old run, still held here, reports left.
  EXPECT_FALSE(QueltDialogues::Start(second.Done(), {}));
  run->Pause();
  EXPECT_TRUE(QueltDialogues::Start(second.Done(), {})) << "who walked away is free";
  EXPECT_EQ(run->Outcome(), "left");
  // Taken just before the preview, so that only what follows is compared. The preview plays hi,
  // yet no hi joins told.
  const std::string before = told;
  Begin(first, true);
  ASSERT_TRUE(Until(Phase::Ended));
  EXPECT_EQ(told, before + "end:left ") << "nobody hears of a preview";
}

// The keys, and a button that stands still while it is pressed.
TEST_F(DialogueRunTest, IsHadWithKeysAlone) {
  Talk talk("d6");
  talk.Line("hi", "Hello", "ask").Choice("ask", {{"a", "Yes", "end"}, {"b", "No", "end"}}).End("end", "done");
  talk.def.settings.skippable = true;
  talk.def.settings.skipLines = DialogueSettings::SkipAll;
  Begin(talk);
  stage.Run(0.1);
  stage.Press(Key::Space);  // shows all words at once
  stage.Run(0.5);
  EXPECT_EQ(run->State(), Phase::Line);
  stage.Press(Key::Space);
  stage.Run(0.2);
  ASSERT_EQ(run->State(), Phase::Choosing);
  // The reference turns false once its node is gone. Changed must keep this very button: were it
  // built anew, a press begun on the old one would have nothing to end on.
  const Ref<Node> button(stage.Shown("Reply_b"));
  run->Changed();
  stage.Run(0.1);
  EXPECT_TRUE(button);
  stage.Press(Key::Digit3);
  EXPECT_EQ(run->State(), Phase::Choosing);
  stage.Press(Key::Digit2);
  ASSERT_TRUE(Until(Phase::Ended));
  EXPECT_EQ(told, "hi b end:done ");
}

TEST_F(DialogueRunTest, ThingsInTheSceneReact) {
  std::string seen;
  stage.Add("Door").Add<QueltDialogueEvents>([&](QueltDialogueEvents& events) {
    // Matches the scenario name door given below, since outer spaces and capitals don't count. The
    // first run leaves nothing in seen.
    events.dialogue = " Door ";
    const auto note = [&seen](const char* what) {
      return Action<const std::string&>([&seen, what](const std::string& which) { seen += what + which + " "; });
    };
    events.onStarted.Listen(note("start:"));
    events.onLine.Listen(Action<const std::string&, const std::string&>(
        [&](const std::string&, const std::string& words) { seen += words + " "; }));
    events.onChoiceShown.Listen(note("ask:"));
    events.onReplyPicked.Listen(note("reply:"));
    events.onEnded.Listen(note("end:"));
    // Stop raises onStopped and not onEnded, so the second door run adds no end: to seen.
    events.onStopped.Listen(Action<>([&] { seen += "stopped "; }));
  });
  Talk talk("d7");
  talk.Line("hi", "Hello", "ask").Choice("ask", {{"a", "Yes", "end"}}).End("end", "done");
  Begin(talk);  // another one
  run->Stop();
  talk.def.scenarioName = "door";
  Begin(talk);
  ASSERT_TRUE(Until(Phase::Choosing));
  run->Pick("a");
  ASSERT_TRUE(Until(Phase::Ended));
  Begin(talk);
  run->Stop();
  EXPECT_EQ(seen, "start:d7 Hello ask:ask reply:a end:done start:d7 Hello stopped ");
}

TEST(DialogueMemory, BelongsToThePerson) {
  Stage stage{StartQuelt};
  // During the visit even n449 counts. After EndVisit the first 400 stay, up to n399, rather than
  // the latest ones, and neither outcome nor points outlast the visit.
  for (int i = 0; i < 450; ++i) DialogueMemory::Hear("d", "n" + std::to_string(i));
  EXPECT_TRUE(DialogueMemory::Heard("d", "n449"));
  DialogueMemory::End("d", "won", 5);
  PersonMemory::EndVisit();
  EXPECT_TRUE(DialogueMemory::Heard("d", "n399"));
  EXPECT_FALSE(DialogueMemory::Heard("d", "n400")) << "so many are kept for good";
  EXPECT_EQ(DialogueMemory::LastOutcome("d"), std::nullopt);
  EXPECT_EQ(DialogueMemory::Points("d"), 0);
}

TEST(DialogueVariables, CompareNumbersAndWords) {
  Stage stage{StartQuelt};
  auto& scene = SceneVariablesManager::Instance();
  scene.AddVariable("half", VariableType::Float, "2.5");
  scene.AddVariable("word", VariableType::String, "Yes");
  scene.AddVariable("whole", VariableType::Int, "2");
  scene.AddVariable("on", VariableType::Bool, "false");
  // Numbers are compared as numbers: 2.5 is below 10, though as a word it would come after. A tiny
  // difference is forgiven, so 2.5 counts as >= 2.500002. Words ignore capitals and outer spaces
  // but have no order, so Yes is not > a. A missing variable equals nothing.
  const struct {
    const char *name, *op, *value;
    bool holds;
  } cases[]{{"half", "=", "2,5", true}, {" half ", ">=", "2.500002", true}, {"half", ">", "2.500002", false},
            {"half", "<", "10", true},  {"word", "=", " yes ", true},       {"word", ">", "a", false},
            {"word", "!=", "no", true}, {"on", "=", "FALSE", true},         {"[Scene] half", "=", "2.5", true},
            {"nothing", "=", "", false}};
  for (const auto& [name, op, value, holds] : cases)
    EXPECT_EQ(DialogueVariables::Compare(name, op, value), holds) << name << op << value;
  // 2 + 0.5 is 2.5, but an Int holds no fraction and reads as 2.
  DialogueVariables::Set("whole", "add", "0.5");
  EXPECT_EQ(DialogueVariables::Read("whole"), "2");
  DialogueVariables::Set("word", "add", "5");
  EXPECT_EQ(DialogueVariables::Read("word"), "5") << "words can't be added to";
  DialogueVariables::Set("on", "set", "yes");
  EXPECT_EQ(DialogueVariables::Read("on"), "false");
  DialogueVariables::Set("on", "set", "1");
  EXPECT_EQ(DialogueVariables::Read("on"), "true");
}

// ---- groups, without a room

TEST(GroupDecision, FollowsTheMode) {
  // Person 3 is the host, 1 the starter and picker. Picks count only from those who are here and
  // for replies that are offered. Turn 4 among three falls to 2, as 4 mod 3 = 1 gives when
  // counting from 0. A vote waits until everyone here has picked or it is late; a tie is handed on
  // if the host is here, otherwise one of the tied replies is taken. When late, agree settles for
  // the majority.
  const struct {
    const char* mode;
    std::vector<int32_t> here;
    GroupDecision::Picks picks;
    bool late;
    std::string reply;  // or "tie", or empty: not decided
    int32_t by;
  } cases[]{
      {"one_for_all", {1, 2, 3}, {{2, "a"}}, true, "", 0},
      {"one_for_all", {1, 2, 3}, {{2, "a"}, {1, "b"}}, false, "b", 1},
      {"one_for_all", {2, 3}, {{2, "a"}}, false, "a", 2},  // the picker is away
      {"discuss", {1, 2}, {{2, "a"}, {1, "b"}}, false, "b", 1},
      {"host", {1, 2, 3}, {{1, "a"}, {3, "b"}}, false, "b", 3},
      {"turns", {1, 2, 3}, {{2, "a"}, {1, "b"}}, false, "a", 2},
      {"vote", {1, 2}, {{1, "a"}}, false, "", 0},
      {"vote", {1, 2}, {{1, "a"}, {2, "x"}}, false, "", 0},                 // isn't offered
      {"vote", {1, 2}, {{1, "a"}, {2, "b"}, {3, "b"}}, true, "a or b", 0},  // the host is away
      {"vote", {1, 2, 3}, {{1, "a"}, {2, "b"}}, true, "tie", 0},
      {"vote", {1, 2, 3}, {{1, "a"}, {2, "a"}, {3, "b"}}, false, "a", 0},
      {"vote", {1, 2}, {}, true, "a or b", 0},
      {"agree", {1, 2}, {{1, "a"}, {2, "b"}}, false, "", 0},
      {"agree", {1, 2}, {{1, "b"}, {2, "b"}}, false, "b", 0},
      {"agree", {1, 2, 3}, {{1, "b"}, {2, "b"}, {3, "a"}}, true, "b", 0},
  };
  DialogueNode choice;
  for (const auto& [mode, here, picks, late, reply, by] : cases) {
    SharedState state{.mode = mode, .starter = 1, .picker = 1, .people = {1, 2, 3}, .offered = {"a", "b"}, .turn = 4};
    const GroupDecision decision(state, here, [](int32_t actor) { return actor == 3; });
    state.chooser = decision.Chooser(choice);
    const auto result = decision.Decide(picks, late);
    const std::string said = std::string(mode) + " " + std::to_string(here.size()) + " " + std::to_string(picks.size());
    if (reply.empty()) {
      EXPECT_FALSE(result) << said;
      continue;
    }
    ASSERT_TRUE(result) << said;
    EXPECT_EQ(result->by, by) << said;
    // The expected text has to contain the reply, so "a or b" accepts either one.
    if (reply == "tie")
      EXPECT_EQ(result->tied, (std::vector<std::string>{"a", "b"})) << said;
    else
      EXPECT_NE(reply.find(result->reply), std::string::npos) << said;
  }
  // Of a tie a host chooses, but not for ever.
  SharedState tie{.mode = "vote", .phase = SharedState::Tie, .offered = {"a", "b"}, .chooser = 3};
  // During a tie only the chooser's pick counts: a from person 1 is ignored, b from 3 decides.
  // Once it is late a reply comes out without the chooser, and which one is left open.
  const GroupDecision broken(tie, {1, 2, 3}, [](int32_t actor) { return actor == 3; });
  EXPECT_FALSE(broken.Decide({{1, "a"}}, false));
  EXPECT_EQ(broken.Decide({{3, "b"}}, false)->reply, "b");
  EXPECT_FALSE(broken.Decide({{1, "a"}}, true)->reply.empty());
}

}  // namespace
