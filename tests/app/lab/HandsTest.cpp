// Taking things of the laboratory into one's hands, and putting them where they belong: one aims and presses a key.
#include <gtest/gtest.h>

#include "app/activity/players/Who.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/core/LabKinds.h"
#include "app/lab/core/LabParts.h"
#include "app/lab/core/LabWear.h"
#include "app/lab/devices/LabSafety.h"
#include "app/lab/devices/LabThermometer.h"
#include "app/lab/glass/LabStopper.h"
#include "app/lab/glass/LabTiltPour.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/carrying/HeadsetGrab.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "engine/physics/Collider.h"
#include "engine/render/LineRenderer.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/OrderedDevice.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Interactables;

namespace {

// In the laboratory of the first run, at the bench with the glasses.
struct LabHands : testing::Test {
  Visitor mila;

  // Asserts in here end Enter alone and not the test, so the tests check HasFatalFailure() right
  // after it. The wait for eleven glasses and the grab keeps First from searching a laboratory
  // that is still being built.
  void Enter() {
    mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
    ASSERT_TRUE(mila.Arrive() && mila.Appear());
    ASSERT_TRUE(mila.Until([] { return LabContainer::Present().size() >= 11 && QueltFlatGrab::Instance; }));
    // The helpers below aim by moving the mouse to a point of the screen, so the cursor has to be
    // free before they are used.
    QueltPointerMode::SetFreeCursor(true);
    mila.Run(1);
  }
  // Takes the first match in the order of Present(). With a substance given, a thing without a
  // container is passed over. Where several match, as with tubes, a test that needs a certain one
  // has to check which it got.
  static LabObject& First(std::string_view kind, std::string_view holds = "") {
    const auto& all = LabObject::Present();
    const auto found = std::ranges::find_if(all, [&](const LabObject* one) {
      const auto* glass = one->node().Get<LabContainer>();
      return one->kind == kind && (holds.empty() || (glass && glass->Contains(holds)));
    });
    // Comes before the dereference, as end() points at nothing.
    Expect(found != all.end(), "There is no " + std::string(kind) + " " + std::string(holds));
    return **found;
  }
  // Drops the depth and keeps the place on the screen. It holds for the view of this moment, so it
  // has to be asked again after whoever looks has moved or turned.
  static Vector2 Seen(Vector3 place) {
    const Vector3 seen = QueltViewer::Camera()->ToScreen(place);
    return {seen.x, seen.y};
  }
  // The thing needs a collider. Its middle is taken rather than the position of the node, so that
  // the pointer meets a part that can be hit.
  static Vector3 MiddleOf(const LabObject& thing) { return thing.node().Below<Collider>()->bounds().center(); }
  // Stands 0.9 to the +z side and looks back along -z: for a place at z 2 that is z 2.9. The
  // height of the place plays no part.
  void StandBefore(Vector3 place) {
    PlayerMovement::Stand({place.x, 0.05f, place.z + 0.9f}, 180);
    mila.Run(1);
  }
  // The mouse follows it until the view has come to rest.
  void PointAt(Vector3 place) {
    Vector2 before;
    // Moving the mouse can turn the view, and that shifts the place on the screen again. A shift
    // of 30 pixels within the half second means another round, one of 2 or less ends it. There is
    // no limit to the rounds, so a view that kept turning would hold the test here.
    do {
      before = Seen(place);
      mila.stage.MoveMouse(before);
      mila.Run(0.5);
    } while ((Seen(place) - before).Length() > 2);
  }
  // Stands before it and points at it.
  void Face(const LabObject& thing, float aside = 0) {
    // The step aside changes where one stands and not what is aimed at: the thing is then seen at
    // a slant, past what covers it from the front.
    StandBefore(thing.node().position() + Right * aside);
    PointAt(MiddleOf(thing));
  }
  // From some places, the label of another thing lies over it.
  bool PickUp(const LabObject& thing) {
    // Tries the middle, then 0.35 to either side, and gives each a second to offer the thing. The
    // key is pressed from the first place that does, and no other is tried after that, so one call
    // presses it once at most.
    for (const float aside : {0.0f, 0.35f, -0.35f}) {
      Face(thing, aside);
      // Without this wait, the key could take a neighbour that happens to be offered instead.
      if (!mila.Until([&] { return QueltFlatGrab::Offers() == &thing.node(); }, 1)) continue;
      mila.stage.Press(Key::E);
      const bool isHeld = mila.Until([&] { return QueltFlatGrab::Held() == &thing.node(); }, 5);
      mila.Run(0.4);  // pressed again at once, the key would do nothing
      return isHeld;
    }
    // The thing was offered from none of the three places, and the key was not pressed.
    return false;
  }
  // Aims at the middle of the other thing and lets go there. It checks that the hand is empty, but
  // not where the thing ended up: that is left to the test.
  void PutAt(const LabObject& place) {
    Face(place);
    mila.stage.Press(Key::E);
    mila.Run(1);
    EXPECT_FALSE(QueltFlatGrab::Held());
  }
};

// The thermometer is put into the beaker by pointing at the beaker. In() then has to name the very
// container of that beaker, and has to go on doing so while the beaker is lifted, held and put
// down.
TEST_F(LabHands, WhatLiesReadyIsTakenToWhereItIsNeeded) {
  Enter();
  if (HasFatalFailure()) return;
  LabObject &limewater = First("beaker", "limewater"), &thermometer = First("thermometer");
  ASSERT_TRUE(PickUp(thermometer));
  PutAt(limewater);
  const auto* glass = limewater.node().Get<LabContainer>();
  EXPECT_EQ(thermometer.node().Get<LabThermometer>()->In(), glass);

  // It goes along with the glass.
  ASSERT_TRUE(PickUp(limewater));
  mila.Run(1);
  EXPECT_EQ(thermometer.node().Get<LabThermometer>()->In(), glass);
  // The beaker is held now, so the same key puts it down.
  mila.stage.Press(Key::E);
  mila.Run(1);
  EXPECT_EQ(thermometer.node().Get<LabThermometer>()->In(), glass);
  // Being carried along must not leave the thermometer held by anyone once the beaker stands
  // again.
  EXPECT_FALSE(thermometer.node().Get<QueltNetworkTransform>()->IsHeld());
}

TEST_F(LabHands, ThingsStandWhereOnePoints) {
  Enter();
  if (HasFatalFailure()) return;
  LabObject &rack = First("rack"), &plate = First("heater"), &limewater = First("beaker", "limewater");
  // Both places are measured from the rack and share its height. The second is 0.63 to the right
  // of the rack and 0.35 nearer to whoever stands before it, far enough from the first that a
  // beaker left standing there would fail the check.
  const Vector3 bench = rack.node().position(), free = bench + Vector3{0.28f, 0, 0.3f},
                other = free + Vector3{0.35f, 0, 0.05f};
  // Aiming over the screen is coarse, so 8 cm are allowed sideways: 6 cm along x and 5 cm along z
  // make 7.8 and still pass. The height has to fit to 1 cm, or the thing would float or stand on
  // something else.
  const auto isAt = [](const LabObject& thing, Vector3 place) {
    const Vector3 away = thing.node().position() - place;
    return std::hypot(away.x, away.z) < 0.08f && std::abs(away.y) < 0.01f;
  };
  ASSERT_TRUE(PickUp(limewater));
  // Asked after picking up, since facing the beaker has moved and turned the view.
  mila.stage.MoveMouse(Seen(free));
  mila.stage.Press(Key::E);
  mila.Run(1);
  EXPECT_TRUE(isAt(limewater, free));
  ASSERT_TRUE(PickUp(limewater));
  mila.stage.ClickAt(Seen(other));
  mila.Run(1);
  EXPECT_TRUE(isAt(limewater, other)) << "a click there does the same";

  // Whoever points nowhere means the bench before them, and not the hot plate that is a little higher.
  ASSERT_TRUE(PickUp(limewater));
  // Adds up to 1.5 before the hot plate: 0.6 from here and 0.9 from StandBefore.
  StandBefore(plate.node().position() + Forward * 0.6f);
  // The corner of the screen stands for pointing nowhere.
  mila.stage.MoveMouse({1, 1});
  mila.stage.Press(Key::E);
  mila.Run(1);
  EXPECT_FALSE(QueltFlatGrab::Held());
  // The rack gives the height of the bench. On the hot plate the beaker would stand higher than
  // the centimetre allowed.
  EXPECT_NEAR(limewater.node().position().y, bench.y, 0.01f);

  // A rack takes its tubes along.
  const Node& tube = First("tube").node();
  const Vector3 inRack = tube.position() - bench;
  // Makes sure that the first tube stands in this rack. With a tube from elsewhere, the comparison
  // at the end would say nothing.
  ASSERT_LT(inRack.Length(), 0.1f);
  StandBefore(free);
  // Put into the hands directly, so that it doesn't matter whether the pointer would meet the rack
  // or one of its tubes.
  QueltFlatGrab::Instance->Carry(*rack.Made());
  mila.Run(1);
  mila.stage.MoveMouse(Seen(free));
  mila.stage.Press(Key::E);
  mila.Run(1);
  EXPECT_TRUE(isAt(rack, free));
  // Compares the offsets as vectors along the axes of the world. The tube must keep its distance
  // and also its side, and the rack must not have turned.
  EXPECT_LT(Distance(tube.position() - rack.node().position(), inRack), 0.002f);
}

// One thing has been put down far off and another is still in the hand when the station is reset.
// Both have to return to within a millimetre of where they stood.
TEST_F(LabHands, AResetBringsBackWhatWasCarriedAway) {
  Enter();
  if (HasFatalFailure()) return;
  LabObject &limewater = First("beaker", "limewater"), &thermometer = First("thermometer");
  ASSERT_TRUE(mila.Until([&] { return limewater.Station && thermometer.Station; }));
  // Kept now, because the beaker loses its Station once it stands in the aisle, and the card to
  // open is that of the station.
  LabObject& station = *limewater.Station;
  const Vector3 places[]{limewater.node().position(), thermometer.node().position()};
  ASSERT_TRUE(PickUp(limewater));
  StandBefore({places[0].x + 3, 0, places[0].z + 1});  // in the aisle
  mila.stage.MoveMouse({1, 1});
  mila.stage.Press(Key::E);
  // The reset is worth testing only after the beaker has left its station: from here on, it has to
  // be found again from afar.
  ASSERT_TRUE(mila.Until([&] { return !limewater.Station; }, 5));
  ASSERT_TRUE(PickUp(thermometer));
  LabCard::Open(station);
  mila.Run(1);
  mila.stage.Click("QueltLabCard/Card/Body/Viewport/Content/Actions/lab.a.station.reset");
  const auto isBack = [](const LabObject& thing, Vector3 place) {
    return Distance(thing.node().position(), place) < 1e-3f;
  };
  EXPECT_TRUE(mila.Until([&] { return isBack(limewater, places[0]) && isBack(thermometer, places[1]); }, 5));
}

TEST_F(LabHands, HotGlassIsOnlyHeldWithTongs) {
  Enter();
  if (HasFatalFailure()) return;
  LabObject& water = First("beaker", "water");
  // The beaker needs time to warm up. Before it is hotter than the limit, bare hands could take it
  // and the test would prove nothing.
  ASSERT_TRUE(mila.Until([&] { return water.node().Get<LabContainer>()->Temperature() > LabSafety::Hot; }));
  const Vector3 place = water.node().position();
  // PickUp would not do here: it presses the key only when the thing is offered, so a refusal of
  // the key itself could go unnoticed.
  Face(water);
  mila.stage.Press(Key::E);
  mila.Run(0.5);
  EXPECT_FALSE(QueltFlatGrab::Held());
  EXPECT_LT(Distance(water.node().position(), place), 0.01f) << "it still stands on the plate";
  // Nothing but the tongs has changed, so it is they that make the same beaker fit to be taken.
  LabWear::Set(LabWear::Tongs, true);
  EXPECT_TRUE(PickUp(water));
}

TEST_F(LabHands, WhoSetsUpTheLabTakesNothingAndAClickOpensTheCard) {
  Enter();
  if (HasFatalFailure()) return;
  LabObject& thermometer = First("thermometer");
  Face(thermometer);
  ASSERT_TRUE(QueltFlatGrab::Offers() == &thermometer.node());
  // Pressed and let go within a tenth of a second without moving the mouse, which counts as a
  // click and opens the card.
  mila.stage.HoldMouse(true);
  mila.Run(0.1);
  mila.stage.HoldMouse(false);
  mila.Run(0.2);
  EXPECT_EQ(LabCard::Showing(), &thermometer);
  LabCard::CloseCard();
  ASSERT_TRUE(PickUp(thermometer));
  // Begun with the thermometer still in the hand: switching to editing has to let go of it by
  // itself, before the key is pressed again.
  QueltEditPresenter::Ensure().Session().SetEditing(true);  // E flies upwards there
  mila.Run(0.5);
  EXPECT_FALSE(QueltFlatGrab::Held());
  mila.stage.Press(Key::E);
  mila.Run(0.3);
  EXPECT_FALSE(QueltFlatGrab::Held());
}

// Between the rails of its rack one sees the tube, and a click there means it.
TEST_F(LabHands, AClickOnATubeInItsRackOpensTheCardOfTheTube) {
  Enter();
  if (HasFatalFailure()) return;
  LabObject& tube = First("tube");
  const Vector3 low = tube.node().position() + Up * 0.025f;
  // The tube has to stand in the first rack, or there would be no rails around the point aimed at.
  ASSERT_LT(Distance(low, First("rack").node().position()), 0.1f);
  StandBefore(low);
  // Aims 2.5 cm above the foot of the tube and not at its middle, which is what Face would do.
  PointAt(low);
  mila.stage.HoldMouse(true);
  mila.Run(0.1);
  mila.stage.HoldMouse(false);
  mila.Run(0.2);
  EXPECT_EQ(LabCard::Showing(), &tube);
}

// Bases are constructed in the order they are named, so the device is set to mobile before the
// visitor of LabHands comes into being. Swapped, the visitor would start without it.
struct LabFingers : OrderedDevice, LabHands {
  LabFingers() : OrderedDevice(DeviceManager::MOBILE) {
    if (!DeviceManager::Instance.Get()) Scenes::Kept().Add("Device").Add<DeviceManager>();
  }
};

// A finger can't point before it taps: it taps where the thing shall stand.
TEST_F(LabFingers, PutThingsWhereTheyTap) {
  Enter();
  if (HasFatalFailure()) return;
  ASSERT_TRUE(DeviceManager::IsMobile());
  LabObject &limewater = First("beaker", "limewater"), &thermometer = First("thermometer");
  StandBefore(thermometer.node().position());
  // A tap on a thing in its place opens its card and doesn't take it, so taking needs a tap on the
  // prompt further down.
  mila.stage.Tap(Seen(MiddleOf(thermometer)));
  ASSERT_TRUE(mila.Until([&] { return LabCard::Showing() == &thermometer; }, 5));
  const Box& stick = *mila.stage.Find("JoystickCanvas/Move").Get<Box>();
  const Node& run = mila.stage.Find("JoystickCanvas/Run");
  mila.Run(1);
  EXPECT_FALSE(Quelt::UI::ScreenPieces::Waits(stick)) << "beside a card of one row, one still walks";
  EXPECT_FALSE(run.shown()) << "it would lie on what one works with";
  // Folds the card open from its single row to its full height. From then on the stick has to
  // wait, until the card is closed.
  mila.stage.Tap("Head/Fold");
  EXPECT_TRUE(mila.Until([&] { return Quelt::UI::ScreenPieces::Waits(stick); }, 1)) << "the whole card would cover it";
  LabCard::CloseCard();
  EXPECT_TRUE(mila.Until([&] { return !Quelt::UI::ScreenPieces::Waits(stick); }, 1));
  ASSERT_TRUE(mila.Until([&] { return QueltFlatGrab::Offers() == &thermometer.node(); }, 5));
  mila.Run(0.5);
  // Takes the place of the key: the prompt of the focused thing is itself what one taps.
  mila.stage.Tap(Seen(QueltInteractable::Focused()->PromptTransform()->position()));
  ASSERT_TRUE(mila.Until([&] { return QueltFlatGrab::Held() == &thermometer.node(); }, 5));
  StandBefore(limewater.node().position());
  mila.stage.Tap(Seen(MiddleOf(limewater)));
  mila.Run(1);
  EXPECT_FALSE(QueltFlatGrab::Held());
  // The tap that puts the thermometer into the beaker must not count as a tap on the beaker too,
  // which would open its card.
  EXPECT_FALSE(LabCard::Showing());
  EXPECT_EQ(thermometer.node().Get<LabThermometer>()->In(), limewater.node().Get<LabContainer>());
}

TEST(LabSetDown, LeavesNothingHalfInTheAir) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  QueltPointerMode::SetFreeCursor(true);
  // Placing takes some frames, so the result is read only after the wait. The kind names both the
  // prefab and the thing to make.
  const auto put = [&](const char* kind, Vector3 at) -> Node& {
    auto made = PrefabPhotonSpawnManager::Place(LabKinds::Get(kind)->prefab, kind, {at, {}, One});
    EXPECT_TRUE(mila.Until([&] { return made.Done(); }));
    return made.Result()->node();
  };
  const Node& bench = put("bench", {0, 0, 0.4f});
  Node& block = put("refractor", {-0.2f, 0.9f, 0.3f});
  PlayerMovement::Stand({0, 0.05f, -0.7f}, 0);
  mila.Run(1);
  // The view turns along with the mouse, so the aim is taken anew four times, half a second each.
  for (int i = 0; i < 4; ++i) {
    const Vector3 seen = QueltViewer::Camera()->ToScreen(LabParts::BoundsOf(block).center());
    mila.stage.MoveMouse({seen.x, seen.y});
    mila.Run(0.5);
  }
  mila.stage.Press(Key::E);
  ASSERT_TRUE(mila.Until([&] { return QueltFlatGrab::Held() == &block; }, 5));
  mila.Run(1);
  mila.stage.MoveMouse(Screen::Size() * Vector2{0.5f, 0.9f});  // at the wall
  mila.Run(0.5);
  mila.stage.Press(Key::E);
  mila.Run(1);
  // One stands on the side of the smaller z, so the near edge of the bench is its min.z. With its
  // middle short of that edge, the block would hang in the air before the bench.
  EXPECT_GT(LabParts::BoundsOf(block).center().z, LabParts::BoundsOf(bench).min.z);
}

