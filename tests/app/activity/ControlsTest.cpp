// Buttons, switches, keypads and dials: who may use them, and what everybody sees of it.
#include "app/activity/cards/QueltInfoInput.h"
#include "app/activity/controls/ControlPanels.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/results/NewSession.h"
#include "app/blocks/language/values/SharedValues.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/media/QueltElementTraits.h"
#include "engine/interface/graphics/Label.h"
#include "engine/physics/Collider.h"
#include "engine/render/Light.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/engine/PressDigits.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Plays controls through a running room: Open puts a control on "13" and enters, Use presses it
// and lets the outcome arrive, and the tests then read the control, the lamp "12", the panel or
// the room info "ct.13". What a control announces is heard through its static events, so listeners
// are added before the step they are to count. Guests stand for other people, who send codes,
// leave or come back. The first two tests need no room and check only the rules for states and
// dial values.
TEST(ControlBlock, StatesFitTheKind) {
  ControlBlock block;
  block.kind = ControlBlock::Selector;
  block.states = {{.name = "Cold"}};
  block.EnsureStates();
  ASSERT_EQ(block.states.size(), 3);
  EXPECT_EQ(block.states[0].name, "Cold");
  EXPECT_EQ(block.Start(), "Cold");
  // Two states are left now, so a name made from their number alone could repeat the one that
  // still stands third.
  std::erase_if(block.states, [](const ControlState& one) { return one.name == "State 2"; });
  EXPECT_FALSE(block.State(block.FreeName())) << "also after one was removed";
  block.kind = ControlBlock::Switch;
  block.states.resize(1);
  block.EnsureStates();
  EXPECT_EQ(block.states.size(), 2);
  EXPECT_TRUE(block.State("ON"));
  // Both values have the wrong shape, a list where lamps go by id and two numbers where a turn
  // needs three. Each falls back to its default, and the rest of the record is still read.
  const StateLook look = *Record::Read<StateLook>(R"({"light":[],"turn":[1,2]})", Record::Blocks);
  EXPECT_TRUE(look.light.empty());
  EXPECT_EQ(look.Turned(), Vector3{});
}

TEST(DialRules, ValuesStandOnTheGrid) {
  struct Case {
    float from, to, step, value, snapped;
  };
  // A value halfway between two steps goes to the even step: 2.5 becomes 2, 3.5 becomes 4, and 5
  // with steps of 2 is 2.5 steps, so 2 steps or 4. Values outside stop at the nearer end, also
  // where the range runs backwards, and a step of 0 leaves the value as it is.
  for (const Case& is :
       {Case{0, 10, 1, 2.5f, 2}, Case{0, 10, 1, 3.5f, 4}, Case{0, 10, 1, 11, 10}, Case{0, 10, 1, -3, 0},
        Case{10, 0, 1, 12, 10}, Case{0, 10, 0, 2.5f, 2.5f}, Case{0, 10, 2, 5, 4}}) {
    const DialRules rules{.from = is.from, .to = is.to, .step = is.step};
    EXPECT_NEAR(rules.Snap(is.value), is.snapped, 1e-4f) << is.value;
  }
  // A range without width would make the share 0 divided by 0.
  EXPECT_EQ(DialRules({.from = 3, .to = 3}).ShareOf(3), 0);
  // The width, 6e38, is more than a float can hold, so a plain "to - from" would be infinite and
  // the ends wouldn't come back as 0 and 1.
  const DialRules vast{.from = -3e38f, .to = 3e38f};
  for (float share : {0.0f, 1.0f}) EXPECT_EQ(vast.ShareOf(vast.Snap(vast.At(share))), share);
}

// "13" is a picture that people use, "12" a lamp.
struct ControlsTest : LearnersTest {
  // Keys alone: while no text field has the keyboard, they print nothing.
  void Open(const std::string& block) {
    TP level = Level();
    // The block goes in as bare text, so a test can close it early and add a property beside it:
    // {...},"useWith":"click" ends up next to "control", not within it.
    level.Documents[0].properties = R"({"control":)" + block + "}";
    Enter();
    Furnish(level);
    // It() takes the first of the present controls without a check, so one must be there before a
    // test goes on.
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && !QueltControl::Present().empty(); }));
    stage.Run(0.2);
  }
  // Looked up anew at each call; it needs at least one present control, and with two of them it
  // says nothing about which one comes first.
  static QueltControl& It() { return *QueltControl::Present()[0]; }
  void Use() {
    It().Pressed();
    CatchUp();
    stage.Run(0.3);
  }
  std::string Shown(const char* name) { return stage.Shown(name).Below<Label>()->text(); }
};

