// What the makers of a space want of its elements, kept apart from what play does to them.
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/PlacedFeature.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/nodes/QueltHiddenRecord.h"
#include "engine/physics/Body.h"
#include "engine/render/Light.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/PlainWorld.h"

namespace {

using Records = QueltObjectRecord;

struct AuthoredElementsTest : ElementsTest {
  // There is no check for null here, so a test has to wait until the element exists before it asks
  // for it.
  RuntimeMadeObject& Element(const char* id) { return *RuntimeMadeObject::WithId(id); }
  void Open() {
    // Entering comes before furnishing, and the wait makes sure that elements 11, 12 and 13 can be
    // used as soon as this returns.
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  }
};

TEST_F(AuthoredElementsTest, PlayIsSeenByThoseWhoComeLaterButNeverSaved) {
  // Lena is in the room before the tester enters, so her calls are over by then and can reach him
  // only because the room kept them.
  Guest& lena = Come("lena");
  auto view = Make<RoomView>(*lena.client);
  view->SetId(PlaceAs(lena, "SceneMaker/TextPrefab", "11", 1.5f));
  // Kept calls are handed in their order to those who come later. The two without a prefix are an
  // author's changes, the ones with "play:" belong to play, and both kinds touch the text and the
  // mass.
  auto keep = [&](const char* name, const auto&... args) { view->Call(CallTo::EveryoneInOrderKept, name, args...); };
  keep("UpdateTextMessage", std::string("Way out"));
  keep("RPC_Set_Object_Mass", 4.0f);
  keep("play:UpdateTextMessage", std::string("Locked!"));
  keep("play:RPC_SetMeshRenderer", false);
  keep("play:RPC_Set_Object_Gravity", true);
  keep("play:RPC_Set_Object_Mass", 9.0f);
  keep("play:RPC_SetActive", false);
  Enter();
  Furnish();
  // The room can create the element before its record is there, so its existence alone isn't
  // enough to wait for.
  ASSERT_TRUE(Until([&] { return RuntimeMadeObject::WithId("11") && !Element("11").awaitingRecord; }));
  RuntimeMadeObject& words = Element("11");
  EXPECT_EQ(words.node().Below<ElementText>()->label->text(), "Locked!");
  // No call here names the trigger, yet it is expected off in the live element and on in the
  // record. It goes along with one of the play calls.
  EXPECT_FALSE(words.isMeshVisible || words.isTrigger || words.node().active());
  EXPECT_EQ(words.node().Get<Body>()->mass(), 9);

  // Capture has to give what the makers set and not what is seen now: "Way out" instead of
  // "Locked!", and a mass of 4 instead of 9.
  auto saved = std::dynamic_pointer_cast<TPTexte>(Records::Capture(words));
  EXPECT_EQ(saved->Text, "Way out");
  EXPECT_TRUE(saved->isMeshVisible && saved->isTrigger && saved->isActive);
  EXPECT_FALSE(saved->gravity);
  EXPECT_EQ(saved->mass, 4);
}

// She came first, so her device tells where it is. Where it belongs stands in its record.
TEST_F(AuthoredElementsTest, BelongWhereTheyWereSavedWhateverALearnerSays) {
  Guest& lena = Come("lena");
  PlainWorld::LetOnlyPlay(backend.service, 42, "lena");
  auto view = Make<RoomView>(*lena.client);
  view->SetId(PlaceAs(lena, "SceneMaker/TextPrefab", "11", 1.5f));
  // The extra arguments are there because RpcCurrentPose takes one more value after the pose than
  // RpcFrozenPose does.
  const auto say = [&](const char* what, float x, const auto&... more) {
    view->Call(CallTo::EveryoneInOrderKept, what, Vector3{x, 0, 2}, Quaternion{}, One, more...);
  };
  say("RpcCurrentPose", 30, false);
  say("RpcFrozenPose", 40);
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return RuntimeMadeObject::WithId("11") && !Element("11").awaitingRecord; }));
  const auto& words = *Element("11").node().Get<QueltNetworkTransform>();
  // The expected place is read from the level itself, so it doesn't depend on what the live
  // element was told.
  const Vector3 saved = Records::PoseOf(Level().Textes[0]).Position;
  EXPECT_EQ(words.AuthoredPose().Position, saved);
  // The live place follows the current pose of 30, not the frozen pose of 40 that was sent after
  // it.
  EXPECT_EQ(words.node().position().x, 30);
  // The same call once more, now that the record has arrived. The first two were kept from before,
  // this one comes live, and neither way may move the authored pose.
  say("RpcFrozenPose", 50);
  CatchUp();
  EXPECT_EQ(words.AuthoredPose().Position, saved);
}

