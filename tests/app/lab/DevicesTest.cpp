// Counters, boards, benches and chairs of the laboratory: the same for everybody, also when many are at work at once.
#include "app/activity/conditions/TaskMemory.h"
#include "app/activity/controls/OwnUse.h"
#include "app/activity/counters/CounterVariable.h"
#include "app/activity/seats/QueltSeat.h"
#include "app/classroom/boards/WhiteboardWriter.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/card/LabInput.h"
#include "app/lab/core/LabDeeds.h"
#include "app/lab/devices/LabBench.h"
#include "app/lab/devices/LabCounter.h"
#include "app/lab/devices/LabWhiteboard.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/space/nodes/ElementText.h"
#include "tests/app/lab/LabDevicesTest.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Interactables;
using Quelt::Creator::CounterVariable;
using Quelt::Creator::QueltSeat;
using Quelt::Creator::TaskMemory;
using Quelt::Whiteboard::QueltWhiteboard;

namespace {

// Words pads a score with zeros to three characters, and the minus takes one of them: 7 becomes
// 007, but -7 becomes -07. What is longer stays whole, such as 1234.
TEST(LabCounter, ScoresHaveThreePlaces) {
  const struct {
    int32_t value;
    const char *digits, *score;
  } cases[]{{7, "7", "007"}, {-7, "-7", "-07"}, {1234, "1234", "1234"}, {-123, "-123", "-123"}, {0, "0", "000"}};
  for (const auto& [value, digits, score] : cases) {
    EXPECT_EQ(LabCounter::Words(value, false), digits);
    EXPECT_EQ(LabCounter::Words(value, true), score);
  }
}

struct CounterTest : LabDevicesTest {
  LabCounter* counter = nullptr;
  std::vector<int32_t> heard;
  void OpenWith(std::initializer_list<std::pair<const char*, Json>> setup) {
    Open();
    RuntimeMadeObject& thing = Put("CounterVariable", "Score");
    counter = thing.node().Get<LabCounter>();
    for (const auto& [key, value] : setup) {
      Lab(thing).SetSetup(key, value);
      CatchUp();
    }
    // What the set-up itself changes must be over before the listener is added, or it would stand
    // in heard as the first entry.
    stage.Run(0.5);
    LabCounter::Changed->Listen(
        Action<LabCounter&, int32_t>([this](LabCounter&, int32_t value) { heard.push_back(value); }));
  }
  std::string Shown() { return counter->node().Get<CounterVariable>()->valueDisplay->label->text(); }
};

TEST_F(CounterTest, ItCountsWithinItsLimits) {
  // The limits are given the wrong way round, and still the counter keeps between 0 and 10. A step
  // of 2.5 on 5 gives 7, not 8.
  OpenWith({{"min", 10}, {"max", 0}, {"step", 2.5}, {"start", 5}, {"display", "score"}});
  EXPECT_EQ(Shown(), "005");
  counter->Add(1);
  EXPECT_EQ(Shown(), "007") << "half a step is none";
  EXPECT_EQ(counter->Value(), 7);
  // Changes close together are announced as one. The pause lets the 7 be told before the next two
  // come, else they could swallow it.
  stage.Run(0.3);
  counter->Set(20);
  EXPECT_EQ(counter->Value(), 10);
  counter->Change(-50);
  EXPECT_EQ(counter->Value(), 0);
  stage.Run(0.3);
  EXPECT_EQ(heard, (std::vector<int32_t>{7, 0})) << "how it began is no news, and of several changes the last counts";
}

TEST_F(CounterTest, ALinkedOneCountsItsVariable) {
  OpenWith({{"max", 12}});
  Variable& points = SceneVariablesManager::Instance().AddVariable("points", VariableType::Int, "8");
  counter->node().Get<CounterVariable>()->LinkToVariable("points", std::string(SceneVariablesManager::ReservedPageId));
  CatchUp();
  EXPECT_EQ(counter->Value(), 8);
  counter->Add(3);
  EXPECT_EQ(points.Int(), 11);
  EXPECT_EQ(Shown(), "11");
  // 11 and 3 make 14, but max is 12, and the variable itself stops there, not just the display.
  counter->Add(3);
  EXPECT_EQ(points.Int(), 12);
}

// Twenty people press at once: each of their programs says "one more".
TEST_F(CounterTest, WhatManyCountAtOnceAllCounts) {
  OpenWith({});
  // With this device 20 people press three times, which makes 60. No settings are given, so the
  // defaults must count in ones and leave room for 60.
  constexpr int Others = 19, Presses = 3;
  std::vector<Guest*> people;
  for (int i = 0; i < Others; ++i) people.push_back(&Meet("guest" + std::to_string(i)));
  ASSERT_TRUE(Until([&] { return std::ranges::all_of(people, [](const Guest* one) { return one->In(); }); }));
  for (int press = 1; press <= Presses; ++press) {
    for (Guest* one : people) {
      // Each guest numbers its own wishes, so in one round 19 of them carry the same number. None
      // may be taken for a repetition of another.
      const Json wish{{"number", press},
                      {"name", "counter.count"},
                      {"things", {counter->lab()->Id()}},
                      {"with", {{"steps", 1}}},
                      {"script", false}};
      // A step is sent and not a new total. With totals, two who press at once would both write
      // what they saw plus one, and a press would be lost.
      one->client->post.Raise(70, RoomList{"lab.do", WriteJson(wish)}, Protocol::To::Master);
    }
    counter->Add(1);
  }
  CatchUp();
  EXPECT_TRUE(Until([&] { return counter->Value() == (Others + 1) * Presses; }, 5)) << counter->Value();
}

// ---- benches and chairs

TEST_F(LabDevicesTest, ABenchIsBuiltToItsMeasure) {
  Open();
  RuntimeMadeObject& thing = Put("Interactables/General/Stations/LabBench");
  const auto& bench = *thing.node().Get<LabBench>();
  // The box of a part in its parent's space: the middle less and plus half the scale, which holds
  // for unrotated parts of unit shape. A middle at 0.88 and a height of 0.04 end at 0.9. A missing
  // part gives an empty box.
  const auto box = [&](const char* name) {
    const Node* part = thing.node().Find(name);
    return part ? Bounds{part->localPosition() - part->localScale() * 0.5f,
                         part->localPosition() + part->localScale() * 0.5f}
                : Bounds();
  };
  EXPECT_NEAR(box("Top").max.y, 0.9f, 1e-4f);
  EXPECT_NEAR(box("Leg").max.y, box("Top").min.y, 1e-4f) << "the legs carry the top";
  EXPECT_NEAR(box("Shelf").size().x, 1.33f, 1e-4f);
  // A Ref turns false once its node is destroyed. Finding the part by name again would also
  // succeed after a rebuild and prove nothing.
  const Ref<Node> top = thing.node().Find("Top");
  Lab(thing).SetSetup("label", "nothing of its measure");
  CatchUp();
  EXPECT_TRUE(top) << "nothing was built anew";
  Lab(thing).SetSetup("shelf", false);
  Lab(thing).SetSetup("width", 2);
  CatchUp();
  EXPECT_FALSE(thing.node().Find("Shelf"));
  EXPECT_NEAR(box("Top").size().x, 2, 1e-4f);
  EXPECT_NEAR(bench.TopY() - thing.node().position().y, 0.9f, 1e-4f);
}

TEST_F(LabDevicesTest, ChairsArePlacedAsSeats) {
  Open();
  RuntimeMadeObject& chair = Put("SittingChair");
  ASSERT_EQ(QueltSeat::Present().size(), 1);
  EXPECT_EQ(&QueltSeat::Present()[0]->node(), &chair.node());
  EXPECT_EQ(QueltSeat::Present()[0]->PlaceCount(), 1);
}

// A task that asks for one is done by whoever does there what it is for. Nobody has to make it a control.
TEST_F(LabDevicesTest, EachThingIsUsedInItsOwnWay) {
  using namespace Quelt::Creator;
  constexpr std::string_view Elsewhere[]{"tube", "beaker", "bottle", "whiteboard"};  // these take more than a press
  Open();
  // Kinds added later are tested here as well. One that has a use of its own, but needs more than
  // a press, belongs in Elsewhere.
  for (const KindDef& kind : LabKinds::All()) {
    if (std::ranges::count(Elsewhere, kind.id)) continue;
    SCOPED_TRACE(kind.id);
    RuntimeMadeObject& thing = Put(kind.prefab);
    if ((*OwnUse::Has)(thing.node())) {
      EXPECT_FALSE(QueltObjectRoles::Can(*QueltObjectRoles::Find("control"), thing));
      thing.node().Get<LabInput>()->Use();
      stage.Run(0.7);
      // A click can rebuild or close the card, so the buttons are held by Ref. The loop below
      // stops at one that is gone, or as soon as the use is noted.
      std::vector<Ref<Node>> buttons;
      for (const Button* one : stage.Shown("QueltLabCard/Card/Body").AllBelow<Button>(false))
        buttons.emplace_back(one->node());
      for (const Ref<Node>& button : buttons) {
        if (!button || TaskMemory::Has("use", thing.objectApiID)) break;
        stage.Click(*button);
        stage.Run(0.7);
      }
      EXPECT_TRUE(TaskMemory::Has("use", thing.objectApiID));
      // Buttons are looked up in whatever card is open, so this one must not remain for the next
      // kind.
      LabCard::CloseCard();
    }
    DestroyNow(thing.node());
  }
}

// ---- whiteboards

struct LabBoardTest : LabDevicesTest {
  // Set by OpenBoard, which has to come first in a test: the helpers below all go through it.
  LabWhiteboard* own = nullptr;
  void OpenBoard() {
    Open();
    own = Put("Object 2").node().Get<LabWhiteboard>();
    ASSERT_TRUE(own && own->board());
  }
  void Set(const char* key, const Json& value) {
    own->lab()->SetSetup(key, value);
    CatchUp();
  }
  size_t Under() { return QueltWhiteboard::Background.Get()(*own->board()).size(); }
  // Permission is asked before the pen is set down, so false means that no stroke was begun.
  bool Draw() {
    if (!QueltWhiteboard::MayDraw.Get()(*own->board())) return false;
    Quelt::Whiteboard::WhiteboardWriter pen;
    pen.Begin(*own->board(), {30, 30, 30, 255}, 262, false);
    for (const float at : {0.2f, 0.5f, 0.8f}) pen.Add({at, at});
    pen.Lift();
    CatchUp();
    return true;
  }
};

TEST_F(LabBoardTest, SquaresAndLinesLieUnderTheInk) {
  OpenBoard();
  EXPECT_EQ(Under(), 0);
  Set("background", "grid");
  // Only the lines between squares count, not the edges: 12 squares need 11 lines, 18 need 17.
  EXPECT_EQ(Under(), 11 + 17) << "a board of 3 to 2 has 12 times 18 squares";
  Set("background", "lines");
  EXPECT_EQ(Under(), 13 + 1);
  // Background and MayDraw are shared by all boards, so their answers must depend on the board
  // they are asked about. A board without a LabWhiteboard shows that.
  QueltWhiteboard& other = QueltWhiteboard::Build(stage.Add("Wall"), {1, 1});
  EXPECT_TRUE(QueltWhiteboard::Background.Get()(other).empty()) << "other boards have none";
}

TEST_F(LabBoardTest, ALockedBoardIsDrawnOnByNobody) {
  OpenBoard();
  int drawn = 0;
  LabWhiteboard::Drew->Listen(Action<LabWhiteboard&>([&](LabWhiteboard&) { ++drawn; }));
  EXPECT_TRUE(Draw());
  EXPECT_EQ(drawn, 1);
  EXPECT_TRUE(TaskMemory::Has("use", own->lab()->Id()));
  own->lab()->Force("locked", true);
  CatchUp();
  EXPECT_FALSE(Draw());
  EXPECT_EQ(drawn, 1);
  QueltWhiteboard& other = QueltWhiteboard::Build(stage.Add("Wall"), {1, 1});
  EXPECT_TRUE(QueltWhiteboard::MayDraw.Get()(other));
}

// The next group finds it as the last one has left it, and the scene's own record says nothing of it.
TEST(LabBoard, ADrawingIsThereTheNextTime) {
  TP level = ElementsTest::Level();
  // The copy keeps whatever a valid document needs besides the fields replaced below.
  TPDocument thing = level.Documents[0];
  thing.Type = "UnityObject";
  thing.randomNumber = thing.Id = "31";
  thing.Titre = "Board";
  thing.Description = "Object 2";
  thing.properties = R"({"lab":{"kind":"whiteboard","p":{"keep":"scene"}}})";
  level.Documents.push_back(thing);
  OwnSpace space(level);
  // Asked anew each time, because the board of the second visit is another object than that of the
  // first.
  const auto board = [] { return SpaceVisit::Element("31").node().Get<LabWhiteboard>()->board(); };
  ASSERT_TRUE(space.Enter());
  // A condition that is never met turns Until into a plain wait.
  space.Until([] { return false; }, 0.5);
  Quelt::Whiteboard::WhiteboardWriter pen;
  pen.Begin(*board(), {30, 30, 30, 255}, 262, false);
  for (const float at : {0.2f, 0.5f, 0.8f}) pen.Add({at, at});
  pen.Lift();
  // The stroke needs time to be stored before the room is left.
  space.stage.Run(5);
  space.Until([] { return false; }, 0.5);
  ASSERT_TRUE(space.GoHome());
  // With the room itself forgotten, the stroke can only come back from what was kept.
  space.ForgetRooms();
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(space.Until([&] { return !board()->History().IsEmpty(); }));
  const auto& history = board()->History();
  // A stroke that has come back may still be among the posted ones, so these are looked at when
  // nothing is committed.
  const auto& lines = history.Committed().empty() ? history.Posted() : history.Committed();
  ASSERT_EQ(lines.size(), 1);
  EXPECT_EQ(lines[0].stroke->Width, 262);
  EXPECT_FALSE(QueltRecords::Read(SpaceVisit::Element("31"), "wb"));
}

}  // namespace
