/*
 * Runs particles before a flat camera and judges them mostly by the pixels they light. Give builds
 * an emitter and remembers it in sparks, stage.Run lets time pass, and LookAt renders, reads the
 * target back and returns how much is lit and where. An emitter stays in the stage after its use,
 * so a test with several must clear or destroy the old one before it looks at the next.
 */
#include <gtest/gtest.h>

#include "engine/device/RenderTarget.h"
#include "engine/render/Camera.h"
#include "engine/render/ParticleRenderer.h"
#include "tests/support/engine/Stage.h"

namespace {

using Look = ParticleRenderer::Look;

// Before a flat camera that looks along z: a pixel is a centimetre, and (0, 0) the middle.
struct ParticlesTest : testing::Test {
  Stage stage;
  // Stands above the camera because members are built in this order and the camera's set-up takes
  // it.
  Own<RenderTarget> target = Make<RenderTarget>(400, 400);
  Camera& camera = stage.Add("Camera").Add<Camera>([this](Camera& made) {
    made.clear = Camera::Clear::Color;
    made.background = {0, 0, 0, 1};
    made.flat = true;
    made.size = 2;
    made.SetTarget(target);
  });
  ParticleRenderer* sparks = nullptr;

  ParticleRenderer& Give(const Look& look, ParticleRenderer::Shape shape = ParticleRenderer::Shape::Flake) {
    Node& node = stage.Add("Sparks");
    node.SetLocalPosition(Forward * 3);
    sparks = &node.Add<ParticleRenderer>([&](ParticleRenderer& made) {
      made.SetMaterial(ParticleRenderer::Surface(shape));
      made.SetLook(look);
    });
    return *sparks;
  }
  // What is lit, in metres.
  struct Seen {
    Bounds area;
    int pixels = 0;
  };
  Seen LookAt() {
    camera.Render();
    const Pixels all = Device::Read(*target);
    Seen seen;
    for (int y = 0; y < 400; ++y) {
      for (int x = 0; x < 400; ++x) {
        if (all.At(x, y)[1] < 12) continue;
        ++seen.pixels;
        // The centre of a pixel: 400 of them cover 4 m, so x = 0 lies at -2 + 0.005. The depth
        // isn't measured but set to 3, where Give puts the node.
        seen.area.Add(Vector3{static_cast<float>(x) / 100 - 1.995f, static_cast<float>(y) / 100 - 1.995f, 3});
      }
    }
    return seen;
  }
};

// Nothing comes by itself, and what a test emits lives exactly one second, so it can be reckoned
// when it must be gone.
constexpr Look Still{.rate = 0, .life = {1, 1}, .appears = 0, .goes = 0};

TEST_F(ParticlesTest, FlyUpFallAndGo) {
  Look look = Still;
  look.bursts = {{0.5f, 5}};
  look.duration = 0.6f;
  look.loops = false;
  look.speed = {1, 1};
  look.force = Up * -1;
  Give(look);
  stage.Run(0.4);
  EXPECT_EQ(LookAt().pixels, 0);
  stage.Run(0.6);  // half a second of its life: 0.5 up, 0.125 down
  EXPECT_NEAR(LookAt().area.center().y, 0.375f, 0.03f);
  // Now 1.6 s in, the burst is 1.1 s old and past its life; the duration of 0.6 s is over and
  // doesn't loop, so nothing more comes.
  stage.Run(0.6);
  EXPECT_EQ(LookAt().pixels, 0);
  EXPECT_FALSE(sparks->shows());
}

TEST_F(ParticlesTest, WhatWasBegunIsFullAtOnceAndAfterNobodyLooked) {
  Look look = Still;
  look.rate = 20;
  // At 20 a second and one second of life about 20 are there at a time, and this has them there
  // before any time has run.
  look.begun = true;
  look.box = {3, 3, 0};
  Give(look);
  const int first = LookAt().pixels;
  EXPECT_GT(first, 300);
  for (int i = 0; i < 3; ++i) {
    stage.Run(50);
    EXPECT_NEAR(LookAt().pixels, first, first * 0.6);
  }
}

TEST_F(ParticlesTest, StoppedItsLastOnesFlyOnAndClearedNoneIsLeft) {
  Look look = Still;
  look.rate = 50;
  look.begun = true;
  Give(look);
  EXPECT_GT(LookAt().pixels, 0);
  sparks->Stop();
  stage.Run(0.5);
  EXPECT_GT(LookAt().pixels, 0);
  // 1.1 s after Stop even the youngest has outlived its second.
  stage.Run(0.6);
  EXPECT_EQ(LookAt().pixels, 0);
  sparks->Emit(3);
  EXPECT_GT(LookAt().pixels, 0);
  sparks->Clear();
  EXPECT_EQ(LookAt().pixels, 0);
  sparks->Play();
  stage.Run(0.2);
  EXPECT_GT(LookAt().pixels, 0);
}

TEST_F(ParticlesTest, FollowTheirNodeOrStayBehind) {
  for (const bool inWorld : {false, true}) {
    Look look = Still;
    look.inWorld = inWorld;
    Give(look).Emit(1);
    LookAt();
    sparks->node().SetLocalPosition({1, 0, 3});
    EXPECT_NEAR(LookAt().area.center().x, inWorld ? 0 : 1, 0.05f);
    // The node of this round stays in the stage; its particle would be counted in the next round's
    // area.
    sparks->Clear();
  }
}

TEST_F(ParticlesTest, ThereAreNeverMoreThanItSays) {
  Look look = Still;
  look.most = 4;
  look.box = {3, 3, 0};
  look.size = {0.2f, 0.2f};
  Give(look).Emit(1000);
  const int four = LookAt().pixels;
  // At 0.2 m a particle covers at most 20 by 20 pixels, so four can't light more than 1600.
  EXPECT_LT(four, 4 * 20 * 20);
  stage.Run(1.1);
  sparks->Emit(2);  // in the places of those that have gone
  const int two = LookAt().pixels;
  EXPECT_GT(two, 0);
  EXPECT_LT(two, 2 * 20 * 20);
}

// Whoever stands beside them must not see them vanish: nothing is drawn whose box is out of sight.
TEST_F(ParticlesTest, TheirBoxHoldsAllOfThem) {
  using Shape = ParticleRenderer::Shape;
  struct Case {
    const char* name;
    Look look;
    Shape shape = Shape::Soft;
  };
  const Case cases[] = {
      {"cone", {.radius = 0.3f, .slant = 30, .life = {0.5f, 1}, .speed = {0.5f, 1}}},
      {"all around", {.slant = 180, .life = {1, 1}, .speed = {0.4f, 0.8f}, .force = Up * -1}},
      {"falling", {.box = {2, 0, 2}, .life = {1, 1}, .speed = {-0.5f, -1}, .length = 6}, Shape::Drop},
      {"in the wind", {.life = {2, 2}, .speed = {1, 2}, .force = {1, -1, 0}, .drag = 2, .sway = 0.1f}, Shape::Flake},
      {"growing", {.life = {1, 1}, .size = {0.2f, 0.4f}, .grow = 0.1f, .grown = 3}}};
  for (const Case& one : cases) {
    for (const bool inWorld : {false, true}) {
      Look look = one.look;
      look.rate = 200;
      look.begun = true;
      look.appears = look.goes = 0;
      look.inWorld = inWorld;
      // Tilted and scaled, so that a box worked out without the node's pose would not fit.
      Give(look, one.shape).node().SetLocalPose({0, 0, 3}, Quaternion::Euler({0, 0, 40}), One * 0.7f);
      const Seen seen = LookAt();
      const Bounds box = sparks->WorldBounds();
      EXPECT_GT(seen.pixels, 50) << one.name;
      // The picture tells nothing of depth, so x and y alone are compared; the slack of 0.01 m is
      // one pixel.
      EXPECT_TRUE(box.min.x <= seen.area.min.x + 0.01f && box.min.y <= seen.area.min.y + 0.01f &&
                  box.max.x >= seen.area.max.x - 0.01f && box.max.y >= seen.area.max.y - 0.01f)
          << one.name << (inWorld ? " in the world" : "");
      DestroyNow(sparks->node());
    }
  }
}

}  // namespace
