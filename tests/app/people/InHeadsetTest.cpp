/*
 * Drives a simulated headset through a player's rig and checks where feet, eyes, body, hands and
 * grabbed things end up. The fixture builds a floor, a player and a rig on one stage. A test
 * writes to the headset's head and hands, lets the stage run for some time, and then reads the
 * rig, the player or a component; a teleport asked of the rig directly is checked at once. The
 * last tests do without this fixture and go through small tables or inputs for surfaces, logging,
 * frame times, fingers and comfort.
 */
#include <gtest/gtest.h>

#include "app/QueltLogPolicy.h"
#include "app/Start.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/arriving/PlayerTemplate.h"
#include "app/people/headset/AnimateOnInput.h"
#include "app/people/headset/QueltAvatarRig.h"
#include "app/people/headset/QueltComfort.h"
#include "app/people/headset/QueltComfortEffects.h"
#include "app/people/headset/QueltFirstPersonHead.h"
#include "app/people/headset/QueltLocalRig.h"
#include "app/people/headset/QueltTeleportSurfaces.h"
#include "app/people/headset/QueltXRMoves.h"
#include "app/people/headset/QueltXRPointerBridge.h"
#include "app/people/headset/QueltXRSession.h"
#include "app/people/headset/TeleportArc.h"
#include "app/people/moving/Passage.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/QueltPerfProbe.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltHandTouch.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "engine/animation/Animator.h"
#include "engine/headset/SimulatedHeadset.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "tests/support/app/OrderedDevice.h"
#include "tests/support/engine/Stage.h"

using Quelt::XR::SurfacePolicy;

namespace {

// Somebody with a headset on a floor, at its middle.
struct InHeadset : testing::Test {
  OrderedDevice ordered{DeviceManager::VR};
  SimulatedHeadset headset;
  Stage stage{StartQuelt};
  Node& player = stage.Add("Player");
  PlayerNetworkSetup* person = nullptr;
  QueltXRRig* rig = nullptr;

