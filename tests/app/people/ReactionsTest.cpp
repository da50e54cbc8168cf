/*
 * Plays reactions from the wheel and steers with sticks, buttons and fingers, on a computer and on
 * a phone. Each test acts on the screen through stage, lets some time run, and then reads the
 * player's position, the Animator's "Status" or which nodes are shown. Fingers are told apart by
 * number, so one can stay on a stick while another presses a button. A touch that is repeated at
 * another place with the same finger is a drag, which lasts until that finger is lifted.
 */
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/room/InteractionsManager.h"
#include "app/room/QueltReactionWheel.h"
#include "content/motions/BodyPlans.h"
#include "engine/animation/Animator.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/RoomScreen.h"

namespace {

struct ReactionsTest : RoomScreen {
  int used = 0;
  // The thing is placed on the camera's ray as it is at this moment. Let the view settle before
  // the call, or it won't lie under the point any more.
  void AddThing(Vector2 point, float size) {  // two metres behind this point of the screen; a tap uses it
    Node& thing = stage.Add("Thing");
    thing.SetLocalPose(Camera::Main()->Through(point).At(2), {}, One * size);
    thing.Add<Collider>().SetBox({}, One);
    thing.Add<QueltInteractable>([&](QueltInteractable& made) {
      made.mode = QueltInteractable::Mode::Both;
      made.distance = 10;
      made.first = true;
      made.useWithOf = [](std::string& word) { word = "click"; };
      made.Interacted.Listen(&made, [this] { ++used; });
    });
  }
  int Status() { return player->Get<Animator>()->GetInt("Status"); }
};

TEST_F(ReactionsTest, OneWavesFromTheWheelUntilOneWalks) {
  Enter(DeviceManager::PC);
  Node& wheel = *MainSceneUI::Instance->reactions;
  EXPECT_FALSE(wheel.shown());
  stage.Click("ToolRail/Animations");
  ASSERT_TRUE(wheel.shown());
  stage.Run(0.1);
  stage.Click("Reactions/Wave");
  EXPECT_FALSE(wheel.shown());
  stage.Run(0.6);
  EXPECT_EQ(Status(), BodyPlans::Wave);
  stage.Run(5);
  EXPECT_EQ(Status(), 0);  // whoever comes now doesn't see it again
  // Started without the wheel, to look at its end alone: the wave ran out by itself, while walking
  // has to stop the clap at once.
  InteractionsManager::Mine()->PlayReaction(BodyPlans::Clap);
  stage.Run(0.6);
  EXPECT_EQ(Status(), BodyPlans::Clap);
  stage.Hold(Key::W);
  stage.Run(0.2);
  EXPECT_EQ(Status(), 0);
  stage.Click("ToolRail/Animations");
  stage.Run(0.1);
  stage.Click("Reactions/Middle");
  EXPECT_FALSE(wheel.shown());
  stage.Click("ToolRail/Animations");
  stage.Run(0.1);
  stage.Press(Key::Escape);
  EXPECT_FALSE(wheel.shown());
}

TEST_F(ReactionsTest, TheVeilOfTheWheelCoversTheSticks) {
  Enter(DeviceManager::MOBILE);
  // The place of the stick is taken before the wheel opens. The tap there then has to reach the
  // veil and close the wheel.
  const Vector2 stick = stage.Reach(stage.Shown("JoystickCanvas/Move"));
  stage.Click("ToolRail/Animations");
  stage.Run(0.1);
  stage.Tap(stick);
  EXPECT_FALSE(MainSceneUI::Instance->reactions->shown());
}

TEST_F(ReactionsTest, TheWheelSpreadsWhatIsShown) {
  QueltReactionWheel& wheel = stage.Add("Wheel").Add<QueltReactionWheel>();
  wheel.node().Need<Box>();
  for (const char* name : {"Backdrop", "One", "Two", "Three", "Four", "Middle"}) wheel.node().AddChild(name).Add<Box>();
  auto at = [&](const char* name) { return wheel.node().Child(name)->Get<Box>()->anchoredPosition(); };
  // Three choices are left, 120 degrees apart and beginning at the top: One at 90, Two at -30,
  // Three at -150. So Two lies at x = 250 * cos(-30), about 216.5, and Three at its mirror image.
  // With Four back the steps are 90 degrees, and Three comes to -90, straight below. Backdrop and
  // Middle take no share of the circle.
  wheel.node().Child("Four")->SetActive(false);
  stage.Frame();
  EXPECT_NEAR(at("One").y, 250, 0.01f);
  EXPECT_NEAR(at("Two").x, 250 * std::cos(-30 * ToRadians), 0.01f);
  EXPECT_NEAR(at("Three").x, -at("Two").x, 0.01f);
  EXPECT_EQ(at("Middle"), Vector2());
  EXPECT_EQ(wheel.node().Child("Middle")->Get<Box>()->width(), 110);
  wheel.node().Child("Four")->SetActive(true);
  stage.Frame();
  EXPECT_NEAR(at("Three").y, -250, 0.01f);
}

TEST_F(ReactionsTest, APhoneHasSticksToWalkRunAndJump) {
  Enter(DeviceManager::MOBILE);
  Vector2 middle = stage.Reach(stage.Shown("JoystickCanvas/Move"));
  const Node& handle = stage.Find("JoystickCanvas/Move/Plate/Handle");
  const Node &knob = stage.Find("JoystickCanvas/Move/Knob"), &run = stage.Find("JoystickCanvas/Run");
  EXPECT_FALSE(handle.shown()) << "it would hide what lies there";
  EXPECT_TRUE(knob.shown());
  EXPECT_FALSE(run.shown()) << "whoever stands still looks at what lies there";
  stage.Touch(middle);
  stage.Touch(middle + Vector2{0, 200});
  stage.Run(1);
  EXPECT_TRUE(handle.shown());
  EXPECT_FALSE(knob.shown());
  float walked = player->position().z;
  EXPECT_NEAR(walked, 1.6f, 0.2f);
  // Uses finger 1, because finger 0 still holds the stick: Run is pressed in the middle of
  // walking.
  auto press = [&](const char* button) {
    stage.Touch(stage.Reach(stage.Shown(button)), 1);
    stage.LiftFinger(1);
  };
  press("JoystickCanvas/Run");
  EXPECT_TRUE(PlayerMovement::Instance()->isRunning);
  stage.LiftFinger();
  stage.Run(0.2);
  EXPECT_EQ(PlayerMovement::Instance()->CurrentMoveSpeed, 0);
  press("JoystickCanvas/Jump");
  stage.Run(0.2);
  EXPECT_GT(player->position().y, 0.2f);
  stage.Run(4);
  EXPECT_FALSE(run.shown());
  stage.Touch(middle);
  stage.Touch(middle + Vector2{0, 200});
  stage.Run(0.5);
  EXPECT_TRUE(run.shown());
  // Makes the player count as standing still by choice, though the finger is still on the stick.
  // Jump has to go, and the stick has to stay.
  PCPlayerUiManager::StandsStill->Add([] { return true; });
  stage.Run(0.5);
  EXPECT_FALSE(stage.Find("JoystickCanvas/Jump").shown()) << "a thumb would jump instead of replying";
  EXPECT_TRUE(stage.Find("JoystickCanvas/Move").shown()) << "one can still walk away from a talk";
}

TEST_F(ReactionsTest, AShortTapOnAStickMeansWhatIsSeenThroughIt) {
  Enter(DeviceManager::MOBILE);
  stage.Run(1);
  // 50 pixels off the middle of the stick, so a touch taken for steering would move the player.
  // Only how long the finger rests tells the tap from the walk further below.
  const Vector2 point = stage.Reach(stage.Shown("JoystickCanvas/Move")) + Vector2{30, 40};
  AddThing(point, 0.3f);
  stage.Run(0.5);
  const Vector3 stood = player->position();
  stage.Tap(point);
  stage.Run(0.3);
  EXPECT_EQ(used, 1);
  EXPECT_LT(Distance(player->position(), stood), 0.01f);

  stage.Touch(point);  // this one walks
  stage.Run(0.5);
  stage.LiftFinger();
  stage.Run(0.3);
  EXPECT_EQ(used, 1);
  EXPECT_GT(Distance(player->position(), stood), 0.2f);
}

TEST_F(ReactionsTest, RunAndJumpLeaveAThingBelowThemToWhoeverStandsBeforeIt) {
  Enter(DeviceManager::MOBILE);
  stage.Run(1);
  // Leaves the finger on the stick. The first caller lifts it; the last needs it down to see Run
  // come back.
  const auto walk = [&] {
    stage.Touch(stage.Reach(stage.Shown("JoystickCanvas/Move")) + Vector2{0, 60});
    stage.Run(0.6);
  };
  walk();
  stage.LiftFinger();
  stage.Run(0.2);
  // Run is shown only on account of the walk just made, so its place has to be taken now. The
  // thing is small enough to lie below Run and not below Jump.
  Node &run = stage.Shown("JoystickCanvas/Run"), &jump = stage.Shown("JoystickCanvas/Jump");
  const Vector2 point = stage.Reach(run);
  AddThing(point, 0.05f);
  stage.Run(1);
  EXPECT_FALSE(run.shown());
  EXPECT_TRUE(jump.shown());
  stage.Tap(point);
  stage.Run(0.3);
  EXPECT_EQ(used, 1);
  EXPECT_FALSE(PlayerMovement::Instance()->isRunning);
  walk();
  EXPECT_TRUE(run.shown()) << "one can run once one walks";
}

TEST_F(ReactionsTest, TheStickToWalkStandsBesidePanels) {
  Enter(DeviceManager::MOBILE);
  const Box& stick = *stage.Find("JoystickCanvas/Move").Get<Box>();
  const float usual = stick.anchoredPosition().x;
  Node& screen = Quelt::Creator::CreatorUI::Canvas("Room", 0, false).node();
  Box& panel = Quelt::UI::QueltUIFactory::Rect(screen, "Panel");
  panel.SetAnchors({0, 0}, {0.2f, 1}).SetSizeDelta({}).SetAnchoredPosition({});
  Quelt::UI::ScreenPieces::Add(panel);
  stage.Run(0.5);
  // The stick's left edge has to lie right of the panel's right edge, by less than 40. At 0.45 of
  // the width there is no good place left and the stick waits; without the panel it returns to
  // exactly where it was.
  EXPECT_GE(stick.Corners()[0].x, panel.Corners()[3].x);
  EXPECT_LT(stick.Corners()[0].x, panel.Corners()[3].x + 40);
  panel.SetAnchors({0, 0}, {0.45f, 1});
  stage.Run(0.1);
  EXPECT_TRUE(Quelt::UI::ScreenPieces::Waits(stick)) << "beside a wide panel, it would stand before the player";
  panel.node().SetActive(false);
  stage.Run(0.1);
  EXPECT_EQ(stick.anchoredPosition().x, usual);
  EXPECT_FALSE(Quelt::UI::ScreenPieces::Waits(stick));
}

TEST_F(ReactionsTest, FingersTurnTheViewOnlyWhereTheyBeganInTheRoom) {
  Enter(DeviceManager::MOBILE);
  CameraOrbit& orbit = *CameraOrbit::Current();
  const Vector2 room{Screen::Size().x / 2, Screen::Size().y * 0.7f}, aside{80, 0};
  // Gives how far one move of a finger changed the view: x is the turn, y the distance.
  auto change = [&](Vector2 to, int finger) {
    const Vector2 before{orbit.xDeg, orbit.DesiredDistance()};
    stage.Touch(to, finger);
    return Vector2{orbit.xDeg, orbit.DesiredDistance()} - before;
  };
  stage.Touch(room);
  EXPECT_GT(change(room + aside, 0).x, 5);
  stage.Touch(room - aside, 1);
  // The fingers go from 160 to 240 apart, which brings the view closer without turning it. A third
  // finger then stops both.
  Vector2 pinched = change(room - aside * 2, 1);
  EXPECT_EQ(pinched.x, 0);
  EXPECT_LT(pinched.y, 0);  // closer
  stage.Touch(room + Vector2{0, 60}, 2);
  EXPECT_EQ(change(room - aside, 1), Vector2());
  for (int finger : {0, 1, 2}) stage.LiftFinger(finger);

  for (const char* pressed : {"JoystickCanvas/Move", "ToolRail/Animations"}) {
    SCOPED_TRACE(pressed);
    // Finger 0 begins on a control, so dragging it into the room turns nothing. Nor may it make a
    // pinch with finger 1, which began in the room: the view turns and its distance stays the
    // same.
    stage.Touch(stage.Reach(stage.Shown(pressed)));
    EXPECT_EQ(change(room, 0), Vector2());
    stage.Touch(room, 1);
    Vector2 turned = change(room + aside, 1);
    EXPECT_GT(turned.x, 5);
    EXPECT_EQ(turned.y, 0);
    for (int finger : {0, 1}) stage.LiftFinger(finger);
  }
}

}  // namespace
