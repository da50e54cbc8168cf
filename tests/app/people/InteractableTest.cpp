/*
 * Checks which of several usable things gets the prompt, where on the screen that prompt may lie,
 * and which presses, clicks and taps then use the thing. The fixture has a player at the origin, a
 * camera behind and above it, and cubes whose uses add to one shared count. Player and camera are
 * separate nodes, so a turn of the body and a turn of the view can be told apart. The waits
 * between steps matter, because a prompt that has just changed does not answer a press yet.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/PlateTail.h"
#include "app/people/moving/QueltInput.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/LabelSpot.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "base/Rects.h"
#include "engine/headset/HeadsetRig.h"
#include "engine/headset/SimulatedHeadset.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

// Somebody who looks ahead from behind their own back, and things before them.
struct Interactables : testing::Test {
  Stage stage{StartQuelt};
  Node &player = stage.Add("Player"), &eye = stage.Add("Eye");
  int used = 0;

  Interactables() {
    player.Add<PlayerNetworkSetup>([](PlayerNetworkSetup& setup) { setup.mine = true; });
    eye.tag = "MainCamera";
    eye.SetPosition({0, 1.6f, -1});
    eye.Add<Camera>();
  }
  // Makes a cube 0.4 wide, since the node scales both the unit mesh and the collider. The listener
  // is tied to the thing itself, and uses of different things add to the same count.
  QueltInteractable& Thing(Vector3 place, const char* useWith = "") {
    Node& node = stage.Add("Thing");
    node.SetLocalPose(place, {}, One * 0.4f);
    node.Add<MeshRenderer>([](MeshRenderer& renderer) {
      renderer.SetMesh(Mesh::Box());
      renderer.SetMaterial(Make<Material>(Shader::Lit()));
    });
    node.Add<Collider>().SetBox({}, One);
    QueltInteractable& thing = node.Add<QueltInteractable>();
    thing.useWithOf = [useWith](std::string& word) { word = useWith; };
    thing.Interacted.Listen(&thing, [this] { ++used; });
    return thing;
  }
  // Drops the depth and does not check that the point is in the picture: tests below get a
  // negative height or a value beyond the width.
  Vector2 PixelOf(const Component& thing) {
    Vector3 seen = eye.Get<Camera>()->ToScreen(thing.node().position());
    return {seen.x, seen.y};
  }
  // Where its prompt lies, in pixels.
  Rect PlateOf(const QueltInteractable& thing) {
    // The area comes as shares of the picture and is turned into pixels here. The pill and its
    // area are taken for granted, so the prompt has to exist and be in view.
    const Camera& view = *eye.Get<Camera>();
    return FromShare(*ClearOfCards::AreaOf(*thing.PromptTransform()->Child("Pill")->Get<Box>(), view), view.Area());
  }
  bool CoversThing(const QueltInteractable& prompt, Node& thing) {
    return Overlap(PlateOf(prompt), QueltSight::OnScreen(*eye.Get<Camera>(), QueltSight::DrawnArea(&thing)));
  }
  void Play(DeviceManager::device device) {
    stage.Add("Device").Add<DeviceManager>([&](DeviceManager& made) { made.myDevice = device; });
  }
};

// It would seem to be about whoever stands behind it.
TEST_F(Interactables, APromptLiesOnNobodyElse) {
  const QueltInteractable& thing = Thing({0, 1, 2});
  stage.Run(1);
  ASSERT_TRUE(thing.IsShowing());
  const Camera& view = *eye.Get<Camera>();
  std::optional<Vector3> other;
  // Reports somebody's feet while they are set; with none, the plate can go back to where it lies
  // undisturbed.
  LabelSpot::People->Listen(Action<std::vector<Vector3>&>([&](std::vector<Vector3>& feet) {
    if (other) feet.push_back(*other);
  }));
  for (const float height : {1.1f, 0.5f}) {  // their chest, and their knees
    other.reset();
    stage.Run(1);
    // Goes through the middle of the plate to a point 5 away, behind the thing, and checks that it
    // lands on the plate again. The feet are then put 1.1 or 0.5 below that point, so that chest
    // or knees are what the plate would cover.
    const Vector3 behind = view.Through(PlateOf(thing).center()).At(5), seen = view.ToScreen(behind);
    ASSERT_TRUE(PlateOf(thing).Contains(Vector2{seen.x, seen.y}));
    other = behind - Up * height;
    stage.Run(1);
    EXPECT_FALSE(PlateOf(thing).Contains(Vector2{seen.x, seen.y})) << height << " m above their feet";
  }
}

TEST_F(Interactables, APromptLeavesItsOwnThingFree) {
  QueltInteractable& thing = Thing({0, 1.5f, 2});
  // Twice as large as usual and with no height to lift its prompt, the thing takes up the place
  // where the plate would lie.
  thing.node().SetLocalScale(One * 0.8f);
  thing.height = 0;
  stage.Run(1);
  ASSERT_TRUE(thing.IsShowing());
  EXPECT_FALSE(CoversThing(thing, thing.node()));
}

TEST_F(Interactables, APromptLiesOnNothingElseThatCanBeUsed) {
  QueltInteractable& thing = Thing({0, 1.4f, 2});
  QueltInteractable& other = Thing({0.6f, 1.4f, 2});
  other.available = [](bool& can) { can = false; };  // or it may be the one that is offered
  Node& next = other.node();
  thing.anchor = next;  // as if words had pushed it there
  thing.height = 0;
  stage.Run(1);
  ASSERT_TRUE(thing.IsShowing());
  EXPECT_FALSE(CoversThing(thing, next));
}

TEST_F(Interactables, HandsAreNearWhatTheyCanReach) {
  bool left = true;
  Bounds box{{-0.1f, 0.9f, 0.9f}, {0.1f, 1.1f, 1.1f}};
  // Without a rig there are no hands, and the answer is no rather than a failure.
  EXPECT_FALSE(QueltHandGrips::Hand(true) || QueltHandGrips::Near(box, left));
  SimulatedHeadset headset;
  Headset::SetDevice(&headset);
  Templates::Make("QUELT/VR/QueltXRRig")->SetActive(true);
  // The box has its sides at -0.1 and 0.1, so the left hand is 0.1 away and the right one 0.05.
  // The right one wins and sets left to false. Once it is not tracked the left one is found, but
  // not within a reach of 0.05.
  headset.hand(Hand::Left).position = {-0.2f, 1, 1};
  headset.hand(Hand::Right).position = {0.15f, 1, 1};
  stage.Frame();
  EXPECT_TRUE(QueltHandGrips::Near(box, left) && !left) << "the closer one";
  headset.hand(Hand::Right).tracked = false;
  stage.Frame();
  EXPECT_TRUE(QueltHandGrips::Near(box, left) && left);
  EXPECT_FALSE(QueltHandGrips::Near(box, left, 0.05f));
  Headset::SetDevice(nullptr);
}

TEST_F(Interactables, ALabelStandsOnItsOwnThingWhereItWouldLieOnTheNextOne) {
  const Vector3 place{0.3f, 0.5f, 2};
  Thing(place);
  const Bounds area{place - One * 0.2f, place + One * 0.2f};
  // How far the label is put from the thing's middle; more than 0.4 is well clear of a cube that
  // ends at 0.2.
  const auto aside = [&] { return std::abs(LabelSpot().Beside(area, nullptr).x - place.x); };
  EXPECT_GT(aside(), 0.4f);
  Thing(place + Forward * 3);
  EXPECT_GT(aside(), 0.4f) << "that one is far behind it";
  // The neighbours end at -0.1 and begin at 0.7, while the thing reaches from 0.1 to 0.5. That
  // leaves gaps of 0.2, too narrow for the label, so it goes onto its own thing.
  for (const float side : {-0.6f, 0.6f}) Thing(place + Right * side);
  EXPECT_LT(aside(), 0.1f);
}

TEST_F(Interactables, APromptStandsRightBesideWhatOneSeesOfItsThing) {
  QueltInteractable& thing = Thing({0, 1.4f, 1.5f});
  thing.node().SetLocalScale({0.02f, 0.4f, 0.4f});  // a disc, seen from its edge
  thing.node().SetLocalRotation(Quaternion::Euler({0, 2, 0}));
  Node& away = stage.Add("Away");
  away.SetPosition({1.2f, 1.4f, 1.5f});
  // The anchor draws the prompt far to the right, but what is seen of the thing decides: the plate
  // has to begin within half its own width of the disc.
  thing.anchor = away;
  thing.height = 0;
  stage.Run(1);
  const Box& pill = *stage.Find("QueltPrompt/Pill").Get<Box>();
  const Rect plate = *ClearOfCards::AreaOf(pill, *eye.Get<Camera>());
  // In shares of the picture, with 0.5 as its middle: a plate 0.1 wide that begins at 0.52 has a
  // gap of 0.2.
  const float gap = (plate.x - 0.5f) / plate.width;  // the disc stands in the middle of the picture
  EXPECT_GT(gap, 0);
  EXPECT_LT(gap, 0.5f);
}

TEST_F(Interactables, APromptIsReadToItsEndAlsoWhereNothingIsFree) {
  const Rect all{0, 0, Screen::Size().x, Screen::Size().y};
  // Claims the whole screen for words, so that no place is free. The prompt has to go somewhere
  // even so, and with its thing at 0.97 of the width it must be kept inside the right edge.
  WordsInRoom::SaidAsked->Listen(Action<std::vector<Rect>&>([all](std::vector<Rect>& areas) { areas.push_back(all); }));
  const Camera& view = *eye.Get<Camera>();
  Node& thing = Thing(view.Through(all.size() * Vector2{0.97f, 0.5f}).At(2.5f)).node();
  QueltWorldPrompt& prompt = QueltWorldPrompt::Create(thing, 0.3f, "interact.enlarge", "touch_app", "");
  prompt.thing = {&prompt, [&thing](Bounds& area) { area = QueltSight::DrawnArea(&thing); }};
  prompt.SetShown(true);
  stage.Run(1);
  const Rect plate = *ClearOfCards::AreaOf(*prompt.node().Child("Pill")->Get<Box>(), view);
  EXPECT_LE(plate.right(), 1.001f);
}

TEST_F(Interactables, APromptPointsAtItsThingAlsoFromRightAboveIt) {
  QueltInteractable& thing = Thing({0, 1.3f, 1.5f});
  thing.height = 0.35f;
  stage.Run(1);
  const Node& pill = stage.Find("QueltPrompt/Pill");
  ASSERT_TRUE(pill.Child("Tail")->shown());
  // The tip is given from the middle of the pill, so it is first brought into the pill's own
  // coordinates, then into the world and onto the screen.
  const Vector2 tip = pill.Get<Box>()->rect().center() + pill.Child("Tail")->Get<PlateTail>()->shape().tip;
  const Camera& camera = *eye.Get<Camera>();
  const Vector3 seen = camera.ToScreen(pill.world().Point({tip.x, tip.y, 0}));
  EXPECT_TRUE(QueltSight::OnScreen(camera, QueltSight::DrawnArea(&thing.node())).Contains({seen.x, seen.y}));
}

TEST_F(Interactables, OneOfThemHasTheFocus) {
  QueltInteractable &ahead = Thing({0.1f, 1.5f, 1.5f}), &beside = Thing({1, 1.5f, 1.5f}), &far = Thing({0, 1.5f, 4});
  // The far one lies straightest ahead but is 4 away; of the two within reach, the one nearer to
  // the middle gets the focus.
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &ahead);
  EXPECT_EQ(QueltInteractable::Showing(), 1);
  stage.Press(Key::E);
  EXPECT_EQ(used, 1);
  stage.MoveMouse(PixelOf(beside));  // what is pointed at comes before what is near
  stage.Run(0.1);
  EXPECT_EQ(QueltInteractable::Focused(), &beside);
  stage.MoveMouse(PixelOf(far));  // but it has to be near
  stage.Run(0.1);
  EXPECT_EQ(QueltInteractable::Focused(), &ahead);
  ahead.available = [](bool& may) { may = false; };
  stage.Run(0.1);
  EXPECT_EQ(QueltInteractable::Focused(), &beside);
  DestroyNow(beside.node());
  stage.Run(0.3);
  EXPECT_EQ(QueltInteractable::Showing(), 0);
  EXPECT_FALSE(stage.Find("QueltPrompt").shown());
}

// Somebody walks up to a button from the side, and sees a board behind it.
TEST_F(Interactables, WhatOneHasTurnedToIsMeantBeforeWhatTheViewShowsAhead) {
  QueltInteractable &button = Thing({0.7f, 1.5f, 0}), &board = Thing({0, 1.5f, 1.2f});
  board.yields = 15;
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &board);
  player.SetRotation(Quaternion::Euler({0, 90, 0}));
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &button);
}

TEST_F(Interactables, WhatATaskLeadsToIsMeantBeforeWhatLiesStraightAhead) {
  stage.MoveMouse({5, 5});
  QueltInteractable &plate = Thing({0, 1.2f, 1.2f}), &brandt = Thing({1.2f, 1.5f, 1.4f});
  stage.Run(0.5);
  ASSERT_EQ(QueltInteractable::Focused(), &plate);
  QueltInteractable::Wanted->emplace_back(brandt.node());
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &brandt);
  stage.MoveMouse(PixelOf(plate));
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &plate) << "whoever points at it means it all the same";
}

// The mouse still lies on whom they have clicked to talk.
TEST_F(Interactables, WhoStandsBesideSomebodyDoesWhatTheTaskSays) {
  QueltInteractable &ball = Thing({0, 1.2f, 1.2f}), &hugo = Thing({1.2f, 1.5f, 1.4f});
  hugo.about = QueltInteractable::About::Person;
  stage.MoveMouse(PixelOf(hugo));
  stage.Run(0.5);
  ASSERT_EQ(QueltInteractable::Focused(), &hugo);
  // The one pointed at is a person here, so the wanted thing comes first, unlike above, where
  // pointing at a thing won over the wanted one.
  QueltInteractable::Wanted->emplace_back(ball.node());
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &ball);
}

// There is no mouse to point past the goal with.
TEST_F(Interactables, WhoeverTurnsToSomethingElseOnAPhoneMeansThat) {
  Play(DeviceManager::MOBILE);
  QueltInteractable &mirror = Thing({0, 1.2f, 1.2f}), &goal = Thing({1.2f, 1.5f, 1.4f});
  QueltInteractable::Wanted->emplace_back(goal.node());
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &mirror);
  // The goal is 1.2 to the side and 1.4 ahead of the player, about 41 degrees, so a turn by 40
  // faces it.
  player.SetRotation(Quaternion::Around(Up, 40));
  eye.SetRotation(Quaternion::Around(Up, 40));
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &goal);
}

// The floor before one's feet may be below the picture, as on a phone.
TEST_F(Interactables, WhatLiesAtOnesFeetIsOffered) {
  QueltInteractable& ball = Thing({0, 0.2f, 0.6f});
  ASSERT_LT(PixelOf(ball).y, 0);
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &ball);
  eye.SetLocalPose({0, 1.6f, 1}, Quaternion::Euler({0, 180, 0}), One);  // they look the other way
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), nullptr);
}

TEST_F(Interactables, WhatStandsBesideThePictureIsNotOffered) {
  // Seen from the camera it is 1.6 to the side and 0.4 ahead, about 76 degrees off, and so beyond
  // the right edge although it is close to the player.
  QueltInteractable& lamp = Thing({1.6f, 1.2f, -0.6f});
  ASSERT_GT(PixelOf(lamp).x, Screen::Size().x);
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), nullptr);
  lamp.about = QueltInteractable::About::Oneself;
  stage.Run(0.5);
  ASSERT_EQ(QueltInteractable::Focused(), &lamp) << "one stands up wherever one looks";
  // With its thing out of the picture, the prompt stands in the bottom fifth of the screen, within
  // 2 pixels of the middle.
  const Vector3 seen = eye.Get<Camera>()->ToScreen(lamp.PromptTransform()->position());
  EXPECT_NEAR(seen.x, Screen::Size().x / 2, 2);
  EXPECT_LT(seen.y, 0.2f * Screen::Size().y);
}

TEST_F(Interactables, WhatLiesOnABenchIsMeantBeforeIt) {
  QueltInteractable& bench = Thing({0, 1, 1.5f});
  bench.node().SetLocalScale({1.8f, 0.4f, 0.4f});
  bench.targetArea = [](Bounds& place) { place = {{-0.2f, 1, 1.3f}, {0.2f, 1.4f, 1.7f}}; };  // where one would sit
  stage.Run(0.5);
  ASSERT_EQ(QueltInteractable::Focused(), &bench);
  // Its underside at 1.2 touches the top of the bench. It lies farther to the side than the seat,
  // yet it is what one means.
  QueltInteractable& ball = Thing({0.7f, 1.4f, 1.5f});
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &ball);
  // The bench scales its back too: 1.8 wide, 0.8 high and centred at 1.6, so from 1.2 to 2. The
  // bounds of the whole bench now enclose the ball, which must not cost the ball its focus.
  Node& back = bench.node().AddChild("Back");
  back.SetLocalPose({0, 1.5f, 0.6f}, {}, {1, 2, 0.1f});
  back.Add<MeshRenderer>([](MeshRenderer& renderer) {
    renderer.SetMesh(Mesh::Box());
    renderer.SetMaterial(Make<Material>(Shader::Lit()));
  });
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &ball) << "also on a bench with a back";
  DestroyNow(ball.node());
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &bench);
}

// Whoever came to talk to Hugo would sit down instead.
TEST_F(Interactables, NobodyMeansTheChairBesideAPersonUnlessTheyPointAtIt) {
  stage.MoveMouse({5, 5});
  QueltInteractable &chair = Thing({0, 1.3f, 1.2f}), &hugo = Thing({1.2f, 1.5f, 1.4f});
  chair.about = QueltInteractable::About::Seat;
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &chair);
  EXPECT_FALSE(chair.PromptTransform()->Child("Pill/Words")->active()) << "an icon says enough";
  hugo.about = QueltInteractable::About::Person;
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &hugo);
  // He still counts as a person nearby when he can't be used, so the chair is held back and
  // nothing has the focus until the mouse picks it.
  hugo.available = [](bool& may) { may = false; };  // while he speaks
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), nullptr);
  stage.MoveMouse(PixelOf(chair));
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &chair);
  const Box &pill = *chair.PromptTransform()->Child("Pill")->Get<Box>(),
            &words = *pill.node().Child("Words")->Get<Box>();
  EXPECT_TRUE(words.node().active());
  EXPECT_GT(pill.width(), words.width());
}

TEST_F(Interactables, AFocusDoesntJumpBetweenEquals) {
  QueltInteractable& left = Thing({-0.5f, 1.5f, 1.5f});
  stage.Run(0.5);
  // The same place on the other side: the one that has the focus keeps it. At -0.65 the left one
  // is a little worse and still keeps it; at -1 it loses it.
  QueltInteractable& right = Thing({0.5f, 1.5f, 1.5f});
  stage.Run(0.5);
  EXPECT_EQ(QueltInteractable::Focused(), &left);
  left.node().SetPosition({-0.65f, 1.5f, 1.5f});
  stage.Run(0.1);
  EXPECT_EQ(QueltInteractable::Focused(), &left);
  left.node().SetPosition({-1, 1.5f, 1.5f});
  stage.Run(0.1);
  EXPECT_EQ(QueltInteractable::Focused(), &right);
}

TEST_F(Interactables, APressMeansThePromptThatOneSaw) {
  QueltInteractable& thing = Thing({0, 1.5f, 1.5f});
  stage.Run(0.5);
  ASSERT_EQ(QueltInteractable::Focused(), &thing);
  player.SetPosition({0, 0, -9});  // too far away in the frame that brings the press
  // Counts for the prompt that was on the screen before this frame; by the second press it is
  // gone.
  stage.Press(Key::E);
  EXPECT_EQ(used, 1);
  stage.Press(Key::E);
  EXPECT_EQ(used, 1);
  player.SetPosition({});
  stage.Run(0.5);
  // No time passes before the press, so the prompt was still seen, but whether the thing may be
  // used is asked again.
  thing.available = [](bool& may) { may = false; };
  stage.Press(Key::E);
  EXPECT_EQ(used, 1) << "what may not be used any more";
}

// It would be put back otherwise.
TEST_F(Interactables, ADoublePressOfTheKeyIsOnePress) {
  Thing({0, 1.5f, 1.5f});
  stage.Run(0.5);
  // Of each pair the second press is swallowed; half a second later the next pair counts again.
  for (const int uses : {1, 2}) {
    stage.Press(Key::E);
    stage.Press(Key::E);
    EXPECT_EQ(used, uses);
    stage.Run(0.5);
  }
}

// Hugo, to whom one gives something, walks on. The bench behind him is offered now.
TEST_F(Interactables, APressMeansNothingThatHasJustComeInItsPlace) {
  QueltInteractable &hugo = Thing({0, 1.5f, 1.5f}), &bench = Thing({1, 1.5f, 1.5f});
  for (const double late : {0.0, 0.1}) {  // seconds
    hugo.available = {};
    stage.Run(2);
    ASSERT_EQ(QueltInteractable::Focused(), &hugo);
    hugo.available = [](bool& may) { may = false; };
    stage.Run(late);
    // Pressed at the moment of the change or 0.1 seconds after it, E uses neither the one who left
    // nor the bench that took over.
    stage.Press(Key::E);
    EXPECT_EQ(used, 0) << late;
  }
  stage.Run(0.5);
  ASSERT_EQ(QueltInteractable::Focused(), &bench);
  // New words on the same thing start that pause afresh.
  bench.SetPrompt("interact.drop", "download");
  stage.Press(Key::E);
  EXPECT_EQ(used, 0) << "it said something else a moment ago";
  stage.Run(0.5);
  stage.Press(Key::E);
  EXPECT_EQ(used, 1);
}

TEST_F(Interactables, NoPromptThroughWallsOrBehindPopups) {
  Thing({0, 1.5f, 1.5f});
  stage.Run(0.5);
  EXPECT_TRUE(QueltInteractable::Focused());
  QueltPopup::Notify("Wait", "A word first");
  stage.Run(0.1);
  stage.Press(Key::E);
  EXPECT_FALSE(QueltInteractable::Focused());
  EXPECT_EQ(used, 0);
  QueltPopup::Close();
  stage.Run(0.5);
  EXPECT_TRUE(QueltInteractable::Focused());
  Node& wall = stage.Add("Wall");
  wall.SetPosition({0, 1.5f, 0.8f});
  // The wall has no mesh, so its collider alone is what hides the thing.
  wall.Add<Collider>().SetBox({}, {4, 4, 0.1f});
  stage.Run(0.5);
  EXPECT_FALSE(QueltInteractable::Focused());
}

TEST_F(Interactables, WhilePeopleCheerNothingIsOfferedThere) {
  QueltInteractable& mirror = Thing({0, 1.5f, 1.5f});
  stage.Run(0.5);
  ASSERT_EQ(QueltInteractable::Focused(), &mirror);
  // This place is 5 from the mirror and the next one 0.5, with a reach of 2 around each. The rest
  // lasts 3 seconds and is over by the last check.
  QueltInteractable::Rest({5, 1.5f, 1.5f}, 2, 3);
  stage.Run(0.1);
  EXPECT_TRUE(QueltInteractable::Focused()) << "they cheer elsewhere";
  QueltInteractable::Rest({0, 1.5f, 2}, 2, 3);
  stage.Run(0.1);
  EXPECT_FALSE(QueltInteractable::Focused());
  mirror.first = true;
  stage.Run(0.1);
  EXPECT_TRUE(QueltInteractable::Focused()) << "one can always let go of what one holds";
  mirror.first = false;
  stage.Run(3);
  EXPECT_TRUE(QueltInteractable::Focused());
}

TEST_F(Interactables, LettersOfATextUseNothing) {
  Thing({0, 1.5f, 1.5f});
  Node& screen = stage.Add("Screen");
  screen.Add<Canvas>();
  screen.Add<PointerTester>();
  QueltUIFactory::Field(screen, "Chat", "common.ok").root.SetSize({300, 40});
  stage.Run(0.5);
  // With the field taking letters, E is text and no command.
  stage.Click("Chat/Box");
  stage.Press(Key::E);
  EXPECT_EQ(used, 0);
}

TEST_F(Interactables, ElementsSayHowTheyAreUsed) {
  struct {
    const char* useWith;
    bool prompt, click;
  } cases[] = {{"", true, true}, {"click", false, true}, {"both", true, true}};  // who clicks a thing means its prompt
  for (const auto& it : cases) {
    QueltInteractable& thing = Thing({0, 1.5f, 1.5f}, it.useWith);
    stage.Run(0.5);
    EXPECT_EQ(QueltInteractable::Focused() != nullptr, it.prompt) << it.useWith;
    used = 0;
    stage.ClickAt(PixelOf(thing));
    stage.Frame();
    EXPECT_EQ(used, it.click) << it.useWith;
    stage.MoveMouse(PixelOf(thing));
    stage.HoldMouse(true);
    stage.MoveMouse(PixelOf(thing) + Vector2{13, 0});  // a drag is no click
    stage.HoldMouse(false);
    stage.Frame();
    EXPECT_EQ(used, it.click) << it.useWith;
    DestroyNow(thing.node());
    stage.Run(0.3);
  }
}

TEST_F(Interactables, FingersAndHandsHaveTheirOwnWays) {
  QueltInteractable& thing = Thing({0, 1.5f, 1.5f}, "click");
  Play(DeviceManager::MOBILE);
  stage.Run(0.5);
  EXPECT_FALSE(QueltInteractable::Focused());
  stage.Tap(PixelOf(thing));
  stage.Frame();
  EXPECT_EQ(used, 1);
  EXPECT_FALSE(QueltInteractable::Pointed());
  DeviceManager::Instance->myDevice = DeviceManager::VR;  // there it is the prompt all the same
  stage.Run(0.5);
  EXPECT_TRUE(QueltInteractable::Focused());
  EXPECT_EQ(stage.Find("QueltPrompt/Pill/Words/Hint").Get<Quelt::UI::KeyLine>()->Words(),
            QueltLoc::Get("interact.hint.headset"));
}

// The prompt shows within 2.2 metres of its middle.
TEST_F(Interactables, AClickReachesALittleFartherThanThePromptShows) {
  struct {
    float away;
    int uses;
  } cases[] = {{2.8f, 1}, {3.8f, 0}};
  for (const auto device : {DeviceManager::PC, DeviceManager::MOBILE}) {
    if (DeviceManager::Instance) DestroyNow(DeviceManager::Instance->node());
    Play(device);
    // Both distances are beyond the 2.2 of the prompt: at 2.8 a click or tap still counts, at 3.8
    // it no longer does.
    for (const auto& it : cases) {
      QueltInteractable& thing = Thing({0, 1.5f, it.away});
      stage.Run(0.5);
      EXPECT_FALSE(QueltInteractable::Focused());
      used = 0;
      if (device == DeviceManager::MOBILE)
        stage.Tap(PixelOf(thing));
      else
        stage.ClickAt(PixelOf(thing));
      stage.Frame();
      EXPECT_EQ(used, it.uses) << it.away;
      DestroyNow(thing.node());
      stage.Run(0.5);
    }
  }
}

// Bodies are wider than they look.
TEST_F(Interactables, ATapReachesWhatLooksOutBehindSomebody) {
  Play(DeviceManager::MOBILE);
  QueltInteractable& thing = Thing({0, 1.5f, 1.5f}, "both");
  Node& somebody = stage.Add("Somebody");
  somebody.SetPosition({0, 0, 0.8f});
  somebody.Add<PlayerNetworkSetup>();
  // The capsule stands from the floor to 1.8 and is 0.3 to each side, so it covers the pixel for a
  // ray, though nothing is drawn there. The tap goes on to the thing; once that is destroyed, the
  // same pixel yields the somebody.
  somebody.Add<Collider>().SetCapsule(Up * 0.9f, 0.3f, 1.8f);
  stage.Run(0.5);
  const Vector2 pixel = PixelOf(thing);
  stage.Tap(pixel);
  stage.Frame();
  EXPECT_EQ(used, 1);
  DestroyNow(thing.node());
  EXPECT_EQ(QueltInteractable::Under(pixel), &somebody);
}

TEST_F(Interactables, APromptCanBePressed) {
  Thing({0, 1.2f, 1.5f});
  stage.Run(0.5);
  Vector3 seen = eye.Get<Camera>()->ToScreen(stage.Find("QueltPrompt").position());
  stage.ClickAt({seen.x, seen.y}, Mouse::RightButton);
  EXPECT_EQ(used, 0);
  stage.ClickAt({seen.x, seen.y});
  EXPECT_EQ(used, 1);
}

// Runs each of its tests on a PC with clicks and on a phone with taps. The device is set in the
// constructor, before the first thing is made, and Twice leaves 0.12 seconds after each press.
struct DoubleClicked : Interactables, testing::WithParamInterface<DeviceManager::device> {
  DoubleClicked() { Play(GetParam()); }
  void Twice(Vector2 at) {
    for (int i = 0; i < 2; ++i) {
      GetParam() == DeviceManager::PC ? stage.ClickAt(at) : stage.Tap(at);
      stage.Run(0.12);
    }
  }
};
INSTANTIATE_TEST_SUITE_P(Devices, DoubleClicked, testing::Values(DeviceManager::PC, DeviceManager::MOBILE));

TEST_P(DoubleClicked, APromptHearsOnePress) {
  Thing({0, 1.2f, 1.5f});
  stage.Run(0.5);
  const Vector3 seen = eye.Get<Camera>()->ToScreen(stage.Find("QueltPrompt").position());
  Twice({seen.x, seen.y});
  EXPECT_EQ(used, 1);
}

struct ClosesItself final : Component, ClickHandler {
  void OnPointerClick(PointerEvent&) override { Destroy(node()); }
};

TEST_P(DoubleClicked, AThingOpensACardOverItselfWhichThenCloses) {
  QueltInteractable& thing = Thing({0, 1.5f, 1.5f}, "both");
  thing.Interacted.Listen(&thing, [&] {
    Node& card = stage.Add("Card over it");
    card.Add<Canvas>();
    card.Add<PointerTester>();
    card.Add<ClosesItself>();
    QueltUIFactory::Panel(card, "Plate", ColorRole::Surface, 4).box().Fill();
  });
  const Vector2 at = PixelOf(thing);
  // The first press of a pair opens the card, and the second lands on it but must not close it. In
  // the next pair the first closes it and the second must not open it again. Four pairs thus make
  // two uses.
  for (const bool opens : {true, false, true, false}) {
    stage.Run(1);
    Twice(at);
    EXPECT_EQ(stage.Has("Card over it"), opens);
  }
  EXPECT_EQ(used, 2);
}

// The one whom it is about strolls on while somebody reaches for it.
TEST_F(Interactables, APressCountsWhereThePromptStoodAMomentAgo) {
  Play(DeviceManager::MOBILE);
  Node& thing = Thing({-0.6f, 1.2f, 1.5f}).node();
  stage.Run(0.5);
  const Vector3 seen = eye.Get<Camera>()->ToScreen(stage.Find("QueltPrompt").position());
  thing.SetPosition({0.6f, 1.2f, 1.5f});
  // 0.1 seconds after the thing went from -0.6 to 0.6, a tap at the old spot still counts; a
  // second later it does not.
  stage.Run(0.1);
  stage.Tap({seen.x, seen.y});
  stage.Frame();
  EXPECT_EQ(used, 1);
  stage.Run(1);
  stage.Tap({seen.x, seen.y});
  stage.Frame();
  EXPECT_EQ(used, 1) << "nothing has been there for long";
}

TEST_F(Interactables, APromptStaysForThePointerThatComesToPressIt) {
  Node& thing = Thing({0, 1.2f, 1.5f}).node();
  stage.Run(0.5);
  const auto place = [&] { return eye.Get<Camera>()->ToScreen(stage.Find("QueltPrompt").position()); };
  const Vector3 before = place();
  // 30 pixels below the prompt, on the way to it. With the pointer that near, the prompt stays
  // within 5 pixels although its thing moves by 0.15; once the pointer is in the corner, it
  // follows.
  stage.MoveMouse({before.x, before.y - 30});
  stage.Run(0.1);
  thing.SetPosition({0.15f, 1.2f, 1.5f});
  stage.Run(0.5);
  EXPECT_NEAR(place().x, before.x, 5);
  stage.MoveMouse({5, 5});
  stage.Run(1);
  EXPECT_GT(place().x, before.x + 20) << "back at its thing";
}

}  // namespace
