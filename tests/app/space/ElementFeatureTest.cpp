// What features keep in elements, and how people who change them at once don't undo each other.
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/SharedProps.h"
#include "engine/scene/Program.h"
#include "tests/support/app/ElementsTest.h"

namespace {

// Tests how features live in the props of an element and how changes made at once are merged. A
// feature such as Door keeps its block as one entry there; QueltRecords adds or removes the
// component as the block comes and goes, finds elements by kind and reports changes. SharedProps
// merges whole texts: a device is told what its change started from, so it can put its own
// differences on top of what others said. The last two tests play the room by hand, as a growing
// list of texts that each device hears in the same order.
struct DoorBlock {
  float opens = 90;
  bool locked = false;
  FIELDS(opens, locked)
};

class Door final : public ElementFeature<DoorBlock> {
 public:
  int told = 0, knocks = 0;
  bool created = false;
  void OnCreate() override {
    created = true;
    Answer("RPC_Door_Knock", &Door::Knock);
  }
  // One call after OnCreate gives 1, one before it 100, so told == 1 means exactly once and not
  // too early.
  void OnBlock() override { told += created ? 1 : 100; }
  void Knock(const std::string&) { ++knocks; }
};

struct ElementFeatureTest : ElementsTest {
  ElementFeatureTest() { QueltRecords::Add<Door>("door"); }
  RuntimeMadeObject& Words() { return *RuntimeMadeObject::WithId("11"); }
  Door* There() { return RuntimeMadeObject::WithId("11") ? Words().node().Get<Door>() : nullptr; }
  void Open() {
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  }
};

TEST_F(ElementFeatureTest, StandsOnTheElementsThatHaveItsBlock) {
  TP level = Level();
  level.Textes[0].properties = R"({"size":4.0,"door":{"opens":45}})";
  Enter();
  Furnish(level);
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  ASSERT_TRUE(There());
  EXPECT_EQ(There()->block().opens, 45);
  EXPECT_EQ(There()->told, 1);
  EXPECT_EQ(QueltRecords::All("door"), std::vector{&Words()});

  std::vector<std::string> changed;
  QueltRecords::Changed->Listen(&Words(), [&](std::string_view kind, RuntimeMadeObject& element) {
    changed.push_back(std::string(kind) + " " + element.objectApiID);
  });
  // Only the named field is changed: size stays, and locked isn't written out.
  QueltRecords::Change(*There(), [](auto& now) { now.opens = 30; });
  EXPECT_EQ(There()->block().opens, 30);  // here at once
  EXPECT_EQ(Words().CurrentProps(), R"({"size":4.0,"door":{"opens":30.0}})");
  Words().SetElementBlob(R"({"door":{"opens":"wide"}})");
  // A value of the wrong kind falls back to the default 90 instead of keeping 30.
  EXPECT_EQ(There()->block().opens, 90);
  There()->Remove();
  EXPECT_FALSE(There());
  EXPECT_TRUE(QueltRecords::All("door").empty());
  EXPECT_EQ(changed, std::vector<std::string>(3, "door 11"));
  // Three changes were reported: Change, the new blob and Remove. The condition is never met, so
  // this just lets 0.3 seconds pass for echoes.
  Until([] { return false; }, 0.3);  // what the room repeats is no news
  EXPECT_EQ(changed.size(), 3u);

  Words().node().SetActive(false);
  // While the node is inactive OnCreate hasn't run, so OnBlock must wait. The two blobs are told
  // as one, after activation.
  Words().SetElementBlob(R"({"door":{}})");
  Words().SetElementBlob(R"({"door":{"opens":1}})");
  EXPECT_EQ(There()->told, 0);
  Words().node().SetActive(true);
  EXPECT_EQ(There()->told, 1);  // once it is created
  DestroyNow(Words().node());
  EXPECT_TRUE(QueltRecords::All("door").empty());
}

TEST_F(ElementFeatureTest, OfTwoThatWereMadeTogetherAllTakeTheSame) {
  Open();
  EXPECT_FALSE(QueltRecords::OfScene("door"));
  // Written in the order 13, 11, 12, so the expected 11 is neither the first nor the last: the
  // choice can't hang on who wrote when.
  for (const char* id : {"13", "11", "12"}) QueltRecords::Write(*RuntimeMadeObject::WithId(id), "door", Json::object());
  EXPECT_EQ(QueltRecords::OfScene("door"), &Words());
}

TEST_F(ElementFeatureTest, WhatTheRoomCallsWaitsForTheRecord) {
  Guest& lena = Come("lena");
  auto view = Make<RoomView>(*lena.client);
  view->SetId(PlaceAs(lena, "SceneMaker/TextPrefab", "11", 1.5f));
  // This reaches us before the element has its record and hence its Door; it must be held and then
  // delivered exactly once.
  view->Call(CallTo::EveryoneInOrderKept, "RPC_Door_Knock", std::string("knock"));
  Enter();
  ASSERT_TRUE(Until([] { return RuntimeMadeObject::WithId("11"); }));
  TP level = Level();
  level.Textes[0].properties = R"({"door":{}})";
  Furnish(level);
  ASSERT_TRUE(Until([&] { return There(); }));
  EXPECT_EQ(There()->knocks, 1);
}

TEST_F(ElementFeatureTest, TwoPeopleChangeDifferentThingsAtOnce) {
  Open();
  Guest& lena = Come("lena");
  RuntimeMadeObject& lamp = *RuntimeMadeObject::WithId("12");
  lamp.SetElementBlob(R"({"size":1.0,"door":{"opens":1.0,"locked":false}})");
  auto view = Make<RoomView>(*lena.client);
  struct Ear : Object {
    std::string last;
    void Hear(const std::string& text) { last = text; }
  };
  auto ear = Make<Ear>();
  view->calls.Add("RPC_Set_Element_Props", ear.Get(), &Ear::Hear);
  view->SetId(lamp.node().Get<NetView>()->id());
  ASSERT_TRUE(Until([&] { return !ear->last.empty() || lamp.Props().size == 1; }));
  // Neither has heard of the other's change.
  view->ForgetCalls("RPC_Set_Element_Props");
  // Lena still starts from opens 1, changes locked and adds zone; we change size and opens. Whole
  // texts are sent, so without merging the later one would undo the other.
  view->Call(CallTo::EveryoneInOrderKept, "RPC_Set_Element_Props",
             std::string(R"({"size":1.0,"door":{"opens":1.0,"locked":true},"zone":{}})"));
  lamp.SetElementBlob(R"({"size":2.0,"door":{"opens":5.0,"locked":false}})");
  const std::string both = R"({"size":2.0,"door":{"opens":5.0,"locked":true},"zone":{}})";
  EXPECT_TRUE(Until([&] { return lamp.CurrentProps() == both && ear->last == both; }))
      << lamp.CurrentProps() << ear->last;
}

}  // namespace

