/*
 * Checks the hall in which somebody with a headset waits for a room: its screen, light, mirror,
 * sounds and things to grab. The fixture builds the lounge on the current rig and waits for its
 * avatar, so its tests begin in a finished hall, set headset input by hand and let time pass with
 * stage.Run or Until. Several tests follow the way into a room, where an open RoomOpening::Wait
 * keeps the wearer in the hall until it ends. The plain tests at the end need no hall and check
 * reflection, clock, globe and sound samples by their numbers.
 */
#include <gtest/gtest.h>

#include "app/home/lounge/ChalkController.h"
#include "app/home/lounge/QueltLounge.h"
#include "app/home/lounge/QueltLoungeAvatar.h"
#include "app/home/lounge/QueltLoungeContent.h"
#include "app/home/lounge/QueltLoungeExhibit.h"
#include "app/home/lounge/QueltLoungeGrabbable.h"
#include "app/home/lounge/QueltLoungeMedia.h"
#include "app/home/lounge/QueltLoungeMirror.h"
#include "app/home/lounge/QueltLoungeProps.h"
#include "app/home/lounge/QueltLoungeSounds.h"
#include "app/home/lounge/QueltLoungeToggle.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/QueltGraphicsTier.h"
#include "app/network/BundleSpawner.h"
#include "app/people/headset/QueltAvatarRig.h"
#include "app/people/headset/QueltComfortEffects.h"
#include "app/people/headset/QueltFirstPersonHead.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/space/surroundings/RoomLight.h"
#include "engine/physics/Body.h"
#include "rooms/people/WalkPose.h"
#include "tests/support/app/HeadsetRoomTest.h"

namespace {

struct LoungeTest : HeadsetRoomTest {
  LoungeTest() {
    QueltLounge::Create(*QueltXRRig::Current);
    // The avatar may come some time after Create, and tests use it without waiting again, so the
    // fixture waits for it here.
    Until([] { return QueltLounge::IsShown() && QueltLounge::Instance->Avatar(); });
    stage.Run(0.6);
  }
  QueltXRRig& Rig() { return *QueltXRRig::Current; }
  Node& Hall() { return QueltLounge::Instance->Content()->node(); }
  // The place is in the hall's own coordinates and is turned into world space here, since the hall
  // lies below the room; the yaw is handed on unchanged. The short run lets the new stance take
  // hold before a test goes on.
  void See(Vector3 place, float yaw) {
    Rig().PutAt(Hall().world().Point(place), yaw);
    stage.Run(0.2);
  }
};

}  // namespace

TEST_F(LoungeTest, OneStandsInTheHallWithABodyAndTheScreenHangsOnTheTelevision) {
  ASSERT_TRUE(QueltLounge::IsShown());
  // A second Create hands back the lounge that already stands instead of building another.
  EXPECT_EQ(QueltLounge::Create(Rig()), QueltLounge::Instance.Get());
  // The hall's floor lies under height 0, so the height of the feet tells hall and room apart.
  EXPECT_NEAR(Rig().Feet().y, -QueltLounge::Below, 0.05f);
  EXPECT_NEAR(Rig().Yaw(), 180, 1);
  EXPECT_TRUE(Rig().InRoom());
  EXPECT_FALSE(Rig().Effects().IsHeld());
  ASSERT_TRUE(QueltLounge::Instance->Avatar());
  EXPECT_NEAR(Distance(QueltLounge::Instance->Avatar()->node().position(), Rig().Feet()), 0, 0.01f);
  EXPECT_FALSE(Rig().LeftHand()->Child("LoungeHandLeft"));  // it has hands of its own

  // As large as the screen that floats before one.
  QueltVirtualScreen& screen = *QueltVirtualScreen::Instance;
  EXPECT_TRUE(screen.IsDocked());
  const Node& panel = screen.Panel()->node();
  // Width divided by distance gives the apparent size: a panel twice as wide and twice as far away
  // yields the same number. So a television across the hall can be compared with the floating
  // screen.
  const float seen = QueltVirtualScreen::PixelWidth * panel.localScale().x /
                     Distance(panel.position(), Rig().Head()->node().position());
  EXPECT_NEAR(seen, QueltVirtualScreen::PanelWidthMetres / QueltVirtualScreen::Distance, 0.05f);
  // Each press and release turns docking over. The screen begins docked, so the first press must
  // free it and the second must hang it up again.
  for (bool docked : {false, true}) {
    headset.hand(Hand::Right).primary = true;
    stage.Run(0.1);
    headset.hand(Hand::Right).primary = false;
    stage.Run(1);
    EXPECT_EQ(screen.IsDocked(), docked);
  }
  EXPECT_NEAR(Rig().Feet().y, -QueltLounge::Below, 0.05f);  // the same button jumps elsewhere
}