TEST_F(ControlsTest, ASwitchChangesForEverybodyWithItsLamp) {
  Open(R"({"kind":"switch","states":[{"name":"Off","look":{"light":{"12":false}}},
           {"name":"On","look":{"light":{"12":true},"move":[0,0.1,0]}}]})");
  std::vector<std::string> seen;
  int uses = 0;
  QueltControl::StateChanged->Listen(Action<QueltControl&, const std::string&>(
      [&](QueltControl&, const std::string& state) { seen.push_back(state); }));
  QueltControl::Used->Listen(Action<QueltControl&, const ItemUnit*>([&](auto&, auto*) { ++uses; }));
  const auto lit = [] { return RuntimeMadeObject::WithId("12")->node().Below<Light>()->enabled(); };
  EXPECT_FALSE(lit()) << "as its first state says, whenever the lamp came";
  Use();
  EXPECT_TRUE(lit());
  EXPECT_EQ(Net::RoomInfo("ct.13"), "On");
  // The unknown name counts as the first state, so the listeners hear "Off" and the lamp goes
  // dark. Nobody pressed anything, so uses stays at 1.
  Net::SetRoomInfo("ct.13", "Gone");  // a state that was removed
  CatchUp();
  stage.Run(0.2);
  EXPECT_FALSE(lit());
  EXPECT_EQ(seen, (std::vector<std::string>{"On", "Off"}));
  EXPECT_EQ(uses, 1);
  // The state is still "Off", which would keep the lamp dark; editing sets that look aside without
  // a change of state, so seen doesn't grow.
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  stage.Run(0.2);
  EXPECT_TRUE(lit()) << "as its makers have set it, while they are at work";
  EXPECT_EQ(seen.size(), 2);
}

TEST_F(ControlsTest, ACodeOpensForWhomItShouldAndGuessingIsSlow) {
  Open(R"({"kind":"keypad","keypad":{"length":3,"hash":")" + KeypadRules::Fingerprint("458") + "\"}}");
  float wait = 0;
  QueltControl::CodeEntered->Listen(
      Action<QueltControl&, bool, float>([&](QueltControl&, bool, float seconds) { wait = seconds; }));
  int done = 0;
  QueltControl::Done->Listen(Action<QueltControl&, const ItemUnit*>([&](auto&&...) { ++done; }));
  // The order matters: opening for the room leaves "open" in the room info and nothing here clears
  // it, while the round for one person expects it to be empty.
  for (const char* opens : {"person", "room"}) {
    QueltRecords::Change(It(), [&](ControlBlock& block) { block.keypad.opens = opens; });
    wait = 0;
    Use();
    ASSERT_TRUE(ControlPanels::Showing());
    // The check at the top of each round shows that the first two wrong codes cost no wait; only
    // after the third is it 10 seconds.
    for (int time = 0; time < 3; ++time) {
      EXPECT_EQ(wait, 0);
      PressDigits(stage, "12");
      EXPECT_EQ(Shown("QueltControlPanel/Card/Body/Display"), "1 2 _");
      // The 3 fills the last place and the 9 is dropped, so what Enter sends is 123.
      PressDigits(stage, "39");  // a fourth has no place
      stage.Press(Key::Enter);
      CatchUp();
    }
    EXPECT_EQ(wait, 10);
    // Just longer than the wait of 10 seconds, so the right code is taken again.
    stage.Run(10.5);
    // The exchange also sets the count back to 0, so the next check sees only what the right code
    // brings.
    EXPECT_EQ(std::exchange(done, 0), 0) << "who only looks at it hasn't opened it";
    PressDigits(stage, "458");
    stage.Press(Key::Enter);
    CatchUp();
    EXPECT_EQ(std::exchange(done, 0), 1);
    EXPECT_TRUE(It().IsOpen()) << opens;
    EXPECT_EQ(Net::RoomInfo("ct.13"), opens == std::string("room") ? "open" : "");
    stage.Run(1);
    EXPECT_FALSE(ControlPanels::Showing()) << opens;
  }
}

