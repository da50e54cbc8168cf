/*
 * Drives the headset code with a SimulatedHeadset in place of a device and checks what the rig,
 * the controllers, input actions and eye pictures make of it. A test sets poses and buttons on the
 * simulated headset, lets a stage frame pass, and reads the result from Headset, Controller or the
 * nodes of the rig. The fixture only holds the headset: until a test hands it to
 * Headset::SetDevice, there is none, which the first test relies on.
 */
#include <gtest/gtest.h>

#include "engine/device/Device.h"
#include "engine/files/Pixels.h"
#include "engine/headset/Headset.h"
#include "engine/headset/HeadsetRig.h"
#include "engine/headset/SimulatedHeadset.h"
#include "engine/input/InputAction.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "tests/support/engine/Stage.h"

namespace {

struct HeadsetTest : testing::Test {
  Stage stage;
  SimulatedHeadset headset;
  Node& Rig() {
    Node& rig = *Templates::Make("QUELT/VR/QueltXRRig");
    rig.SetActive(true);
    return rig;
  }
  static void Near(Vector3 a, Vector3 b) { EXPECT_NEAR(Distance(a, b), 0, 1e-4f) << a.x << " " << a.y << " " << a.z; }
};

TEST_F(HeadsetTest, WithoutOneNothingIsThere) {
  stage.Frame();
  EXPECT_FALSE(Headset::Running() || Headset::Tracked() || Controller::Of(Hand::Left).connected);
  // Both calls must do nothing without a device. The camera then stands at 1.6, the height that is
  // also used below when the head's own can't be relied on.
  Headset::Recentre();
  Headset::Buzz(Hand::Left, 1, 1);
  Node& rig = Rig();
  stage.Frame();
  Near(rig.Find("Main Camera")->position(), {0, 1.6f, 0});
}

TEST_F(HeadsetTest, TheRigFollowsHeadAndHands) {
  Headset::SetDevice(&headset);
  Node& rig = Rig();
  rig.SetPosition({10, 0, 0});
  // The rig's place is added to the head's, 10 + 0.5 = 10.5 on x. A turn of 90 degrees about the
  // vertical makes the camera look to the right.
  headset.now.head = {{0.5f, 1.7f, 0.2f}, Quaternion::Euler({0, 90, 0})};
  headset.hand(Hand::Left).tracked = false;
  stage.Frame();
  Near(rig.Find("Main Camera")->position(), {10.5f, 1.7f, 0.2f});
  Near(rig.Find("Main Camera")->forward(), Right);
  EXPECT_FALSE(rig.Find("Left Controller")->shown());
  EXPECT_TRUE(rig.Find("Right Controller")->shown());
  EXPECT_EQ(Camera::Main(), rig.Find("Main Camera")->Get<Camera>());
  // With the floor unknown, a height of 0 has to come out as the default of 1.6.
  headset.now.knowsFloor = false;
  headset.now.head.position.y = 0;
  headset.hand(Hand::Left).tracked = true;
  stage.Frame();
  EXPECT_FLOAT_EQ(rig.Find("Main Camera")->position().y, 1.6f);
  EXPECT_TRUE(rig.Find("Left Controller")->shown());
}

TEST_F(HeadsetTest, RecentringPutsTheWearerInTheMiddleLookingAhead) {
  Headset::SetDevice(&headset);
  headset.now.head = {{2, 1.5f, 3}, Quaternion::Euler({30, 90, 0})};
  headset.hand(Hand::Right).position = {3, 1, 3};  // a metre before the eyes
  stage.Frame();
  // Recentring takes away the place on the floor and the turn about the vertical, but keeps the
  // height of 1.5 and the nod of 30 degrees. The hand was 1 further along x than the head, which
  // is where the wearer looked, so it ends up 1 ahead, at (0, 1, 1).
  Headset::Recentre();
  stage.Frame();
  Near(Headset::Head().position, {0, 1.5f, 0});
  Near(Headset::Head().rotation * Forward, Quaternion::Euler({30, 0, 0}) * Forward);
  Near(Controller::Of(Hand::Right).position, {0, 1, 1});
}

TEST_F(HeadsetTest, ButtonsReachActionsInTheSameFrameAndHandsBuzz) {
  Headset::SetDevice(&headset);
  InputAction menu("Menu", InputAction::Button, "<XRController>{LeftHand}/menu");
  InputAction grip("Grip", InputAction::Value, "<XRController>{RightHand}/{Grip}");
  menu.Enable();
  grip.Enable();
  headset.hand(Hand::Left).menu = true;
  headset.hand(Hand::Right).grip = 0.3f;
  stage.Frame();
  EXPECT_TRUE(menu.WentDown());
  EXPECT_FLOAT_EQ(grip.Amount(), 0.3f);
  // A strength of 2 is cut to 1 before it reaches the device. Index 1 of the pulses is the right
  // hand.
  Headset::Buzz(Hand::Right, 2, 0.1f);
  EXPECT_FLOAT_EQ(headset.pulses[1].strength, 1);
  Headset::SetFoveation(0.5f, true);
  EXPECT_FLOAT_EQ(headset.foveation, 0.5f);
  // Switched off while it is in use.
  headset.hand(Hand::Right) = {};
  // A place that is not a number must not get through to the camera; the head falls back to the
  // default height.
  headset.now.head.position.x = std::nanf("");
  stage.Frame();
  EXPECT_FLOAT_EQ(grip.Amount(), 0);
  EXPECT_FLOAT_EQ(Headset::Head().position.y, 1.6f);
  // The left hand still holds the menu button here, so taking the device away has to let go of it.
  Headset::SetDevice(nullptr);
  stage.Frame();
  EXPECT_FALSE(Headset::Tracked() || menu.Pressed());
}

TEST_F(HeadsetTest, EachEyeSeesFromItsOwnPlace) {
  Headset::SetDevice(&headset);
  headset.ShowEyes(200, 200);
  Node& rig = Rig();
  Camera& camera = *rig.Find("Main Camera")->Get<Camera>();
  camera.clear = Camera::Clear::Color;
  camera.background = {0, 0, 0, 1};
  Node& post = stage.Add("Post");
  post.SetPosition({0, 1.6f, 0.5f});
  post.SetLocalScale({0.02f, 0.5f, 0.02f});
  auto& look = post.Add<MeshRenderer>();
  look.SetMesh(Mesh::Box());
  look.SetMaterial(Material::Of("Unlit/Color"));
  stage.Frame();
  float seen[2] = {};
  for (int eye = 0; eye < 2; ++eye) {
    const Pixels picture = Device::Read(*headset.picture(eye));
    int count = 0;
    for (int x = 0; x < 200; ++x) {
      // Row 100 of 200 is the middle one, and the factor 4 leads to the red byte of each pixel.
      // The black background stays below 100, so only the post counts, and the mean of its columns
      // is where this eye sees it.
      if (picture.rgba[(100 * 200 + x) * 4] < 100) continue;
      seen[eye] += static_cast<float>(x);
      ++count;
    }
    // With no bright pixel at all the mean would divide by zero.
    ASSERT_GT(count, 0);
    seen[eye] /= static_cast<float>(count);
  }
  // Half a metre away, 63 millimetres apart, 100 pixels for one metre at a metre; and each sees further outwards.
  EXPECT_NEAR(seen[0] - seen[1], 0.063f / 0.5f * 100 + 30, 2);
}

// On a flat screen: the mouse aims where it is seen to point.
TEST_F(HeadsetTest, ItCanBePlayedWithMouseAndKeys) {
  Headset::SetDevice(&headset);
  Node& rig = Rig();
  rig.SetPosition({5, 0, 5});
  rig.SetRotation(Quaternion::Euler({0, 90, 0}));
  Camera& camera = *rig.Find("Main Camera")->Get<Camera>();
  auto play = [&] {
    headset.PlayWithMouseAndKeys();
    stage.Frame();
  };
  play();
  stage.MoveMouse({300, 200});
  stage.HoldMouse(true);
  stage.Hold(Key::W);
  play();
  Ray seen = camera.Through({300, 200});
  Node& hand = *rig.Find("Right Controller");
  // Goes from the hand along its own direction, as far as a point on the camera's ray under the
  // mouse is away from it. The hand isn't where the eye is, so it reaches that point only if it
  // was turned towards it.
  Near(hand.position() + hand.forward() * Distance(seen.At(5), hand.position()), seen.At(5));
  EXPECT_FLOAT_EQ(Controller::Of(Hand::Right).trigger, 1);
  EXPECT_EQ(Controller::Of(Hand::Left).stick, (Vector2{0, 1}));
  stage.HoldMouse(false);
  stage.Hold(Key::W, false);
  // It reaches for what is near, and the wheel turns it over.
  Node& cup = stage.Add("Cup");
  // The ray's direction need not have a length of 1; dividing by it puts the cup 0.7 from where
  // the ray starts.
  cup.SetPosition(seen.At(0.7f / seen.direction.Length()));
  cup.Add<Collider>([](Collider& shape) { shape.SetBox({}, One * 0.1f); });
  play();
  EXPECT_GT(Distance(hand.position(), cup.position()), 0.2f);
  stage.Hold(Key::E);
  play();
  EXPECT_LT(Distance(hand.position(), cup.position()), 0.12f);
  const Vector3 up = hand.rotation() * Up;
  for (int i = 0; i < 8; ++i) {
    stage.Scroll(1);
    play();
  }
  // A dot product below 0.2 means that the hand's up has turned by more than 78 degrees in eight
  // notches.
  EXPECT_LT(Dot(hand.rotation() * Up, up), 0.2f);
}

}  // namespace
