// What an element knows of itself, and when.
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/nodes/ElementText.h"
#include "tests/support/app/ElementsTest.h"

namespace {

// Follows what an element knows of itself: its record, the properties told in the room, and
// whether it was removed. The tests in a room furnish the level and take the element "11", a text,
// either through Words once the scene is loaded or earlier, while its record is still on the way.
// The last test needs no room and merges property texts directly.
struct ElementRecordsTest : ElementsTest {
  RuntimeMadeObject& Words() {
    Furnish();
    Until([&] { return maker->IsSceneFullyLoaded; });
    return *RuntimeMadeObject::WithId("11");
  }
};

TEST_F(ElementRecordsTest, WhatTheRoomSaidBeforeTheRecordCameWins) {
  Guest& lena = Come("lena");
  auto view = Make<RoomView>(*lena.client);
  view->SetId(PlaceAs(lena, "SceneMaker/TextPrefab", "11", 1.5f));
  // Kept by the room before we enter, so it reaches the element ahead of its record. The blue must
  // still be there once the record has come.
  view->Call(CallTo::EveryoneInOrderKept, "RPC_Set_Element_Props", std::string(R"({"colour":"#0000FF"})"));
  Enter();
  ASSERT_TRUE(Until([] { return RuntimeMadeObject::WithId("11"); }));
  RuntimeMadeObject& words = *RuntimeMadeObject::WithId("11");
  EXPECT_TRUE(words.awaitingRecord);
  std::string known;
  words.WhenKnown({&words, [&] { known += words.myName; }});
  Furnish();
  ASSERT_TRUE(Until([&] { return !words.awaitingRecord; }));
  EXPECT_EQ(known, "Welcome");
  EXPECT_EQ(words.node().Below<ElementText>()->label->color(), (Color{0, 0, 1, 1}));
  // The record is known by now, so this one is called at once, within WhenKnown itself.
  words.WhenKnown({&words, [&] { known += "!"; }});
  EXPECT_EQ(known, "Welcome!");
}

TEST_F(ElementRecordsTest, TheInspectorLeavesAloneWhatFeaturesKeepInAnElement) {
  Enter();
  RuntimeMadeObject& words = Words();
  words.SetElementBlob(R"({"size":4.0,"zone":{"a":1}})");
  words.SetElementProps(R"({"size":5.0})");
  EXPECT_EQ(words.CurrentProps(), R"({"size":5.0,"zone":{"a":1}})");
  // An empty text takes away the inspector's own "size" but leaves "zone", which it does not know.
  words.SetElementProps("");
  EXPECT_EQ(words.CurrentProps(), R"({"zone":{"a":1}})");
}

TEST_F(ElementRecordsTest, WhatWasRemovedIsKnownUntilTheWorldCloses) {
  Enter();
  RuntimeMadeObject& words = Words();
  std::vector<RuntimeMadeObject*> list;
  EXPECT_EQ(RuntimeMadeObject::CopyAll(list).size(), 3u);
  words.node().SetActive(false);
  // With true, elements that are switched off are left out: two of three.
  EXPECT_EQ(RuntimeMadeObject::CopyAll(list, true).size(), 2u);
  DestroyNow(words.node());
  EXPECT_TRUE(QueltRemovedObjects::WasRemoved("11"));
  EXPECT_FALSE(RuntimeMadeObject::WithId("11"));
  // With the maker the world closes and its list of removed elements is emptied. What is destroyed
  // after that is not noted, as "12" shows.
  DestroyNow(maker->node());
  EXPECT_FALSE(QueltRemovedObjects::WasRemoved("11"));
  DestroyNow(RuntimeMadeObject::WithId("12")->node());
  EXPECT_FALSE(QueltRemovedObjects::WasRemoved("12"));
}

}  // namespace

TEST(ElementBlob, TakesOverWhatTheInspectorDoesNotKnow) {
  struct Case {
    const char *current, *incoming, *merged;
  };
  // Keys the inspector does not know are carried over, and "mode" and "tint" are its own. A null
  // that comes in counts as an answer, so the old "zone" does not return. Letters matter: "Mode"
  // is not "mode" and is kept. A current text that is broken or no object adds nothing, and the
  // incoming one stands as it is, down to the blank in "{ }".
  for (const Case& one : std::initializer_list<Case>{{R"({"mode":"sky","zone":{"a":1},"item":5})", R"({"mode":"flat"})",
                                                      R"({"mode":"flat","zone":{"a":1},"item":5})"},
                                                     {R"({"zone":{"a":1}})", R"({"zone":null})", R"({"zone":null})"},
                                                     {R"({"zone":{"a":1}})", "", R"({"zone":{"a":1}})"},
                                                     {R"({"tint":"#FFF"})", "{ }", "{ }"},
                                                     {R"({"Mode":"sky"})", "", R"({"Mode":"sky"})"},
                                                     {"{broken", R"({"mode":"sky"})", R"({"mode":"sky"})"},
                                                     {"[1]", "", ""}}) {
    EXPECT_EQ(QueltBlob::KeepExtras(one.current, one.incoming), one.merged) << one.current;
  }
}