TEST_F(ControlsTest, OneTypesACodeOfLettersAtOnceAndAgain) {
  Open(R"({"kind":"keypad","keypad":{"letters":true,"hash":")" + KeypadRules::Fingerprint("KEY7") + "\"}}");
  Use();
  // The wrong code comes first and the panel isn't opened again in between, so the second display
  // is right only if the first entry was cleared. "key7" opens what was set as "KEY7", so case
  // doesn't count.
  for (const char* code : {"kay7", "key7"}) {
    EXPECT_FALSE(It().IsOpen());
    stage.Type(code);
    EXPECT_EQ(Shown("QueltControlPanel/Card/Body/Display"), Text::Upper(code));
    stage.Press(Key::Enter);
    CatchUp();
    stage.Run(0.1);
  }
  EXPECT_TRUE(It().IsOpen());
}

// One that all share starts a script once in the room; one of each person's own, once for each of them.
TEST_F(ControlsTest, ALeverIsAMatterOfThoseWhoseItIs) {
  Open(R"({"kind":"switch","states":[{"name":"Down"},{"name":"Up"}]})");
  const SocketValue up(Block("reporter_control_is", {{"target", "13|Up"}}));
  // The holder is a function that looks at the control whenever it is called; that is why the
  // second call sees the new scope without another HolderOf.
  const auto holder = SharedValues::HolderOf(&up);
  EXPECT_EQ(holder(), HeldBy::Room);
  QueltRecords::Change(It(), [](ControlBlock& block) { block.scope = ControlBlock::Personal; });
  EXPECT_EQ(holder(), HeldBy::Person);
}

TEST_F(ControlsTest, WhoBeginsAnewFindsTheirOwnSwitchAsAtFirst) {
  Open(R"({"kind":"switch","scope":"personal","states":[{"name":"Off","look":{"light":{"12":false}}},
           {"name":"On","look":{"light":{"12":true}}}]})");
  int on = 0;
  QueltControl::StateChanged->Listen(
      Action<QueltControl&, const std::string&>([&](QueltControl&, const std::string& state) { on += state == "On"; }));
  const auto lit = [] { return RuntimeMadeObject::WithId("12")->node().Below<Light>()->enabled(); };
  for (int session = 1; session <= 2; ++session) {
    Use();
    EXPECT_TRUE(lit());
    EXPECT_EQ(on, session) << "scripts hear it in each session";
    // Still 1 in the second round, so a new session sets the count of uses back along with the
    // state.
    EXPECT_EQ(It().TimesUsed(), 1);
    NewSession::For(*Net::Me());
    EXPECT_TRUE(Until([&] { return !lit(); }, 5));
  }
}

TEST_F(ControlsTest, WhoComesBackFindsTheirOwnSwitchAsTheyLeftIt) {
  Guest& before = Come("tester");
  // A personal state lies in the player's own properties, as a map from the control's id to the
  // name of its state.
  before.client->SetProperties(before.client->me(), {{QueltControl::PersonalKey, R"({"13":"On"})"}});
  CatchUp();
  before.client->Leave();
  // The guest must be gone before Enter, so that this is a return and not a second person beside
  // the first.
  ASSERT_TRUE(Until([&] { return !before.In(); }));
  Enter();
  int told = 0;
  // Added before the control exists, so that even a change announced while it is being set up
  // would be counted.
  QueltControl::StateChanged->Listen(Action<QueltControl&, const std::string&>([&](auto&&...) { ++told; }));
  RuntimeMadeObject& thing = stage.Add("Switch").Add<RuntimeMadeObject>();
  // The id comes before Adopt, because the saved state can be found only under "13".
  thing.objectApiID = "13";
  QueltRecords::Adopt(thing,
                      R"({"control":{"kind":"switch","scope":"personal","states":[{"name":"Off"},{"name":"On"}]}})");
  stage.Run(0.2);
  EXPECT_EQ(It().State(), "On");
  EXPECT_EQ(told, 0) << "scripts have heard that already";
}

