#include <epoxy/gl.h>
#include <gtest/gtest.h>

#include "engine/device/Device.h"
#include "engine/headset/HeadsetRig.h"
#include "engine/render/Camera.h"
#include "tests/support/engine/Stage.h"
#include "tests/support/engine/StandInRuntime.h"

namespace {

constexpr int Exiting = 8;  // a state of the session

// Of a picture that the stand-in keeps.
void ReadPixel(uint32_t picture, int x, int y, uint8_t (&into)[4]) {
  // glReadPixels reads from a framebuffer and not from a texture, so the picture is attached to
  // one made just for this.
  uint32_t frame = 0;
  glGenFramebuffers(1, &frame);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, frame);
  glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, picture, 0);
  glReadPixels(x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, into);
  glDeleteFramebuffers(1, &frame);
  // Deleting the bound framebuffer leaves the binding at 0, so the device has to bind its own
  // target again.
  Device::RestoreTarget();
}

struct OpenXrTest : testing::Test {
  OpenXrTest() {
    // A constructor can't end a test, so it only avoids the null pointer; the first ASSERT_TRUE of
    // each test reports it.
    if (!now) return;
    *now = {.head = {0.5f, 1.7f, -2, 0, 0, 0, 1},
            .hands = {{-0.2f, 1.1f, -2.3f, 0, 0, 0, 1}, {0.3f, 1.2f, -2.3f, 0, 0, 0, 1}},
            .handsThere = true};
  }
  void Frames(int count) {
    for (int i = 0; i < count; ++i) {
      real->Wait();
      stage.Frame();
    }
  }
  Stage stage;
  // Must stand before `real` and `now`, which are taken from it. Being declared after the stage,
  // it is also destroyed before it.
  StandInRuntime runtime;
  std::unique_ptr<OpenXrHeadset>& real = runtime.headset;
  StandIn* now = runtime.now;
};

TEST_F(OpenXrTest, EachEyeGetsItsPictureFromWhereItWasDrawn) {
  ASSERT_TRUE(real && now);
  EXPECT_FALSE(real->WantsGlx());
  ASSERT_TRUE(real->Begin());
  Headset::SetDevice(real.get());
  EXPECT_TRUE(Headset::Running());
  Node& rig = *Templates::Make("QUELT/VR/QueltXRRig");
  rig.SetActive(true);
  Camera& head = *rig.Find("Main Camera")->Get<Camera>();
  head.clear = Camera::Clear::Color;
  head.background = {1, 0, 0, 1};
  now->trigger[1] = 0.75f;
  now->stick[0][1] = 0.5f;
  now->menu = true;
  Frames(6);
  EXPECT_TRUE(Headset::Tracked());
  // OpenXR looks along -z and the engine along +z: the head's -2 becomes 2, and the hand's -2.3
  // becomes 2.3.
  EXPECT_NEAR(Distance(Headset::Head().position, {0.5f, 1.7f, 2}), 0, 1e-4f);  // ahead is ahead
  EXPECT_NEAR(Distance(Controller::Of(Hand::Right).position, {0.3f, 1.2f, 2.3f}), 0, 1e-4f);
  EXPECT_FLOAT_EQ(Controller::Of(Hand::Right).trigger, 0.75f);
  EXPECT_FLOAT_EQ(Controller::Of(Hand::Left).stick.y, 0.5f);
  EXPECT_TRUE(Controller::Of(Hand::Left).menu && !Controller::Of(Hand::Right).menu);
  EXPECT_GT(now->drawn, 0);
  EXPECT_NEAR(now->eyes[1][0] - now->eyes[0][0], 0.064f, 1e-4f);
  for (uint32_t picture : now->pictures) {
    ASSERT_NE(picture, 0u);
    uint8_t pixels[4] = {};
    // The camera clears to red, so a red middle shows that the eye's drawing has arrived in the
    // runtime's own picture.
    ReadPixel(picture, now->size[0] / 2, now->size[1] / 2, pixels);
    EXPECT_GT(pixels[0], 200);
    EXPECT_LT(pixels[1], 50);
  }
  Headset::Buzz(Hand::Left, 1, 0.25f);
  EXPECT_FLOAT_EQ(now->buzzed, 0.25f);
  EXPECT_EQ(now->wrong, 0) << now->why;
}

// A headset that nobody wears stops the frames. The program goes on, and so does its line to the room.
TEST_F(OpenXrTest, ASleepingHeadsetDoesntStopTheProgram) {
  ASSERT_TRUE(real && now && real->Begin());
  Headset::SetDevice(real.get());
  Frames(4);
  now->sleeps = true;
  const int before = now->frames;
  Frames(3);  // whoever waits for the headset here waits for ever
  // The 1 leaves room for a frame that was begun before the headset fell asleep.
  EXPECT_LE(now->frames, before + 1);
  now->sleeps = false;
  Frames(5);
  EXPECT_GT(now->frames, before + 2);
  EXPECT_EQ(now->wrong, 0) << now->why;
}

TEST_F(OpenXrTest, ASessionThatEndsLeavesTheProgramWithoutAHead) {
  ASSERT_TRUE(real && now && real->Begin());
  Headset::SetDevice(real.get());
  Frames(4);
  now->wanted = Exiting;
  // An OpenXR session passes through other states before it exits, and the program has to end it
  // on the way, so this takes several frames.
  Frames(6);
  EXPECT_EQ(now->state, Exiting);
  EXPECT_FALSE(Headset::Running() || Headset::Tracked());
  EXPECT_FALSE(real->Wait());
  EXPECT_EQ(now->wrong, 0) << now->why;
}

}  // namespace
