// What the room may do to an element, and that whoever comes later finds it so.
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "app/space/nodes/ElementText.h"
#include "base/Random.h"
#include "engine/device/Texture.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "tests/support/app/ElementsTest.h"

namespace {

// Sends calls to elements in a shared room and checks what they leave behind, both on elements
// already here and on those a later arrival gets. Some tests build the room with Alone and speak
// with Tell through the element's own NetView; others let a guest place things and speak through a
// RoomView with the same id. A call goes through the room and back, so checks wait with Until or
// with Settle, which sends a marker behind the earlier calls. Alone has to come before Tell, since
// it enters, furnishes and finds the element.
struct ElementCallsTest : ElementsTest {
  // One of the small space, where nobody else is yet.
  RuntimeMadeObject& Alone(const char* id = "11") {
    Enter();
    Furnish();
    // The ids belong to the scene that Furnish lays out: 11 is a text, 12 a light, 13 a picture.
    // WithId is asked only after the loading.
    Until([&] { return maker->IsSceneFullyLoaded; });
    return *RuntimeMadeObject::WithId(id);
  }
  template <class... Args>
  void Tell(RuntimeMadeObject& element, const char* name, const Args&... args) {
    NetView& view = *element.node().Get<NetView>();
    view.Keep(name, args...);
    Settle(view);
  }
  // Until the room has said all that was said before.
  void Settle(NetView& view) {
    struct Ear : Object {
      bool heard = false;
      void Hear() { heard = true; }
    };
    auto ear = Make<Ear>();
    view.view().calls.Add("heard", ear.Get(), &Ear::Hear);
    // EveryoneInOrder includes the sender and keeps the order, so hearing this marker means that
    // the calls sent before it on this view have had their turn.
    view.view().Call(CallTo::EveryoneInOrder, "heard");
    ASSERT_TRUE(Until([&] { return ear->heard; }));
  }
};

// Lena says all of this before we enter, so the changes checked below can reach us only as calls
// the room has kept.
TEST_F(ElementCallsTest, WhoComesLaterFindsWhatWasChanged) {
  Guest& lena = Come("lena");
  auto view = Make<RoomView>(*lena.client);
  view->SetId(PlaceAs(lena, "SceneMaker/TextPrefab", "11", 1.5f));
  auto lamp = Make<RoomView>(*lena.client);
  lamp->SetId(PlaceAs(lena, "SceneMaker/LightPrefab", "12", 3));
  auto keep = [&](const char* name, const auto&... args) { view->Call(CallTo::EveryoneInOrderKept, name, args...); };
  keep("RPC_SetName", std::string("Sign"));
  keep("RPC_SetMeshRenderer", false);
  keep("RPC_Set_Object_Grabbable", true);
  keep("RPC_Set_Object_Position_Frozen", true);
  keep("RPC_Set_Object_Rotation_Frozen", true);
  // Above the upper limit: 250000 comes out as 100000, in the body and in the record alike.
  keep("RPC_Set_Object_Mass", 250000.0f);
  keep("RPC_Set_Object_Parent", lamp->id());
  keep("RPC_ChangeMaterialsColors", 1.0f, 0.0f, 0.0f, 1.0f);
  keep("RPC_Set_Element_Props", std::string(R"({"size":2.0})"));  // washes it off
  keep("RPC_SetActive", false);
  // No props follow this one, so the lamp keeps its paint: 1, 0, 0 becomes #FF0000. The sign got
  // the same colour, but the props after it carry no paint.
  lamp->Call(CallTo::EveryoneInOrderKept, "RPC_ChangeMaterialsColors", 1.0f, 0.0f, 0.0f, 1.0f);

  Enter();
  ASSERT_TRUE(Until([] { return RuntimeMadeObject::WithId("12"); }));
  Furnish();
  RuntimeMadeObject& sign = *RuntimeMadeObject::WithId("11");
  ASSERT_TRUE(Until([&] { return !sign.awaitingRecord; }));
  EXPECT_EQ(sign.myName, "Sign");
  EXPECT_EQ(sign.node().name, "Sign");
  EXPECT_EQ(sign.node().Below<ElementText>()->label->text(), "Welcome");
  EXPECT_FALSE(sign.isMeshVisible || sign.node().Below<Canvas>()->enabled());
  EXPECT_TRUE(sign.node().Get<ApiObjectGrabbable>()->isDistanceGrabbable);
  Body& body = *sign.node().Get<Body>();
  EXPECT_EQ(body.locks(), Body::All);
  EXPECT_EQ(body.mass(), 100000);
  EXPECT_EQ(sign.objectData->mass, 100000);
  EXPECT_EQ(sign.node().parent(), &RuntimeMadeObject::WithId("12")->node());
  // Moving under another parent keeps the place in the world: put down at 1.5, it still stands at
  // x 1.5 although the lamp was put down at 3.
  EXPECT_LT((sign.node().position() - Vector3{1.5f, 0, 2}).Length(), 0.001f);
  EXPECT_FALSE(sign.node().active());
  EXPECT_FALSE(sign.node().Get<QueltElementTraits>()->Props.painted);
  EXPECT_EQ(RuntimeMadeObject::WithId("12")->node().Get<QueltElementTraits>()->Props.paint, "#FF0000");
}

TEST_F(ElementCallsTest, OnlyTheLastOfEachIsKept) {
  RuntimeMadeObject& lamp = Alone("12");
  struct Ear : Object {
    std::vector<std::string> names;
    void Hear(const std::string& name) { names.push_back(name); }
  };
  lamp.SetPhotonName("One");
  lamp.SetPhotonName("Two");
  Settle(*lamp.node().Get<NetView>());
  EXPECT_EQ(lamp.myName, "Two");
  Guest& late = others.Add("late");
  auto view = Make<RoomView>(*late.client);
  auto ear = Make<Ear>();
  // The ear and the id are in place before the guest connects, so that no kept call can come
  // earlier than its listener.
  view->calls.Add("RPC_SetName", ear.Get(), &Ear::Hear);
  view->SetId(lamp.node().Get<NetView>()->id());
  late.Connect(backend.service.RoomAddress(), backend.service.Ticket(others.web, "late"));
  late.Meet("scene:42", "scene-42-together-abcdef");
  ASSERT_TRUE(Until([&] { return !ear->names.empty(); }));
  // One more round through the room, so that a stale "One" coming after "Two" would have had time
  // to show up.
  Settle(*lamp.node().Get<NetView>());
  EXPECT_EQ(ear->names, std::vector<std::string>{"Two"});
}

TEST_F(ElementCallsTest, AThingFallsWhereItsOwnerIsAndCanLand) {
  RuntimeMadeObject& words = Alone();
  Body& body = *words.node().Get<Body>();
  Tell(words, "RPC_Set_Object_Trigger", true);
  // Gravity ends being a trigger: a thing that falls has to bump into the ground.
  Tell(words, "RPC_Set_Object_Gravity", true);
  EXPECT_FALSE(words.isTrigger || words.isKinematic);
  EXPECT_TRUE(body.kinematic());  // there is nothing that could land

  auto& ball = words.node().Add<Collider>();
  ball.SetBall({}, 0.1f);
  Tell(words, "RPC_Set_Object_Gravity", true);
  EXPECT_FALSE(body.kinematic());
  EXPECT_TRUE(body.gravity());
  float height = words.node().position().y;
  CatchUp();
  EXPECT_LT(words.node().position().y, height);

  Tell(words, "RPC_Set_Object_Trigger", true);
  EXPECT_TRUE(ball.trigger());
  // And the other way round: becoming a trigger switches gravity off, in the body and in the state
  // that NetworkGrabbing keeps.
  EXPECT_FALSE(body.gravity() || words.node().Get<NetworkGrabbing>()->gravityStatus);
  // Zero is raised to the lower limit 0.01, and NaN must leave a usable mass as well, here still
  // 0.01.
  Tell(words, "RPC_Set_Object_Mass", 0.0f);
  EXPECT_EQ(body.mass(), 0.01f);
  Tell(words, "RPC_Set_Object_Mass", std::numeric_limits<float>::quiet_NaN());
  EXPECT_EQ(body.mass(), 0.01f);
}

TEST_F(ElementCallsTest, WhatFallsGoesOnFallingWhenItsOwnerLeaves) {
  Guest& lena = Come("lena");
  auto view = Make<RoomView>(*lena.client);
  view->SetId(PlaceAs(lena, "SceneMaker/TextPrefab", "11", 1.5f));
  Enter();
  Furnish();
  ASSERT_TRUE(
      Until([] { return RuntimeMadeObject::WithId("11") && !RuntimeMadeObject::WithId("11")->awaitingRecord; }));
  RuntimeMadeObject& words = *RuntimeMadeObject::WithId("11");
  // Only our copy gets something to land with; without a collider it would stay kinematic even
  // once it is ours.
  words.node().Add<Collider>().SetBall({}, 0.1f);
  view->Call(CallTo::OthersKept, "RPC_Set_Object_Gravity", true);
  ASSERT_TRUE(Until([&] { return !words.isKinematic; }));
  EXPECT_TRUE(words.node().Get<Body>()->kinematic());  // it falls at hers
  // With Lena gone the element is no longer hers to move, so the body that was kinematic here must
  // start falling here.
  lena.client->Leave();
  EXPECT_TRUE(Until([&] { return !words.node().Get<Body>()->kinematic(); }));
}

TEST_F(ElementCallsTest, AParentMayComeLater) {
  RuntimeMadeObject& words = Alone();
  Node* before = words.node().parent();
  Tell(words, "RPC_SetParent", int32_t{-1});
  Tell(words, "RPC_SetParent", int32_t{4711});
  EXPECT_EQ(words.node().parent(), before);

  Node& lamp = RuntimeMadeObject::WithId("12")->node();
  words.SetMyParent(&lamp);
  ASSERT_TRUE(Until([&] { return words.node().parent() == &lamp; }));
  // A loop would be the end of both.
  RuntimeMadeObject::WithId("12")->SetMyParent(&words.node());
  // Settle gives the refused parent its turn; without it the check could pass merely because the
  // call hadn't come yet.
  Settle(*words.node().Get<NetView>());
  EXPECT_FALSE(lamp.IsBelow(words.node()));

  // Nobody has the id 4711 yet, so the wish is remembered. It has to outlast a time of being
  // inactive, and is met when a view takes that id.
  Tell(words, "RPC_Set_Object_Parent", int32_t{4711});
  words.node().SetActive(false);
  CatchUp();
  words.node().SetActive(true);
  Node& late = stage.Add("Late");
  late.Add<NetView>().view().SetId(4711);
  ASSERT_TRUE(Until([&] { return words.node().parent() == &late; }));
  Tell(words, "RPC_Set_Object_Parent", int32_t{4712});
  // Zero means no parent and also drops the wish for 4712, so the view that takes this id later
  // must not pull the element over.
  Tell(words, "RPC_Set_Object_Parent", int32_t{0});
  EXPECT_EQ(words.node().parent(), before);
  stage.Add("Too late").Add<NetView>().view().SetId(4712);
  CatchUp();
  EXPECT_EQ(words.node().parent(), before);
}

TEST_F(ElementCallsTest, ThingsCanBeTagged) {
  RuntimeMadeObject& lamp = Alone("12");
  Tell(lamp, "TagObjectRPC", std::string("Here"));
  EXPECT_EQ(stage.Find("Tag").Below<ElementText>()->label->text(), "Here");
  EXPECT_LT((stage.Find("Tag").worldScale() - One).Length(), 0.001f);
}

TEST_F(ElementCallsTest, WhatComesWithTheProgramIsKnownByItsPlaceInTheToolBox) {
  RuntimeMadeObject& lamp = Alone("12");
  auto& box = stage.Add("Room").AddHiddenChild("Toolbox").Add<ToolsGenerator>();
  box.defaultObjects = {{"Box", "Things/Box"}, {"Ball", "Things/Ball"}};
  ToolsGenerator::Instance = box;
  // The first text is a place in defaultObjects counted from 0, so "1" is the ball. The link
  // beside it is dropped, as spawnedLink shows.
  Tell(lamp, "RPC_Photon_Props_and_spawn", std::string("1"), std::string("a link"), std::string("default"),
       std::string());
  EXPECT_EQ(lamp.myName, "Ball");
  EXPECT_EQ(lamp.spawnedLink, "");
  EXPECT_TRUE(lamp.node().children().back()->Get<NetView>());
}

TEST_F(ElementCallsTest, WhatIsHiddenCanBeBumpedIntoOnceItIsShown) {
  Enter();
  Furnish();
  ASSERT_TRUE(Until([] { return RuntimeMadeObject::WithId("13"); }));
  RuntimeMadeObject& picture = *RuntimeMadeObject::WithId("13");
  picture.node().SetActive(false);
  auto& seen = *picture.node().Below<SpriteRenderer>();
  seen.SetSprite(Make<Sprite>(Make<Texture>(200, 100)));
  ASSERT_TRUE(Until([&] { return seen.node().Get<Collider>(); }));
  picture.SetPhotonActive(true);
  EXPECT_TRUE(Until([&] { return picture.node().shown(); }));
}

TEST_F(ElementCallsTest, ACopyIsLikeWhatItWasMadeFrom) {
  RuntimeMadeObject& words = Alone();
  // "players" is something the copy must not take along; its props end as {"size":4.0}.
  words.SetElementBlob(R"({"size":4.0,"players":{"a":1}})");
  Tell(words, "RPC_Set_Object_Mass", 3.0f);
  words.node().SetLocalScale(One * 3);
  // A copy of the shared generator, taken right before the cloning, draws the same number that the
  // cloning will draw. The lamp gets it as its id, so the new element is forced to find another;
  // any other draw in between would spoil this.
  Random chance = Random::Shared();
  RuntimeMadeObject::WithId("12")->objectApiID =
      std::to_string(chance.Whole(10000000, 99999999));  // as the copy would be called
  Task<Ref<Node>> copying = words.CloneObjectAt({7, 1, 7});
  ASSERT_TRUE(Until([&] {
    return copying.Done() && copying.Result() && !copying.Result()->Get<RuntimeMadeObject>()->mytype.empty();
  }));
  Node& copy = *copying.Result();
  auto& element = *copy.Get<RuntimeMadeObject>();
  EXPECT_EQ(RuntimeMadeObject::WithId(element.objectApiID), &element);
  EXPECT_EQ(copy.position(), (Vector3{7, 1, 7}));
  EXPECT_EQ(copy.localScale(), One * 3);
  EXPECT_LT(Angle(copy.rotation(), words.node().rotation()), 0.1f);
  EXPECT_EQ(copy.Get<Body>()->mass(), 3);
  EXPECT_EQ(copy.Below<ElementText>()->label->text(), "Welcome");
  EXPECT_EQ(element.CurrentProps(), R"({"size":4.0})");
}

TEST_F(ElementCallsTest, WhatIsDeletedIsGoneForEverybody) {
  Guest& lena = Come("lena");
  int32_t id = PlaceAs(lena, "SceneMaker/TextPrefab", "11", 1.5f);
  auto view = Make<RoomView>(*lena.client);
  view->SetId(id);
  // Both elements are Lena's. The text changes hands because she grants each request, the lamp
  // because it is declared free below. Deleting the two together needs both ways to work.
  view->Asked.Listen(&lena, [&](RoomPlayer& by) { view->GiveTo(by.actor); });
  int32_t below = PlaceAs(lena, "SceneMaker/LightPrefab", "12", 3);
  std::string free;  // anybody may take it, as with all elements
  Protocol::Append(free, Protocol::Say::FreeForAll, [below](WireWriter& to) { to.Byte(1).Count(1).Int(below); });
  lena.client->line()->Send(free);
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return RuntimeMadeObject::WithId("12"); }));
  Node &words = RuntimeMadeObject::WithId("11")->node(), &lamp = RuntimeMadeObject::WithId("12")->node();
  lamp.Get<RuntimeMadeObject>()->SetMyParent(&words);
  ASSERT_TRUE(Until([&] { return lamp.parent() == &words; })) << "once the room has said so";
  words.Get<RuntimeMadeObject>()->OnClickDelete();
  ASSERT_TRUE(Until([&] { return RuntimeMadeObject::All->empty(); }));
  CatchUp();

  Guest& late = Come("late");
  CatchUp();
  EXPECT_TRUE(late.heard.empty()) << below;
}

}  // namespace