// The hall has loaded the avatar already: in the room it is worn before anybody knows who has a headset.
TEST_F(LoungeTest, InTheRoomOnesOwnHairIsOutOfSight) {
  EnterAsPerson();
  const PlayerNetworkSetup& me = *PlayerNetworkSetup::Instance;
  const std::vector<SkinnedRenderer*> skins = me.model()->AllBelow<SkinnedRenderer>();
  // The test goes by the layer, not by whether a renderer is enabled, and one skin on that layer
  // is enough.
  EXPECT_TRUE(
      std::ranges::any_of(skins, [](const auto* skin) { return skin->node().layer == QueltFirstPersonHead::Layer(); }));
  EXPECT_TRUE(me.node().Get<QueltAvatarRig>()) << "and one's hands are where they are";
}

TEST_F(LoungeTest, TheHallsLightWinsUntilOneLeaves) {
  Environment room;
  room.fogDensity = 0.5f;
  room.fog = true;
  // The room's fog is set while the hall is shown. The hall has to cover it for now and give back
  // exactly this value at the end.
  Environment::Now() = room;
  Light& sun = stage.Add("Sun").Add<Light>([](Light& light) { light.kind = Light::Kind::Sun; });
  RoomLight::SpaceStands(&sun);
  stage.Run(1);
  // The hall darkens the sun by emptying its layer mask, not by disabling the light; leaving has
  // to restore the full mask, ~0u.
  EXPECT_EQ(sun.layers, 0u);
  EXPECT_LT(Environment::Now().fogDensity, 0.1f);
  EXPECT_FALSE(Environment::Now().grids.empty());
  // This lamp burns for a second under the hall and is then switched off by its own side. Leaving
  // must not bring it back on with the rest.
  Light& off = stage.Add("Lamp").Add<Light>();
  stage.Run(1);
  off.SetEnabled(false);

  bool ready = false, entered = false;
  // The wait must be open before Enter, or nothing would hold the hall: the callback comes only
  // after waits.End().
  RoomOpening::Wait waits("the test");
  ASSERT_TRUE(QueltLounge::Instance->Enter([] { return true; }, [&] { entered = true; }));
  stage.Run(2);
  EXPECT_TRUE(QueltLounge::IsHoldingForRoom());
  EXPECT_FALSE(entered);
  waits.End();
  ready = Until([&] { return entered; });
  EXPECT_TRUE(ready);
  stage.Run(1);
  EXPECT_FALSE(QueltLounge::IsShown());
  EXPECT_FALSE(Rig().Effects().IsHeld());
  EXPECT_EQ(sun.layers, ~0u);
  EXPECT_FALSE(off.enabled());
  EXPECT_FLOAT_EQ(Environment::Now().fogDensity, 0.5f);
  // Nobody stands there any more.
  EXPECT_FALSE(QueltLounge::Instance->Enter([] { return true; }, [] {}));
}

TEST_F(LoungeTest, WhoNoLongerWantsToEnterStays) {
  bool entered = false;
  // Enter says true although the question is answered with no: the result tells that the attempt
  // was taken up, not that the room will be entered. Afterwards the hall must hold nothing back,
  // neither the room nor the comfort effects.
  ASSERT_TRUE(QueltLounge::Instance->Enter([] { return false; }, [&] { entered = true; }));
  stage.Run(1);
  EXPECT_TRUE(QueltLounge::IsShown());
  EXPECT_FALSE(QueltLounge::IsHoldingForRoom() || entered || Rig().Effects().IsHeld());
}

TEST_F(LoungeTest, OneEntersARoomFromTheHallAndOthersSeeNobodyBefore) {
  Enter();
  // The box is one high and centred half a unit down, so its top lies at height 0, where the feet
  // are expected once the hall is gone.
  stage.Add("Floor").Add<Collider>([](Collider& floor) { floor.SetBox({0, -0.5f, 0}, {50, 1, 50}); });
  // Opened before the spawner exists, so that the person can appear while the wearer is still kept
  // in the hall.
  RoomOpening::Wait waits("the test");
  stage.Add("Spawner of people").Add<SpawnManager>();
  ASSERT_TRUE(Until([] { return PlayerNetworkSetup::Instance.Get() && QueltLounge::IsHoldingForRoom(); }));
  stage.Run(1);
  EXPECT_NEAR(Rig().Feet().y, -QueltLounge::Below, 0.1f);
  waits.End();
  ASSERT_TRUE(Until([] { return !QueltLounge::IsShown(); }));
  stage.Run(1);
  EXPECT_NEAR(Rig().Feet().y, 0, 0.2f);
  EXPECT_NEAR(Distance(PlayerNetworkSetup::Instance->node().position(), Rig().Feet()), 0, 0.05f);
}