// Whoever may only play can't change what authors save, whatever his program sends.
TEST_F(AuthoredElementsTest, AreChangedByTheirMakersAlone) {
  Open();
  Guest& eve = Come("eve");
  RuntimeMadeObject& words = Element("11");
  // A maker's own change comes first, so the record that is compared below holds a mass of 3 and
  // not just the values of the level.
  words.Tell("RPC_Set_Object_Mass", 3.0f);
  CatchUp();
  auto view = Make<RoomView>(*eve.client);
  view->SetId(words.node().Get<NetView>()->id());
  const TPTexte forged;
  // Sends the same changes in both forms, for example RPC_SetName and play:RPC_SetName. It is run
  // twice below with nothing changed but the sender's rights, so a different outcome can only come
  // from those.
  auto send = [&] {
    for (const char* by : {"", "play:"}) {
      auto call = [&](const char* name, const auto&... args) {
        view->ForgetCalls(name);
        view->Call(CallTo::OthersKept, by + std::string(name), args...);
      };
      call("RPC_Set_Element_Props", std::string(R"({"size":9.0})"));
      call("RPC_SetName", std::string("Hers"));
      call("RPC_Set_Object_Mass", 9.0f);
      call("UpdateTextMessage", std::string("Hers"));
    }
    view->Call(CallTo::Others, "play:RPC_Photon_Props_and_spawn", std::string("Hers"), std::string(),
               std::string("Texte"), Record::Write(forged));
    // The calls travel through the room, so the checks after send() need this wait to see their
    // effect.
    CatchUp();
  };
  // Written out as text, the whole record is compared at once, including fields that no call here
  // is meant to touch.
  const std::string before = Record::Write(dynamic_cast<TPTexte&>(*Records::Capture(words)));
  PlainWorld::LetOnlyPlay(backend.service, 42, "eve");
  send();
  EXPECT_EQ(words.myName, "Hers") << "play goes on";
  EXPECT_FALSE(words.MadeByPlay());
  // The live name has become "Hers" by now, so the calls did arrive. The record must still be the
  // same, letter for letter.
  EXPECT_EQ(Record::Write(dynamic_cast<TPTexte&>(*Records::Capture(words))), before);
  PlainWorld::LetWrite(backend.service, 42, "eve");
  send();
  EXPECT_EQ(Records::Capture(words)->mass, 9) << "an author's changes arrive";
  EXPECT_EQ(words.CurrentProps(), R"({"size":9.0})");
}

