// Looking at a thing closely: what one may do there, and that all is as before when it ends, however it ends.
#include "app/activity/inspect/QueltInspect.h"
#include "app/activity/inspect/QueltInspectCopy.h"
#include "app/activity/inspect/QueltInspectView.h"
#include "app/activity/screens/QueltObjectScreen.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/space/nodes/ElementText.h"
#include "engine/interface/graphics/Label.h"
#include "engine/physics/Collider.h"
#include "engine/render/Glass.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Creator;
using Look = QueltInspectView;

namespace {

// "13" is a picture of half a metre, two metres ahead.
struct InspectTest : ElementsTest {
  // Kept from the start, because the looks at a thing switch this camera off and the tests must
  // still be able to ask it.
  Ref<Camera> eye;
  void Open(const std::string& more) {
    TP level = Level();
    // What is passed in lands between the braces of "inspect", so an empty string gives a block
    // with nothing set.
    level.Documents[0].properties = R"({"inspect":{)" + more + "}}";
    Enter();
    Furnish(level);
    // The scene being loaded isn't enough: It() takes the first entry of Present(), so there has
    // to be one.
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && !QueltInspect::Present().empty(); }));
    Node& body = It().node();
    body.SetLocalPose({0, 1, 2}, {}, One);
    body.AddChild("Shape").Add<MeshRenderer>().SetMesh(Mesh::Box());
    eye = stage.Find("Eye").Get<Camera>();
    eye->node().SetLocalPose({0, 1, 0}, {}, One);
    stage.Run(0.2);
  }
  static QueltInspect& It() { return *QueltInspect::Present()[0]; }
  // Looked up at each call, since this camera belongs to the close view; call it only after
  // Begin().
  Camera& Close() { return *stage.Find("QueltInspectCamera").Get<Camera>(); }
  // Four things must be undone together: the view, the scene's own camera, the hold on walking,
  // and the quiet.
  bool AsBefore() { return !Look::IsOpen() && eye->enabled() && !QueltMoveLock::Held() && !Quiet::Now(); }
};

TEST_F(InspectTest, AllIsAsBeforeHoweverItEnds) {
  Open("");
  int seen = 0;
  QueltInspect::Inspected->Listen(Action<QueltInspect&>([&](QueltInspect&) { ++seen; }));
  const std::pair<const char*, std::function<void()>> ends[]{
      {"by its key", [&] { stage.Press(Key::Escape); }},
      {"by a script", [] { QueltInspect::CloseHere(); }},
      {"as somebody edits", [] { QueltEditPresenter::Ensure().Session().SetEditing(true); }},
      {"as the thing is deleted", [] { DestroyNow(It().node()); }}};
  for (const auto& [how, end] : ends) {
    It().Begin();
    It().Begin();  // once is enough
    stage.Run(0.6);
    ASSERT_TRUE(Look::IsOpen()) << how;
    EXPECT_FALSE(eye->enabled());
    EXPECT_TRUE(Quiet::Now());
    end();
    stage.Run(0.6);
    EXPECT_FALSE(Look::IsOpen()) << how;
    // Ends the editing that one of the rounds began, so that the next can open the view again.
    QueltEditPresenter::Ensure().Session().SetEditing(false);
    stage.Run(0.2);
    EXPECT_TRUE(AsBefore()) << how;
  }
  // Four rounds with two calls of Begin() each still count as four looks.
  EXPECT_EQ(seen, 4);
}

TEST_F(InspectTest, WhoTurnsTheViewWithTheMouseGoesOnWithThat) {
  Open("");
  stage.Add("Pointer").Add<QueltPointerMode>();
  // The cursor starts out held, so freeing it for the view and holding it again afterwards can
  // both be seen. AsBefore() doesn't cover the cursor.
  QueltPointerMode::SetFreeCursor(false);
  ASSERT_FALSE(QueltPointerMode::IsCursorFree());
  It().Begin();
  stage.Run(0.6);
  EXPECT_TRUE(QueltPointerMode::IsCursorFree());
  stage.Press(Key::Escape);
  stage.Run(0.6);
  EXPECT_TRUE(AsBefore());
  EXPECT_FALSE(QueltPointerMode::IsCursorFree());
}