// Somebody else has joined, but still stands in their own hall.
TEST_F(LoungeTest, NobodySeesOrHearsWhoHasNotComeYet) {
  EnterAsPerson();
  ASSERT_TRUE(Until([] { return !QueltLounge::IsShown(); }, 10));
  Guest& lena = Meet("lena");
  ASSERT_TRUE(Until([&] { return !lena.heard.empty(); }, 10));
  const int32_t id = lena.client->AllocateViewId();
  // The spawn event is raised by hand, so Lena's person and avatar appear here while no pose has
  // come from her yet. That is the state of somebody who has joined but still stands in the hall.
  lena.client->Raise(BundleSpawner::ManualInstantiationCodePhoton,
                     RoomTable{{"prefabname", "PC/Player"},
                               {"position", Vector3{2, 0, 2}},
                               {"rotation", Quaternion{}},
                               {"photonviewid", id},
                               {"userPrefabExtension", false},
                               {"customdata", RoomList{"", false, uint8_t{1}}}},
                     RoomClient::To::Others, RoomClient::Keep::Yes);
  ASSERT_TRUE(Until([&] { return NetView::Find(id); }, 10));
  ASSERT_TRUE(Until([&] { return NetView::Find(id)->node().Get<PlayerNetworkSetup>()->avatarLoaded; }, 10));
  const PlayerNetworkSetup& copy = *NetView::Find(id)->node().Get<PlayerNetworkSetup>();
  // Counts as seen only if the avatar's UI is shown and not one renderer is hidden; a single
  // hidden part makes it false.
  const auto seen = [&] {
    return copy.avatarUI->shown() &&
           std::ranges::none_of(copy.model()->AllBelow<Renderer>(), &Renderer::hiddenByOthers);
  };
  CatchUp();
  EXPECT_FALSE(seen());
  EXPECT_TRUE(copy.avatarAudioSource->mute);

  // The sending end takes the same id as the copy, so what it writes reaches that copy.
  auto view = Make<RoomView>(*lena.client);
  view->SetId(id);
  struct Wearer : Object {
    void Write(RoomList& values) {
      // The order is part of the stream: first the walk pose, then the hands as one block. The
      // span carries its length in its type, so the buffer has to be exactly RigPoseCodec::Size
      // long.
      WalkPose{.position = {2, 0, 2}}.Write(values);
      Bytes hands(Quelt::XR::RigPoseCodec::Size);
      Quelt::XR::RigPoseCodec::Write({}, std::span<uint8_t, Quelt::XR::RigPoseCodec::Size>(hands));
      values.emplace_back(std::move(hands));
    }
  };
  auto wearer = Make<Wearer>();
  view->Writing.Listen(wearer.Get(), &Wearer::Write);
  EXPECT_TRUE(Until([&] {
    // Lena's streams are written anew at each check, until a pose has arrived and brought her into
    // sight and hearing.
    lena.client->WriteStreams();
    return seen();
  }));
  EXPECT_FALSE(copy.avatarAudioSource->mute);
}