// Whatever he says to them. Lists of values that calls take.
TEST_F(AuthoredElementsTest, AreSavedAsTheyWereThoughALearnerSendsEveryCall) {
  const char* const names[]{"ChangeAngle",
                            "ChangeColor",
                            "ChangeIntensity",
                            "ChangeRange",
                            "ChangeType",
                            "RPC_Animation_Command",
                            "RPC_ChangeMaterialsColors",
                            "RPC_ClearPivot",
                            "RPC_Deleted",
                            "RPC_Media_Command",
                            "RPC_Photon_Props",
                            "RPC_Photon_Props_and_spawn",
                            "RPC_SetActive",
                            "RPC_SetMeshRenderer",
                            "RPC_SetName",
                            "RPC_SetParent",
                            "RPC_SetPivot",
                            "RPC_Set_Element_Props",
                            "RPC_Set_Media_Playing",
                            "RPC_Set_Media_State",
                            "RPC_Set_Media_Time",
                            "RPC_Set_Object_Animation",
                            "RPC_Set_Object_Colliders",
                            "RPC_Set_Object_Grabbable",
                            "RPC_Set_Object_Gravity",
                            "RPC_Set_Object_Kinematic",
                            "RPC_Set_Object_Mass",
                            "RPC_Set_Object_Parent",
                            "RPC_Set_Object_Pose",
                            "RPC_Set_Object_Position_Frozen",
                            "RPC_Set_Object_Rotation_Frozen",
                            "RPC_Set_Object_Trigger",
                            "RpcCurrentPose",
                            "RpcFrozenPose",
                            "SetSpawnedFromApi",
                            "SetTypeManualy",
                            "TagObjectRPC",
                            "UpdateTextBackgroundColour",
                            "UpdateTextBackgroundShown",
                            "UpdateTextColor",
                            "UpdateTextMessage",
                            "UpdateTextSize"};
  // The calls take different arguments, so the lists range from none at all to a full pose with a
  // flag. A list that doesn't fit a call is sent all the same, and has to leave the record alone
  // too.
  const RoomList arguments[]{{},
                             {true},
                             {9.0f},
                             {int32_t{2}},
                             {std::string("#0000FF")},
                             {std::string(R"({"size":9.0})")},
                             {std::string("x"), std::string("y")},
                             {std::string("Hers"), std::string(), std::string("Texte"), Record::Write(TPTexte())},
                             {0.0f, 0.0f, 1.0f, 1.0f},
                             {Vector3{9, 9, 9}, Quaternion(), Vector3{2, 2, 2}},
                             {Vector3{9, 9, 9}, Quaternion(), Vector3{2, 2, 2}, false}};
  Open();
  Guest& eve = Meet("eve");
  PlainWorld::LetOnlyPlay(backend.service, 42, "eve");
  ASSERT_TRUE(Until([&] { return People() == 2; }));
  CatchUp();
  for (const char* id : {"11", "12", "13"}) {
    RuntimeMadeObject& thing = Element(id);
    // Taken once for an element and not for each call, so a change that one call left behind would
    // still show after the later ones.
    const std::shared_ptr<IQueltRecord> before = Records::Capture(thing);
    const auto view = Make<RoomView>(*eve.client);
    view->SetId(thing.node().Get<NetView>()->id());
    for (const std::string name : names) {
      for (const RoomList& list : arguments) {
        // Eleven lists in two forms make 22 sends for a name before the test catches up and
        // compares.
        for (const char* by : {"", "play:"}) view->Send(CallTo::Others, 0, by + name, list);
      }
      CatchUp();
      // This must stop the test and not just note a failure: were the element deleted by a call,
      // the reference to it would dangle in the next line.
      ASSERT_TRUE(RuntimeMadeObject::WithId(id)) << name;
      EXPECT_EQ(Records::Diff(*before, *Records::Capture(thing)), 0) << id << " " << name;
    }
  }
}