// Several devices that share one element through a room, which tells each what was said in one order.
TEST(SharedProps, EndAlikeForEverybodyWithEveryChange) {
  struct Said {
    size_t by;
    std::string text;
  };
  struct Case {
    const char *start, *changed[3], *end;
  };
  for (const Case& one : std::initializer_list<Case>{
           {R"({"a":1,"b":1,"c":1})",
            {R"({"a":2,"b":1,"c":1})", R"({"a":1,"b":2,"c":1})", R"({"a":1,"b":1,"c":2})"},
            R"({"a":2,"b":2,"c":2})"},
           {R"({"z":{"a":1,"b":1}})",
            {R"({"z":{"a":2,"b":1}})", R"({"z":{"b":1}})", R"({"z":{"a":1,"b":1},"y":{}})"},
            R"({"z":{"b":1},"y":{}})"},  // of two who change the same the later one is right
           {R"({"card":{"title":{"en":"Sun"},"text":{}}})",
            {R"({"card":{"title":{"en":"The sun"},"text":{}}})",
             R"({"card":{"title":{"en":"Sun","fr":"Soleil"},"text":{}}})",
             R"({"card":{"title":{"en":"Sun"},"text":{"a/b":"x"}}})"},
            R"({"card":{"title":{"en":"The sun","fr":"Soleil"},"text":{"a/b":"x"}}})"},
           {R"({"z":{"a":1}})", {R"({"z":{"a":1}})", "", R"({"z":{"a":1},"d":5})"}, R"({"d":5})"},
           // Entries of a list: each of the three changes, adds or removes one.
           {R"({"z":{"l":[{"id":"a","n":1},{"id":"b","n":1}]}})",
            {R"({"z":{"l":[{"id":"a","n":2},{"id":"b","n":1}]}})", R"({"z":{"l":[{"id":"a","n":1}]}})",
             R"({"z":{"l":[{"id":"a","n":1},{"id":"b","n":1},{"id":"c","n":3}]}})"},
            R"({"z":{"l":[{"id":"a","n":2},{"id":"c","n":3}]}})"}}) {
    std::vector<SharedProps> devices(3);
    std::vector<Said> room;
    for (SharedProps& device : devices) device.Hear(one.start, false);
    for (size_t i = 0; i < 3; ++i) {
      // Each starts from the same text and none has heard the others. In the first case a, b and c
      // each become 2 on one device, and the end has all three.
      devices[i].Set(one.start, one.changed[i]);
      room.push_back({i, one.changed[i]});
    }
    // The list grows while it is walked, since answers are appended; it ends once no device has
    // anything to add.
    for (size_t told = 0; told < room.size(); ++told) {
      // Devices that kept correcting each other would never end, hence the limit.
      ASSERT_LT(told, 50u) << one.end;
      // A copy, because push_back below may move the list's contents.
      const Said said = room[told];
      for (size_t i = 0; i < 3; ++i) {
        // A true from Hear makes the device say its merged text to everybody, which is how a
        // change overtaken by another's text gets back in.
        if (devices[i].Hear(said.text, i == said.by)) room.push_back({i, *devices[i].text()});
      }
    }
    const Json end = QueltBlob::Parse(one.end);
    for (SharedProps& device : devices) {
      Json there = QueltBlob::Parse(*device.text());
      // nlohmann::json sorts its keys, so their order doesn't count here.
      EXPECT_EQ(nlohmann::json(there), nlohmann::json(end)) << *device.text();
    }
    EXPECT_EQ(nlohmann::json(QueltBlob::Parse(room.back().text)), nlohmann::json(end)) << "who comes later";
  }
}