TEST_F(InspectTest, OneTurnsItAsFarAsItsMakerWants) {
  Open(R"("turn":"front","zoom":false)");
  It().Begin();
  stage.Run(1);
  Look& view = *stage.Find("QueltInspectView").Get<Look>();
  // The distance at the start is the measure for the rest: unchanged while zoom is off, less than
  // half after zooming in, and back again after the reset.
  const float far = Distance(Close().node().position(), It().node().position());
  // Far more than any limit, so where the camera stops is the limit itself: 75 degrees to the side
  // for "front".
  view.Turn({10000, 0});
  view.Closer(3);
  stage.Run(1);
  EXPECT_NEAR(Close().node().rotation().ToEuler().y, 75, 0.5f);
  EXPECT_NEAR(Distance(Close().node().position(), It().node().position()), far, 0.01f);
  // Changed while the view is open, so it has to follow the new rules without being opened again.
  QueltRecords::Change(It(), [](InspectBlock& block) {
    block.turn = "around";
    block.zoom = true;
  });
  const float pitch = Close().node().rotation().ToEuler().x;
  // The 500 would tilt the view, but "around" turns sideways only, so the pitch must stay as it
  // was.
  view.Turn({10000, 500});
  view.Closer(100);
  stage.Run(1);
  EXPECT_NEAR(Close().node().rotation().ToEuler().x, pitch, 0.5f);
  EXPECT_LT(Distance(Close().node().position(), It().node().position()), far / 2);
  view.ResetView();
  stage.Run(1);
  EXPECT_NEAR(Distance(Close().node().position(), It().node().position()), far, 0.02f);
}

// What a wall hides is seen all the same: the wall is left out of the picture.
TEST_F(InspectTest, NothingStandsBetweenEyeAndThing) {
  Open("");
  It().Begin();
  stage.Run(1);
  EXPECT_LT(Close().near, 0.1f);
  // A thin wall at z 1.3, between the eye and the thing at z 2.
  stage.Add("Shelf").Add<Collider>([](Collider& wall) { wall.SetBox({0, 1, 1.3f}, {4, 4, 0.05f}); });
  stage.Run(0.3);
  const Vector3 eye = Close().node().position();
  // The near plane must lie past the wall but stop half a metre short of the thing's middle. With
  // the eye at z 0.5 the wall is 0.8 away and the thing 1.5, which leaves 0.8 to 1.0.
  EXPECT_GT(Close().near, std::abs(1.3f - eye.z));
  EXPECT_LT(Close().near, Distance(eye, It().node().position()) - 0.5f);
}

// A chair is as near to the eye as the thing itself, so no depth parts them.
TEST_F(InspectTest, WhatStandsBeforeAThingIsLeftOutOfThatViewAlone) {
  Open("");
  const auto put = [&](const char* name, Vector3 at) -> Node& {
    Node& chair = stage.Add(name);
    chair.SetLocalPose(at, {}, One * 0.4f);
    chair.Add<MeshRenderer>([](MeshRenderer& made) {
      made.SetMesh(Mesh::Box());
      made.SetMaterial(Make<Material>(Shader::Lit()));
    });
    return chair;
  };
  // The chair stands 0.6 before the thing and almost in line with it. The stool is at the same
  // depth as the thing but well to the side, so it hides nothing.
  const Node &before = put("Chair", {0.2f, 1, 1.4f}), &beside = put("Stool", {1.2f, 1, 2});
  It().Begin();
  ASSERT_TRUE(Until([&] { return Glass::HasFaded(before, &Close()); }, 5));
  // Fading belongs to one camera: the scene's own eye still sees the chair whole.
  EXPECT_FALSE(Glass::HasFaded(beside, &Close()) || Glass::HasFaded(before, eye.Get()));
  Look::Close(true);
  stage.Run(0.1);
  EXPECT_FALSE(Glass::HasFaded(before, eye.Get()));
}

TEST_F(InspectTest, AThingThatIsUsedByItsPromptIsLookedAtByAClick) {
  Open("");
  EXPECT_FALSE(It().OpensByPress());
  // The "control" record gives the thing a prompt of its own, so looking at it has to move to a
  // click.
  QueltRecords::Write(It().element(), "control", Json::object());
  stage.Run(0.1);
  EXPECT_TRUE(It().OpensByPress());
  QueltRecords::Change(It(), [](InspectBlock& block) { block.turn = "sideways"; });
  // Changes another field on purpose: the record is written again as a whole, and the unknown word
  // must come through.
  QueltRecords::Change(It(), [](InspectBlock& block) { block.hand = "real"; });
  EXPECT_EQ(It().block().turn, "sideways") << "words of a later version are kept";
}