// It goes along with what it hangs under, and doesn't belong there, though its owner says that it hasn't moved.
TEST_F(AuthoredElementsTest, BelongWhereTheyWereWhateverALearnerHangsThemUnder) {
  Open();
  Guest& eve = Come("eve");
  RuntimeMadeObject &lamp = Element("12"), &words = Element("11");
  auto &pose = *lamp.node().Get<QueltNetworkTransform>(), &other = *words.node().Get<QueltNetworkTransform>();
  pose.MoveTo({1, 1, 1}, {}, One);
  // The parent stands elsewhere and is twice as large, so a pose that was measured against it
  // would differ from the lamp's own in both place and size.
  other.MoveTo({2, 1, 2}, {}, One * 2);
  CatchUp();
  PlainWorld::LetOnlyPlay(backend.service, 42, "eve");
  // Taken after the makers' moves and before eve hangs the lamp anywhere, so it holds the place
  // that has to survive.
  const std::shared_ptr<IQueltRecord> before = Records::Capture(lamp);
  auto view = Make<RoomView>(*eve.client);
  int said = 0;
  view->SetTaking(RoomView::Taking::RoomAnswers);
  // The listener replaces what eve's device would report about the lamp, and counts the reports.
  view->Writing.Listen(&eve, [&](RoomList& values) {
    values = {uint8_t{0}};
    ++said;
  });
  view->SetId(lamp.node().Get<NetView>()->id());
  view->Call(CallTo::Others, "play:RPC_SetParent", words.node().Get<NetView>()->id());
  CatchUp();
  view->AskForIt();
  // Being asked to give up the lamp isn't enough. Several of eve's reports have to go out while
  // she owns it, or the test would pass without them.
  ASSERT_TRUE(Until([&] { return !pose.HasAuthority() && said > 3; }));
  CatchUp();
  eve.client->Leave();
  // When the owner leaves, authority comes back to this device, which must not take the place
  // where the lamp now hangs for the one where it belongs.
  ASSERT_TRUE(Until([&] { return pose.HasAuthority(); }));
  // Moves and scales the parent while the lamp still hangs under it. The lamp goes along, and its
  // record may not.
  other.MoveTo({5, 1, 5}, {}, One * 3);
  EXPECT_EQ(lamp.node().parent(), &words.node());
  EXPECT_EQ(Records::Diff(*before, *Records::Capture(lamp)), 0);
}

// Who owns a thing says where it is. Where it belongs is what its makers say.
TEST_F(AuthoredElementsTest, StayWhereTheirMakersPutThemWhoeverCarriesThem) {
  Open();
  Guest& eve = Come("eve");
  RuntimeMadeObject& lamp = Element("12");
  auto& pose = *lamp.node().Get<QueltNetworkTransform>();
  // The makers' place, set while this device still owns the lamp. The authored pose is measured
  // against it until eve gets more rights.
  pose.MoveTo({1, 1, 1}, {}, One);
  CatchUp();
  PlainWorld::LetOnlyPlay(backend.service, 42, "eve");
  auto view = Make<RoomView>(*eve.client);
  Vector3 forged{8, 0, 8};
  view->SetTaking(RoomView::Taking::RoomAnswers);
  // The listener holds the forged place by reference, so a new value given to it later goes out
  // with the next report.
  view->Writing.Listen(&eve, [&](RoomList& values) {
    values = {uint8_t{7}, forged, Quaternion(), One};  // as a maker would put it there
  });
  view->SetId(lamp.node().Get<NetView>()->id());
  view->AskForIt();
  // Positions arrive over the network, so a place counts as reached within a hundredth, and the
  // wait ends after five seconds.
  const auto stands = [&](Vector3 place) {
    return Until([&] { return Distance(lamp.node().position(), place) < 0.01f; }, 5);
  };
  ASSERT_TRUE(stands(forged));
  // Says the same place in a second way, as a call. Neither the reports nor this call may turn it
  // into the authored one.
  view->Call(CallTo::Others, "RpcFrozenPose", forged, Quaternion(), One);
  CatchUp();
  EXPECT_EQ(pose.AuthoredPose().Position, (Vector3{1, 1, 1}));
  // The lamp is seen at 8, 0, 8 and belongs at 1, 1, 1, and it has to know that the two differ.
  EXPECT_TRUE(pose.IsDisplaced());

  PlainWorld::LetWrite(backend.service, 42, "eve");
  // The condition is never true, so this is a plain wait of 1.2 seconds, long enough for the new
  // rights to be fetched.
  Until([] { return false; }, 1.2);  // rights are asked for once a second
  forged = {5, 0, 5};
  ASSERT_TRUE(stands(forged));
  // The reports are of the same kind as before. Only the right to write makes the authored pose
  // follow them.
  EXPECT_EQ(pose.AuthoredPose().Position, forged) << "an author's changes arrive";
}

