// Elements that make no sense, from files or from others in the room: the rest of the room stands, alike for everybody.
#include <limits>

#include "app/space/nodes/ElementText.h"
#include "base/Log.h"
#include "engine/physics/Collider.h"
#include "tests/support/app/ElementsTest.h"

namespace {

// Lets a guest send broken calls and records into the room and checks that the elements keep
// sensible values. In the first test we are present and hear the calls live, since Say has nothing
// kept; in the second they are kept, and we meet them on entering. Settle closes each round with a
// valid name, so its arrival shows that the odd calls before it were taken in and that the element
// still listens.
constexpr float NaN = std::numeric_limits<float>::quiet_NaN(), Infinite = std::numeric_limits<float>::infinity();

struct ElementFaultsTest : ElementsTest {
  // The view is made from Lena's client, so lena must stand before it.
  Guest& lena = Meet("lena");
  Own<RoomView> view = Make<RoomView>(*lena.client);
  // A word of hers that everybody has heard of, and we are there to see it.
  RuntimeMadeObject& Hers() {
    Until([&] { return lena.In(); });
    view->SetId(PlaceAs(lena, "SceneMaker/TextPrefab", "11", 1.5f));
    Enter();
    Furnish();
    Until([] { return RuntimeMadeObject::WithId("11"); });
    return *RuntimeMadeObject::WithId("11");
  }
  template <class... Args>
  void Say(const char* name, const Args&... args) {
    view->Call(CallTo::Others, name, args...);
  }
  // All that she said was heard.
  void Settle(RuntimeMadeObject& element) {
    Say("RPC_SetName", std::string("settled"));
    ASSERT_TRUE(Until([&] { return element.myName == "settled"; }));
  }
};

TEST_F(ElementFaultsTest, WordsThatMakeNoSenseLeaveTheElementAsItIs) {
  RuntimeMadeObject& words = Hers();
  Say("RPC_SetName", 5);
  Say("RPC_SetName");
  Say("RPC_Nonsense", true);
  Say("RPC_Set_Object_Mass", NaN);
  Say("RPC_ChangeMaterialsColors", NaN, Infinite, -Infinite, 0.0f);
  // 1e39 is beyond the largest float, about 3.4e38, while 1e30 fits but is absurdly large. Valid,
  // empty props come last, so the end must be {} again whatever stood there before.
  for (const char* props :
       {"{broken", "[]", "5", R"({"size":1e39,"plate":true,"platePad":1e39,"plateWidth":-1e39,"lightRange":1e39})",
        R"({"size":1e30,"plate":true,"plateFits":false})", R"({"hull":5})", "{}"}) {
    Say("RPC_Set_Element_Props", std::string(props));
    stage.Run(0.1);
  }
  Settle(words);
  CatchUp();
  EXPECT_EQ(words.CurrentProps(), "{}");
  EXPECT_EQ(words.node().Below<ElementText>()->label->text(), "Welcome");
}

TEST_F(ElementFaultsTest, ARecordThatMakesNoSenseLeavesAGap) {
  ASSERT_TRUE(Until([&] { return lena.In(); }));
  std::vector<std::string> said;
  struct Ear : Object {
  } ear;
  Own<RoomView> views[4];
  const char* records[] = {"{broken", R"({"Text":"Big","Taille":"1e38","ScaleX":"1e38","PositionX":"nan"})", "",
                           R"({"Text":{},"randomNumber":"5"})"};
  for (size_t i = 0; i < 4; ++i) {
    views[i] = Make<RoomView>(*lena.client);
    views[i]->SetId(PlaceAs(lena, "SceneMaker/TextPrefab", "", i == 2 ? NaN : 1.0f));
    views[i]->Call(CallTo::EveryoneInOrderKept, "RPC_Photon_Props_and_spawn", std::string("Odd"),
                   std::string("https://nowhere.invalid/a.glb"), std::string(i == 3 ? "mylight" : "mytext"),
                   std::string(records[i]));
    views[i]->Call(CallTo::EveryoneInOrderKept, "SetSpawnedFromApi", true);
  }
  view->SetId(PlaceAs(lena, "SceneMaker/TextPrefab", "11", 1.5f));
  PlaceAs(lena, "SceneMaker/NoSuchPrefab", "12", 1.5f);
  PlaceAs(lena, "SceneMaker/LightPrefab", "4711", 1.5f);
  Enter();
  Furnish();
  // Placed last, so once it is here the earlier ones have had their turn.
  ASSERT_TRUE(Until([] { return RuntimeMadeObject::WithId("4711"); }));
  // With a box on each, odd sizes and scales reach the physics as well.
  for (RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) element->node().Add<Collider>().SetBox({}, One);
  Settle(*RuntimeMadeObject::WithId("11"));
  CatchUp();
  // Three of the four odd ones, 11 and 4711: the one at NaN was refused, and a prefab that doesn't
  // exist makes no element.
  EXPECT_EQ(RuntimeMadeObject::All->size(), 5u) << "the room refuses what is nowhere";
  EXPECT_EQ(RuntimeMadeObject::WithId("11")->node().Below<ElementText>()->label->text(), "Welcome");
}

}  // namespace