// At the same bench, with a headset: everything is done with the right hand.
struct LabWearer : testing::Test {
  Wearer mila;
  // Refers into the headset of mila and therefore has to be declared after it: members are
  // initialised in the order of their declaration.
  Controller& hand = mila.headset.hand(Hand::Right);

  // Doesn't wait for QueltFlatGrab as the tests with the mouse do, since a headset takes things
  // through HeadsetGrab.
  void Enter() {
    mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
    ASSERT_TRUE(mila.Arrive() && mila.Appear());
    ASSERT_TRUE(mila.Until([] { return LabContainer::Present().size() >= 11; }));
    mila.Run(1);
    LabWear::Set(LabWear::Goggles, true);
    LabWear::Set(LabWear::Gloves, true);
  }
  // With the hand before the chest: what it pressed from behind, it wouldn't press.
  void StandBefore(Vector3 place) {
    // Reach and Move leave the hand wherever it was last needed. A fresh headset gives back the
    // place it starts from, which is relative to the rig and so comes along when that is moved.
    hand.position = SimulatedHeadset().hand(Hand::Right).position;
    mila.Rig().TeleportTo({place.x, 0, place.z + 0.7f}, 180);
    mila.Run(0.5);
  }
  // Reaches to 10 cm before the thing and 5 cm above its foot, then closes the hand. The grip
  // stays closed on return, so the thing is held until PutAt opens it.
  bool Take(const LabObject& thing) {
    const Vector3 place = thing.node().position();
    StandBefore(place);
    mila.Reach(Hand::Right, place + Vector3{0, 0.05f, 0.1f}, place + Up * 0.05f);
    mila.Run(0.2);
    hand.grip = 1;
    return mila.Until([&] { return mila.Rig().node().Get<HeadsetGrab>()->Holds(thing.node()); }, 5);
  }
  void Move(Vector3 way) {
    // The way is given in the world, but the hand is placed relative to the rig. With the rig
    // turned by 180 degrees, 0.2 to the right in the world is -0.2 for the hand.
    hand.position = hand.position + mila.Rig().Origin()->offset->world().Inverse().Direction(way);
    mila.Run(0.5);
  }
  void PutAt(const LabObject& thing, Vector3 place) {
    // Moves the hand by what the thing still lacks, so it doesn't matter where on the thing the
    // hand has hold of it. This holds as long as the thing doesn't turn on the way.
    Move(place - thing.node().position());
    hand.grip = 0;
    mila.Run(1);
  }
  // Turns the hand towards the place without moving it, and lets the ray settle before the trigger
  // is pulled. The seconds say how long it stays pulled, for buttons that work while they are
  // held.
  void Press(Vector3 place, double seconds = 0.2) {
    mila.Reach(Hand::Right, mila.Rig().RightHand()->position(), place);
    mila.Run(0.3);
    hand.trigger = 1;
    mila.Run(seconds);
    hand.trigger = 0;
    mila.Run(0.3);
  }
  void Press(const Node& button, double seconds = 0.2) {
    // The middle of the box is in the button's own measure and has to be taken into the world
    // before the hand can aim at it.
    const Vector2 middle = button.Get<Box>()->rect().center();
    Press(button.world().Point({middle.x, middle.y, 0}), seconds);
  }
  Node& OnCard(const std::string& part) {
    return mila.stage.Shown("QueltLabCardVR/Card/Body/Viewport/Content/" + part);
  }
};

