/*
 * Checks that a person gets one shadow disc however often it is attached, faint at high quality
 * and full at low, lying on the floor and fading as they rise.
 */
#include <gtest/gtest.h>

#include "app/people/avatars/QueltBlobShadow.h"
#include "engine/physics/Collider.h"
#include "engine/render/Quality.h"
#include "tests/support/engine/Stage.h"

TEST(BlobShadow, LiesUnderPeopleAndIsStrongerWhereTheyThrowNoOther) {
  Stage stage;
  Quality::Set("Desktop High");
  stage.Add("Floor").Add<Collider>([](Collider& floor) { floor.SetBox({0, -0.5f, 0}, {10, 1, 10}); });
  Node& player = stage.Add("Player");
  QueltBlobShadow::Attach(player);
  QueltBlobShadow::Attach(player);
  ASSERT_EQ(player.AllBelow<QueltBlobShadow>().size(), 1u);
  const MeshRenderer& disc = *player.Below<MeshRenderer>();
  const auto fade = [&] { return disc.enabled() ? disc.GetOverrides().Get("_Fade")->x : 0; };
  stage.Run(0.1);
  EXPECT_NEAR(fade(), QueltBlobShadow::BesideReal, 0.011f);
  Quality::Set("Desktop Low");
  struct Case {
    float height, fade;
  };
  // The fade is 1 - height / 1.2 and stops at 0: at 0.3 that is 0.75, at 9 still 0. The disc stays
  // just above the floor's top at 0.
  for (const Case& one : {Case{0, 1}, {0.6f, 0.5f}, {1.2f, 0}, {0.3f, 0.75f}, {9, 0}}) {
    player.SetPosition({1, one.height, 2});
    stage.Run(0.1);
    EXPECT_NEAR(fade(), one.fade, 0.011f) << one.height;
    if (one.fade > 0) EXPECT_LT(Distance(disc.node().position(), {1, 0.01f, 2}), 0.001f);
  }
  player.SetPosition({});
  stage.Run(0.1);
  EXPECT_NEAR(fade(), 1, 0.011f);
}