TEST_F(ControlsTest, TheAnswerForSomebodyWhoHasLeftOpensNothingForOthers) {
  Open(R"({"kind":"keypad","keypad":{"opens":"person","hash":")" + KeypadRules::Fingerprint("458") + "\"}}");
  // Shared with the function below, which keeps its own hold on the flag and so may outlive this
  // test.
  const auto loading = std::make_shared<bool>(true);
  Net::NotReady->Add([loading] { return *loading; });
  Guest& lena = Come("lena");
  const int32_t actor = lena.actor();
  // The code is sent while the room counts as not ready, so its answer is still due when lena
  // leaves.
  lena.client->post.Raise(70, RoomList{"control.code", R"({"id":"13","code":"458"})"}, Protocol::To::Master);
  CatchUp();
  lena.client->Leave();
  ASSERT_TRUE(Until([&] { return !Net::Find(actor); }));
  int answers = 0;
  // From here on an answer would be a late one: once the flag falls the held message is dealt
  // with, but its sender can't be found any more.
  QueltControl::CodeEntered->Listen(Action<QueltControl&, bool, float>([&](auto&&...) { ++answers; }));
  *loading = false;
  CatchUp();
  stage.Run(0.2);
  EXPECT_EQ(answers, 0);
  EXPECT_FALSE(It().IsOpen());
}

TEST_F(ControlsTest, ACodeWaitsUntilTheKeypadIsThere) {
  Open(R"({"kind":"keypad","keypad":{"hash":")" + KeypadRules::Fingerprint("458") + "\"}}");
  Guest& lena = Come("lena");
  Node& thing = It().node();
  // The thing is hidden and the scene counts as unloaded while the code arrives, so there is no
  // keypad to check it yet. It has to be kept and tried again, not dropped.
  thing.SetActive(false);
  maker->IsSceneFullyLoaded = false;
  lena.client->post.Raise(70, RoomList{"control.code", R"({"id":"13","code":"458"})"}, Protocol::To::Master);
  stage.Run(0.5);
  thing.SetActive(true);
  maker->IsSceneFullyLoaded = true;
  // Lena typed the code, but this asks whether it is open for the player here: with no "opens"
  // given, it opens for everybody.
  EXPECT_TRUE(Until([] { return It().IsOpen(); }, 5));
}

TEST_F(ControlsTest, WhatChangesWhileItIsHiddenShowsOnceItIsBack) {
  Open(R"({"kind":"switch","states":[{"name":"Off","look":{"light":{"12":false}}},
           {"name":"On","look":{"light":{"12":true}}}]})");
  const auto lit = [] { return RuntimeMadeObject::WithId("12")->node().Below<Light>()->enabled(); };
  Node& thing = It().node();
  thing.SetActive(false);
  // The change comes while the switch is hidden, so it has to read the room info again when it
  // returns; the news itself won't come twice.
  Net::SetRoomInfo("ct.13", "On");
  CatchUp();
  thing.SetActive(true);
  stage.Run(0.1);
  EXPECT_TRUE(lit());
  Net::SetRoomInfo("ct.13", "Off");
  CatchUp();
  thing.SetActive(false);
  RuntimeMadeObject::WithId("12")->node().Get<QueltElementTraits>()->Light({});  // as for somebody who comes only now
  EXPECT_TRUE(lit());
  // The switch is still hidden, so the lamp goes dark only if the state of a hidden control is put
  // on it as well.
  RuntimeMadeObject::ContentChanged();
  stage.Run(0.1);
  EXPECT_FALSE(lit());
}

TEST_F(ControlsTest, OfTwoSwitchesForALampTheLastPressCounts) {
  const char* block = R"({"kind":"switch","states":[{"name":"Off","look":{"light":{"12":false}}},
                          {"name":"On","look":{"light":{"12":true}}}]})";
  Open(block);
  QueltRecords::Write(*RuntimeMadeObject::WithId("11"), "control", ReadJson(block).OrDefault());
  ASSERT_TRUE(Until([] { return QueltControl::Present().size() == 2; }));
  stage.Run(0.1);
  QueltControl &first = *QueltControl::Present()[0], &second = *QueltControl::Present()[1];
  // The second goes to "On", then the first to "On" and back to "Off". The lamp must be dark
  // although the second still says "On".
  for (QueltControl* one : {&second, &first, &first}) {
    one->Pressed();
    CatchUp();
  }
  const auto lit = [] { return RuntimeMadeObject::WithId("12")->node().Below<Light>()->enabled(); };
  EXPECT_FALSE(lit());
  // Has the looks put on anew; going through the controls in their order alone could let the
  // second one's "On" win.
  RuntimeMadeObject::ContentChanged();  // something else has come
  stage.Run(0.1);
  EXPECT_FALSE(lit());
}