// From where they stand, with the hand before the chest.
TEST_F(LabWearer, UsesAndTakesWhatTheRayMeets) {
  Enter();
  if (HasFatalFailure()) return;
  LabObject &plate = LabHands::First("heater"), &limewater = LabHands::First("beaker", "limewater");
  const auto pointAt = [&](Vector3 place) {
    mila.Reach(Hand::Right, mila.Rig().RightHand()->position(), place);
    mila.Run(0.5);
  };
  // By its knob, with other things nearer and ahead.
  const Vector3 knob = plate.node().Find("_Knob")->position();
  for (const float aside : {0.0f, 0.5f, -0.5f}) {
    StandBefore(plate.node().position() + Right * aside);
    pointAt(knob);
    const QueltInteractable* focused = QueltInteractable::Focused();
    ASSERT_TRUE(focused) << aside;
    EXPECT_EQ(&focused->Target(), &plate.node()) << aside << " " << focused->Target().name;
  }
  hand.primary = true;
  mila.Run(0.2);
  hand.primary = false;
  EXPECT_EQ(LabCard::Showing(), &plate);
  LabCard::CloseCard();
  // Too far from it, nothing else is used in its place.
  StandBefore(LabHands::First("goggles").node().position());
  pointAt(knob);
  const QueltInteractable* focused = QueltInteractable::Focused();
  // Having nothing in focus is fine, having a neighbour is not. The name is read only if this
  // fails, and then there is something in focus.
  EXPECT_TRUE(!focused || &focused->Target() == &plate.node()) << focused->Target().name;

  StandBefore(limewater.node().position());
  pointAt(LabHands::MiddleOf(limewater));
  // Shows that the hand is out of reach, so what takes the glass next is the ray and not a touch.
  ASSERT_GT(Distance(mila.Rig().RightHand()->position(), LabHands::MiddleOf(limewater)), 0.2f);
  hand.grip = 1;
  EXPECT_TRUE(mila.Until([&] { return mila.Rig().node().Get<HeadsetGrab>()->Holds(limewater.node()); }, 5));
}

