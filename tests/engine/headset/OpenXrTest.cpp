#include <dlfcn.h>
#include <epoxy/gl.h>
#include <gtest/gtest.h>

#include "engine/device/Device.h"
#include "engine/headset/HeadsetRig.h"
#include "engine/headset/OpenXrHeadset.h"
#include "engine/render/Camera.h"
#include "tests/openxr/StandIn.h"
#include "tests/support/engine/Stage.h"

namespace {

constexpr int Exiting = 8;  // a state of the session

// Of a picture that the stand-in keeps.
void ReadPixel(uint32_t picture, int x, int y, uint8_t (&into)[4]) {
  uint32_t frame = 0;
  glGenFramebuffers(1, &frame);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, frame);
  glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, picture, 0);
  glReadPixels(x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, into);
  glDeleteFramebuffers(1, &frame);
  Device::RestoreTarget();
}

// The program with a headset whose runtime is a stand-in.
struct OpenXrTest : testing::Test {
  static std::string Folder() { return std::filesystem::read_symlink("/proc/self/exe").parent_path(); }
  OpenXrTest() {
    setenv("XR_RUNTIME_JSON", (Folder() + "/openxr-stand-in.json").c_str(), 1);
    Device::Target();  // there is something to draw with
    real = OpenXrHeadset::Find();
    library = dlopen((Folder() + "/libopenxr-stand-in.so").c_str(), RTLD_NOW | RTLD_NOLOAD);
    now = library ? static_cast<StandIn*>(dlsym(library, "standInNow")) : nullptr;
    if (!now) return;
    *now = {.head = {0.5f, 1.7f, -2, 0, 0, 0, 1},
            .hands = {{-0.2f, 1.1f, -2.3f, 0, 0, 0, 1}, {0.3f, 1.2f, -2.3f, 0, 0, 0, 1}},
            .handsThere = true};
  }
  ~OpenXrTest() override {
    Headset::SetDevice(nullptr);
    real.reset();
    if (library) dlclose(library);
  }
  void Frames(int count) {
    for (int i = 0; i < count; ++i) {
      real->Wait();
      stage.Frame();
    }
  }
  Stage stage;
  std::unique_ptr<OpenXrHeadset> real;
  void* library = nullptr;
  StandIn* now = nullptr;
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
  Frames(6);
  EXPECT_TRUE(Headset::Tracked());
  EXPECT_NEAR(Distance(Headset::Head().position, {0.5f, 1.7f, 2}), 0, 1e-4f);  // ahead is ahead
  EXPECT_NEAR(Distance(Controller::Of(Hand::Right).position, {0.3f, 1.2f, 2.3f}), 0, 1e-4f);
  EXPECT_FLOAT_EQ(Controller::Of(Hand::Right).trigger, 0.75f);
  EXPECT_GT(now->drawn, 0);
  EXPECT_NEAR(now->eyes[1][0] - now->eyes[0][0], 0.064f, 1e-4f);
  for (uint32_t picture : now->pictures) {
    ASSERT_NE(picture, 0u);
    uint8_t pixels[4] = {};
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
  const auto began = std::chrono::steady_clock::now();
  Frames(3);
  EXPECT_LT(std::chrono::steady_clock::now() - began, std::chrono::seconds(3));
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
  Frames(6);
  EXPECT_EQ(now->state, Exiting);
  EXPECT_FALSE(Headset::Running() || Headset::Tracked());
  EXPECT_FALSE(real->Wait());
  EXPECT_EQ(now->wrong, 0) << now->why;
}

}  // namespace