TEST_F(LoungeTest, WhatIsThrownOutOfTheHallComesBack) {
  auto* ball = Hall().Child("ball")->Get<QueltLoungeGrabbable>();
  const Vector3 home = ball->node().position();
  // Tries again until the ball really is 10 away, at most ten times 0.05 seconds, so that it
  // cannot be home already when the next check looks.
  for (int tries = 0; tries < 10 && Distance(ball->node().position(), home) < 10; ++tries) {
    ball->node().SetPosition(home + Vector3{30, 0, 0});  // a body on its way may still say where it was
    stage.Run(0.05);
  }
  stage.Run(0.5);
  // The way back takes a while: half a second later the ball is still outside, and after another
  // second and a half it lies at home.
  EXPECT_GT(Distance(ball->node().position(), home), 10);
  stage.Run(1.5);
  EXPECT_LT(Distance(ball->node().position(), home), 0.5f);
  // A hand that closes on it takes it along.
  See({-2, 0, 3}, 0);
  // The headset reports hands relative to the rig's offset node, so the ball's world position goes
  // through the inverse of that node's matrix.
  const Matrix4 back = Rig().Origin()->offset->world().Inverse();
  headset.hand(Hand::Right).position = back.Point(ball->node().position());
  // The hand has to be at the ball before the grip closes, hence a step of its own.
  stage.Run(0.1);
  headset.hand(Hand::Right).grip = 1;
  stage.Run(0.2);
  ASSERT_TRUE(ball->Held());
  headset.hand(Hand::Right).position.y += 0.6f;
  stage.Run(0.3);
  EXPECT_NEAR(Distance(ball->node().position(), Rig().RightHand()->position()), 0, 0.15f);
  headset.hand(Hand::Right).grip = 0;
  stage.Run(0.1);
  EXPECT_FALSE(ball->Held() || Rig().Holds(Hand::Right));
}

TEST_F(LoungeTest, TheFireGoesOutSlowlyAndItsSignFollowsTheLanguage) {
  auto* fire = Hall().Below<QueltLoungeToggle>();
  Light& glow = *fire->lights[0];
  SoundSource& crackle = *fire->sounds[0];
  EXPECT_TRUE(fire->on() && glow.enabled() && crackle.playing());
  fire->Set(false);
  // The flames vanish at once, while light and crackle fade: the light is still on after 0.3
  // seconds, and both are off after 0.8.
  EXPECT_FALSE(fire->objects[0]->active());
  stage.Run(0.3);
  EXPECT_TRUE(glow.enabled());
  stage.Run(0.5);
  EXPECT_FALSE(glow.enabled() || crackle.playing());
  Quelt::UI::QueltLoc::SetLanguage("fr");
  EXPECT_EQ(fire->node().Find("Title")->Get<Label>()->text(), "Feu");
  EXPECT_EQ(fire->node().Find("Label")->Get<Label>()->text(), "Éteint");
  // The language is shared by the whole program, so it is put back for the tests that follow.
  Quelt::UI::QueltLoc::SetLanguage("en");
  fire->Set(true);
  stage.Run(1);
  EXPECT_TRUE(glow.enabled() && crackle.playing());
}

TEST_F(LoungeTest, TheMirrorIsOnlyDrawnForWhoSeesIt) {
  auto* mirror = Hall().Below<QueltLoungeMirror>();
  headset.ShowEyes(200, 200);
  const struct {
    Vector3 place;
    float yaw;
    bool seen;
  } cases[] = {{{0, 0, -1.35f}, 115, true}, {{0, 0, -1.35f}, 295, false}, {{0, 0, 7}, 180, false}};
  for (const auto& one : cases) {
    See(one.place, one.yaw);
    // The counter keeps running, so the difference over one frame counts: two drawings, one for
    // each eye, or none.
    const int before = mirror->drawn;
    stage.Frame();
    EXPECT_EQ(mirror->drawn - before, one.seen ? 2 : 0) << one.yaw;
  }
  headset.ShowEyes(0, 0);
}

TEST_F(LoungeTest, OnAWeakHeadsetTheMirrorIsDrawnForOneEyeAfterTheOtherAndLooksTheSame) {
  auto* mirror = Hall().Below<QueltLoungeMirror>();
  headset.ShowEyes(200, 200);
  See({1.3f, 0, -1.9f}, 116);
  QueltGraphicsTier::Set(QueltGraphicsTier::Low);
  const auto seen = [&] {
    // No time passes in this frame, so two pictures in a row can differ through the mirror but not
    // through movement.
    stage.Frame(0);
    return Device::Read(*headset.picture(0));
  };
  // Two frames are thrown away so that each eye has had its turn from this stance before anything
  // is compared.
  seen();
  seen();
  const int before = mirror->drawn;
  const Pixels first = seen(), second = seen();
  // One drawing a frame, against two at full quality. Both pictures are of the same eye, whose
  // mirror is fresh in one and kept in the other, so they must nearly match.
  EXPECT_EQ(mirror->drawn - before, 2);
  double off = 0;
  for (size_t i = 0; i < first.rgba.size(); ++i) off += std::abs(first.rgba[i] - second.rgba[i]);
  EXPECT_LT(off / static_cast<double>(first.rgba.size()), 0.2);
  headset.ShowEyes(0, 0);
}