// Two devices have made an entry with the same id. Both are kept, and everybody has the same two.
TEST(SharedProps, TwoNewEntriesWithOneIdBothStay) {
  const std::string start = R"({"z":{"l":[]}})";
  std::vector<SharedProps> devices(3);
  std::vector<std::pair<size_t, std::string>> room;
  for (SharedProps& device : devices) device.Hear(start, false);
  for (size_t i = 0; i < 2; ++i) {
    // Both entries have the id t4, but by is 0 or 1, so the two can be told apart and one must get
    // a new id.
    const std::string text = R"({"z":{"l":[{"id":"t4","by":)" + std::to_string(i) + "}]}}";
    devices[i].Set(start, text);
    room.emplace_back(i, text);
  }
  for (size_t told = 0; told < room.size(); ++told) {
    ASSERT_LT(told, 50u);
    const auto [by, text] = room[told];
    for (size_t i = 0; i < 3; ++i) {
      if (devices[i].Hear(text, i == by)) room.emplace_back(i, *devices[i].text());
    }
  }
  // The third device added nothing, so what it has came from the others alone.
  const Json end = QueltBlob::Parse(*devices[2].text());
  const Json& entries = end["z"]["l"];
  ASSERT_EQ(entries.size(), 2u) << end;
  EXPECT_NE(entries[0]["id"], entries[1]["id"]);
  EXPECT_NE(entries[0]["by"], entries[1]["by"]);
  // Stricter than the test above: the texts themselves must match, order included.
  for (SharedProps& device : devices) EXPECT_EQ(*device.text(), WriteJson(end));
}