TEST_F(AuthoredElementsTest, WhatPlayCopiesAndDeletesIsNotTheMakersDoing) {
  Open();
  int placed = 0, deleting = 0;
  // Stands for whoever listens and lives to the end of the test, so both rounds are counted.
  auto ear = Make<Object>();
  RuntimeMadeObject::Placed->Listen(ear.Get(), [&](RuntimeMadeObject&) { ++placed; });
  RuntimeMadeObject::Deleting->Listen(ear.Get(), [&](RuntimeMadeObject&) { ++deleting; });
  for (bool byPlay : {true, false}) {
    Task<Ref<Node>> copying = Element("11").CloneObjectAt({7, 1, 7}, byPlay);
    ASSERT_TRUE(Until([&] {
      // The copy can be there before it knows what it is, so the wait goes on until its type is
      // filled in.
      return copying.Done() && copying.Result() && !copying.Result()->Get<RuntimeMadeObject>()->mytype.empty();
    }));
    EXPECT_EQ(copying.Result()->Get<RuntimeMadeObject>()->MadeByPlay(), byPlay);
    // Two different elements, because a deleted one is gone for the second round.
    const char* gone = byPlay ? "12" : "13";
    Element(gone).OnClickDelete(byPlay);
    ASSERT_TRUE(Until([&] { return !RuntimeMadeObject::WithId(gone); }));
    // Both deletions make the element gone, but only the one by a maker counts as removed from the
    // space.
    EXPECT_EQ(QueltRemovedObjects::WasRemoved(gone), !byPlay);
    EXPECT_TRUE(QueltRemovedObjects::IsGone(gone));
  }
  // One and not two: the round by play must raise neither event.
  EXPECT_EQ(placed, 1);
  EXPECT_EQ(deleting, 1);
}

TEST_F(AuthoredElementsTest, WhatGuestsDeleteStaysInTheSpace) {
  Open();
  Guest& eve = Come("eve");
  // The lamp hangs under the text, so deleting the text takes it along. That is why both are
  // checked below after a single call for 11.
  Element("12").SetMyParent(&Element("11").node());
  ASSERT_TRUE(Until([&] { return Element("12").HangsUnder(); }));
  // Does by hand what a guest's device sends for a deletion: first the room property, such as
  // quelt.removed.11, then the event with the number of the view. That number has to be read while
  // the element still exists.
  auto remove = [&](const char* id) {
    const int32_t view = Element(id).node().Get<NetView>()->id();
    eve.client->SetRoomProperties({{std::string("quelt.removed.") + id, true}});
    eve.client->Raise(Protocol::Deleted, RoomTable{{"photonviewid", view}});
    ASSERT_TRUE(Until([&] { return !RuntimeMadeObject::WithId(id); }));
  };
  PlainWorld::LetOnlyPlay(backend.service, 42, "eve");
  remove("11");
  for (const char* id : {"11", "12"}) {
    EXPECT_FALSE(QueltRemovedObjects::WasRemoved(id)) << id;
    EXPECT_TRUE(QueltRemovedObjects::IsGone(id)) << id;
  }
  // Element 13 was left alone so far, so it can show that the same messages do count once their
  // sender may write.
  PlainWorld::LetWrite(backend.service, 42, "eve");
  remove("13");
  EXPECT_TRUE(QueltRemovedObjects::WasRemoved("13"));
}