TEST_F(InspectTest, ScriptsOpenItAndHearOfIt) {
  Open("");
  TestPage page;
  Variable& looked = page.Add("looked");
  // The first script only listens and the second opens the view, so the variable turns 1 only if
  // opening by script is announced like any other.
  page.Run({Script("trigger_inspected", {{"object", "13"}},
                   {Block("variables_set_variable", {{"variable", "looked"}, {"value", 1}})}),
            AtStart({Block("inspect_open", {{"object", "13"}, {"audience", "All users connected"}})})});
  EXPECT_TRUE(Until([&] { return Look::IsOpen() && looked.Float() == 1; }));
  page.Run({AtStart({Block("inspect_close", {{"audience", "All users connected"}})})});
  EXPECT_TRUE(Until([] { return !Look::IsOpen(); }));
}

// Bases are built in the order written and taken down in reverse, so the headset is there before
// the scene and outlasts it.
struct InspectInHeadsetTest : OrderedHeadset, InspectTest {
  using Copy = QueltInspectCopy;
  // The scene comes first, then the device, then the session, which provides the rig that Grip()
  // and the tests rely on.
  void Wear() {
    Open("");
    stage.Add("Device").Add<DeviceManager>();
    Headset::SetDevice(&headset);
    QueltXRSession::Ensure();
    stage.Run(0.3);
  }
  void Grip(Vector3 at, float amount) {
    // The hand's position is told in the space of the rig, so a place in the world is first turned
    // back through the rig's offset.
    headset.hand(Hand::Right).position = QueltXRRig::Current->Origin()->offset->world().Inverse().Point(at);
    // The hand arrives before its grip changes, so that it closes on what is at that place.
    stage.Run(0.1);
    headset.hand(Hand::Right).grip = amount;
    stage.Run(0.4);
  }
};

TEST_F(InspectInHeadsetTest, ACopyComesLiesInTheHandAndFliesBack) {
  Wear();
  It().Begin();
  stage.Run(1);
  ASSERT_TRUE(Copy::Active());
  EXPECT_FALSE(Look::IsOpen());
  EXPECT_LT(Distance(Copy::Current()->node().position(), QueltXRRig::Current->Head()->node().position()), 1);
  const Vector3 thing = It().node().position();
  // Begin() isn't called again for the second grip: taking hold of the thing itself has to bring
  // out a copy.
  const std::pair<const char*, Vector3> grips[]{{"the copy", Copy::Current()->node().position()},
                                                {"the thing itself", thing}};
  for (const auto& [what, at] : grips) {
    Grip(at, 1);
    ASSERT_TRUE(Copy::Active()) << what;
    EXPECT_EQ(Copy::Current()->phase(), Copy::Phase::Held) << what;
    // The grip stays closed while the hand rises half a metre, so the copy must come along.
    Grip(at + Up * 0.5f, 1);
    EXPECT_LT(Distance(Copy::Current()->node().position(), at + Up * 0.5f), 0.3f) << what;
    Grip(at, 0);
    stage.Run(1);
    EXPECT_FALSE(Copy::Active()) << what;
    EXPECT_EQ(QueltXRRig::Current->Holds(Hand::Right), nullptr) << what;
  }
  // Only the copy was carried about; the thing never left its place.
  EXPECT_EQ(It().node().position(), thing);
  // The thing is deleted while its copy is held, and the copy must go with it.
  Grip(thing, 1);
  DestroyNow(It().node());
  stage.Run(0.1);
  EXPECT_FALSE(Copy::Active());
}

TEST_F(InspectInHeadsetTest, WhatIsWrittenOnItIsReadInTheHand) {
  Wear();
  ElementText::Build(It().node()).SetText("Take with food");
  // Writing the record is what gives the thing its screen, which takes a moment to appear before
  // it can be fetched.
  QueltRecords::Write(It().element(), QueltObjectScreen::Kind, Json::object());
  stage.Run(0.1);
  QueltObjectScreen* sign = It().node().Get<QueltObjectScreen>();
  ASSERT_TRUE(sign);
  sign->ShowText("Poison");
  stage.Run(1);
  It().Begin();
  stage.Run(1);
  ASSERT_TRUE(Copy::Active());
  std::set<std::string> words;
  // Both kinds of writing are looked for among the labels of the copy, not of the thing, so each
  // must have been carried over.
  for (const ::Label* label : Copy::Current()->node().AllBelow<::Label>(false)) words.insert(label->text());
  EXPECT_TRUE(words.contains("Take with food") && words.contains("Poison")) << words.size();
}

}  // namespace