// It tilts what it holds over another glass.
TEST_F(LabWearer, PoursOnlyWhereTheyMay) {
  Enter();
  if (HasFatalFailure()) return;
  LabObject &from = LabHands::First("beaker", "limewater"), &into = LabHands::First("tube", "nahco3");
  ASSERT_TRUE(Take(from));
  const Quaternion upright = hand.rotation;
  // Begins upright each time, so that the second attempt tilts anew instead of going on from the
  // first.
  const auto pour = [&] {
    hand.rotation = upright;
    mila.Run(0.3);
    hand.rotation = Quaternion::Around(Forward, 100) * upright;
    mila.Run(0.1);
    const auto& glass = *from.node().Get<LabContainer>();
    // The lip is asked for after tilting, because tilting moves it. The hand then goes by whatever
    // the lip lacks to a point 5 cm above the other glass.
    Move(into.node().Get<LabContainer>()->Mouth() + Up * 0.05f - LabTiltPour::Lip(glass));
    return into.node().Get<LabContainer>()->Volume();
  };
  const auto flows = [&] {
    const Node* stream = Scenes::Find("QueltLabPourStream");
    return stream && stream->Get<LineRenderer>()->enabled();
  };
  const auto letUse = [&](const std::string& whom) {
    // Changes a copy of the whole block and saves that, so the other settings of the tube stay as
    // they were.
    LabBlock block = into.Block();
    block.use = whom;
    into.Save(block);
  };
  letUse(std::string(Who::Role) + "nurse");
  const double before = pour();
  EXPECT_FALSE(flows());
  mila.Run(0.5);
  // Compared exactly: where one may not pour, not the smallest amount may arrive.
  EXPECT_EQ(into.node().Get<LabContainer>()->Volume(), before);
  letUse(std::string(Who::All));
  pour();
  EXPECT_TRUE(flows());
  EXPECT_GT(into.node().Get<LabContainer>()->Volume(), before);
}