// Who comes late hears of no change.
TEST_F(ControlsTest, OfTwoSwitchesForALampTheLastPressCountsForLatecomers) {
  const Json block = ReadJson(R"({"kind":"switch","states":[{"name":"Off","look":{"light":{"12":false}}},
                                  {"name":"On","look":{"light":{"12":true}}}]})")
                         .OrDefault();
  // Open waits until a control is present, so it gets an empty one; put then writes the real block
  // to both things.
  Open("{}");
  const auto put = [&](const Json& what) {
    for (const char* id : {"11", "13"}) QueltRecords::Write(*RuntimeMadeObject::WithId(id), "control", what);
    CatchUp();
  };
  const auto lit = [] { return RuntimeMadeObject::WithId("12")->node().Below<Light>()->enabled(); };
  put(block);
  // Who pressed them, and whether the lamp is lit then.
  for (const auto& [pressed, on] : {std::pair{"11", true}, {"13", true}, {"11", false}, {"13", false}, {"11", true}}) {
    QueltControl::Find(pressed)->Pressed();
    CatchUp();
    EXPECT_EQ(lit(), on);
    // Taking both controls away and putting them back leaves them only what the room has kept, as
    // for somebody who comes now. The order of the presses must therefore be kept there too.
    put(nullptr);
    put(block);
    RuntimeMadeObject::ContentChanged();
    stage.Run(0.1);
    EXPECT_EQ(lit(), on) << pressed;
  }
}

TEST_F(ControlsTest, WhatIsUsedByAClickCanBeHeldToo) {
  Open(R"({"use":{"hold":0.5}},"useWith":"click")");
  PutBeforeEyes(It().node());
  stage.Run(1);
  const Vector3 seen = Camera::Main()->ToScreen(It().node().position());
  // A short click is less than the half second asked for, so it must not count as a use.
  stage.ClickAt({seen.x, seen.y});
  stage.Run(1);
  EXPECT_EQ(It().TimesUsed(), 0);
  stage.HoldMouse(true);
  stage.Run(0.6);
  EXPECT_EQ(It().TimesUsed(), 1);
  stage.HoldMouse(false);
  // Letting go after a full hold must not count as a second use.
  stage.Run(1);
  EXPECT_EQ(It().TimesUsed(), 1);
}

TEST_F(ControlsTest, AClickUsesItUnlessThatShowsItFromClose) {
  Open(R"({},"useWith":"both")");
  PutBeforeEyes(It().node());
  // Works out the place on the screen at each click, since the view may have moved. The second
  // after the click leaves time for a use to arrive, without which "still 1" would prove little.
  const auto click = [this] {
    stage.Run(1);
    const Vector3 seen = Camera::Main()->ToScreen(It().node().position());
    stage.ClickAt({seen.x, seen.y});
    stage.Run(1);
  };
  int uses = 0;
  QueltControl::Used->Listen(Action<QueltControl&, const ItemUnit*>([&](auto&, const ItemUnit*) { ++uses; }));
  click();
  EXPECT_TRUE(Until([&] { return uses == 1; }));
  // With this record a click shows the thing from close instead of using it, so the count stays
  // where it was.
  QueltRecords::Write(It().element(), "inspect", Json::object());
  click();
  EXPECT_EQ(uses, 1);
}

TEST_F(ControlsTest, WhatIsNeededMustStillBeThereWhenTheKeyWasHeld) {
  Open(R"({"use":{"item":"item_key","useUp":true}})");
  int uses = 0;
  // The listener is handed the item that was used, and it must still be the key here although
  // useUp takes it from the bag.
  QueltControl::Used->Listen(Action<QueltControl&, const ItemUnit*>([&](auto&, const ItemUnit* with) {
    EXPECT_TRUE(with && with->type == "item_key");
    ++uses;
  }));
  Use();
  EXPECT_EQ(uses, 0);
  ItemUnit key;
  key.type = "item_key";
  ASSERT_TRUE(QueltBag::Hold(key));
  Use();
  EXPECT_EQ(uses, 1);
  EXPECT_TRUE(Until([] { return !QueltBag::Carries("item_key"); }));
}