TEST(LoungeMirror, ReflectsAcrossItsPlaneAndKnowsWhereTheGlassIs) {
  // The plane is z = 2. A point at z = 5 lies 3 beyond it and lands at 2 - 3 = -1, with x and y
  // unchanged.
  const Matrix4 turned = QueltLoungeMirror::Reflection({0, 0, 1, -2});
  EXPECT_LT(Distance(turned.Point({1, 2, 5}), {1, 2, -1}), 1e-5f);
  const Matrix4 toClip = Sight::Perspective(90, 1, 0.1f, 100);
  const Bounds glass{{-1, -1, 0}, {1, 1, 0}};
  const auto area = QueltLoungeMirror::GlassRect(toClip, glass, Matrix4::Pose({0, 0, 4}, {}));
  ASSERT_TRUE(area);
  // At 90 degrees and a distance of 4 the view reaches 4 to each side. The glass reaches 1, so its
  // edge is at 1/4 = 0.25, and the margin is added to that.
  EXPECT_NEAR(area->right, 0.25f + QueltLoungeMirror::CropMargin, 0.001f);
  // Crop stretches the area over the whole picture, so its right edge has to land on 1.
  EXPECT_NEAR((QueltLoungeMirror::Crop(*area) * Vector4{area->right, area->above, 0, 1}).x, 1, 1e-5f);
  EXPECT_FALSE(QueltLoungeMirror::GlassRect(toClip, glass, Matrix4::Pose({0, 0, 0.5f}, {})));  // it fills the view
  EXPECT_FALSE(QueltLoungeMirror::GlassRect(toClip, glass, Matrix4::Pose({0, 0, -1}, {})));    // it lies behind
}

TEST(LoungeProps, TheClockShowsTheTimeAndAGlobeFollowsTheHandAroundIt) {
  Stage stage;
  Node& wall = stage.Add("Clock");
  auto& clock = wall.Add<QueltLoungeClock>();
  clock.hourHand = wall.AddChild("Hour");
  clock.minuteHand = wall.AddChild("Minute");
  stage.Frame();
  clock.Show(15, 30, 0);
  // It is read from the side that the forward axis points away from.
  EXPECT_LT(Distance(clock.minuteHand->localRotation() * Up, -Up), 0.001f);
  // Half past three is 3.5 hours of 30 degrees, 105 in all, so the hour hand moves on between the
  // hours. Its x is then about 0.97, which the next check tests without relying on the sign of the
  // rotation.
  EXPECT_LT(Distance(clock.hourHand->localRotation() * Up, Quaternion::Around(Forward, -105) * Up), 0.001f);
  EXPECT_GT((clock.hourHand->localRotation() * Up).x, 0.9f);

  Node& ball = stage.Add("Globe");
  Node& hand = stage.Add("Hand");
  auto& globe = ball.Add<QueltLoungeGlobe>();
  const auto put = [&](float angle) { hand.SetPosition(Quaternion::Around(Up, angle) * Forward); };
  put(170);
  // The hand is in place before Hold, so 170 degrees is the angle from which turning is measured.
  globe.Hold(&hand);
  stage.Frame();
  const float before = ball.rotation().ToEuler().y;
  put(-170);  // 20 degrees on, not 340 back
  stage.Frame();
  EXPECT_NEAR(WrapDegrees(ball.rotation().ToEuler().y - before), 20, 0.1f);
  globe.Hold(nullptr);
  // Let go, the globe does not stop but settles to its idle speed.
  stage.Run(20);
  EXPECT_NEAR(globe.velocity, QueltLoungeGlobe::Idle, 1);
}

TEST(LoungeSounds, BeginInSilenceAndLoopWithoutAClick) {
  for (int bar : {0, 7}) EXPECT_EQ(QueltLoungeSounds::NoteSamples(bar)[0], 0);
  // Notes outside 0 to 7 are clamped to the nearest end: -3 gives note 0 and 12 gives note 7.
  EXPECT_EQ(QueltLoungeSounds::Note(-3), QueltLoungeSounds::Note(0));
  EXPECT_EQ(QueltLoungeSounds::Note(12), QueltLoungeSounds::Note(7));
  const std::vector<float> fire = QueltLoungeSounds::CrackleSamples();
  EXPECT_EQ(fire.size(), 330750u);
  // The last sample must meet the first, or the loop would jump there and click.
  EXPECT_NEAR(fire.front(), fire.back(), 0.05f);
  // A second call gives the very same samples, so chance may play no part that differs between
  // calls.
  EXPECT_EQ(fire, QueltLoungeSounds::CrackleSamples());
}