// Soda, a hose on its glass, the limewater below the end of the hose, and drops from the bottle with the acid.
TEST_F(LabWearer, MakesLimewaterMilkyWithGas) {
  Enter();
  if (HasFatalFailure()) return;
  LabObject &soda = LabHands::First("tube", "nahco3"), &hose = LabHands::First("stopper"),
            &limewater = LabHands::First("beaker", "limewater"), &acid = LabHands::First("bottle", "hcl");
  ASSERT_TRUE(Take(hose));
  PutAt(hose, soda.node().Get<LabContainer>()->Mouth() + Up * 0.02f);
  ASSERT_EQ(hose.node().Get<LabStopper>()->Closes(), soda.node().Get<LabContainer>());
  // Read while the beaker still stands there, as it gives the height to put it back to.
  const float bench = limewater.node().position().y;
  ASSERT_TRUE(Take(limewater));
  // Straight below the end of the hose, but at the height of the bench: put at the height of the
  // outlet itself, the beaker would be let go in the air.
  Vector3 below = hose.node().Find("Stopper_GasOut")->position();
  below.y = bench;
  PutAt(limewater, below);
  ASSERT_EQ(LabStopper::ReceiverOf(*soda.node().Get<LabContainer>()), limewater.node().Get<LabContainer>());

  StandBefore(acid.node().position());
  Press(LabHands::MiddleOf(acid));
  ASSERT_EQ(LabCard::Showing(), &acid);
  mila.Run(1);
  Press(OnCard("Actions/lab.a.bottle.drop"));
  StandBefore(soda.node().position());
  Press(LabHands::MiddleOf(soda));
  mila.Run(1);
  // Held for eight seconds, as acid has to arrive and the gas has to pass through the hose before
  // the limewater shows anything.
  Press(OnCard("Pour/Taps/lab.pour.quick"), 8);
  // What makes it milky is a solid in the mixture, so an empty list means that no gas has worked
  // on it.
  EXPECT_FALSE(limewater.node().Get<LabContainer>()->Mix().solids.empty()) << "it is still clear";
}

}  // namespace