TEST_F(ControlsTest, ADialFollowsWhoeverTurnsIt) {
  // The right range is given backwards, 6 to 4, and still holds what lies between: 3 is not right,
  // 5 and 6 are.
  Open(R"({"kind":"dial","dial":{"to":10,"step":1,"hasRight":true,"rightFrom":6,"rightTo":4}})");
  int right = 0, done = 0;
  QueltControl::DialRight->Listen(Action<QueltControl&>([&](QueltControl&) { ++right; }));
  QueltControl::Done->Listen(Action<QueltControl&, const ItemUnit*>([&](auto&&...) { ++done; }));
  Use();
  ASSERT_TRUE(ControlPanels::Showing());
  for (int i = 0; i < 3; ++i) stage.Press(Key::Right);
  stage.Run(0.2);
  CatchUp();
  EXPECT_EQ(It().Value(), 3);
  EXPECT_EQ(done, 0);
  Net::SetRoomInfo("ct.13", "5");  // another hand
  CatchUp();
  stage.Run(0.2);
  EXPECT_EQ(right, 1);
  // Goes on from the 5 that the other hand set, not from the 3 reached here, so it gives 6. That
  // is still within the right range, so DialRight isn't told again.
  stage.Press(Key::Right);
  stage.Run(0.2);
  CatchUp();
  EXPECT_EQ(It().Value(), 6);
  EXPECT_EQ(right, 1);
  EXPECT_EQ(done, 1);
}

TEST_F(ControlsTest, ADialMayCloseWhileOneTurnsIt) {
  Open(R"({"kind":"dial","dial":{"to":10,"step":1}})");
  const auto escapeTwice = [&] {  // the first one puts it back to where it was
    stage.Press(Key::Escape);
    stage.Press(Key::Escape);
  };
  // Destroying comes last, since the next Use would find no control.
  const std::function<void()> ways[]{escapeTwice, [&] { DestroyNow(It().node()); }};
  for (const auto& close : ways) {
    Use();
    const Vector2 middle = stage.Reach("Dial");
    stage.MoveMouse(middle + Vector2{0, 70});
    stage.HoldMouse(true);
    // The dial is held and half turned when it closes; the move and the release after that must do
    // nothing to a dial that is gone.
    stage.MoveMouse(middle + Vector2{50, 50});
    close();
    stage.MoveMouse(middle + Vector2{70, 0});
    stage.HoldMouse(false);
    stage.Run(0.5);
    EXPECT_FALSE(ControlPanels::Showing());
  }
}

// As the light switch of the catalogue.
TEST_F(ControlsTest, OfAReadyMadeOneOnlyThePieceMadeForItMoves) {
  Open(R"({"kind":"switch","states":[{"name":"Off"},{"name":"On"}]})");
  Node &model = It().node().AddChild("Model"), &rocker = model.AddChild("switch rocker");
  for (Node* part : {&model, &rocker}) part->Add<MeshRenderer>().SetMesh(Mesh::Box());
  // The parts were added after the control was set up, so it has to be told to look for them
  // again.
  RuntimeMadeObject::ContentChanged();
  stage.Run(0.2);
  // An angle of -7 may come back as 353; the remainder by 360 brings it to -7 again, so both tilts
  // can be compared.
  const auto tips = [&] { return std::remainder(rocker.localRotation().ToEuler().x, 360.0f); };
  EXPECT_NEAR(tips(), -7, 0.5f);
  Use();
  stage.Run(0.5);
  EXPECT_NEAR(tips(), 7, 0.5f);
  // The states name no look of their own, so the tilt goes to the rocker alone and the model
  // around it stays unturned.
  EXPECT_EQ(model.localRotation(), Quaternion());
}

TEST_F(ControlsTest, ACardOnAControlIsReadWithAKeyOfItsOwn) {
  Open(R"({"label":{"en":"Bell"}})");
  QueltRecords::Write(It().element(), "info", ReadJson(R"({"text":{"en":"Ring twice."}})").OrDefault());
  PutBeforeEyes(It().node());
  int read = 0;
  QueltInfo::Looked->Listen(Action<QueltInfo&>([&](QueltInfo&) { ++read; }));
  // The key is pressed only once the card is aimed at; before that the press would have nothing to
  // open.
  ASSERT_TRUE(Until([] { return QueltInfoInput::Aiming(); })) << "while the bell's own prompt shows";
  stage.Press(Key::R);
  stage.Run(0.2);
  EXPECT_EQ(read, 1);
}

}  // namespace