TEST_F(AuthoredElementsTest, WhatShinesMirrorsTheNewColourOfALamp) {
  int looks = 0;
  auto ear = Make<Object>();
  // The log is where this test sees the lighting being worked out, so it counts the lines that
  // begin with that mark.
  Log::heard().Listen(ear.Get(),
                      [&](Log::Level, std::string_view line) { looks += line.starts_with("[AutoLighting]"); });
  Open();
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  stage.Run(6);
  const int before = looks;
  // Three quiet seconds show that the lighting has settled. Without them, a line left over from
  // loading could pass for an answer to the new colour.
  stage.Run(3);
  ASSERT_EQ(looks, before);
  Element("12").Tell("ChangeColor", std::string("#FF0000"));
  EXPECT_TRUE(Until([&] { return looks > before; }));
}

TEST_F(AuthoredElementsTest, AnElementCanBeMadeAsItWas) {
  Open();
  Element("12").Tell("ChangeType", int32_t{2});
  Element("12").Tell("ChangeAngle", 45.0f);
  // The record holds the angle as text and in another measure: 45 becomes 141.37167, which is 45
  // times pi. Waiting for it also makes sure that both changes are in before the first case takes
  // its record.
  ASSERT_TRUE(Until([&] { return dynamic_cast<Lumiere&>(*Element("12").objectData).Angle == "141.37167"; }));
  // One change to an element, the single kind of difference it should count as, and the groups of
  // settings that it should name.
  struct Case {
    const char* id;
    std::function<void(RuntimeMadeObject&)> change;
    int32_t what;
    std::vector<std::string> groups;
  };
  for (const Case& one : std::initializer_list<Case>{
           {"12", [](auto& it) { it.SetPhotonName("Sun"); }, Records::Renamed, {}},
           {"12", [](auto& it) { it.Tell("RPC_Set_Object_Kinematic", false); }, Records::Physics, {}},
           {"12", [](auto& it) { it.Tell("RPC_Set_Object_Mass", 7.0f); }, Records::Physics, {}},
           {"12", [](auto& it) { it.Tell("RPC_Set_Object_Trigger", false); }, Records::Solid, {}},
           {"12", [](auto& it) { it.Tell("RPC_SetMeshRenderer", false); }, Records::Visible, {}},
           {"12", [](auto& it) { it.Tell("RPC_Set_Object_Grabbable", true); }, Records::Grab, {}},
           {"12", [](auto& it) { it.Tell("ChangeAngle", 90.0f); }, Records::Light, {}},
           {"12", [](auto& it) { it.Tell("ChangeType", int32_t{1}); }, Records::Light, {}},
           {"11", [](auto& it) { it.Tell("UpdateTextSize", 12.0f); }, Records::Text, {}},
           {"11", [](auto& it) { it.Tell("UpdateTextColor", std::string("#00FF00")); }, Records::Text, {}},
           {"11",
            [](auto& it) { it.SetElementBlob(R"({"volume":0.5,"hullSx":2.0,"zone":{}})"); },
            Records::Settings,
            {"media", "collider", "block.zone"}}}) {
    RuntimeMadeObject& element = Element(one.id);
    int heard = 0;
    auto undo = Make<Object>();
    // Counts only news about this element. One change has to announce itself once, neither
    // silently nor twice.
    RuntimeMadeObject::Changing->Listen(undo.Get(), [&](RuntimeMadeObject& changed) { heard += &changed == &element; });
    const auto before = Records::Capture(element);
    one.change(element);
    EXPECT_EQ(heard, 1) << one.what;
    auto different = [&] { return Records::Diff(*before, *Records::Capture(element)) != 0; };
    // Some changes come back through the room, so the comparison waits until the record really
    // differs.
    ASSERT_TRUE(Until(different)) << one.what;
    std::vector<std::string> groups;
    EXPECT_EQ(Records::Diff(*before, *Records::Capture(element), &groups), one.what);
    EXPECT_EQ(groups, one.groups);
    // Puts the old record back, which leaves the element as the next case expects it.
    Records::Apply(element, *before, true);
    EXPECT_TRUE(Until([&] { return !different(); })) << one.what;
  }
  // The last change of type was to 1 and was undone, so the light has to be of the kind that type
  // 2 gave it at the start, in the node as well as in the record.
  EXPECT_EQ(Element("12").node().Below<Light>()->kind, Light::Kind::Lamp);
}