  Node& Box(Vector3 center, Vector3 size) {
    Node& made = stage.Add("Block");
    made.SetPosition(center);
    made.Add<Collider>([&](Collider& shape) { shape.SetBox({}, size); });
    return made;
  }
  // The order matters. The headset is in place before the session is asked for its rig, and the
  // player is built while inactive, so that it is already one's own with a loaded avatar when it
  // wakes. The rig is attached after that, with half a second to settle.
  InHeadset() {
    stage.Add("Device").Add<DeviceManager>();
    Headset::SetDevice(&headset);
    stage.Frame();
    rig = QueltXRSession::Ensure()->Rig();
    // One thick and centred at -0.5, the floor has its top at height 0, so feet that stand on it
    // read y = 0.
    Box({0, -0.5f, 0}, {40, 1, 40});
    player.SetActive(false);
    BuildPlayer(player);
    person = player.Get<PlayerNetworkSetup>();
    person->mine = person->avatarLoaded = true;
    player.SetActive(true);
    QueltLocalRig::AttachIfHeadset(*person);
    stage.Run(0.5);
  }
  ~InHeadset() override { Headset::SetDevice(nullptr); }
  // Lets the stick go after the given time and runs on for 0.2 seconds. A teleport needs that
  // release, since letting go is what carries it out.
  void Push(Hand hand, Vector2 stick, double seconds) {
    headset.hand(hand).stick = stick;
    stage.Run(seconds);
    headset.hand(hand).stick = {};
    stage.Run(0.2);
  }
  bool Dark() { return rig->Effects().IsDark(); }
  void Near(Vector3 place, Vector3 wanted, float within = 0.05f) {
    EXPECT_NEAR(Distance(place, wanted), 0, within) << place.x << " " << place.y << " " << place.z;
  }
};

TEST_F(InHeadset, SticksWalkAndTurnAndTheBodyStandsWhereTheWearerDoes) {
  EXPECT_TRUE(rig->InRoom());
  Push(Hand::Left, {0, 1}, 1);
  EXPECT_NEAR(rig->Feet().z, 1.8f, 0.2f);
  Push(Hand::Right, {1, 0}, 0.5);  // one push, one turn
  // 45 is the default snap angle; half a second of held stick must not add a second step and make
  // it 90.
  EXPECT_NEAR(rig->Yaw(), 45, 0.5f);
  Near(player.position(), rig->Feet(), 0.01f);
  EXPECT_NEAR(player.rotation().ToEuler().y, 45, 0.5f);
  // What moves the body takes the wearer along.
  PlayerMovement::Instance()->changeMyPosition({5, 0, 5});
  stage.Run(0.1);
  Near(rig->Feet(), {5, 0, 5});
  EXPECT_FALSE(player.Get<Mover>()->enabled());
}

TEST_F(InHeadset, WhoMayNotWalkNeitherWalksNorJumpsNorCrouchesNorTeleports) {
  int put = 0;
  Passage::BeforeMove->Listen(Action<>([&] { ++put; }));
  // Tries walking, both buttons at once, and a teleport aimed at the floor three ahead, which Push
  // releases. The height is read while the buttons are still down, since a jump might be over by
  // the end.
  const auto tryAll = [&] {
    const Vector3 before = rig->Feet();
    Push(Hand::Left, {0, 1}, 0.3);
    headset.hand(Hand::Right).primary = headset.hand(Hand::Right).secondary = true;
    stage.Run(0.1);
    const float risen = rig->Feet().y;
    headset.hand(Hand::Right).primary = headset.hand(Hand::Right).secondary = false;
    headset.Point(Hand::Right, {0, 0, 3});
    Push(Hand::Right, {0, 1}, 0.2);
    stage.Run(0.3);
    EXPECT_FALSE(rig->Moves().Crouched());
    EXPECT_LT(risen, 0.01f);
    Near(rig->Feet(), before);
  };
  // Two separate bans: a frozen person, and a hold set by a script. The first is lifted before the
  // second is set, so each has to work alone.
  person->isFrozen = true;
  tryAll();
  person->isFrozen = false;
  PlayerMovement::heldByScript = true;
  rig->SetSeated(true, 0.45f);
  rig->SetSeated(false);  // to get up frees nobody
  tryAll();
  EXPECT_EQ(put, 0);
}

TEST_F(InHeadset, RecentringAndPuttingItOnElsewhereMoveNobodyInTheRoom) {
  rig->TeleportTo({3, 0, -2}, 90);
  stage.Run(0.3);
  headset.now.head = {{0.4f, 1.6f, 0.3f}, Quaternion::Euler({0, 20, 0})};
  stage.Run(0.3);
  const Vector3 feet = rig->Feet();
  const float yaw = rig->Yaw();
  QueltXRSession::Recentre();
  stage.Run(0.2);
  Near(rig->Feet(), feet);
  EXPECT_NEAR(rig->Yaw(), yaw, 0.5f);
  // Taken off here and put on elsewhere, the tracked head leaps to {-3, 1.6, 2} and 200 degrees.
  // That is no walk and no turn, so feet and yaw must stay as they were read before.
  headset.now.worn = false;
  stage.Run(0.2);
  headset.now.worn = true;
  headset.now.head = {{-3, 1.6f, 2}, Quaternion::Euler({0, 200, 0})};
  stage.Run(0.2);
  Near(rig->Feet(), feet);
  EXPECT_NEAR(rig->Yaw(), yaw, 0.5f);
}

// Nothing holds back a real step.
TEST_F(InHeadset, WhoStepsThroughAWallSeesNothingAndIsBackSoon) {
  // Even with this fade off the view has to go dark. The wall reaches from z = 0.55 to 0.65 and
  // the head goes to 1.5, beyond it.
  QueltComfort::SetWallFade(false);
  Box({0, 1.5f, 0.6f}, {6, 3, 0.1f});
  headset.now.head.position.z = 1.5f;
  stage.Run(0.5);
  EXPECT_TRUE(Dark());
  EXPECT_LT(player.position().z, 0.55f);  // as others see them
  stage.Run(2);
  EXPECT_FALSE(rig->Moves().Lost());
  EXPECT_LT(rig->Feet().z, 0.55f);
  stage.Run(0.5);
  EXPECT_FALSE(Dark());
}

// Neither below a table nor with a thing put onto their head.
TEST_F(InHeadset, NobodyIsStuckInTheDark) {
  const auto crouch = [&] {
    headset.hand(Hand::Right).secondary = true;
    stage.Run(0.1);
    headset.hand(Hand::Right).secondary = false;
    stage.Run(0.8);
  };
  crouch();
  // The slab hangs from 1.375 to 1.425. The second press asks to stand up beneath it and is
  // refused, without darkness; once the table is inactive the same press works.
  Node& table = Box({0, 1.4f, 0}, {2, 0.05f, 2});
  crouch();
  EXPECT_TRUE(rig->Moves().Crouched());
  EXPECT_FALSE(Dark());
  table.SetActive(false);
  crouch();
  EXPECT_FALSE(rig->Moves().Crouched());

  Box(rig->Head()->node().position(), {1, 0.4f, 1});
  Box({0, 1.5f, 3}, {6, 3, 0.1f});
  stage.Run(2.5);
  EXPECT_TRUE(Dark());
  // Darkness must not hold them. Three seconds at about 1.8 would lead beyond 5, so passing 0.5
  // shows that they left the block around their head, and staying below 3 that the wall still
  // stops them.
  Push(Hand::Left, {0, 1}, 3);
  EXPECT_FALSE(Dark());
  EXPECT_GT(rig->Feet().z, 0.5f);
  EXPECT_LT(rig->Feet().z, 3);
  Near(player.position(), rig->Feet(), 0.01f);
}

TEST_F(InHeadset, WhatSomebodyHoldsDarkensNothing) {
  Node& cup = Box(rig->Head()->node().position(), {0.1f, 0.1f, 0.1f});
  auto& pose = cup.Add<QueltNetworkTransform>();
  pose.SetHeld(true);
  stage.Run(0.5);
  EXPECT_EQ(rig->Effects().Darkness(), 0);
  pose.SetHeld(false);
  stage.Run(0.3);
  EXPECT_TRUE(Dark());
}

TEST_F(InHeadset, AJumpIsNeverSeen) {
  struct Case {
    Vector3 to;
    float yaw;
    bool blink, dark;
  };
  // A hop of 0.4 stays light even with blinking on, a jump of 3 goes dark, and the same distance
  // stays light with blinking off.
  for (const Case& one :
       {Case{{0.4f, 0, 0}, 0, true, false}, Case{{3, 0, 0}, 350, true, true}, Case{{-3, 0, 0}, 10, false, false}}) {
    rig->TeleportTo({}, 0);
    stage.Run(1);
    QueltComfort::SetTeleportBlink(one.blink);
    rig->TeleportTo(one.to, one.yaw);
    EXPECT_EQ(Dark(), one.dark);  // in this very frame
    Near(rig->Feet(), one.to, 0.001f);
    // A yaw of 350 may come back as -10; the difference of -360 wraps to 0, so both pass.
    EXPECT_NEAR(WrapDegrees(rig->Yaw() - one.yaw), 0, 0.01f);
  }
}

TEST_F(InHeadset, TheStickTeleportsWhereABodyFits) {
  // Sweeps the hand from -60 to 58 degrees in steps of 2 with the stick forward, giving each pitch
  // 0.05 seconds to move the arc. It settles on the pitch whose goal came closest and returns that
  // distance. The stick is still forward afterwards; letting go is left to the caller.
  const auto aim = [&](Vector3 at) {
    // So that the arc comes down there.
    const Vector3 hand = rig->RightHand()->position();
    Vector3 best;
    float nearest = 1e9f;
    for (float pitch = -60; pitch < 60; pitch += 2) {
      headset.hand(Hand::Right).rotation = Quaternion::Euler({pitch, 0, 0});
      headset.hand(Hand::Right).stick = {0, 1};
      stage.Run(0.05);
      const auto& goal = rig->node().Get<TeleportArc>()->goal();
      if (goal && Distance(*goal, at) < nearest) {
        nearest = Distance(*goal, at);
        best = {pitch, 0, 0};
      }
    }
    headset.hand(Hand::Right).rotation = Quaternion::Euler(best);
    stage.Run(0.05);
    (void)hand;
    return nearest;
  };
  EXPECT_LT(aim({0.2f, 0, 3}), 0.4f);
  headset.hand(Hand::Right).stick = {};
  stage.Run(0.6);
  EXPECT_NEAR(rig->Feet().z, 3, 0.5f);
  // Below a shelf nobody stands.
  rig->TeleportTo({}, 0);
  // The shelf covers z from 2 to 4. The wanted spot is 1 away from its nearest edge and 1.05 below
  // its top, so a goal beside or upon it is well over 0.7 away.
  Box({0, 1, 3}, {4, 0.1f, 2});
  stage.Run(0.5);
  EXPECT_GT(aim({0.2f, 0, 3}), 0.7f);
}

TEST_F(InHeadset, EyesAreWhereThoseOfTheAvatarAre) {
  const auto eyes = [&] { return rig->Head()->node().position().y; };
  QueltXRMoves::AvatarEyeHeight = 1.8f;
  stage.Run(1.5);
  EXPECT_NEAR(eyes(), 1.8f, 0.02f);
  headset.hand(Hand::Right).secondary = true;
  stage.Run(0.1);
  headset.hand(Hand::Right).secondary = false;
  stage.Run(0.5);
  EXPECT_NEAR(eyes(), 1.25f, 0.02f);
  EXPECT_TRUE(rig->Moves().Crouched());
  // On a chair of the space: standing in their own room or sitting down there, they see from the same height.
  rig->SetSeated(true, 0.45f);
  stage.Run(1.5);
  // Seat height plus 0.45 of the eye height: 0.45 + 0.81 = 1.26.
  EXPECT_NEAR(eyes(), 0.45f + 0.45f * 1.8f, 0.03f);
  // Now the wearer sits down in their own room as well. The rig gets six seconds to make up for
  // the lower head, and the tolerance is wider.
  headset.now.head.position.y = 1.15f;
  stage.Run(6);
  EXPECT_NEAR(eyes(), 0.45f + 0.45f * 1.8f, 0.15f);
}

TEST_F(InHeadset, TheAvatarMovesAsItsWearerDoes) {
  person->LoadAvatar("quelt:visitor");
  ASSERT_TRUE(stage.Until([&] { return person->model(); }));
  const auto& body = *player.Get<Animator>();
  const auto bone = [&](HumanBone one) -> Node& { return *body.Bone(one); };
  QueltAvatarRig::AttachLocal(player, *person->model(), *rig);
  const float eyes = *QueltXRMoves::AvatarEyeHeight;
  EXPECT_GT(eyes, 1.4f);
  // Whoever sits while they are measured is no smaller for it.
  Node& hips = bone(HumanBone::Hips);
  // Half a unit lower is how a sitting avatar looks when it is measured; attaching again must give
  // the same eye height.
  hips.SetLocalPosition(hips.localPosition() - Up * 0.5f);
  QueltAvatarRig::AttachLocal(player, *person->model(), *rig);
  EXPECT_NEAR(*QueltXRMoves::AvatarEyeHeight, eyes, 0.001f);

  headset.hand(Hand::Right).position = {0.25f, 1.3f, 0.28f};
  headset.hand(Hand::Right).grip = 0;
  stage.Run(2);
  const Node& controller = *rig->RightHand();
  // The controller is not where the wrist is, so the fixed offset is turned by the controller's
  // rotation before it is added.
  const Vector3 wrist = controller.position() + controller.rotation() * QueltAvatarRig::WristFromGrip;
  Near(bone(HumanBone::RightHand).position(), wrist, 0.01f);
  const Quaternion open = bone(HumanBone::RightMiddleProximal).localRotation();
  headset.hand(Hand::Right).grip = 1;
  stage.Run(0.1);
  EXPECT_NEAR(Angle(open, bone(HumanBone::RightMiddleProximal).localRotation()), 70, 1);
  // Who bends down bends their knees and keeps their feet where they are.
  const Vector3 foot = bone(HumanBone::LeftFoot).position();
  const float high = hips.position().y;
  headset.now.head.position.y -= 0.4f;
  stage.Run(0.5);
  EXPECT_LT(hips.position().y, high - 0.3f);
  Near(bone(HumanBone::LeftFoot).position(), foot, 0.04f);
}

TEST_F(InHeadset, OnesOwnHeadIsOutOfSight) {
  person->LoadAvatar("quelt:visitor");
  ASSERT_TRUE(stage.Until([&] { return person->model(); }));
  const auto triangles = [&](bool head) {
    int count = 0;
    for (SkinnedRenderer* skin : person->model()->AllBelow<SkinnedRenderer>())
      count += (skin->node().layer == QueltFirstPersonHead::Layer()) == head ? skin->mesh()->TriangleCount() : 0;
    return count;
  };
  // Taken before hiding, as the measure for the split: the head must hold more than a twentieth of
  // it, and both parts together exactly as much, so that no triangle is lost or doubled.
  const int whole = triangles(false);
  ASSERT_TRUE(QueltFirstPersonHead::Hide(person->model()));
  EXPECT_GT(triangles(true), whole / 20);
  EXPECT_EQ(triangles(true) + triangles(false), whole);
  // The shift binds before the &, so this reads the one bit of the camera's mask that stands for
  // the head's layer.
  EXPECT_FALSE(rig->Head()->layers >> QueltFirstPersonHead::Layer() & 1);
}

// What presses, drags and lets go.
struct Told final : Component, PointerTarget {
  std::string all;
  void OnPointer(Message message) override {
    // The message's number picks its letter, so the letters have to stand in the order of the
    // enum. Over and Drag are left out of the record.
    if (message != Over && message != Drag) all += "PRCDEOL"[message];
  }
};

TEST_F(InHeadset, TheHandThatPressedLastIsTheMouse) {
  const Vector3 thing{3, 1.2f, 1};  // beside the panel
  Told& button = Box(thing, {0.4f, 0.4f, 0.4f}).Add<Told>();
  // A zone that hears no pointer is air.
  Box({2, 1.2f, 1}, {0.5f, 2, 2}).Get<Collider>()->SetTrigger(true);
  headset.Point(Hand::Right, thing);
  headset.Point(Hand::Left, thing);
  stage.Run(0.1);
  EXPECT_TRUE(rig->RightHand()->Child("Ray")->active());
  for (float trigger : {1.0f, 0.0f}) {
    headset.hand(Hand::Right).trigger = trigger;
    stage.Run(0.1);
  }
  EXPECT_EQ(button.all, "EPCR");
  // The left hand takes over by pressing: P without a new E, as the thing was pointed at all
  // along. Turning away brings L, and the release still reaches what was pressed, without a C.
  headset.hand(Hand::Left).trigger = 1;
  stage.Run(0.1);
  headset.Point(Hand::Left, {-5, 1.2f, 0});
  stage.Run(0.1);
  headset.hand(Hand::Left).trigger = 0;
  stage.Run(0.1);
  EXPECT_EQ(button.all, "EPCRPLR");  // let go elsewhere: no click
  EXPECT_FALSE(rig->LeftHand()->Child("Ray")->active());

  // It hears so too when the other hand takes over, or the hand is lost.
  button.all.clear();
  headset.Point(Hand::Left, thing);
  // Left presses and keeps holding, then right presses: E and P for the left, R to end its press,
  // P for the right. Losing the right hand adds R and L. None of these releases makes a click.
  for (Hand hand : {Hand::Left, Hand::Right}) {
    headset.hand(hand).trigger = 1;
    stage.Run(0.1);
  }
  headset.hand(Hand::Right).tracked = headset.hand(Hand::Right).connected = false;
  stage.Run(1);
  EXPECT_EQ(button.all, "EPRPRL");
}

TEST_F(InHeadset, TheGripTakesWhatTheHandTouchesOrPointsAt) {
  // Inactive until all its parts are on, so that they wake together and not one by one.
  const auto place = [&](Vector3 where) -> Node& {
    Node& thing = stage.Add("Thing");
    thing.SetActive(false);
    thing.SetPosition(where);
    thing.Add<Collider>([](Collider& shape) { shape.SetBox({}, One * 0.2f); });
    thing.Add<Body>([](Body& body) { body.SetKinematic(true); });
    thing.Add<ApiObjectGrabbable>();
    thing.Add<QueltNetworkTransform>();
    thing.Add<RuntimeMadeObject>();
    thing.SetActive(true);
    return thing;
  };
  const auto grip = [&](float amount) {
    headset.hand(Hand::Right).grip = amount;
    stage.Run(0.1);
  };
  Controller& hand = headset.hand(Hand::Right);
  Node& near = place({0.5f, 1.2f, 0.4f});
  hand.position = {0.42f, 1.2f, 0.35f};
  grip(1);
  EXPECT_TRUE(near.Get<QueltNetworkTransform>()->IsHeld());
  EXPECT_EQ(rig->Holds(Hand::Right), &near);
  const Vector3 before = near.position();
  hand.position += Up * 0.3f;
  stage.Run(0.1);
  Near(near.position(), before + Up * 0.3f, 0.01f);
  grip(0);
  EXPECT_FALSE(near.Get<QueltNetworkTransform>()->IsHeld());
  // From afar, unless a wall stands between.
  Node& far = place({2, 1.2f, 0.4f});
  // Out of touch now and pointing along x. The first cube was let go 0.3 higher, so it is not in
  // the way.
  hand.position = {0.3f, 1.2f, 0.4f};
  headset.Point(Hand::Right, {2, 1.2f, 0.4f});
  Node& wall = Box({1.2f, 1.2f, 0.4f}, {0.1f, 2, 2});
  grip(1);
  EXPECT_FALSE(far.Get<QueltNetworkTransform>()->IsHeld());
  grip(0);
  DestroyNow(wall);
  grip(1);
  EXPECT_TRUE(far.Get<QueltNetworkTransform>()->IsHeld());
  Near(far.position(), {2, 1.2f, 0.4f}, 0.02f);
  grip(0);
  // Nobody sees a curtain that a script has hidden: it covers nothing, and no hand takes it.
  Node& curtain = place({1.2f, 1.2f, 0.4f});
  curtain.Get<RuntimeMadeObject>()->SetMeshRenderer(false);
  grip(1);
  EXPECT_FALSE(curtain.Get<QueltNetworkTransform>()->IsHeld());
  EXPECT_TRUE(far.Get<QueltNetworkTransform>()->IsHeld());
  grip(0);
  // What has to be touched is taken from as far as somebody reaches over a table.
  far.Get<ApiObjectGrabbable>()->isDistanceGrabbable = false;
  // The hand is at x = 0.3, so the cube's middle is first 2.2 away and then 1.2; the second is
  // within reach.
  for (const float away : {2.5f, 1.5f}) {
    far.SetPosition({away, 1.2f, 0.4f});
    stage.Run(0.1);
    grip(1);
    EXPECT_EQ(far.Get<QueltNetworkTransform>()->IsHeld(), away < 2);
    grip(0);
  }
}

TEST_F(InHeadset, AHandFeelsOnlyWhatIsThere) {
  Node& card = stage.Add("Card");
  card.SetPosition({0.5f, 1.2f, 0.4f});
  auto& touch = card.Add<QueltHandTouch>();
  touch.area =
      Action<Bounds&>([&](Bounds& area) { area = {card.position() - One * 0.1f, card.position() + One * 0.1f}; });
  touch.available = Action<bool&>([](bool&) {});
  int gripped = 0;
  touch.Gripped.Listen(Action<bool>([&](bool) { ++gripped; }));
  headset.hand(Hand::Right).position = {0.5f, 1.2f, 0.4f};
  const auto grip = [&] {
    for (const float way : {0.0f, 1.0f}) {
      headset.hand(Hand::Right).grip = way;
      stage.Run(0.3);
    }
    return std::exchange(gripped, 0);
  };
  EXPECT_EQ(grip(), 1);
  // The limit holds for as long as this object lives, so it needs a name: a temporary would be
  // gone before the next grip.
  const Presence::Limit taken(card, Presence::Away);
  EXPECT_EQ(grip(), 0);
}

TEST(SurfacePolicy, SaysWhatBearsPeople) {
  using enum SurfacePolicy::Owner;
  // The scene bears people even without leave, a placed object when it allows it, and persons and
  // triggers not even then.
  for (auto [owner, allows, bears] : {std::tuple{Scene, false, true},
                                      {PlacedObject, false, false},
                                      {PlacedObject, true, true},
                                      {Person, true, false},
                                      {Trigger, true, false}})
    EXPECT_EQ(SurfacePolicy::IsSurface(owner, allows), bears);
  for (auto [degrees, walkable] : {std::pair{30.0f, true}, {40.0f, false}, {90.0f, false}})
    EXPECT_EQ(SurfacePolicy::IsWalkable(Quaternion::Euler({degrees, 0, 0}) * Up, 35), walkable);
  // A normal of length zero has no slope and is refused, not taken for flat ground.
  EXPECT_FALSE(SurfacePolicy::IsWalkable({}, 35));
}

TEST(QueltLogPolicy, WritesWhereItIsDevelopedOrAskedTo) {
  for (auto [link, development, on] :
       {std::tuple{"", true, true}, {"", false, false}, {"quelt://open?scene=4&logs=1", false, true}}) {
    QueltLogPolicy::Apply(link, development);
    EXPECT_TRUE(QueltLogPolicy::Verbose == on && Log::IsOn() == on);
  }
  // The setting is global and outlasts this test, so logging is left on whatever the last row was.
  QueltLogPolicy::Apply("", true);
}

TEST(QueltPerfProbe, SaysWhatFramesTakeAndIsGone) {
  Stage stage(StartQuelt);
  struct Ear : Object {
    std::string line;
    void Hear(Log::Level, std::string_view said) {
      if (said.starts_with("[QueltPerfProbe]")) line = said;
    }
  };
  auto ear = Make<Ear>();
  Log::heard().Listen(ear.Get(), &Ear::Hear);
  QueltPerfProbe::Run("walking", 3);
  // Nothing may be reported while the probe still measures; after 0.3 seconds in all, the line is
  // there and the probe's node is gone.
  stage.Run(0.1);
  EXPECT_EQ(ear->line, "");
  stage.Run(0.2);
  EXPECT_TRUE(ear->line.starts_with("[QueltPerfProbe] walking: 10 frames in ")) << ear->line;
  EXPECT_FALSE(Scenes::Find("QueltPerfProbe"));
}

TEST(AnimateOnInput, TheLastInputDecides) {
  Stage stage;
  Node& finger = stage.Add("Finger");
  SimulatedHeadset headset;
  Headset::SetDevice(&headset);
  auto& hand = stage.Add("Hand").Add<AnimateOnInput>([&](AnimateOnInput& made) {
    for (auto [name, path] :
         {std::pair{"Grab", "<XRController>{LeftHand}/{Grip}"}, {"Pinch", "<XRController>{LeftHand}/{Trigger}"}}) {
      auto action = Make<InputAction>(name, InputAction::Value, path);
      action->Enable();
      made.animationInputs.push_back({name, action});
    }
    made.fingers = {finger};
    made.bends.push_back({"Index", {}});
    for (auto [name, bends] : {std::pair{"Default", 0.0f}, {"Grab", 80.0f}, {"IndexClick", 40.0f}})
      made.bends[0].poses.push_back({name, {{true, {0, bends, 0}}, {false}, {false}, {false}}});
    // Turns the bends the other way, hence -40 and -80 below.
    made.neg = -1;
  });
  const auto bent = [&] { return WrapDegrees(finger.localRotation().ToEuler().y); };
  headset.hand(Hand::Left).grip = 1;
  stage.Frame();
  EXPECT_NEAR(bent(), 0, 0.01f);  // the trigger, at rest, has the last word
  headset.hand(Hand::Left).trigger = 1;
  stage.Frame();
  EXPECT_NEAR(bent(), -40, 0.01f);
  // Lower case finds the pose "Grab" as well, and its 80 degrees apply at once, without a frame.
  hand.BendFingers("grab");
  EXPECT_NEAR(bent(), -80, 0.01f);
  // The headset was declared after the stage and so is destroyed before it; it has to be taken
  // away first.
  Headset::SetDevice(nullptr);
}

TEST(Comfort, KeepsWhatPeopleBear) {
  Stage stage;
  EXPECT_TRUE(QueltComfort::SnapAngle() == 45 && QueltComfort::TeleportBlink() && QueltComfort::WallFade() &&
              !QueltComfort::Vignette() && !QueltComfort::Seated());
  // 10 is raised to 30, 35 becomes 45 although 30 lies closer, and 30 stays.
  for (auto [set, kept] : {std::pair{10.0f, 30.0f}, {35.0f, 45.0f}, {30.0f, 30.0f}}) {
    QueltComfort::SetSnapAngle(set);
    EXPECT_EQ(QueltComfort::SnapAngle(), kept);
  }
}

}  // namespace
