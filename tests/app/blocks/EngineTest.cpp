/*
 * Builds small scripts out of blocks, runs them through the block engine and checks what they say
 * and which variables they change. Commands of the test's own, registered by the fixture, append
 * words to one shared text, which Said() reads and empties, and a doorbell event starts scripts on
 * demand. TestPage starts the scripts, which run at once up to their first wait; from there they
 * go on as the stage is moved by frames or seconds. So the order of ringing, moving time and
 * reading the text decides what a test sees.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/language/MissedMessages.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "engine/input/Input.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Waits.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/engine/Stage.h"

namespace {

PerRun<std::string> said;

// The space after each text is why the expected strings below end with one: "a" and then "b" reads
// "a b ".
void Say(ScriptRun run, std::string text) { *said += text + " "; }
void Fail(ScriptRun run) { throw std::runtime_error("on purpose"); }
// A command that is itself a coroutine: the script goes on to its next block when the wait is
// over. A block without a name gives an empty optional, which is written as "nobody".
Task<> Take(ScriptRun run, float seconds, std::optional<Choice> name) {
  co_await Seconds(seconds, run.Token);
  *said += name.value_or(Choice("nobody")) + " ";
}

// Hears Rung while ListenAsync is pending, so a ring starts the script below it only between
// entering and leaving.
struct Doorbell final : EventCommand {
  static inline PerRun<Event<>> Rung;
  Task<> OnEnterAsync(ScriptRun run) override {
    // Has to come before the co_await, which doesn't return while the trigger is listening: a ring
    // would otherwise find nobody.
    Rung->Listen(this, &Doorbell::OnRing);
    co_await ListenAsync(TriggerScope::Local);
    Rung->Stop(this);
  }
  void OnRing() { SignalForRoom(); }
};

// Shares its name with the command above. This one takes only the text and makes the block, the
// other one runs it.
UnifiedBlock Say(Json text) { return Block("test_say", {{"text", std::move(text)}}); }
UnifiedBlock Wait(float seconds) { return Block("control_wait_seconds", {{"seconds", seconds}}); }
UnifiedBlock Forever(Blocks body) { return Block("control_forever", {}, {std::move(body)}); }
UnifiedBlock Repeat(Json count, Blocks body) { return Block("control_repeat", {{"count", count}}, {std::move(body)}); }
UnifiedBlock Set(std::string variable, Json value) {
  return Block("variables_set_variable", {{"variable", std::move(variable)}, {"value", std::move(value)}});
}
UnifiedBlock Add(std::string variable, Json amount) {
  return Block("variables_change_variable", {{"variable", std::move(variable)}, {"amount", std::move(amount)}});
}
// Takes inputs that already carry their names, so a side can hold a variable or another block as
// well as a plain value.
UnifiedBlock Two(std::string type, BlockInputValue left, BlockInputValue right) {
  return Block("operators_" + type, {std::move(left), std::move(right)});
}

// GoogleTest makes a new fixture for each test, so each starts with its own stage and page. The
// stage is declared first: it is there before the page is built and goes after it.
struct Scripts : testing::Test {
  Stage stage{StartQuelt};
  TestPage page;
  Scripts() {
    // The cast picks the overload that runs the command; the plain name would be ambiguous, as Say
    // also names the function that makes the block.
    BlockCommandRegistry::Register("test_say", {"text"}, static_cast<void (*)(ScriptRun, std::string)>(&Say));
    BlockCommandRegistry::Register("test_fail", {}, &Fail);
    BlockCommandRegistry::Register("test_take", {"seconds", "name"}, &Take);
    BlockCommandRegistry::Register<Doorbell>("test_doorbell");
  }
  // Reading also empties the text, so an expectation covers just what was said since the one
  // before it.
  std::string Said() { return std::exchange(*said, ""); }
  void Ring() { (*Doorbell::Rung)(); }
};

// Each value is written to a number and to a text, to check both the result and how it is shown.
TEST_F(Scripts, CalculateAsPeopleExpect) {
  Variable& number = page.Add("result");
  Variable& text = page.Add("text", VariableType::String);
  // Decimal commas count as points: "0,5" is 0.5, and the text "3,5" below is read as 3.5, so
  // their sum is 4.
  page.Add("half", VariableType::Float, "0,5");
  page.Add("word", VariableType::String, "3,5");
  auto two = [](std::string type, Json left, Json right) {
    return Block("operators_" + type, {{"left", std::move(left)}, {"right", std::move(right)}});
  };
  // Operators with a single operand such as round and abs read it from "right"; "not" has
  // "parameter" instead.
  auto one = [](std::string type, Json value) { return Block("operators_" + type, {{"right", std::move(value)}}); };
  struct Case {
    UnifiedBlock value;
    float expected;
    const char* shown;
  };
  // Rules the rows fix: a remainder takes the sign of its right side (-7 mod 3 is 2, 7 mod -3 is
  // -2), dividing by 0 gives 0, and halves go to the even neighbour (2.5 to 2, 3.5 to 4). Equality
  // allows a small difference that grows with the numbers: 200 equals 200.01, but 1 isn't 1.001.
  // The last row needs the division before it: the number keeps its 3, while the text becomes
  // empty.
  const Case cases[] = {
      {two("sum", 1, 1), 2, "2"},
      {two("sum", 0.1, 0.2), 0.3f, "0.3"},
      {two("sum", "3,5", "1.25"), 4.75f, "4.75"},
      {two("sum", VariableBlock("half").VariableKey ? 1 : 0, 1), 2, "2"},
      {two("multiply", 10000, 1000), 1e7f, "1E+07"},
      {two("divide", 1, 3), 1 / 3.f, "0.3333333"},
      {two("divide", 1, 0), 0, "0"},
      {two("mod", 7, 3), 1, "1"},
      {two("mod", -7, 3), 2, "2"},
      {two("mod", 7, -3), -2, "-2"},
      {two("mod", 5.5, 2), 1.5, "1.5"},
      {two("mod", 5, 0), 0, "0"},
      {one("round", 2.5), 2, "2"},
      {one("round", 3.5), 4, "4"},
      {one("round", -2.5), -2, "-2"},
      {one("abs", -4), 4, "4"},
      {two("min", 2, 5), 2, "2"},
      {two("max", 2, 5), 5, "5"},
      {two("random_between", 4, 4), 4, "4"},
      {two("equal", "one", "other"), 1, "true"},
      {two("equal", 200, 200.01), 1, "true"},
      {two("equal", 1, 1.001), 0, "false"},
      {two("not_equal", 1, 1.001), 1, "true"},
      {two("at_least", 5, 5.00001), 1, "true"},
      {two("greater_than", 5, 5.00001), 0, "false"},
      {two("at_most", 5.00001, 5), 1, "true"},
      {Block("operators_sum", {{"left", VariableBlock("half")}, {"right", VariableBlock("word")}}), 4, "4"},
      {Block("operators_not", {{"parameter", two("equal", 1, 2)}}), 1, "true"},
      {Block("operators_and", {{"left", two("equal", 1, 1)}, {"right", two("equal", 1, 2)}}), 0, "false"},
      {Block("operators_or", {{"left", two("equal", 1, 2)}, {"right", two("equal", 2, 2)}}), 1, "true"},
      {Block("operators_divide", {{"left", two("sum", 3, 3)}, {"right", two("subtract", 5, 3)}}), 3, "3"},
      {Block("nobody_knows"), 3, ""},  // stays as the case above left it
  };
  for (const Case& one : cases) {
    auto set = [&](const char* variable) {
      return Block("variables_set_variable", {{"variable", variable}, {"value", one.value}});
    };
    // The value is worked out twice, once for each variable, so the random row has equal ends: two
    // draws between 4 and 4 agree.
    page.Run({AtStart({set("result"), set("text")})});
    EXPECT_FLOAT_EQ(number.Float(), one.expected) << one.value.Type << " " << one.shown;
    EXPECT_EQ(text.String(), one.shown) << one.value.Type;
  }
}

TEST_F(Scripts, RandomNumbersStayWithinTheirEnds) {
  Variable& number = page.Add("result");
  // Whole ends give whole numbers, here 1, 2 and 3, and may stand in either order. One end with a
  // fraction is enough to give fractions.
  for (auto [from, to, whole] : {std::tuple{1.f, 3.f, true}, {3.f, 1.f, true}, {0.5f, 1.f, false}}) {
    page.Load({AtStart({Block(
        "variables_set_variable",
        {{"variable", "result"}, {"value", Block("operators_random_between", {{"left", from}, {"right", to}})}})})});
    std::set<float> seen;
    for (int i = 0; i < 200; ++i) {
      // The page is loaded once and its start script run again for each draw. With three values
      // drawn evenly, 200 draws practically can't miss one.
      page.context->Execute();
      seen.insert(number.Float());
    }
    // The set is sorted, so its first and last elements are the smallest and largest draw.
    EXPECT_GE(*seen.begin(), std::min(from, to));
    EXPECT_LE(*seen.rbegin(), std::max(from, to));
    if (whole)
      EXPECT_EQ(seen.size(), 3u);
    else
      EXPECT_GT(seen.size(), 100u);
  }
}

// What a block writes depends on the variable's type. Text that isn't a number leaves a Float
// alone; "reverse", in capitals too, flips a Bool but is a plain word for a String. An Int rounds
// the finished sum, halves to even: 2 + 0.5 stays 2, 3 + 0.5 becomes 4.
TEST_F(Scripts, WriteVariablesByTheirType) {
  struct Case {
    VariableType type;
    const char* before;
    UnifiedBlock block;
    const char* after;
  };
  // Gives the number in value_numeric, beside the text input that Set() fills.
  auto numeric = [](Json value) {
    return Block("variables_set_variable", {{"variable", "v"}, {"value", ""}, {"value_numeric", std::move(value)}});
  };
  auto valued = [](std::string what, const char* input, UnifiedBlock value) {
    return Block("variables_" + what + "_variable", {{"variable", "v"}, {input, std::move(value)}});
  };
  using enum VariableType;
  const Case cases[] = {
      {Float, "1", Set("v", "2,5"), "2.5"},
      {Float, "1", Set("v", "abc"), "1"},
      {Int, "1", numeric(2.5), "2"},
      {Int, "1", numeric(3.5), "4"},
      {Int, "1", numeric(-2.5), "-2"},
      {Float, "1", numeric(2.5), "2.5"},
      {Bool, "true", Set("v", "REVERSE"), "false"},
      {Bool, "false", Set("v", "1"), "true"},
      {Bool, "true", Set("v", "yes"), "true"},
      {String, "a", Set("v", "reverse"), "reverse"},
      {String, "a", Set("v", "0"), "0"},
      {Float, "1", Add("v", "1,5"), "2.5"},
      {Float, "1", Add("v", "abc"), "1"},
      {Int, "2", Add("v", 0.5), "2"},
      {Int, "3", Add("v", 0.5), "4"},
      {Bool, "true", Add("v", 1), "true"},
      {String, "a", Set("nobody", "b"), "a"},
      {Float, "1", valued("set", "value", VariableBlock("deleted")), "1"},
      {Float, "1", valued("set", "value", Block("nobody_knows")), "1"},
      {Float, "1", valued("change", "amount", VariableBlock("deleted")), "1"},
  };
  for (const Case& one : cases) {
    // The key is used again with another type for each case. In the first round there is no "v"
    // yet, so removing a missing key has to be harmless.
    page.context->PageVariables->RemoveVariable("v");
    Variable& variable = page.Add("v", one.type, one.before);
    page.Run({AtStart({one.block})});
    EXPECT_EQ(variable.AsText(), one.after) << one.before << " " << static_cast<int>(one.type);
  }
}

TEST_F(Scripts, FindVariablesOfThePageAndOfTheScene) {
  SceneVariablesManager::Instance().AddVariable("score", VariableType::Int, "10");
  Variable& own = page.Add("score", VariableType::Int, "1");
  // A bare name finds the page's variable even if the scene has one of that name; the prefix
  // "[Scene] " asks for the scene's. So 1 + 1 is 2 here and 10 + 5 is 15 there.
  page.Run({AtStart({Add("score", 1), Add("[Scene] score", 5)})});
  EXPECT_EQ(own.Int(), 2);
  EXPECT_EQ(SceneVariablesManager::Instance().GetVariableByKey("score")->Int(), 15);
  // One that comes while the script runs is found.
  page.Run({AtStart({Wait(0), Add("late", 1)})});
  // The script is held by Wait(0), so the variable comes after the start but before the frame that
  // runs Add. The name is therefore looked up when the block runs, not when the page is loaded.
  Variable& late = page.Add("late");
  stage.Frame();
  EXPECT_EQ(late.Float(), 1);
}

TEST_F(Scripts, LoopWithoutHoldingTheFrame) {
  Variable& count = page.Add("count");
  // An endless loop makes one pass and then lets the frame go: 1 after the start, 6 after five
  // more frames.
  page.Run({AtStart({Forever({Add("count", 1)})})});
  EXPECT_EQ(count.Float(), 1);
  for (int i = 0; i < 5; ++i) stage.Frame();
  EXPECT_EQ(count.Float(), 6);

  struct Case {
    Json times;
    int frames, passes;
  };
  // 25 passes don't fit into one go and are done in the second frame after the start, while short
  // loops finish within Run. Counts are rounded like other numbers, 2.5 to 2 and 3.5 to 4; a
  // negative or empty one means no pass.
  for (const Case& one : {Case{25, 2, 25}, {2.5, 0, 2}, {3.5, 0, 4}, {-1, 0, 0}, {"", 0, 0}}) {
    count.ChangeValue(0);
    page.Run({AtStart({Repeat(one.times, {Add("count", 1)}), Say("done")})});
    // Nothing may be said before the last of these frames, so a loop that ends too early fails as
    // well.
    for (int i = 0; i < one.frames; ++i) {
      EXPECT_EQ(Said(), "");
      stage.Frame();
    }
    EXPECT_EQ(Said(), "done ") << one.times;
    EXPECT_EQ(count.Float(), one.passes) << one.times;
  }
  // Loops in loops keep their own counts.
  count.ChangeValue(0);
  // Three passes of 2 + 10 make 36. An inner count that wasn't started afresh would give less.
  page.Run({AtStart({Repeat(3, {Repeat(2, {Add("count", 1)}), Add("count", 10)})})});
  EXPECT_EQ(count.Float(), 36);
}

TEST_F(Scripts, TakeTheirTime) {
  page.Run({AtStart({Say("a"), Wait(1), Say("b"), Wait(0), Say("c")})});
  EXPECT_EQ(Said(), "a ");
  stage.Run(0.95);
  EXPECT_EQ(Said(), "");
  // Now 1.05 seconds have passed, so Wait(1) is over. Wait(0) takes only until the next frame,
  // which still falls within this tenth.
  stage.Run(0.1);
  EXPECT_EQ(Said(), "b c ");

  Variable& open = page.Add("open", VariableType::Bool, "false");
  page.Run({AtStart({Block("control_wait_until", {{"condition", VariableBlock("open")}}), Say("in")})});
  stage.Run(1);
  EXPECT_EQ(Said(), "");
  // The condition is asked again while the script waits, so one frame after the change is enough.
  open.ChangeBoolValue(true);
  stage.Frame();
  EXPECT_EQ(Said(), "in ");

  page.Run({AtStart({Block("test_take", {{"seconds", 0.5}, {"name", "mila"}}), Block("test_take", {{"seconds", 0}})})});
  stage.Run(0.6);
  EXPECT_EQ(Said(), "mila nobody ");
}

TEST_F(Scripts, EndWithTheirPage) {
  page.Run({AtStart({Wait(0.1), Say("late")}), AtStart({Block("test_take", {{"seconds", 0.1}})}),
            AtStart({Forever({Wait(0.1), Say("loop")})}), Script("test_doorbell", {}, {Say("ring")})});
  // Stops while the scripts are held in a wait, in a command's own coroutine, in a loop and at a
  // trigger; none of the four may say a word afterwards.
  page.context->Stop(true);
  Ring();
  stage.Run(1);
  EXPECT_EQ(Said(), "");
  // Starting again ends what ran before.
  page.Run({AtStart({Wait(0.1), Say("once")})});
  // Run() has already started the script. If that first run lived on, "once" would be said twice.
  page.context->Execute();
  stage.Run(1);
  EXPECT_EQ(Said(), "once ");
}

TEST_F(Scripts, RunWhenSomethingHappens) {
  page.Run({Script("test_doorbell", {}, {Say("ding"), Wait(0.5), Say("dong")})});
  Ring();
  Ring();  // it still runs
  EXPECT_EQ(Said(), "ding ");
  // Ends the half second of the first run. The ring during it was dropped, not kept for later, so
  // a single "dong" comes before the next "ding".
  stage.Run(0.6);
  Ring();
  EXPECT_EQ(Said(), "dong ding ");
  // A trigger for the room waits for whoever runs its scripts.
  stage.Run(0.6);
  Said();
  ScriptAuthority::Away = true;
  Ring();
  EXPECT_EQ(Said(), "");
  ScriptAuthority::Away = false;
}

TEST_F(Scripts, HearTheKeyThatPrintsTheirLetter) {
  Keyboard::Prints french = Keyboard::UsPrints();
  // On this layout the key at Key::A prints Q and the one at Key::Q prints A. Of the two presses
  // below only one may start the script for "A"; UpArrow prints no letter and goes by the key
  // itself.
  std::swap(french[size_t(Key::A)], french[size_t(Key::Q)]);
  Input::Queue(LayoutEvent{"French", french});
  page.Run({Script("events_key_pressed", {{"key", "A"}}, {Say("a")}),
            Script("events_key_pressed", {{"key", "UpArrow"}}, {Say("up")})});
  for (const Key key : {Key::A, Key::Q, Key::Up}) stage.Press(key);
  EXPECT_EQ(Said(), "a up ");
}

TEST_F(Scripts, ShowWhichOfThemRun) {
  UnifiedBlock quick = Script("test_doorbell", {}, {Say("ding")}), slow = AtStart({Wait(1), Say("late")});
  const std::string ring = quick.Guid, wait = slow.Guid;
  page.Run({quick, slow, AtStart({Forever({Wait(5)})})});
  // The guid has to be listed exactly once; a script listed twice would fail too.
  const auto run = [&](const std::string& guid) {
    return std::ranges::count(page.context->RunningScripts(), guid) == 1;
  };
  EXPECT_FALSE(run(ring)) << "it waits for somebody to ring";
  stage.Run(0.9);
  EXPECT_TRUE(run(wait));
  Ring();
  EXPECT_TRUE(run(ring)) << "long enough to be seen";
  // 1.5 seconds after the start the slow script has ended and the quick one is no longer shown.
  // The endless loop is the one that remains.
  stage.Run(0.6);
  EXPECT_FALSE(run(ring) || run(wait));
  EXPECT_EQ(page.context->RunningScripts().size(), 1u);
  page.context->Stop(true);
  stage.Run(0.6);
  EXPECT_TRUE(page.context->RunningScripts().empty());
}

TEST_F(Scripts, ShowThatTheyHaveMissedAMessage) {
  // A message has to be known by name before it reaches its receivers; see "unknown" in
  // CallEachOtherByMessages.
  MessagesManager::Instance().AddMessage("go");
  const UnifiedBlock slow = Script("events_receive_message", {{"msg", "go"}}, {Wait(1), Say("done")});
  page.Run({slow, Script("test_doorbell", {}, {Block("events_broadcast_message", {{"msg", "go"}})})});
  Ring();
  stage.Run(0.5);
  EXPECT_TRUE(MissedMessages::Of(page.context->PageId()).empty());
  // The receiver is half way through its second, so this message can't start it. It is noted under
  // the guid of the script that missed it, and "done" is said only once.
  Ring();
  EXPECT_EQ(MissedMessages::Of(page.context->PageId()), std::vector{slow.Guid});
  stage.Run(2);
  EXPECT_EQ(Said(), "done ");
}

TEST_F(Scripts, HarmNoOthersWhenTheyFail) {
  page.Run({Script("test_doorbell", {}, {Say("a"), Block("test_fail"), Say("b")}), AtStart({Block("test_fail")}),
            AtStart({Wait(0.1), Say("c")})});
  // The failure ends that run before "b" but not its trigger: the second ring says "a" again.
  Ring();
  Ring();
  stage.Run(0.2);
  EXPECT_EQ(Said(), "a a c ");
}

TEST_F(Scripts, CallEachOtherByMessages) {
  MessagesManager::Instance().AddMessage("go");
  auto broadcast = [](const char* message) { return Block("events_broadcast_message", {{"msg", message}}); };
  // Receivers run inside the broadcast up to their first wait, hence "first second on". The second
  // one sends "go" again while both are still running; neither starts anew, so this doesn't go
  // round for ever.
  page.Run({Script("events_receive_message", {{"msg", "go"}}, {Say("first"), Wait(0), Say("later")}),
            Script("events_receive_message", {{"msg", "go"}}, {Say("second"), broadcast("go")}),
            Script("events_receive_message", {{"msg", "unknown"}}, {Say("never")}),
            AtStart({broadcast("go"), broadcast("unknown"), Say("on")})});
  EXPECT_EQ(Said(), "first second on ");
  stage.Frame();
  EXPECT_EQ(Said(), "later ");
  // The sender stands above its receiver, so triggers must be listening before the start scripts
  // run.
  page.Run({AtStart({broadcast("go")}), Script("events_receive_message", {{"msg", "go"}}, {Say("below")})});
  EXPECT_EQ(Said(), "below ") << "whichever stands first on the page";
  // Under another name it is still the same message to those who know it.
  page.Run({Script("events_receive_message", {{"msg", "go"}}, {Say("heard")}),
            Script("test_doorbell", {}, {broadcast("go")})});
  MessagesManager::Instance().Rename("go", "begin");
  Ring();
  EXPECT_EQ(Said(), "heard ");
}

TEST_F(Scripts, WatchConditionsTimeAndVariables) {
  page.Add("x");
  page.Run({Script("events_when_condition",
                   {{"condition", Two("greater_than", {"left", VariableBlock("x")}, {"right", 2})}}, {Say("more")}),
            Script("events_when_variable_changes", {{"variable", "x"}}, {Say("changed")}),
            Script("events_every_seconds", {{"seconds", 1}}, {Say("tick")})});
  stage.Run(0.5);
  EXPECT_EQ(Said(), "");
  Variable& x = *page.context->PageVariables->GetVariableByKey("x");
  // Setting the same value again is no change, so "changed" is said once for these two lines.
  x.ChangeValue(3);
  x.ChangeValue(3);
  stage.Run(0.1);
  EXPECT_EQ(Said(), "changed more ");
  // 2.1 seconds have passed in all, so the ticks of the first and the second second are due.
  stage.Run(1.5);
  EXPECT_EQ(Said(), "tick tick ");
}

// The device that runs the room's scripts may leave before it has begun those of a new page.
TEST_F(Scripts, BeginOnceWhereThoseOfTheRoomRun) {
  ScriptAuthority::Away = true;
  page.Run({AtStart({Say("set up"), Forever({Say("loop"), Wait(10)})}), AtStart({Say("once")})});
  EXPECT_EQ(Said(), "");
  ScriptAuthority::Away = false;
  // The second call finds the scripts begun and must not start them again.
  for (const char* said : {"set up loop once ", ""}) {
    page.context->BeginScripts();
    EXPECT_EQ(Said(), said);
  }
}

TEST_F(Scripts, LeaveOutWhatNobodyKnows) {
  std::vector<std::string> warnings;
  struct Ear : Object {
    std::vector<std::string>* heard;
    void Hear(Log::Level level, std::string_view line) {
      if (level != Log::Level::Info) heard->emplace_back(line);
    }
  } ear;
  ear.heard = &warnings;
  Log::heard().Listen(&ear, &Ear::Hear);
  page.Run({AtStart({Block("old_block"), Say("a"), Block("older_block", {}, {{Say("inside")}}), Say("b")}),
            Script("unknown_trigger", {}, {Say("never")}), AtStart({Set("missing", 1), Say("c")}),
            Block("operators_sum")});
  EXPECT_EQ(Said(), "a b c ");
  // All unknown names of a page are gathered in one warning. The body of an unknown block is
  // skipped with it, but the blocks after it still run.
  ASSERT_EQ(warnings.size(), 1u);
  for (const char* name : {"old_block", "older_block", "unknown_trigger", "missing"}) {
    EXPECT_NE(warnings[0].find(name), std::string::npos) << name;
  }
  // Palettes can tell such blocks from the others.
  BlockDefinition block;
  // A command kind, where there is one, decides instead of the id: "old_block" runs as
  // "control_if".
  for (auto [id, kind, runs] : {std::tuple{"old_block", "", false},
                                {"old_block", "control_if", true},
                                {"control_if", "", true},
                                {"operators_sum", "", true},
                                {"reporter_player_count", "", true},
                                {"test_say", "", true}}) {
    block.blockId = id;
    block.commandKind = kind;
    EXPECT_EQ(BlockCommandRegistry::Runs(block), runs) << id << " " << kind;
  }
}

TEST_F(Scripts, NeedNoStackHoweverLongTheyAre) {
  Variable& count = page.Add("count");
  // One stack frame for each block would overflow here, so a script has to be walked in a loop.
  page.Run({AtStart(Blocks(100000, Add("count", 1)))});
  EXPECT_EQ(count.Float(), 100000);
  // Each message starts the next receiver.
  Blocks roots;
  // Receiver 0 sends "1", receiver 1 sends "2" and so on. The last one sends "2000", which isn't
  // registered, and that ends the chain after 2000 additions.
  for (int i = 0; i < 2000; ++i) {
    std::string own = std::to_string(i), next = std::to_string(i + 1);
    MessagesManager::Instance().AddMessage(own);
    roots.push_back(Script("events_receive_message", {{"msg", own}},
                           {Add("count", 1), Block("events_broadcast_message", {{"msg", next}})}));
  }
  // The count still holds 100000 from the long script, so it is cleared before the first message
  // goes out.
  roots.push_back(AtStart({Set("count", 0), Block("events_broadcast_message", {{"msg", "0"}})}));
  page.Run(std::move(roots));
  EXPECT_EQ(count.Float(), 2000);
}

}  // namespace
