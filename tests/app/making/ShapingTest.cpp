// What several selected things have in common, how they behave, and what players may do with them.
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/editing/EditTransformWriter.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/inspector/EnvEditor.h"
#include "app/making/inspector/HullHandles.h"
#include "app/making/inspector/HullOutline.h"
#include "app/making/inspector/QueltObjectParts.h"
#include "app/making/inspector/SkyChoice.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "app/space/nodes/EditBounds.h"
#include "app/space/physics/QueltHull.h"
#include "app/space/surroundings/QueltSurround.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/physics/Body.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/ElementsTest.h"

using namespace Quelt::Creator;
using Quelt::Editing::EditPose, Quelt::Editing::EditSession, Quelt::Editing::EditTransformWriter;
using Quelt::UI::QueltLoc;

namespace {

// Two pictures, words and a lamp; the pictures are selected.
struct ShapingTest : ElementsTest {
  // The things with the ids 13 and 15, set by Open. They are plain pointers, so after a thing was
  // removed and brought back, tests look it up by its id instead.
  RuntimeMadeObject *first = nullptr, *second = nullptr;
  EditSession& Session() { return QueltEditPresenter::Ensure().Session(); }
  // Has to run first in a test. Both texts are properties as JSON, for the first and the second
  // picture. It ends with editing on and both selected, first and then second, so the second is
  // the one selected last.
  void Open(const char* one = "", const char* other = "") {
    TP level = Level();
    level.Documents[0].properties = one;
    // The copy differs from the first in its id, its x and its properties; whatever else the tests
    // compare is equal in both.
    TPDocument copy = level.Documents[0];
    copy.randomNumber = "15";
    copy.PositionX = "6";
    copy.properties = other;
    level.Documents.push_back(copy);
    Enter();
    Furnish(level);
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    first = RuntimeMadeObject::WithId("13");
    second = RuntimeMadeObject::WithId("15");
    for (RuntimeMadeObject* one : {first, second})
      one->node().Below<SpriteRenderer>()->SetSprite(Make<Sprite>(Make<Texture>(100, 100)));
    Session().SetEditing(true);
    for (RuntimeMadeObject* one : {first, second}) {
      Session().ToggleSelect(one->node().Get<QueltEditTarget>(), Clock::RealTime());
      // Being selected is not enough to change a thing: each must also be writable before a test
      // goes on.
      ASSERT_TRUE(Until([&] { return one->node().Get<QueltEditTarget>()->CanWrite(); }, 3));
    }
    stage.Run(0.5);
  }
  void Page(const char* id) {
    QueltInspectorTabs::Open(id);
    stage.Run(0.3);
  }
  void Type(const std::string& row, const char* text) {
    TextField& field = *stage.Find(row).Below<TextField>();
    // A click needs the field in sight, and rows further down may be outside the scrolled part.
    Quelt::UI::QueltTabKey::ScrollIntoView(field.node().Get<Box>(), 20);
    stage.Run(0.3);
    stage.Click(field.node());
    // What is typed then replaces the old text instead of being added to it, and Enter hands it
    // over.
    field.SelectAll();
    stage.Type(text);
    stage.Press(Key::Enter);
    stage.Run(0.5);
  }
  void Undo() {
    // A second passes before one step is taken back, so callers needn't wait before it. They do
    // have to wait for the result afterwards.
    stage.Run(1);
    QueltEditPresenter::Ensure().UndoOnce();
  }
};

TEST_F(ShapingTest, WhereSelectedThingsDifferTheRowSaysSoAndSetsThemAllAsOneStep) {
  Open(R"({"reach":10})", R"({"reach":5})");
  Page("look");
  Slider& reach = *stage.Find("lookContainer/look.reach").Below<Slider>();
  const std::string varies = QueltLoc::Get("inspector.varies");
  // Finds the label afresh at each call, in the last child of the row that holds the slider.
  const auto said = [&] { return reach.node().parent()->children().back()->Below<Label>()->text(); };
  EXPECT_EQ(said(), varies);
  // Leaves the page and comes back. The slider found before is used again below, so it must still
  // be the one in the row.
  Page("collider");
  Page("look");
  EXPECT_EQ(stage.Shown("lookContainer/Many").Get<Label>()->text(), QueltLoc::Get("inspector.many", {2}));
  // Three values in quick succession, 0.15 seconds apart, count as one change: a single Undo below
  // leads back to before the first of them.
  for (float metres : {6.0f, 7.0f, 8.0f}) {
    reach.SetValue(metres);
    stage.Run(0.15);
  }
  EXPECT_NE(said(), varies);
  const auto both = [&](float one, float other) {
    return Until([&] { return first->Props().reach == one && second->Props().reach == other; }, 3);
  };
  EXPECT_TRUE(both(8, 8));
  Undo();
  // Each gets its own old value back, 10 and 5, not one value for both.
  EXPECT_TRUE(both(10, 5));

  DropDown& frame = *stage.Find("lookContainer/look.frame").Below<DropDown>();
  // Changes the first alone and not through the row, which must notice by itself that the two now
  // differ.
  QueltObjectParts::Props(*first, [](auto& props) { props.frame = "1:1"; });
  EXPECT_TRUE(Until([&] { return frame.caption->text() == varies; }, 3));
  frame.SetValue(0);  // what the second has already
  EXPECT_TRUE(Until([&] { return first->Props().frame.empty(); }, 3));
}

TEST_F(ShapingTest, WhoStopsWhilePullingASliderStillUndoesItAtOnce) {
  Open(R"({"reach":10})", R"({"reach":10})");
  Page("look");
  Slider& reach = *stage.Find("lookContainer/look.reach").Below<Slider>();
  const Vector2 middle = stage.Reach(reach.node());
  stage.MoveMouse(middle);
  stage.HoldMouse(true);
  // The distances count from the middle, so the mouse goes right, further right and then back. It
  // rests 1.5 seconds at each place, and however long that takes, it is one pull until the button
  // is let go.
  for (float way : {20.0f, 40.0f, 10.0f}) {
    stage.MoveMouse(middle + Vector2{way, 0});
    stage.Run(1.5);
  }
  // Read before the button is released, because exactly this value must end up in both things.
  const float left = reach.value();
  stage.HoldMouse(false);
  EXPECT_TRUE(Until([&] { return first->Props().reach == left && second->Props().reach == left; }, 3));
  // One step leads back to 10, past everything the slider showed during the pull.
  Undo();
  EXPECT_TRUE(Until([&] { return first->Props().reach == 10 && second->Props().reach == 10; }, 3));
}

TEST_F(ShapingTest, ATypedPlaceCountsForAllThatIsSelected) {
  Open();
  Page("place");
  const auto x = [](const RuntimeMadeObject* one) { return one->node().position().x; };
  TextField& field = *stage.Find("PositionController/Fields/X").Below<TextField>();
  // The two stand at x 4 and x 6, so the field for X stays empty, while Y is the same for both and
  // is shown.
  EXPECT_EQ(field.text(), "");
  EXPECT_NE(stage.Find("PositionController/Fields/Y").Below<TextField>()->text(), "");
  // A decimal comma is understood, so this is 2.5 and not 25 or 2.
  Type("PositionController/Fields/X", "2,5");
  EXPECT_FLOAT_EQ(x(first), 2.5f);
  EXPECT_FLOAT_EQ(x(second), 2.5f);
  Undo();
  stage.Run(0.5);
  // Back to two different places, though one typed number had moved both to the same one.
  EXPECT_FLOAT_EQ(x(first), 4);
  EXPECT_FLOAT_EQ(x(second), 6);
}

TEST_F(ShapingTest, WhatFallsHasAWeight) {
  Open();
  const ObjectRole& body = *QueltObjectRoles::Find("body");
  for (RuntimeMadeObject* one : {first, second}) body.make(*one, {});
  // True only when both things are as asked, so one that lags behind or was left out makes it
  // fail.
  const auto falls = [&](bool yes) {
    return Until(
        [&] {
          return first->node().Get<NetworkGrabbing>()->gravityStatus == yes &&
                 second->node().Get<NetworkGrabbing>()->gravityStatus == yes;
        },
        3);
  };
  ASSERT_TRUE(Until([&] { return !first->isKinematic && !second->isKinematic && !second->isTrigger; }, 3));
  ASSERT_TRUE(falls(true));
  stage.Run(0.5);
  Page("body");
  const auto mass = [](const RuntimeMadeObject* one) { return one->node().Get<Body>()->mass(); };
  struct Case {
    const char* typed;
    float kilograms;
  };
  // The order matters. A 0 is raised to 0.01 and 250000 is cut to 100'000; the lone minus sign is
  // no number and leaves the 100'000 of the case before it.
  for (const Case& it : {Case{"2,5", 2.5f}, {"0", 0.01f}, {"250000", 100'000}, {"-", 100'000}}) {
    Type("bodyContainer/Mass", it.typed);
    EXPECT_TRUE(Until([&] { return mass(first) == it.kilograms && mass(second) == it.kilograms; }, 3)) << it.typed;
  }

  // The room takes the others away from what begins to fall.
  const auto press = [&](const char* name) {
    Quelt::UI::QueltTabKey::ScrollIntoView(stage.Find(name).Get<Box>(), 20);
    stage.Run(0.3);
    stage.Click(std::string(name) + "/Switch");
    stage.Run(1);
  };
  press("Gravity");
  EXPECT_TRUE(falls(false));
  press("Kinematic");
  EXPECT_TRUE(Until([&] { return first->isKinematic && second->isKinematic; }, 3));
  // Falling and being kinematic exclude each other: switching gravity on must switch the other
  // off, in the things and on its switch.
  press("Gravity");
  EXPECT_TRUE(falls(true));
  EXPECT_FALSE(first->isKinematic || second->isKinematic || first->isTrigger);
  EXPECT_TRUE(Until([&] { return !stage.Find("Kinematic/Switch").Get<Toggle>()->isOn(); }, 3));
  EXPECT_EQ(mass(first), 100'000) << "each keeps what wasn't changed";
  // Switching gravity on changed two settings, but it was one step: a single Undo stops the fall
  // and makes both kinematic again.
  Undo();
  EXPECT_TRUE(falls(false));
  EXPECT_TRUE(Until([&] { return first->isKinematic && second->isKinematic; }, 3));
  // Without the role the second goes back to a mass of 1 and to being kinematic; the typed 100'000
  // doesn't stay with it.
  body.remove(*second);
  EXPECT_TRUE(Until([&] { return mass(second) == 1 && second->isKinematic; }, 3));
  EXPECT_FALSE(QueltObjectRoles::Has(body, *second));
}

TEST_F(ShapingTest, EachKindOfThingIsOfferedWhatSuitsIt) {
  Open();
  struct Case {
    // Whether the role may be given to the thing at all, and whether the thing has it already
    // without anybody giving it.
    const char *id, *part;
    bool fits, has;
  };
  // The two answers are separate: 12 may be locked but isn't, while the picture 13 comes with a
  // body from the start.
  for (const Case& it : {Case{"12", "pickup", false, false},
                         {"12", "body", false, false},
                         {"12", "locked", true, false},
                         {"11", "body", false, false},
                         {"13", "body", true, true},
                         {"13", "facing", false, false},
                         {"13", "playButtons", false, false},
                         {"13", "spawn", false, false}}) {
    const ObjectRole& role = *QueltObjectRoles::Find(it.part);
    const RuntimeMadeObject& thing = *RuntimeMadeObject::WithId(it.id);
    EXPECT_EQ(role.can(thing), it.fits) << it.part << " of " << it.id;
    EXPECT_EQ(QueltObjectRoles::Has(role, thing), it.has) << it.part << " of " << it.id;
  }
}

TEST_F(ShapingTest, AThingComesHomeAWhileAfterAPlayerLetsGoOfIt) {
  Open();
  // Open has selected both pictures; this narrows the selection to the first, so the rows below
  // change only that one.
  Session().Select(first->node().Get<QueltEditTarget>(), Clock::RealTime());
  const ObjectRole& pickup = *QueltObjectRoles::Find("pickup");
  if (!QueltObjectRoles::Has(pickup, *first)) pickup.make(*first, {});
  ASSERT_TRUE(Until([&] { return QueltObjectRoles::Has(pickup, *first); }, 3));
  stage.Run(0.5);
  Page("pickup");
  // The row for the seconds is hidden until a thing is told to come back. The choice made next
  // sets 3 seconds, and only then can other numbers be typed.
  EXPECT_FALSE(stage.Find("pickupContainer/pickup.after").shown());
  stage.Find("pickupContainer/pickup.letGo").Below<DropDown>()->SetValue(2);
  ASSERT_TRUE(Until([&] { return first->Props().returnAfter == 3; }, 3));
  struct Case {
    const char* typed;
    float seconds;
  };
  // The range is 0 to 3600, so 9999 and -4 end at its borders. The 2.5 has to come last, because
  // the carrying below is timed by it.
  for (const Case& it : {Case{"9999", 3600}, {"-4", 0}, {"2,5", 2.5f}}) {
    Type("pickupContainer/pickup.after", it.typed);
    EXPECT_TRUE(Until([&] { return first->Props().returnAfter == it.seconds; }, 3)) << it.typed;
  }
  // What follows is play and no longer editing, so the editing ends before the thing is taken.
  Session().SetEditing(false);
  stage.Run(0.5);
  auto& pose = *first->node().Get<QueltNetworkTransform>();
  const Vector3 home = first->node().position();
  const auto carry = [&] {
    pose.SetHeld(true);
    ASSERT_TRUE(Until([&] { return pose.IsHeld(); }, 3));
    pose.MarkDisplaced();
    // Measured from home and not from where it is now, so carrying it twice leaves it one metre
    // away and not two.
    first->node().SetPosition(home + Right);
    stage.Run(0.2);
    pose.SetHeld(false);
    // 1.5 seconds are less than the 2.5 set above, so it must still lie where it was left.
    stage.Run(1.5);
    EXPECT_FLOAT_EQ(first->node().position().x, home.x + 1);
  };
  carry();
  carry();  // taken again in time: it counts from the last one
  // Now 3 seconds have passed since it was last let go, more than 2.5. Had the first time counted,
  // it would already have gone home during the second carrying, where the check inside carry would
  // fail.
  stage.Run(1.5);
  EXPECT_FLOAT_EQ(first->node().position().x, home.x);
  EXPECT_FALSE(pose.IsDisplaced());

  pickup.remove(*first);
  // Taking the role away also clears the time, which goes to -1 and not to 0, since 0 was a valid
  // choice above.
  EXPECT_TRUE(Until([&] { return first->Props().returnAfter == -1; }, 3));
  EXPECT_TRUE(Until([&] { return !first->node().Get<ApiObjectGrabbable>()->isGrabbable; }, 3));
}

// A script has moved it, and may go on to do so.
TEST_F(ShapingTest, WhatIsTypedForAThingThatPlayMovesIsAllThatIsKept) {
  Open();
  Session().Select(first->node().Get<QueltEditTarget>(), Clock::RealTime());
  Page("place");
  // The pose that is kept for the thing, as opposed to the one its node has in the room at the
  // moment.
  const auto authored = [&] { return QueltObjectRecord::AuthoredPose(*first); };
  const EditPose home = authored();
  // From here on the two poses may differ: the node is moved and turned, and the kept pose has to
  // stay as it was.
  first->node().Get<QueltNetworkTransform>()->MarkDisplaced();
  const EditPose moved{home.Position + Vector3{2, 1, 3}, Quaternion::Euler({0, 90, 0}) * home.Rotation, home.Scale};
  moved.PutOn(first->node());
  stage.Run(0.5);

  Type("ScaleController/Fields/Y", "3");
  EditPose next = home;
  // The typed height sets one factor for all three axes: a height of 1.5 would give 3 / 1.5 = 2
  // and double the width and depth too.
  next.Scale = home.Scale * (3 / home.Scale.y);  // it keeps its proportions
  EXPECT_EQ(authored(), next);
  Type("PositionController/Fields/X", "7");
  // Only the typed axis enters the kept pose; y and z stay those of home and don't take over where
  // play has put the thing.
  next.Position.x = 7;
  EXPECT_EQ(authored(), next);
  // In the room the thing goes to x 7 but keeps the height, depth and turn that play gave it.
  EXPECT_LT(Distance(first->node().position(), {7, moved.Position.y, moved.Position.z}), 0.01f);
  EXPECT_LT(Angle(first->node().rotation(), moved.Rotation), 0.2f);
  EXPECT_EQ(first->node().localScale().y, 3);
  // Two values were typed, the scale and the place, so two steps lead back to the kept pose of the
  // beginning.
  for (int i = 0; i < 2; ++i) Undo();
  EXPECT_LT(Distance(authored().Position, home.Position), 0.01f);
  EXPECT_EQ(authored().Scale, home.Scale);

  // Whoever only takes it into their hand and lets it go changes nothing for good.
  const EditPose before = authored();
  first->node().Get<QueltNetworkTransform>()->MarkDisplaced();
  moved.PutOn(first->node());
  EditTransformWriter hand;
  // Begin and End without a movement between them must not write the displaced pose as the kept
  // one.
  hand.Begin(first->node().Get<QueltEditTarget>());
  hand.End();
  EXPECT_EQ(authored(), before);
}

// The camera circles what is selected, and goes back when that is let go.
TEST_F(ShapingTest, OneLooksAtAThingFromAllSides) {
  Open();
  Node& person = stage.Add("Somebody");
  // The program may have brought a camera of its own; another is added only if there is none.
  if (!CameraOrbit::Current()) stage.Add("Eye").Add<CameraOrbit>();
  CameraOrbit& camera = *CameraOrbit::Current();
  // Target, distance and layers get known values here, so that the end of the test can tell
  // whether all three were put back.
  camera.target = person;
  camera.maxDistance = 2;
  camera.collisionLayers = 5;
  EnvEditor::Toggle();
  EXPECT_TRUE(EnvEditor::IsOn());
  // Both pictures are selected, and the camera turns to the one selected last.
  EXPECT_EQ(camera.target.Get(), &second->node());
  EXPECT_EQ(camera.maxDistance, EnvEditor::Farthest);
  EXPECT_EQ(camera.collisionLayers, 0u);
  // Letting go of the selection must end the mode by itself, without a second Toggle.
  Session().Deselect();
  stage.Run(0.1);
  EXPECT_FALSE(EnvEditor::IsOn());
  EXPECT_EQ(camera.target.Get(), &person);
  EXPECT_EQ(camera.maxDistance, 2);
  EXPECT_EQ(camera.collisionLayers, 5u);
}

// ---- the sky

TEST_F(ShapingTest, AnotherSkyTakesThePlaceOfTheFirstAndCanBeTakenBack) {
  Open();
  // Holds on to the material that was there before, to compare against it while a picture is the
  // sky and again after the last Undo.
  const Own<Material> own = Environment::Now().sky;
  // Selects this one alone before it opens the page, so the choice doesn't reach the other
  // picture.
  const auto choose = [&](RuntimeMadeObject* one, int mode) {
    Session().Select(one->node().Get<QueltEditTarget>(), Clock::RealTime());
    stage.Run(0.5);
    Page("look");
    stage.Find("lookContainer/look.mode").Below<DropDown>()->SetValue(mode);
  };
  // The id of the thing that is the sky, or an empty text when none is. Comparing ids works even
  // after the thing was removed and made again.
  const auto sky = [] { return QueltSurround::Sky() ? QueltSurround::Sky()->element()->objectApiID : ""; };
  choose(first, 2);
  ASSERT_TRUE(Until([&] { return sky() == "13"; }, 3));
  EXPECT_NE(Environment::Now().sky, own);
  stage.Run(1);
  choose(second, 2);
  // The new sky doesn't just cover the old one: the thing 13 is gone from the room as well.
  ASSERT_TRUE(Until([&] { return sky() == "15" && !RuntimeMadeObject::WithId("13"); }, 3));
  Undo();
  // One step has to make 13 again and turn 15 back into a flat picture, so it gets more time than
  // the other waits.
  ASSERT_TRUE(Until([&] { return sky() == "13"; }, 8)) << sky();
  EXPECT_TRUE(second->Props().IsFlat());
  Undo();
  ASSERT_TRUE(Until([&] { return sky().empty(); }, 5));
  EXPECT_EQ(Environment::Now().sky, own);
}

TEST_F(ShapingTest, ASkyThatIsPlacedTakesThePlaceOfTheOldOne) {
  Open(R"({"mode":"sky"})");
  ASSERT_TRUE(Until([&] { return QueltSurround::Sky() && QueltSurround::Sky()->element() == first; }, 3));
  // Placing goes on over several frames, so the result may be read only once the task is done.
  const Task<Ref<RuntimeMadeObject>> placing = maker->PlaceNew(QueltObjectRecord::ForCopy(*first, {0, 1, 0}));
  ASSERT_TRUE(Until([&] { return placing.Done(); }, 5));
  const RuntimeMadeObject* made = placing.Result().Get();
  ASSERT_TRUE(Until([&] { return !RuntimeMadeObject::WithId("13"); }, 5));
  EXPECT_TRUE(Until([&] { return QueltSurround::Sky() && QueltSurround::Sky()->element() == made; }, 3));
  stage.Run(1);
  // Placing the copy and losing the old sky lie within the last two steps, so after both 13 must
  // be there again.
  for (int step = 0; step < 2; ++step) {
    Undo();
    stage.Run(0.5);
  }
  EXPECT_TRUE(Until([&] { return RuntimeMadeObject::WithId("13"); }, 8));
}

// Each device comes to the same, and none takes anything away.
TEST_F(ShapingTest, OfTwoSavedSkiesTheSameOneCountsForEverybody) {
  Open(R"({"mode":"sky"})", R"({"mode":"sky","turn":-90})");
  ASSERT_TRUE(Until([&] { return QueltSurround::Sky(); }, 3));
  // Both are saved as a sky, and the second counts. The first stays in the room, as the check for
  // 13 below shows, ready to take over.
  EXPECT_EQ(QueltSurround::Sky()->element(), second);
  // A turn of -90 is given to the material as the same angle between 0 and 360: -90 + 360 = 270.
  EXPECT_EQ(QueltSurround::Sky()->Paint()->GetFloat("_Rotation"), 270);
  EXPECT_TRUE(RuntimeMadeObject::WithId("13"));
  second->Tell("RPC_SetMeshRenderer", false);
  EXPECT_TRUE(Until([&] { return QueltSurround::Sky() && QueltSurround::Sky()->element() == first; }, 3));
}

TEST_F(ShapingTest, TheToolForTheSkyFollowsItsPictureAlsoWhenThatIsGone) {
  Open(R"({"mode":"sky"})");
  ASSERT_TRUE(Until([&] { return QueltSurround::Sky(); }, 3));
  QueltEditRail::OpenTool("atmosphere");
  stage.Run(0.5);
  // Looks the button up at each call, so the second check sees the tool as it is after the picture
  // has gone.
  const auto offersToRemoveIt = [this] { return stage.Find("look.sky.pictureRemove").shown(); };
  EXPECT_TRUE(offersToRemoveIt());
  SkyChoice::TakeDown();
  ASSERT_TRUE(Until([&] { return !QueltSurround::Sky(); }, 3));
  // The sky is gone already; this gives the open tool a moment to follow, without being opened
  // again.
  stage.Run(0.3);
  EXPECT_FALSE(offersToRemoveIt());
}

TEST_F(ShapingTest, APanoramaIsAroundItsPlaceAndItsPictureGone) {
  Open();
  const Vector3 scale = first->node().localScale();
  // Passes the first alone, although both pictures are selected, and only that one is looked at
  // below.
  SkyChoice::Show({first}, "sphere");
  ASSERT_TRUE(Until([&] { return first->node().Find("QueltPanorama"); }, 3));
  const auto seen = EditBounds::TryMeasureWorld(first->node());
  // There may be nothing to measure, and the size is read only after this check.
  ASSERT_TRUE(seen);
  EXPECT_NEAR(seen->size().y, 1, 0.1f) << "as large as one from the toolbox";
  // The flat picture is switched off but not taken away, which is how Undo can simply show it
  // again.
  EXPECT_FALSE(first->node().Below<SpriteRenderer>()->ActiveAndEnabled());
  Undo();
  EXPECT_TRUE(Until([&] { return !first->node().Find("QueltPanorama"); }, 3));
  EXPECT_TRUE(first->node().Below<SpriteRenderer>()->ActiveAndEnabled());
  // Compared exactly: going to the panorama and back must not leave a slightly different scale
  // behind.
  EXPECT_EQ(first->node().localScale(), scale);
}

TEST_F(ShapingTest, SelectedPicturesBecomePanoramasTogether) {
  Open();
  Page("look");
  stage.Find("lookContainer/look.mode").Below<DropDown>()->SetValue(1);
  const auto both = [&](bool around) {
    return Until([&] { return first->Props().IsSphere() == around && second->Props().IsSphere() == around; }, 3);
  };
  EXPECT_TRUE(both(true));
  // Becoming a panorama must not drop the things from the selection, or the next change would miss
  // them.
  EXPECT_EQ(Session().SelectionCount(), 2u);
  // A single step covers both pictures, since one choice changed them together.
  Undo();
  EXPECT_TRUE(both(false));
}

TEST_F(ShapingTest, RowsAreStillUsedInTheFrameInWhichTheirThingsGo) {
  Open();
  Page("place");
  // Found while both things exist and pressed right after the second is destroyed, with no frame
  // between in which the page could be rebuilt.
  Button& reset = *stage.Find("PositionController/Head/Reset").Get<Button>();
  DestroyNow(second->node());
  reset.Press();
  stage.Run(0.5);
  Page("look");
  DropDown& mode = *stage.Find("lookContainer/look.mode").Below<DropDown>();
  Slider& reach = *stage.Find("lookContainer/look.reach").Below<Slider>();
  // Now the last selected thing goes too, and the slider and the list are used in the same frame,
  // when nothing is left for them to change.
  DestroyNow(first->node());
  reach.SetValue(7);
  mode.SetValue(1);
  stage.Run(0.5);
  // After a few frames the selection must have let go of both destroyed things.
  EXPECT_EQ(Session().SelectionCount(), 0u);
}

TEST_F(ShapingTest, ASkyShowsThePictureThatComesWhileSomebodyTurnsIt) {
  Open(R"({"mode":"sky"})");
  // Checks that there is a sky at all first, since the paint can't be asked without one.
  const auto sharp = [](float levels) {
    return QueltSurround::Sky() && QueltSurround::Sky()->Paint()->GetFloat("_Levels") == levels;
  };
  // The picture from Open is 100 by 100. Seven levels fit halving it down to one pixel: 100, 50,
  // 25, 12, 6, 3, 1.
  ASSERT_TRUE(Until([&] { return sharp(7); }, 3));
  first->node().Below<SpriteRenderer>()->SetSprite(Make<Sprite>(Make<Texture>(1000, 500)));
  // The turn comes straight after the larger picture, with no frame between. The picture must not
  // get lost over it: its longer side of 1000 takes 10 levels by the same halving.
  QueltElementTraits::Apply(first->node(), R"({"mode":"sky","turn":20})");
  EXPECT_TRUE(Until([&] { return sharp(10); }, 3));
}

// ---- shapes

TEST(HullHandles, PullOneSideOrBoth) {
  using Handles = HullHandles;
  // Each case starts from a shape of size 1 around the middle, so the expected numbers show the
  // change directly.
  const Handles::Shape box{{0, 0, 0}, One};
  struct Case {
    const char* kind;
    int axis;
    float side, metres;
    bool both;
    Vector3 scale, centre, size;
  };
  // The least size is meant in metres in the world, and the case that uses it has a scale of 2, so
  // in the shape's own measure it is half of that.
  const float least = Handles::Least / 2;
  // Pulling 1 metre at scale 2 adds 0.5 to the size. With one side the centre moves by half of it,
  // 0.25, so the opposite side stays put; with both, the size grows by twice 0.5 and the centre
  // stays. For spheres, and across a capsule, the pull changes the radius: 0.5 makes the width 2.
  // Pushing in by 9 stops at the least size.
  for (const Case& it : {Case{"box", 0, 1, 1, false, One * 2, {0.25f, 0, 0}, {1.5f, 1, 1}},
                         {"box", 0, 1, 1, true, One * 2, {0, 0, 0}, {2, 1, 1}},
                         {"ramp", 2, -1, 1, false, One, {0, 0, -0.5f}, {1, 1, 2}},
                         {"box", 1, 1, -9, false, One * 2, {0, (least - 1) / 2, 0}, {1, least, 1}},
                         {"sphere", 1, -1, 0.5f, false, One, {0, 0, 0}, {2, 2, 2}},
                         {"sphere", 0, 1, -9, false, One, {0, 0, 0}, One * (2 * Handles::LeastRadius)},
                         {"capsule", 2, 1, 0.5f, false, One, {0, 0, 0}, {2, 1, 2}},
                         {"capsule", 1, 1, 1, false, One, {0, 0.5f, 0}, {1, 2, 1}}}) {
    const Handles::Shape now = Handles::Resized(it.scale, it.kind, {{}, {}, it.axis, it.side}, box, it.metres, it.both);
    EXPECT_LT((now.centre - it.centre).Length(), 1e-4f) << it.kind << it.axis;
    EXPECT_LT((now.size - it.size).Length(), 1e-4f) << it.kind << it.axis;
  }
}

TEST(HullLines, ShowWhereFacesMeet) {
  const Mesh& cube = *Mesh::Box();
  std::vector<HullLines::Face> faces;
  for (size_t i = 0; i < cube.indices.size(); i += 3)
    faces.push_back({cube.indices[i], cube.indices[i + 1], cube.indices[i + 2]});
  const auto count = [&](std::span<const HullLines::Face> of, size_t most) {
    // Two points make one line, hence the half. Faces that meet at a flatter angle than 20 give no
    // line, and most limits how many are returned.
    return HullLines::Creases(cube.positions, of, 20, most).size() / 2;
  };
  EXPECT_EQ(count(faces, 100), 12u);  // without the diagonals
  // A single triangle has no neighbours, and its three open sides still count as edges.
  EXPECT_EQ(count(std::span(faces).first(1), 100), 3u);
  // Twelve lines for a limit of 5 need a step of 3, as every second would still leave 6; that
  // makes 4, spread over the whole shape instead of the first 5.
  EXPECT_EQ(count(faces, 5), 4u);  // each third
  EXPECT_EQ(count({}, 5), 0u);
}

TEST_F(ShapingTest, AShapeIsPulledInTheWorldAndTheFieldsFollow) {
  Open(R"({"hull":"box","hullSx":1,"hullSy":1,"hullSz":0.5})");
  Session().Select(first->node().Get<QueltEditTarget>(), Clock::RealTime());
  HullOutline::Show(first->node(), true);
  stage.Run(0.5);
  Page("collider");
  // The camera has to come to rest before places are turned into points on the screen, or the
  // press would miss the handle.
  Session().Focus();
  stage.Run(1.5);
  const Camera& view = *Camera::Main();
  auto& hull = *first->node().Get<QueltHull>();
  const auto handles = HullHandles::HandlesOf(first->node(), "box", {{}, {1, 1, 0.5f}});
  // Taken from the handles themselves, so the press hits the upper side wherever the outline has
  // put it.
  const Vector3 top = handles[3].spot;
  const auto at = [&](Vector3 place) {
    const Vector3 seen = view.ToScreen(place);
    return Vector2{seen.x, seen.y};
  };
  auto* claim = Quelt::Editing::EditPointerClaims::Press(at(top), view);
  // Nothing may have claimed the press; without a claim there is nothing to drag.
  ASSERT_TRUE(claim);
  claim->Drag(at(top + Up), view);
  Vector3 centre, size;
  ASSERT_TRUE(hull.TryShape(centre, size));
  // One metre upwards is 0.5 in the measure of the shape, because of the scale of 2, so the height
  // goes from 1 to 1.5.
  EXPECT_NEAR(size.y, 1.5f, 0.02f);  // it is twice as large as it was made
  // While the handle is dragged only the shape in the room changes; the saved height stays 1 until
  // the release writes it.
  EXPECT_EQ(first->Props().hullSy, 1);
  claim->Release(true);
  EXPECT_TRUE(Until([&] { return std::abs(first->Props().hullSy - 1.5f) < 0.02f; }, 3));
  Undo();
  EXPECT_TRUE(Until([&] { return first->Props().hullSy == 1; }, 3));
}

// ---- ramps

// A wedge by its corners: high where `high` says.
std::vector<Vector3> Slope(float alongX, float alongZ) {
  std::vector<Vector3> points;
  // Eleven steps each way from 0 to 1, with a point on the floor and one above it at every place.
  // Slope(0.5f, 0) is 1 high at x 0 and 1.5 at x 1.
  for (int x = 0; x <= 10; ++x) {
    for (int z = 0; z <= 10; ++z) {
      const Vector3 at{static_cast<float>(x) / 10, 0, static_cast<float>(z) / 10};
      points.push_back(at);
      points.push_back(at + Up * (1 + alongX * at.x + alongZ * at.z));
    }
  }
  return points;
}

TEST(Ramps, RiseWhereTheirTopDoes) {
  // The sign tells the direction: positive when the top is higher towards the larger x, negative
  // the other way.
  EXPECT_NEAR(QueltHull::Rise(Slope(0.5f, 0), &Vector3::x), 0.5f, 0.1f);
  EXPECT_NEAR(QueltHull::Rise(Slope(-0.5f, 0), &Vector3::x), -0.5f, 0.1f);
  EXPECT_NEAR(QueltHull::Rise(Slope(0.5f, 0), &Vector3::z), 0, 0.01f);
  // Both points stand at the same x, so there is no width to rise over, and the answer is exactly
  // 0.
  EXPECT_EQ(QueltHull::Rise(std::vector<Vector3>{{0, 0, 0}, {0, 1, 0}}, &Vector3::x), 0);
}

TEST(Ramps, FaceTheSideAtWhichTheyAreHigh) {
  Stage stage;
  struct Case {
    float alongX, alongZ;
    int side;
  };
  // The sides are numbered 0 for +z, 1 for +x, 2 for -z and 3 for -x, and something level gets 0
  // too. When both slopes are nearly equal, as with 0.55 and 0.5, z is chosen though x is a little
  // steeper; 0.7 against 0.5 is enough for x.
  for (const Case& it :
       {Case{0, 0, 0}, {0, 1, 0}, {1, 0, 1}, {0, -1, 2}, {-1, 0, 3}, {0.55f, 0.5f, 0}, {0.7f, 0.5f, 1}}) {
    Node& thing = stage.Add("Ramp");
    auto mesh = Make<Mesh>("Ramp");
    mesh->positions = Slope(it.alongX, it.alongZ);
    // The one triangle touches only the first three points, which lie at the same corner, so the
    // side has to be found from all positions of the mesh.
    mesh->SetTriangles({0, 1, 2});
    mesh->Changed();
    // The mesh hangs on a child, so the search has to go below the node it is given.
    thing.AddChild("Part").Add<MeshRenderer>([&](MeshRenderer& part) { part.SetMesh(mesh); });
    EXPECT_EQ(QueltHull::DetectRamp(thing), it.side) << it.alongX << " " << it.alongZ;
  }
}

}  // namespace
