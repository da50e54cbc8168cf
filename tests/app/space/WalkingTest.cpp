/*
 * Lets one person walk through small test rooms and checks movement, camera, glass, hints and
 * talks. The fixture gives a bare floor; each test adds its blocks or drawn things, runs some
 * frames and looks at the result. Colliders stop feet and camera, while things that are only drawn
 * hide what is behind them and may turn to glass. The person starts at the origin and looks along
 * z. Many states change over several frames, so time has to run before they are checked.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/notices/BehindWindows.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/RoomForWords.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/moving/InTheWay.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/moving/QueltSteadyEye.h"
#include "app/people/moving/SqueezePast.h"
#include "app/people/moving/TalkView.h"
#include "app/people/players/SoftSteps.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/Readable.h"
#include "app/room/WalkHint.h"
#include "base/AlongGround.h"
#include "engine/animation/Animator.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Image.h"
#include "engine/render/Camera.h"
#include "engine/render/Glass.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Walker.h"

namespace {

// A person on a floor with a stair of three steps ahead and a wall behind.
struct WalkingTest : testing::Test {
  // The stage has to come first, as the person is made on it, and movement and orbit are then
  // found through that person.
  Stage stage{StartQuelt};
  Node& player;
  PlayerMovement* movement;
  CameraOrbit* orbit;

  // A collider that isn't drawn: it stops people and the view but has nothing to turn to glass.
  // Its name hides the type Box within these tests, which is why they write ::Box.
  Collider& Box(Vector3 center, Vector3 size) {
    return stage.Add("Block").Add<Collider>([&](Collider& made) { made.SetBox(center, size); });
  }
  // The counterpart of Box: drawn, but without a collider, so one can walk through it. The mesh is
  // stretched by the node's scale, so SetLocalScale can reshape it later.
  MeshRenderer& Drawn(Vector3 place, Vector3 size) {
    Node& node = stage.Add("Thing");
    node.SetLocalPosition(place);
    node.SetLocalScale(size);
    return node.Add<MeshRenderer>([](MeshRenderer& made) {
      made.SetMesh(Mesh::Box());
      made.SetMaterial(Make<Material>(Shader::Lit()));
    });
  }
  // Cuts are kept for each camera, so the question is put for this person's own view.
  bool IsGlass(const Renderer& thing) { return !Glass::CutsOf(thing, orbit->node().Get<Camera>()).empty(); }
  WalkingTest() : player(SomebodyWhoWalks(stage, {})), movement(player.Get<PlayerMovement>()), orbit(&OwnView(player)) {
    // A centre at -0.5 and a height of 1 put the floor's top at 0. It reaches 20 m to each side.
    Box({0, -0.5f, 0}, {40, 1, 40});
    stage.Run(0.3);
  }
};

// Nobody is to look out of the room through its wall or ceiling.
TEST_F(WalkingTest, PostsBeforeThePersonTurnToGlassAndWallsStay) {
  const Camera& view = *orbit->node().Get<Camera>();
  stage.Run(3);
  // Halfway between the eye and a point 1 m above the person's feet, so what is put here hides
  // them.
  const Vector3 between = Lerp(view.node().position(), player.position() + Up, 0.5f);
  const Vector3 aside = view.node().rotation() * Right;
  // Each thing is a case of its own. The post is slim and hides the person; wall and ceiling are 4
  // m wide; "beside" is slim but off to the left; the table is only 0.8 m high; "ahead" stands
  // beyond the person.
  MeshRenderer &post = Drawn(between, {0.15f, 3, 0.15f}), &wall = Drawn(between, {4, 3, 0.1f}),
               &ceiling = Drawn(between + Up, {4, 0.1f, 4}),
               &beside = Drawn(between - aside * 0.48f, {0.06f, 3, 0.06f}),
               &middle = Drawn(between + aside * 0.7f, {0.06f, 3, 0.06f}),
               &table = Drawn({between.x, 0.4f, between.z}, {1, 0.8f, 1}),
               &ahead = Drawn(player.position() + Forward * 2, {0.1f, 3, 0.1f}),
               &close = Drawn(Lerp(view.node().position(), between, 0.8f) + aside * 0.5f, {0.32f, 0.32f, 0.05f});
  stage.Run(3);
  ASSERT_TRUE(IsGlass(post));
  EXPECT_EQ(Glass::CutsOf(post, &view).front().glass->seen, 0) << "no ghost of it is left";
  EXPECT_TRUE(IsGlass(close)) << "right before the eye, it is large";
  EXPECT_TRUE(IsGlass(middle)) << "it cuts the picture in two";
  for (const MeshRenderer* whole : {&wall, &ceiling, &beside, &table, &ahead}) EXPECT_FALSE(IsGlass(*whole));
  for (const Renderer* own : player.AllBelow<Renderer>()) EXPECT_FALSE(IsGlass(*own)) << own->node().name;
  // Moved 2.9 m aside it hides nobody, so it has to become whole again.
  post.node().SetPosition(between + aside * 2.9f);
  stage.Run(3);
  EXPECT_FALSE(IsGlass(post));
}

TEST_F(WalkingTest, WhatStandsBetweenPostsStaysWhenTheyTurnToGlass) {
  stage.Run(3);
  const Vector3 between = Lerp(orbit->node().position(), player.position() + Up, 0.5f);
  Node& building = stage.Add("Building");
  building.Add<PartOfBuilding>().isWall = false;
  Node& terrace = building.AddChild("Terrace");
  // The seat is midway between the posts, 2 m from each along x and z. It hides nobody and isn't a
  // child of the terrace, so the clearing of a post must not take it along.
  MeshRenderer &post = Drawn(between, {0.15f, 3, 0.15f}), &other = Drawn(between + Vector3{4, 0, 4}, {0.15f, 3, 0.15f}),
               &seat = Drawn({between.x + 2, 0.5f, between.z + 2}, {0.5f, 0.1f, 0.5f});
  for (MeshRenderer* one : {&post, &other}) one->node().SetParent(&terrace);
  stage.Run(3);
  ASSERT_TRUE(IsGlass(post));
  EXPECT_FALSE(IsGlass(seat)) << "only its legs would be left";
}

TEST_F(WalkingTest, WhatOneStandsOnStaysThoughItsRailingHidesOnesLegs) {
  Node& building = stage.Add("Building");
  building.Add<PartOfBuilding>().isWall = false;
  Node& podium = building.AddChild("Podium");
  // At first only the railing belongs to the podium, and it clears. Once the floor hangs below the
  // same node, the person stands on a part of that podium, and the railing has to stay whole.
  MeshRenderer &floor = Drawn({0, -0.6f, 0}, {2, 1, 2}), &railing = Drawn({0, 0.5f, -0.9f}, {2, 1, 0.06f});
  railing.node().SetParent(&podium);
  stage.Run(3);
  EXPECT_TRUE(IsGlass(railing));
  floor.node().SetParent(&podium);
  stage.Run(3);
  EXPECT_FALSE(IsGlass(railing));
}

TEST_F(WalkingTest, RailingStaysUnlessItIsBetweenThePersonAndTheView) {
  stage.Run(3);
  const Vector3 eye = orbit->node().position(), size{4, 1, 0.06f};
  // It is 1 m high and stands at 70 percent of the way from the eye to the person, so it crosses
  // their legs.
  MeshRenderer& railing = Drawn({0, 0.5f, Lerp(eye.z, player.position().z, 0.7f)}, size);
  stage.Run(3);
  EXPECT_TRUE(IsGlass(railing));
  // Swapping the lengths along x and z turns the railing to run beside the view, at least 0.4 m to
  // the right of both eye and person.
  railing.node().SetLocalScale({0.06f, 1, 4});
  railing.node().SetPosition({std::max(eye.x, 0.0f) + 0.4f, 0.5f, 0});
  stage.Run(3);
  EXPECT_FALSE(IsGlass(railing)) << "it shows where the floor ends";
}

TEST_F(WalkingTest, WhatFillsAnEdgeOfThePictureTurnsToGlassUntilItHasLeftIt) {
  stage.Run(3);
  const Node& eye = orbit->node();
  const Camera& view = *eye.Get<Camera>();
  // Half the picture's width at 1 m from the eye. A share of 1 is therefore on the right edge at
  // any distance, and -0.9 is close to the left one.
  const float wide = std::tan(view.fieldOfView / 2 * ToRadians) * view.Area().width / view.Area().height;
  const auto at = [&](float ahead, float share) {  // of half the picture
    return eye.position() + eye.rotation() * Vector3{share * wide * ahead, -0.15f * ahead, ahead};
  };
  const Vector3 size{0.7f, 0.5f, 0.7f};
  MeshRenderer &lamp = Drawn(at(1.3f, 1), size), &small = Drawn(at(1.3f, -0.9f), size * 0.33f);
  stage.Run(2);
  EXPECT_TRUE(IsGlass(lamp));
  EXPECT_FALSE(IsGlass(small)) << "it leaves most of that edge free";
  // It takes less to stay glass than to become it: at 1.15 the lamp's middle has left the picture
  // and it is still glass, and at 1.95 it is whole.
  lamp.node().SetPosition(at(1.3f, 1.15f));
  stage.Run(3);
  EXPECT_TRUE(IsGlass(lamp)) << "it would flicker as one turns";
  lamp.node().SetPosition(at(1.3f, 1.95f));
  stage.Run(3);
  EXPECT_FALSE(IsGlass(lamp));
}

// What counts is where it is before the eye: neither its middle nor its width alone tell.
TEST_F(WalkingTest, WhatIsRightBeforeTheEyeTurnsToGlassHoweverLongOrNarrowItIs) {
  stage.Run(3);
  const Node& eye = orbit->node();
  const auto at = [&](float aside, float up, float ahead) {
    return eye.position() + eye.rotation() * Vector3{aside, up, ahead};
  };
  // The beam is 7 m long with its middle 4 m to the right, so its near end is just 0.5 m aside of
  // the eye. The post is near as well but only 0.2 m wide.
  MeshRenderer &post = Drawn(at(-0.7f, 0, 0.8f), {0.2f, 3, 0.2f}), &beam = Drawn(at(4, -0.1f, 0.8f), {7, 0.4f, 0.1f});
  stage.Run(3);
  EXPECT_TRUE(IsGlass(post));
  EXPECT_TRUE(IsGlass(beam));
}

TEST_F(WalkingTest, ADoorInAWallLeavesNoHoleThere) {
  stage.Run(3);
  const Vector3 eye = orbit->node().position();
  MeshRenderer& door = Drawn({eye.x + 1, 1.05f, eye.z + 1.6f}, {0.1f, 2.1f, 1.1f});
  stage.Run(3);
  EXPECT_TRUE(IsGlass(door)) << "it stands alone in the picture";
  // The wall takes up x from eye.x + 0.95 to 1.15, and the door from 0.95 to 1.05, so the door
  // lies within it. As glass it would open a view out of the room.
  Box({eye.x + 1.05f, 1.5f, 0}, {0.2f, 3, 12}).node().Add<PartOfBuilding>();
  stage.Run(3);
  EXPECT_FALSE(IsGlass(door));
}

TEST_F(WalkingTest, NeitherAThinPoleNorAChairNorALampHidesThePerson) {
  stage.Run(3);
  const Node& eye = orbit->node();
  const Vector3 between = Lerp(eye.position(), player.position() + Up, 0.5f);
  // A point 0.7 m from the person towards the eye. Only its x and z are used, so the chairs stand
  // on the floor.
  const Vector3 back = (eye.position() - player.position()).Unit(), before = player.position() + back * 0.7f;
  const Vector3 above = eye.position() + eye.rotation() * Vector3{-0.25f, 0.55f, 1.5f};
  const MeshRenderer &pole = Drawn(between + eye.rotation() * Right * 0.05f, {0.06f, 3, 0.06f}),
                     &chair = Drawn({before.x, 0.4f, before.z}, {0.45f, 0.8f, 0.45f}),
                     &lamp = Drawn(above, {0.45f, 0.25f, 0.45f}),
                     &aside = Drawn({before.x + 0.8f, 0.4f, before.z}, {0.45f, 0.8f, 0.45f});
  stage.Run(3);
  for (const MeshRenderer* one : {&pole, &chair, &lamp}) EXPECT_TRUE(IsGlass(*one)) << one->node().position().y;
  EXPECT_FALSE(IsGlass(aside));
}

TEST_F(WalkingTest, WhoLooksUpFromBelowSeesPastLowThings) {
  stage.Run(3);
  MeshRenderer& globe = Drawn({0.5f, 0.6f, 0}, {0.4f, 0.4f, 0.4f});
  // The eye moves with the pitch, so it has to settle before the globe's place in front of it is
  // worked out. The globe stays at a height of 0.6: at a pitch of 10 one looks over it, at -35 the
  // eye is down beside it.
  const auto lookFrom = [&](float pitch) {
    orbit->yDeg = pitch;
    stage.Run(3);
    const Vector3 before = orbit->node().position() + orbit->node().rotation() * Vector3{0.3f, 0, 0.8f};
    globe.node().SetPosition({before.x, 0.6f, before.z});
    stage.Run(3);
  };
  lookFrom(10);
  EXPECT_FALSE(IsGlass(globe));
  lookFrom(-35);
  EXPECT_TRUE(IsGlass(globe));
}

TEST_F(WalkingTest, ASmallThingThatOneIsToCatchStaysBeforeOneself) {
  stage.Run(3);
  const MeshRenderer& ball = Drawn(Lerp(orbit->node().position(), player.position() + Up * 1.2f, 0.7f), One * 0.5f);
  ball.node().Add<ObjectSelectorItem>();
  stage.Run(3);
  ASSERT_TRUE(IsGlass(ball));
  // A loaded script that waits for the player to come near the ball makes it something to catch.
  // Its target is the node's name, and the ObjectSelectorItem added above is there for scripts to
  // find the node.
  const auto page = std::make_shared<UnifiedPageDocument>();
  page->Roots.emplace_back().Type = "trigger_player_near";
  (*page->Roots[0].Arguments)["target"] = Json(ball.node().name);
  const auto scripts = Make<ExecutableContext>();
  scripts->Load(page);
  PageExecutionRegistry::Register("Catch", scripts);
  stage.Run(3);
  EXPECT_FALSE(IsGlass(ball));
}

TEST_F(WalkingTest, OneSeesThroughABoardThatShowsItsBack) {
  stage.Run(3);
  MeshRenderer& board = Drawn({0.8f, 1.5f, 0.4f}, {1.8f, 1.2f, 0.05f});
  Node& words = board.node().AddChild("Words");
  words.Add<Canvas>().SetKind(Canvas::Kind::World);
  stage.Run(3);
  EXPECT_FALSE(IsGlass(board)) << "one reads it";
  // After half a turn about the upright axis the words face away. Nobody can read them now, so the
  // board clears and the words fade with it.
  words.SetRotation(Quaternion::Around(Up, 180));
  stage.Run(3);
  EXPECT_TRUE(IsGlass(board));
  EXPECT_TRUE(Glass::HasFaded(words, orbit->node().Get<Camera>()));
}

// Something to read, 3 m wide and 2 m high, with its corners going round from the lower left. The
// field filled is the share of width and height that the words take up.
struct Sign final : Component, Readable {
  std::optional<Words> ToRead() const override {
    const auto corner = [&](float x, float y) { return node().world().Point({x, y, 0}); };
    return Words{{corner(-1.5f, -1), corner(-1.5f, 1), corner(1.5f, 1), corner(1.5f, -1)}, 2, filled};
  }
  Vector2 filled{1, 1};
};

TEST_F(WalkingTest, WhatHidesTheSignThatOneReadsTurnsToGlassAlsoBeyondThePerson) {
  Node& sign = stage.Add("Sign");
  sign.SetLocalPosition({0.3f, 1.8f, 6});
  stage.Run(3);
  const Vector3 eye = orbit->node().position(), way = sign.position() - eye;
  // At 70 percent of the way to the sign the lamp is beyond the person, so the sign is what
  // decides about it.
  const Vector3 between = eye + way * 0.7f;
  const MeshRenderer &lamp = Drawn(between, {1, 1, 1}), &beside = Drawn(between + Right * 2, {1, 1, 1});
  stage.Run(3);
  EXPECT_FALSE(IsGlass(lamp)) << "it hides nothing";
  sign.Add<Sign>();
  stage.Run(3);
  ASSERT_TRUE(IsGlass(lamp));
  const Glass& glass = *Glass::CutsOf(lamp, orbit->node().Get<Camera>()).front().glass;
  EXPECT_EQ(glass.seen, 0) << "no tint lies on the words";
  // The middle of the cut has to be at least 0.4 m nearer to the eye than the lamp's own middle.
  EXPECT_LT(Distance(eye, glass.middle), Distance(eye, between) - 0.4f)
      << "or it would cut signs that are seen behind it";
  EXPECT_FALSE(IsGlass(beside));
  // Half the lamp and half the bell make 0.5 + 0.05 = 0.55, so the bell rests on the lamp's top.
  // While the bell is wanted, what carries it stays whole.
  const MeshRenderer& bell = Drawn(between + Up * 0.55f, {0.1f, 0.1f, 0.1f});
  QueltInteractable::Wanted->emplace_back(bell.node());
  stage.Run(3);
  EXPECT_FALSE(IsGlass(lamp)) << "the bell that somebody is to ring would hang in the air";
  QueltInteractable::Wanted->clear();
  stage.Run(3);
  ASSERT_TRUE(IsGlass(lamp));
  EXPECT_TRUE(IsGlass(bell)) << "it stands on the lamp";
  // A collider at 85 percent of the way stands between lamp and sign, so clearing the lamp would
  // show nothing but this wall.
  Box(eye + way * 0.85f, {6, 6, 0.2f});
  stage.Run(3);
  EXPECT_FALSE(IsGlass(lamp)) << "a wall hides the sign";
}

TEST_F(WalkingTest, WhatStandsBeforeTheEmptyEdgeOfASignStaysWhole) {
  Node& sign = stage.Add("Sign");
  sign.SetLocalPosition({0.3f, 1.8f, 6});
  Sign& words = sign.Add<Sign>();
  // The words now reach 0.9 m and 0.6 m from the sign's middle. The desk is in line with a point
  // 1.3 m aside and 0.85 m down, which is still on the sign but off its words.
  words.filled = {0.6f, 0.6f};
  stage.Run(3);
  const MeshRenderer& desk =
      Drawn(Lerp(orbit->node().position(), sign.position() + Vector3{1.3f, -0.85f, 0}, 0.8f), {0.3f, 0.3f, 0.3f});
  stage.Run(3);
  EXPECT_FALSE(IsGlass(desk));
  words.filled = {1, 1};
  stage.Run(3);
  EXPECT_TRUE(IsGlass(desk));
  // FeetAsked gathers the places where somebody is to go. The middle of the desk's underside is
  // added, so the desk marks a goal and has to stay visible.
  InTheWay::FeetAsked->Listen(Action<std::vector<Vector3>&>([&](std::vector<Vector3>& feet) {
    const Bounds& area = desk.WorldBounds();
    feet.push_back({area.center().x, area.min.y, area.center().z});
  }));
  stage.Run(3);
  EXPECT_FALSE(IsGlass(desk)) << "one is to go there";
}

TEST_F(WalkingTest, KeysWalkAlongTheView) {
  stage.Hold(Key::W);
  stage.Run(1);
  EXPECT_NEAR(player.position().z, 1.6f, 0.15f);
  EXPECT_NEAR(player.position().y, 0, 0.05f);
  EXPECT_FLOAT_EQ(movement->CurrentMoveSpeed, movement->walkSpeed);
  stage.Hold(Key::LeftShift);
  stage.Hold(Key::D);
  float before = player.position().x;
  stage.Run(1);
  // Running goes at about 4 m a second. With W and D both held the way is split, so x gets 4 *
  // 0.707 = 2.83 m and the person turns to 45 degrees.
  EXPECT_NEAR(player.position().x - before, 4 * std::sqrt(0.5f), 0.3f);
  EXPECT_NEAR(player.rotation().ToEuler().y, 45, 2);
  stage.Hold(Key::W, false);
  stage.Hold(Key::D, false);
  stage.Run(0.1);
  EXPECT_EQ(movement->CurrentMoveSpeed, 0);
}

TEST_F(WalkingTest, NewcomersAreToldHowBelowWhatTheyLookAt) {
  player.Add<WalkHint>();
  const Vector3 came = player.position();
  // The hint takes its time: it isn't there after 3 s, but it is after 5.
  stage.Run(3);
  EXPECT_FALSE(stage.Has("WalkHint")) << "most find it out";
  stage.Run(2);
  ASSERT_TRUE(stage.Has("WalkHint"));
  // Corner 2 is the upper right one, so even the hint's top stays within the lowest quarter of the
  // screen.
  EXPECT_LT(stage.Find("WalkHint").Get<::Box>()->Corners()[2].y, Screen::Size().y / 4);
  Node& bag = Quelt::UI::ScreenPlaces::Add(Quelt::UI::ScreenPlace::Bag, "Bag").node();
  stage.Frame();
  EXPECT_FALSE(stage.Find("WalkHint").shown()) << "it would cover more than their feet";
  DestroyNow(bag);
  stage.Frame();
  EXPECT_TRUE(stage.Find("WalkHint").shown());
  const auto& hintCard = *stage.Find("WalkHint").Get<Quelt::UI::ScreenCard>();
  Quelt::UI::QueltToasts::Show("Mila has come");
  stage.Run(0.5);
  EXPECT_FALSE(hintCard.IsSeen()) << "one reads one thing at a time";
  stage.Run(Quelt::UI::QueltToasts::DefaultSeconds + 1);
  EXPECT_TRUE(hintCard.IsSeen());
  Node& poster = stage.Add("Poster");  // with buttons, right behind the hint
  poster.Add<Canvas>().SetKind(Canvas::Kind::World);
  poster.Add<PointerTester>();
  const View& eye = *Camera::Main();
  const auto hint = stage.Find("WalkHint").Get<::Box>()->Corners();
  // Corners 0 and 2 are opposite, so their mean is the hint's middle. The ray through it puts the
  // poster straight behind the hint, 2 m from the eye.
  poster.SetPosition(eye.Through({(hint[0].x + hint[2].x) / 2, (hint[0].y + hint[2].y) / 2}).At(2));
  poster.SetRotation(Camera::Main()->node().rotation());
  poster.Need<::Box>().SetSize({1, 1});
  poster.Add<Image>();
  poster.Add<Button>();
  const ::Box& words = *stage.Find("WalkHint/Body").Get<::Box>();
  stage.Run(0.6);
  // Looked at in each frame, since a hint that returned as soon as it had made way would flicker.
  for (int frame = 0; frame < 90; ++frame) {
    stage.Frame();
    EXPECT_TRUE(words.offstage()) << "one may want to press them";
  }
  DestroyNow(poster);
  stage.Run(0.6);
  EXPECT_FALSE(words.offstage());
  stage.Hold(Key::W);
  stage.Run(1);
  EXPECT_TRUE(stage.Has("WalkHint")) << "they haven't looked around";
  stage.Hold(Key::W, false);
  // Being put back to the start must not undo what was learned by walking: one label is left, for
  // looking around.
  player.SetPosition(came);  // as films do
  stage.Run(0.5);
  EXPECT_EQ(stage.Find("WalkHint").AllBelow<Label>().size(), 1u) << "they know how to walk";
  // Turning by 40 degrees completes the second half, and the hint goes.
  orbit->xDeg += 40;
  stage.Run(0.1);
  EXPECT_FALSE(stage.Has("WalkHint"));
}

TEST_F(WalkingTest, TheHintIsGoneWhileOneDoesSomethingElseAndOnceOneHasPlainlyWalked) {
  player.Add<WalkHint>();
  bool hasCard = false;  // such as that of a mirror
  // Elsewhere asks its listeners whether the person is busy with something else. A yes takes the
  // hint away, and a no brings it back.
  InteractableFocus::Elsewhere->Add([&] { return hasCard; });
  stage.Run(5);
  ASSERT_TRUE(stage.Has("WalkHint"));
  hasCard = true;
  stage.Run(0.1);
  EXPECT_FALSE(stage.Has("WalkHint"));
  hasCard = false;
  stage.Run(0.1);
  ASSERT_GT(stage.Find("WalkHint").AllBelow<Label>().size(), 1u);
  // No key is pressed here: being 3 m from where one was counts as having walked.
  player.SetPosition(player.position() + Right * 3);
  stage.Run(0.1);
  EXPECT_EQ(stage.Find("WalkHint").AllBelow<Label>().size(), 1u) << "only how to look around is left";
}

TEST_F(WalkingTest, WhoWalksLeavesTheButtons) {
  Node& screen = stage.Add("Screen");
  screen.Add<Canvas>();
  screen.Add<PointerTester>();
  int pressed = 0;
  Quelt::UI::QueltUIFactory::Button(screen, "Leave", "common.confirm").clicked.Listen(Action<>([&] { ++pressed; }));
  // Tab selects the button, Space presses it, and the arrow then stays with the interface, so
  // neither a jump nor a step may follow. W belongs to walking and takes the selection away.
  stage.Press(Key::Tab);
  stage.Press(Key::Space);
  stage.Hold(Key::Up);
  stage.Run(0.5);
  EXPECT_EQ(pressed, 1);
  EXPECT_NEAR(player.position().Length(), 0, 0.05f);  // these keys were for the interface
  stage.Hold(Key::W);
  stage.Run(0.5);
  EXPECT_GT(player.position().z, 0.5f);
  EXPECT_FALSE(EventSystem::Selected());
}

TEST_F(WalkingTest, JumpsAreForTheGround) {
  stage.Press(Key::Space);
  stage.Run(0.25);
  EXPECT_GT(player.position().y, 0.4f);
  // The person is still in the air and has nothing to jump from.
  EXPECT_FALSE(movement->TryJump());
  stage.Run(1);
  EXPECT_NEAR(player.position().y, 0, 0.05f);
  // Tells that something else has used the space bar, so the next press must not lift the person
  // as well.
  QueltKeyClaims::UsedSpace();
  stage.Press(Key::Space);
  stage.Run(0.2);
  EXPECT_NEAR(player.position().y, 0, 0.05f);
}

TEST_F(WalkingTest, WhoHasJumpedOntoATableStandsThere) {
  // Its top is at 0.35 + 0.35 = 0.7. Even on a layer that rays are meant to pass by, it has to
  // count as ground, or the animator would show somebody falling while they stand.
  Collider& table = Box({0, 0.35f, 0}, {2, 0.7f, 2});
  table.node().layer = static_cast<uint8_t>(Layers::Number("Ignore Raycast"));  // as all furniture of a building
  movement->changeMyPosition({0, 1, 0});
  stage.Run(1.5);
  EXPECT_NEAR(player.position().y, 0.7f, 0.05f);
  EXPECT_TRUE(player.Get<Animator>()->GetBool("IsGrounded"));
  EXPECT_FALSE(player.Get<Animator>()->GetBool("FreeFall"));
}

TEST_F(WalkingTest, WhoPushesAgainstAChairSqueezesPastIt) {
  Collider &chair = Box({0, 0.4f, 1}, {0.5f, 0.8f, 0.5f}), &shelf = Box({0, 0.4f, 4}, {2, 0.8f, 0.5f});
  chair.node().Add<LetsPast>();
  stage.Hold(Key::W);
  // In the open, 0.7 s would take a walker about 1.1 m; the chair's near face at 0.75 stops them
  // first.
  stage.Run(0.7);
  EXPECT_LT(player.position().z, 0.5f) << "it stands in the way";
  // Whoever keeps pushing gets through. The shelf has no LetsPast, so it stops them before its
  // face at z = 3.75.
  stage.Run(4);
  EXPECT_GT(player.position().z, 3);
  EXPECT_LT(player.position().z, shelf.bounds().min.z);
  EXPECT_TRUE(player.Get<Mover>()->Meets(chair)) << "and does so again";
}

TEST_F(WalkingTest, OneSqueezesPastAChairOnASlowDevice) {
  Box({0, 0.4f, 1}, {0.5f, 0.8f, 0.5f}).node().Add<LetsPast>();
  stage.Hold(Key::W);
  // A frame of 0.3 s takes a walker almost half a metre, about the depth of the chair, so getting
  // past must not depend on short steps.
  EXPECT_TRUE(stage.Until([&] { return player.position().z > 2; }, 15, 0.3)) << "at " << player.position().z;
}

TEST_F(WalkingTest, DownAStairNobodyFlies) {
  // Three steps lead down and away from the person, with their tops at 0.6, 0.4 and 0.2.
  for (int step = 0; step < 3; ++step)
    Box({0, 0.1f * static_cast<float>(3 - step), 1 + static_cast<float>(step) * 0.3f},
        {2, 0.2f * static_cast<float>(3 - step), 0.3f});
  movement->changeMyPosition({0, 0.62f, 1});
  stage.Run(0.2);
  stage.Hold(Key::W);
  for (int i = 0; i < 50; ++i) {
    stage.Frame();
    // Asked in each frame, because a walker who isn't kept down on the steps leaves the ground for
    // a moment at every edge.
    ASSERT_TRUE(player.Get<Mover>()->onGround()) << "after " << i << " frames, at " << player.position().y;
  }
  EXPECT_NEAR(player.position().y, 0, 0.05f);
}

TEST_F(WalkingTest, WhoFallsOffTheWorldComesBack) {
  stage.Add("Spawner").Add<SpawnManager>([](SpawnManager& spawner) { spawner.spawnPosition.position = {2, 0.05f, 3}; });
  // The floor ends at x = 20, so nothing is below them here. They fall past -50 before they are
  // taken to the spawner's place.
  movement->changeMyPosition({60, 0, 0});
  stage.Run(4);
  EXPECT_LT(player.position().y, -50);
  stage.Run(2);
  EXPECT_LT(Distance(player.position(), {2, 0, 3}), 0.1f);
}

TEST_F(WalkingTest, TheEyeStaysCalmWhileTheHeadSways) {
  Node &body = player.AddChild("Body"), &head = body.AddChild("Head");
  Node& eye = QueltSteadyEye::Attach(head, body);
  // The eye lets the head go 0.06 m before it follows. At 0.04 it rests, at 0.1 it is drawn along
  // to 0.04, at 0.05 the head is just 0.01 away and it stays, and at -0.1 it comes to -0.04.
  for (auto [sway, seen] : {std::pair{0.04f, 0.0f}, {0.1f, 0.04f}, {0.05f, 0.04f}, {-0.1f, -0.04f}}) {
    head.SetLocalPosition({sway, 0, 0});
    stage.Frame();
    EXPECT_NEAR(eye.localPosition().x, seen, 0.001f) << "at " << sway;
  }
  movement->changeMyPosition({3, 0, 0});
  // The person's own way isn't softened: 3 m less the 0.04 that is left of the last sway.
  EXPECT_NEAR(eye.position().x, 2.96f, 0.001f);  // goes with the person at once
}

TEST_F(WalkingTest, TheViewGlidesOverStairs) {
  // Four steps of 0.18 m lead to a landing at 0.72. It is climbed forwards and then left
  // backwards.
  for (int step = 0; step < 4; ++step)
    Box({0, 0.09f * static_cast<float>(step + 1), 1 + static_cast<float>(step) * 0.3f},
        {2, 0.18f * static_cast<float>(step + 1), 0.3f});
  Box({0, 0.36f, 3.1f}, {2, 0.72f, 3});
  Node& body = player.AddChild("Body");
  player.Need<SoftSteps>().body = body;
  for (auto [key, height] : {std::pair{Key::W, 0.72f}, {Key::S, 0.0f}}) {
    SCOPED_TRACE(height > 0 ? "up" : "down");
    stage.Hold(key);
    float most = 0;
    for (int i = 0; i < 110; ++i) {
      Vector3 before = body.position();
      stage.Frame();
      // Measures the body, which SoftSteps guides, and not the person, who takes a whole step at
      // once. Walking alone makes about 0.027 m a frame, so a limit of 0.065 leaves no room for a
      // jump of 0.18.
      most = std::max(most, Distance(body.position(), before));
    }
    stage.Hold(key, false);
    stage.Run(0.5);
    EXPECT_LT(most, 0.065f);  // without it, a whole step at once
    EXPECT_NEAR(body.position().y, height, 0.03f);
    EXPECT_NEAR(player.position().y, height, 0.03f);
  }
}

TEST_F(WalkingTest, WhoeverComesToATakenPlaceFindsAFreeOne) {
  // A long wall whose near face is at x = 1.1; a free place beyond it would be in another room.
  Box({1.2f, 1.5f, 0}, {0.2f, 3, 40});
  std::vector<Node*> people{&player};
  for (int i = 0; i < 12; ++i) {
    Node& other = stage.Add("Other");
    BuildPlayer(other);
    // Movers that met could push each other apart. As they ignore one another, the distance has to
    // come from StepAside.
    for (Node* before : people) other.Get<Mover>()->Ignore(*before->Get<Mover>());
    other.Get<PlayerNetworkSetup>()->StepAside();
    for (Node* before : people)
      EXPECT_GT(Distance(before->position(), other.position()), 0.59f) << "of the " << i << "th";
    EXPECT_LT(other.position().x, 1);  // on this side of the wall
    EXPECT_NEAR(other.position().y, 0, 0.05f);
    people.push_back(&other);
  }
}

TEST_F(WalkingTest, WhoHoldsThePlayerHoldsTheirWalkOnly) {
  QueltMoveLock::Hold(&player);
  stage.Hold(Key::W);
  stage.Run(0.5);
  EXPECT_NEAR(player.position().z, 0, 0.01f);
  // A walk ordered by a script goes on despite the hold: 0.5 s at 2 m a second make 1 m.
  movement->ScriptedWalk({1, 5, 0}, 2);
  stage.Run(0.5);
  EXPECT_NEAR(player.position().x, 1, 0.1f);
  movement->StopScriptedWalk();
  // W has been down all the while, so the walk begins as soon as the hold is gone.
  QueltMoveLock::Drop(&player);
  stage.Run(0.5);
  EXPECT_GT(player.position().z, 0.5f);
}

TEST_F(WalkingTest, WhoeverWasHiddenHoldsNobody) {
  Node& window = stage.Add("Window");
  QueltMoveLock::Hold(&window.Add<Canvas>());
  EXPECT_FALSE(PlayerMovement::MayWalk());
  // Hiding the window ends its hold. Showing it again must not renew it, or the person would be
  // stuck without knowing why.
  window.SetActive(false);
  stage.Frame();
  window.SetActive(true);
  EXPECT_TRUE(PlayerMovement::MayWalk());
}

TEST_F(WalkingTest, TheCameraStaysBeforeWalls) {
  orbit->SetDesiredDistance(4);
  stage.Run(2);
  auto away = [&] { return Distance(orbit->node().position(), orbit->HeadPoint()); };
  // The eye stands aside as well as behind, in proportion to the distance. If aside were a fifth
  // of distance, 4 m back would make 4 * 1.02 = 4.08 m in all.
  EXPECT_NEAR(away(), 4 * std::hypot(1, orbit->aside / orbit->distance), 0.05f);
  Box({0, 1.5f, -2}, {10, 4, 0.5f});
  stage.Frame();
  EXPECT_LT(away(), 1.75f);
  // This wall's face is at z = -0.7. The eye gets so close to the person that their own body is no
  // longer drawn, as it would fill the picture.
  Box({0, 1.5f, -0.8f}, {10, 4, 0.2f});
  stage.Frame();
  EXPECT_EQ(orbit->node().Get<Camera>()->layers & Layers::Mask({"LocalAvatarBody"}), 0u);
}

TEST_F(WalkingTest, TheViewLooksOverTheShoulderThatHasRoom) {
  const auto aside = [&] { return orbit->node().position().x; };
  stage.Run(3);
  EXPECT_NEAR(aside(), orbit->aside, 0.02f);
  // Runs beside the view from z = -5 to 0.2 with its face at x = 1.55, so there is no room over
  // the right shoulder.
  const auto& partition = Box({1.6f, 1.5f, -2.4f}, {0.1f, 4, 5.2f});
  stage.Run(5);
  EXPECT_NEAR(aside(), -orbit->aside, 0.02f);
  // Free space on the right is no reason to swing back while the left side serves as well.
  DestroyNow(partition.node());
  stage.Run(5);
  EXPECT_LT(aside(), 0) << "it stays calm";
}

TEST_F(WalkingTest, NobodyStandsRightBeforeTheCamera) {
  Node& other = stage.Add("Other");
  BuildPlayer(other);
  const MeshRenderer& body = other.AddChild("Body").Add<MeshRenderer>();
  orbit->SetDesiredDistance(3);
  stage.Run(2);
  // Puts the other person 0.6 m to the right and so far behind the player. With the eye about 3 m
  // back, 2.5 is right before it and 5 is behind it.
  const auto hidden = [&](float behind) {
    other.SetPosition(Vector3{0.6f, 0, -behind});
    stage.Frame();
    return body.hiddenByOthers();
  };
  EXPECT_FALSE(hidden(0));  // beside who plays here
  EXPECT_TRUE(hidden(2.5f));
  EXPECT_TRUE(hidden(1.6f)) << "twice as large as who plays here";
  EXPECT_FALSE(hidden(5));
  orbit->SetDesiredDistance(0.5f);
  stage.Run(2);
  const Vector3 eye = orbit->node().position();
  other.SetPosition({eye.x + 0.2f, 0, eye.z});
  stage.Frame();
  EXPECT_TRUE(body.hiddenByOthers()) << "it stands in their head";
  orbit->SetDesiredDistance(3);
  stage.Run(2);
  // Hides the body once more, so that one can see the orbit undo this as it is switched off;
  // otherwise the person would stay invisible.
  hidden(2.5f);
  orbit->SetEnabled(false);
  EXPECT_FALSE(body.hiddenByOthers());
}

TEST_F(WalkingTest, WhoTalksWithOneIsSeenBesideOnesOwnHead) {
  for (float across : {-0.7f, -0.3f, 0.0f, 0.4f}) {
    const Vector3 face{across, 1.6f, 1.6f};
    for (int i = 0; i < 120; ++i) {
      // The wish to see a face lasts only while it is repeated, so it is said before each frame.
      // Four seconds without it bring the usual view back.
      CameraOrbit::KeepInSight(face);
      stage.Frame();
    }
    const Vector3 eye = orbit->node().position(), head = player.position() - eye, there = face - eye;
    // The angle between one's own head and the face, seen from above with the eye as its corner.
    // If it is too small, the head covers the face.
    const float between = (std::atan2(there.x, there.z) - std::atan2(head.x, head.z)) * ToDegrees;
    EXPECT_GT(std::abs(between), 4) << across << " m to the right";
  }
  stage.Run(4);
  EXPECT_NEAR(orbit->node().position().x, orbit->aside, 0.02f) << "afterwards it looks over the right shoulder again";
}

TEST_F(WalkingTest, WhoSpeaksIsFramedUntilOneWalksOrLooksAround) {
  const auto listen = [&](Vector3 face, double seconds) {
    // The talk has to be told anew for each frame. The result is true if the face ends up 0.5 to
    // 3.2 m from the eye, between 40 and 60 percent of the picture's width and 55 and 85 percent
    // of its height.
    for (double past = 0; past < seconds; past += 1 / 60.0) {
      TalkView::Frame(face, false);
      stage.Frame(1 / 60.0);
    }
    const Vector3 at = Camera::Main()->ToScreen(face);
    const Vector2 share{at.x / Screen::Size().x, at.y / Screen::Size().y};
    return at.z > 0.5f && at.z < 3.2f && Rect{0.4f, 0.55f, 0.2f, 0.3f}.Contains(share);
  };
  const Vector3 near{-0.4f, 1.6f, 1.5f}, far{-4, 1.6f, -7}, behindWall{6, 1.6f, 0};
  Box({5.5f, 1, 0}, {0.2f, 4, 20});
  EXPECT_FALSE(listen(near, 0.2)) << "it comes softly";
  // "far" is about 8 m away and behind the person, so the view has to travel there and back. Begin
  // marks each new talk.
  for (const Vector3 face : {near, far, near}) {
    TalkView::Begin();
    EXPECT_TRUE(listen(face, 1.5)) << Distance(player.position(), face) << " m away";
  }
  TalkView::Begin();
  listen(behindWall, 1.5);
  // The wall's near face is at x = 5.4 and the speaker at 6, so the eye may not follow to that
  // side.
  EXPECT_LT(orbit->node().position().x, 5.4f) << "it goes through no wall";
  // Walking and turning both take the view back. Further frames of the same talk can't claim it
  // again; the next Begin can.
  for (const bool walks : {true, false}) {
    TalkView::Begin();
    ASSERT_TRUE(listen(far, 4));
    if (walks)
      stage.Hold(Key::W);
    else
      orbit->xDeg += 30;
    EXPECT_FALSE(listen(far, 0.6));
    stage.Hold(Key::W, false);
    EXPECT_FALSE(listen(far, 4)) << "they have taken the view back";
    EXPECT_EQ(TalkView::Face(), nullptr);
  }
  Node& friendOfTheirs = stage.Add("Friend");
  PeopleBefore::Add(friendOfTheirs);
  const Vector3 among = player.position() + Vector3{0, 1.6f, 2.5f};
  for (const float side : {-0.9f, 0.9f}) {
    friendOfTheirs.SetPosition(player.position() + Vector3{side, 0, 2.2f});
    TalkView::Begin();
    EXPECT_TRUE(listen(among, 4));
    // A product below 0 puts the eye on the other side of the speaker from the friend: with the
    // friend at 0.9, on the right, it has to be left of the speaker.
    EXPECT_LT((orbit->node().position().x - among.x) * side, 0) << "who speaks is the largest";
  }
  Node& another = stage.Add("Another");
  PeopleBefore::Add(another);
  const Vector3 inRow = player.position() + Vector3{0, 1.6f, 4};
  // The two others stand 0.8 m to either side at the speaker's depth, so only a view from straight
  // ahead keeps the speaker nearest.
  friendOfTheirs.SetPosition(player.position() + Vector3{-0.8f, 0, 4});
  another.SetPosition(player.position() + Vector3{0.8f, 0, 4});
  TalkView::Begin();
  EXPECT_TRUE(listen(inRow, 4));
  EXPECT_NEAR(orbit->node().position().x, inRow.x, 0.2f) << "from either side, one of the others would be nearer";
  DestroyNow(another);
  DestroyNow(friendOfTheirs);
  TalkView::Begin();
  ASSERT_TRUE(listen(among, 4));
  const Node& eye = orbit->node();
  // Seen from where the eye is now, the post is 0.8 m away and 30 degrees off the line to the
  // face, so the next talk has to find another place.
  const Vector3 post = eye.position() + Quaternion::Around(Up, 30) * HeadingOf(among - eye.position()) * 0.8f;
  Box(post, {0.3f, 4, 0.3f}).node().Add<PartOfBuilding>();
  TalkView::Begin();
  EXPECT_TRUE(listen(among, 4));
  // The post does no harm if it is behind the eye, more than 1.2 m away or outside the picture.
  const Vector3 seen = Camera::Main()->ToScreen(post);
  EXPECT_TRUE(seen.z < 0 || seen.z > 1.2f || !Camera::Main()->Area().Contains(Vector2{seen.x, seen.y}))
      << "a post would fill that side of the picture";
  // One is already walking as this talk begins, so it gets no hold on the view.
  stage.Hold(Key::W);
  TalkView::Begin();
  listen(near, 3);
  EXPECT_EQ(TalkView::Face(), nullptr) << "one is on one's way";
}

// Whoever listens stands inside, and three people outside.
TEST_F(WalkingTest, WhoSpeaksBeyondADoorIsTheLargestThere) {
  // The two walls leave a door from 1.05 m left to 1.05 m right, about 2.2 m ahead. Speaker and
  // others stand close together beyond it, so the eye's place decides who looks largest.
  const Vector3 here = player.position(), speaker = here + Vector3{0.6f, 0, 3.5f};
  Box(here + Vector3{2.45f, 1.75f, 2.2f}, {2.8f, 3.5f, 0.2f});
  Box(here + Vector3{-4.85f, 1.75f, 2.2f}, {7.6f, 3.5f, 0.2f});
  const Vector3 others[] = {here + Vector3{-0.1f, 0, 3.9f}, here + Vector3{-0.85f, 0, 3.5f}};
  for (const Vector3 place : others) {
    Node& other = stage.Add("Other");
    other.SetPosition(place);
    PeopleBefore::Add(other);
  }
  TalkView::Begin();
  for (int frame = 0; frame < 240; ++frame) {
    TalkView::Frame(speaker + Up * 1.3f, false);
    stage.Frame(1 / 60.0);
  }
  const Vector3 eye = orbit->node().position();
  // Nearest means largest, here by at least 0.1 m before each of the others.
  for (const Vector3 place : others) EXPECT_LT(FlatDistance(eye, speaker) + 0.1f, FlatDistance(eye, place));
}

TEST_F(WalkingTest, AWindowThatHidesAHeadHidesTheBodyToo) {
  Quelt::UI::BehindWindows::IsRoom->Add([] { return true; });
  Node& other = stage.Add("Other");
  other.SetPosition(player.position() + Vector3{0, 0, 3});
  PeopleBefore::Add(other);
  const auto& body = other.Add<MeshRenderer>();
  Own<Quelt::Creator::CreatorModal> window = Quelt::Creator::CreatorUI::MakeModal("Window", "common.close", 900, 700);
  const auto isSeen = [&] {
    stage.Run(0.5);
    return !body.hiddenByOthers();
  };
  EXPECT_TRUE(isSeen());
  window->Show(true);
  EXPECT_FALSE(isSeen());
  // The card is 900 wide; moved 1500 to the left, it no longer covers the person 3 m ahead.
  window->card->SetAnchoredPosition({-1500, 0});
  EXPECT_TRUE(isSeen()) << "it stands beside them";
  window->card->SetAnchoredPosition({});
  EXPECT_FALSE(isSeen());
  window->Show(false);
  EXPECT_TRUE(isSeen());
}

TEST_F(WalkingTest, TheViewMakesRoomAboveWordsUnlessOneLooksAround) {
  constexpr float Words = 0.25f;  // of the screen's height
  QueltPointerMode::SetFreeCursor(true);
  // Screen heights count from the bottom, so words that take up the lowest 0.25 cover the feet
  // while their share is below that.
  const auto feet = [&] { return Camera::Main()->ToScreen(player.position()).y / Screen::Size().y; };
  const auto listen = [&] {
    for (int i = 0; i < 150; ++i) {
      // Cover holds only while it is repeated; 4 s after the last call the feet are back at their
      // usual height.
      Quelt::UI::RoomForWords::Cover(Words);
      stage.Frame();
    }
  };
  const float usual = feet();
  EXPECT_LT(usual, Words);
  listen();
  EXPECT_GT(feet(), Words);
  stage.Run(4);
  EXPECT_NEAR(feet(), usual, 0.01f);
  stage.MoveMouse({400, 300});
  stage.HoldMouse(true, Mouse::RightButton);
  // The mouse moves on in each frame with the right button down, and the words must not shift a
  // view that somebody is steering.
  for (int i = 0; i < 60; ++i) {
    stage.MoveMouse({400 + 2.0f * static_cast<float>(i), 300});
    Quelt::UI::RoomForWords::Cover(Words);
    stage.Frame();
  }
  EXPECT_NEAR(feet(), usual, 0.02f) << "one looks around";
}

TEST_F(WalkingTest, TheCameraStaysUnderCeilings) {
  Node& roof = stage.Add("Roof");
  // The box begins at the node itself, so the node's height is that of the ceiling's underside.
  roof.Add<Collider>([](Collider& made) { made.SetBox({0, 0.1f, 0}, {10, 0.2f, 10}); });
  orbit->SetDesiredDistance(4);
  // At 50 degrees and 4 m the eye would be about 3 m above the head, so each of these ceilings has
  // to press it down.
  orbit->yDeg = 50;
  for (float height : {3.0f, 2.3f, 2.0f, 1.83f, 1.8f}) {
    roof.SetPosition(Up * height);
    stage.Run(0.5);
    EXPECT_LT(orbit->node().position().y, height - 0.05f) << "of " << height;
    // Under ceilings below 2.2 m the view may come as close as it must; in higher rooms it has to
    // keep more than 1.5 m.
    EXPECT_TRUE(height < 2.2f || Distance(orbit->node().position(), player.position()) > 1.5f)
        << "in a room of " << height;
  }
}

TEST_F(WalkingTest, TheRightButtonTurnsTheViewAndTheWheelComesCloser) {
  stage.MoveMouse({400, 300});
  stage.HoldMouse(true, Mouse::RightButton);
  stage.MoveMouse({500, 300});
  stage.Frame();
  // 100 pixels make 20 degrees, which is 0.2 for each.
  EXPECT_NEAR(orbit->xDeg, 20, 1);
  stage.HoldMouse(false, Mouse::RightButton);
  float before = orbit->DesiredDistance();
  stage.Scroll(2);
  EXPECT_LT(orbit->DesiredDistance(), before);
  for (double frame : {1.0 / 144, 0.2}) {  // as far on a quick machine as on a slow one
    // One press takes off a fifth, from 4 to 3.2, whatever the length of the frame.
    orbit->SetDesiredDistance(4);
    PCPlayerUiManager::Instance->setZoomValue(true);
    stage.Frame(frame);
    EXPECT_NEAR(orbit->DesiredDistance(), 3.2f, 0.01f);
  }
  // Whoever is held can't zoom either, so the wheel leaves the distance as it is.
  QueltMoveLock::Hold(&player);
  before = orbit->DesiredDistance();
  stage.Scroll(2);
  EXPECT_EQ(orbit->DesiredDistance(), before);
}

// Labels stand where one looks.
TEST_F(WalkingTest, TheRightButtonTurnsTheViewAlsoOverALabelInTheRoom) {
  Node& board = stage.Add("Board");
  board.Add<Canvas>([](Canvas& canvas) { canvas.SetKind(Canvas::Kind::World); });
  board.Add<PointerTester>();
  board.Need<::Box>().SetSize({4, 4});
  board.Add<Image>();
  // One metre before the eye the board lies under the pointer, as Hits::First confirms. It may
  // take clicks, but the right button has to turn the view just as without it.
  board.SetPosition(orbit->node().position() + orbit->node().forward());
  board.SetRotation(orbit->node().rotation());
  stage.MoveMouse({400, 300});
  stage.Frame();
  ASSERT_TRUE(Hits::First({400, 300}));
  stage.HoldMouse(true, Mouse::RightButton);
  stage.MoveMouse({500, 300});
  stage.Frame();
  EXPECT_NEAR(orbit->xDeg, 20, 1);
}

TEST_F(WalkingTest, TheMousePointsOrTurnsAsTheUserSays) {
  QueltPointerMode& mode = *QueltPointerMode::Instance();
  QueltPointerMode::SetFreeCursor(false);
  EXPECT_FALSE(QueltPointerMode::IsCursorFree());
  // A hold frees the cursor while something needs it. After the drop it stays free until the next
  // click, so that it doesn't vanish by itself.
  QueltPointerMode::Hold(&player);
  stage.Frame();
  EXPECT_TRUE(QueltPointerMode::IsCursorFree());
  QueltPointerMode::Drop(&player);
  stage.Frame();
  EXPECT_TRUE(QueltPointerMode::IsCursorFree());
  stage.ClickAt({400, 300});
  EXPECT_FALSE(QueltPointerMode::IsCursorFree());
  stage.Press(Key::Escape);
  EXPECT_TRUE(QueltPointerMode::IsCursorFree());
  QueltPointerMode::SetMouseSpeed(9);
  // Too high a speed is cut down to the greatest one allowed.
  EXPECT_EQ(QueltPointerMode::MouseSpeed(), QueltPointerMode::MouseSpeedMax);
  // Without the mode nothing could free a caught cursor again, so it has to count as free.
  DestroyNow(mode);
  EXPECT_TRUE(QueltPointerMode::IsCursorFree());
}

TEST_F(WalkingTest, WhoComesCloseLooksWithTheirOwnEyes) {
  CameraManager& views = *CameraManager::Instance.Get();
  Node& eyes = player.AddChild("Eyes");
  eyes.SetLocalPosition(Up * 1.75f);
  views.SetFpsCameraTarget(&eyes);
  auto away = [&] { return Distance(views.currentActiveCamera->node().position(), eyes.position()); };
  orbit->xDeg = 40;
  // At 0.8 m the view changes over to the person's own eyes. It keeps the heading of 40 and leaves
  // out their body.
  orbit->SetDesiredDistance(0.8f);
  stage.Run(0.3);
  EXPECT_TRUE(views.isFps);
  EXPECT_LT(away(), 0.3f);
  EXPECT_NEAR(views.currentActiveCamera->node().rotation().ToEuler().y, 40, 3);
  EXPECT_EQ(views.currentActiveCamera->layers & Layers::Mask({"LocalAvatarBody"}), 0u);
  PlayerMovement::Stand(player.position(), 130);
  stage.Run(0.3);
  EXPECT_NEAR(views.currentActiveCamera->node().rotation().ToEuler().y, 130, 3)
      << "who is taken to a place looks ahead";
  orbit->SetDesiredDistance(3);
  stage.Run(2);
  EXPECT_FALSE(views.isFps);
  EXPECT_GT(away(), 2);
  for (bool own : {true, false}) {  // by the button
    views.switchCamera();
    stage.Run(2);
    EXPECT_EQ(views.isFps, own);
    // The camera has to be at the eyes exactly when isFps says so; the flag alone wouldn't show
    // that the active camera has changed, too.
    EXPECT_EQ(away() < 0.3f, own);
  }
}

TEST_F(WalkingTest, WhoEditedSeesThemselvesFromBehindAgain) {
  // One digit for each orbit in their order, 1 if it is switched on. "10" means that the first one
  // shows the person, and "00" that editing has switched both off.
  auto views = [] {
    std::string on;
    for (const auto& one : CameraManager::Instance->orbits) on += one->enabled() ? "1" : "0";
    return on;
  };
  EXPECT_EQ(views(), "10");
  auto& session = QueltEditPresenter::Ensure().Session();
  session.SetEditing(true);
  stage.Run(0.2);
  EXPECT_EQ(views(), "00");
  session.SetEditing(false);
  stage.Run(0.2);
  EXPECT_EQ(views(), "10");
}

}  // namespace