TEST_F(AuthoredElementsTest, SmallDifferencesOfRecordsAreNone) {
  TPTexte saved;
  saved.Couleur = "#ff0000";
  saved.Taille = "12";
  saved.properties = R"({"volume":1.0,"zone":{"a":1,"b":2}})";
  TPTexte live = saved;
  // A comma is read as a decimal point. A move of 0.015 and a turn of 0.15 are too small to count,
  // while 0.03 and 0.3 below do, so the limits lie in between.
  live.PositionX = "0,015";
  live.RotationY = "0.15";
  live.mass = 1.0005f;
  live.Couleur = "#FF0000";
  live.Taille = "12.0004";
  // The same values with other spaces and in another order. Settings are compared by what they
  // say, not as text.
  live.properties = R"({"zone": {"b":2,"a":1}, "volume": 1.0})";
  EXPECT_EQ(Records::Diff(saved, live), Records::None);
  live.PositionX = "0.03";
  live.RotationY = "0.3";
  live.ScaleZ = "1";
  EXPECT_EQ(Records::Diff(saved, live), Records::Moved | Records::Turned);  // words may come without a size
  // A size that isn't a number can't be compared within a tolerance, and counts as a change. The
  // move and the turn from above are still there, so they are masked out.
  live.Taille = "large";
  EXPECT_EQ(Records::Diff(saved, live) & ~Records::PoseOnly, Records::Text);
}

// A small block of settings made for this test. FIELDS names the members that are read from the
// properties and written to them.
struct LookBlock {
  std::string name;
  float fog = 0;
  FIELDS(name, fog)
};
class Look final : public PlacedMarker<Look, LookBlock> {
 public:
  // Hides the text that carries the block, which is why its label is expected to be invisible
  // below.
  void OnCreate() override { QueltHiddenRecord::On(*this); }
};

TEST_F(AuthoredElementsTest, ScenesKeepWhatBelongsToNoThing) {
  // The name has to be known before the level is furnished, or the block in the properties would
  // mean nothing to the loader.
  QueltRecords::Add<Look>("testLook");
  TP level = Level();
  TPTexte kept = level.Textes[0];
  // A copy of the first text needs a number of its own, since elements are told apart by it.
  kept.randomNumber = "15";
  kept.properties = R"({"testLook":{"fog":3}})";
  level.Textes.push_back(kept);
  Enter();
  Furnish(level);
  ASSERT_EQ(QueltRecords::Saved("testLook").size(), 1u);
  EXPECT_EQ(QueltRecords::Saved("testLook")[0].record->randomNumber, "15");
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));

  auto making = QueltRecords::Create("testLook", {{"fog", 1}}, "Fog", {0, -500, 0});
  // The saved one and the new one make two, so this also waits until the saved one has become an
  // element.
  ASSERT_TRUE(Until([&] { return making.Done() && QueltRecords::All("testLook").size() == 2; }));
  RuntimeMadeObject& made = *making.Result();
  EXPECT_EQ(made.node().Get<Look>()->block().fog, 1);
  EXPECT_FALSE(made.node().Below<ElementText>()->Visible());
  QueltRecords::Rename(made, "  Mist ");
  // Blanks around a name are cut off, and a name of nothing but blanks is ignored, so "Mist"
  // stays.
  QueltRecords::Rename(made, "  ");
  EXPECT_TRUE(Until([&] { return made.node().Below<ElementText>()->label->text() == "Mist"; }));
  EXPECT_EQ(made.node().Get<Look>()->block().name, "Mist");
  // Renaming writes the name into the block and has to leave the other fields as they were.
  EXPECT_EQ(made.node().Get<Look>()->block().fog, 1);
}

}  // namespace
