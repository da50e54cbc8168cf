/*
 * Works a canvas in two ways other than the usual mouse: by a second mouse, on a canvas that a
 * camera draws into a render target, and by a tracked hand's ray, on a board standing in the
 * world. Input is queued, a stage frame delivers it, and then the controls' state is read.
 */
#include <gtest/gtest.h>

#include "engine/device/RenderTarget.h"
#include "engine/interface/canvas/RayModule.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "tests/support/engine/Plain.h"
#include "tests/support/engine/Stage.h"

// In a headset the flat interface is drawn into a picture, and a mouse that the program plays works on it.

namespace {

struct RayModuleTest : testing::Test {
  Stage stage;
  Plain plain;

  RayModule& AddRays() {
    Node& system = stage.Add("EventSystem");
    system.Add<EventSystem>();
    return system.Add<RayModule>();
  }
};

TEST_F(RayModuleTest, TheFlatInterfaceWorksInAPicture) {
  Canvas& canvas = Plain::AddCanvas();
  canvas.SetScaler({Canvas::Scaling::Match, {960, 540}});
  Toggle& toggle = plain.AddToggle(canvas.node(), "Sound", "Sound");
  plain.AddDropDown(canvas.node(), "Language", {"English", "Français"})
      .node()
      .Get<Box>()
      ->SetShape({.position = {0, 200}, .sizeDelta = {300, 40}});
  stage.Click("Sound");
  EXPECT_TRUE(toggle.isOn());

  Camera& camera = stage.Add("UICamera").Add<Camera>([](Camera& made) { made.flat = true; });
  camera.SetTarget(Make<RenderTarget>(1920, 1080));
  camera.node().SetLocalPosition({0, -10000, 0});
  canvas.SetKind(Canvas::Kind::Camera);
  canvas.SetCamera(&camera);
  canvas.SetPlaneDistance(1);
  // The target is twice the reference size with the same proportions, so the matching scaler keeps
  // the box at 960 by 540.
  EXPECT_EQ(canvas.node().Get<Box>()->size(), (Vector2{960, 540}));

  Mouse& mouse = Mouse::Add("Panel");
  auto click = [&](const char* name) {
    Vector2 at = stage.Reach(stage.Shown(name));
    // Arriving, pressing and letting go get a frame apiece. The place is looked up per call,
    // because an item of the drop-down exists after its list has opened.
    for (uint8_t buttons : {0, 1, 0}) {
      mouse.Queue({.position = at, .buttons = buttons});
      stage.Frame();
    }
  };
  stage.Run(1);  // a double click is one press
  click("Sound");
  EXPECT_FALSE(toggle.isOn());
  click("Language");
  click("Item 1: Français");
  EXPECT_EQ(stage.Find("Language").Get<DropDown>()->value(), 1);
}

TEST_F(RayModuleTest, HandsPointAtBoards) {
  RayModule& rays = AddRays();
  stage.Add("Camera").Add<Camera>().node().tag = "MainCamera";
  Canvas& board = stage.Add("Board").Add<Canvas>([](Canvas& made) {
    made.SetKind(Canvas::Kind::World);
    made.node().Need<Box>().SetSize({400, 200});
    made.node().SetLocalPose({0, 0, 2}, {}, One * 0.002f);
  });
  RayTester& tester = board.node().Add<RayTester>();
  Slider& slider = plain.AddSlider(board.node(), "Slider", 0);
  slider.node().Get<Box>()->SetSize({220, 28});
  Node& hand = stage.Add("Hand");
  hand.SetPosition({0.3f, -0.3f, 0});
  rays.hands[1] = hand;
  auto point = [&](float share, float trigger) {
    // A share of 0.75 gives x = -100 + 150 = 50, where the slider must read 0.75: its 220 units
    // leave 10 at either end. The turn is set locally but reckoned in world space, which agrees
    // while nothing above the hand is rotated.
    Vector3 target = board.node().world().Point({-100 + 200 * share, 0, 0});
    hand.SetLocalRotation(Quaternion::Looking(target - hand.position()));
    Input::Queue(ControllerEvent{Hand::Right, {.connected = true, .tracked = true, .trigger = trigger}});
    stage.Frame();
  };
  point(0.5f, 0);
  EXPECT_TRUE(slider.hovered());
  point(0.5f, 1);
  EXPECT_NEAR(slider.value(), 0.5f, 0.001f);
  point(0.75f, 1);
  EXPECT_NEAR(slider.value(), 0.75f, 0.001f);
  point(0.75f, 0);
  point(0.2f, 0);
  EXPECT_NEAR(slider.value(), 0.75f, 0.01f);
  hand.SetActive(false);
  stage.Frame();
  EXPECT_FALSE(slider.hovered());

  hand.SetActive(true);
  Node& pillar = stage.Add("Pillar");
  pillar.SetPosition({0, -0.1f, 1});
  pillar.Add<Collider>().SetBox({}, {0.3f, 0.3f, 0.3f});
  pillar.layer = 9;
  point(0.5f, 0);
  EXPECT_TRUE(slider.hovered());
  // Aimed at the board's middle, the ray passes (0.15, -0.15, 1), where the pillar stands. It
  // blocks once the mask has its layer's bit.
  tester.blockedBy = 1u << 9;
  point(0.5f, 0);
  EXPECT_FALSE(slider.hovered());

  // Whoever presses twice doesn't mean what stands behind a board that the first press has closed.
  tester.blockedBy = 0;
  point(0.5f, 1);
  board.node().SetActive(false);
  point(0.5f, 0);
  // Held by reference, so both checks read the same event.
  const PointerEvent& pointer = *rays.Pointer(RayModule::FirstHand + 1);
  EXPECT_TRUE(pointer.hit);
  stage.Run(0.6);
  EXPECT_FALSE(pointer.hit);
}

}  // namespace
