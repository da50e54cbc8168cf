#include <gtest/gtest.h>

#include "app/people/avatars/QueltBlobShadow.h"
#include "engine/physics/Collider.h"
#include "engine/render/Light.h"
#include "engine/render/Quality.h"
#include "tests/support/engine/Stage.h"

TEST(BlobShadow, LiesUnderPeopleWhoThrowNoShadow) {
  Stage stage;
  Quality::Set("Desktop High");
  stage.Add("Floor").Add<Collider>([](Collider& floor) { floor.SetBox({0, -0.5f, 0}, {10, 1, 10}); });
  Node& player = stage.Add("Player");
  QueltBlobShadow::Attach(player);
  QueltBlobShadow::Attach(player);
  ASSERT_EQ(player.AllBelow<QueltBlobShadow>().size(), 1u);
  const MeshRenderer& disc = *player.Below<MeshRenderer>();
  stage.Run(0.1);
  EXPECT_FALSE(disc.enabled()) << "the sun draws the real one";
  Quality::Set("Desktop Low");
  struct Case {
    float height, fade;
  };
  for (const Case& one : {Case{0, 1}, {0.6f, 0.5f}, {1.2f, 0}, {0.3f, 0.75f}, {9, 0}}) {
    player.SetPosition({1, one.height, 2});
    stage.Run(0.1);
    EXPECT_EQ(disc.enabled(), one.fade > 0) << one.height;
    if (one.fade == 0) continue;
    EXPECT_NEAR(disc.GetOverrides().Get("_Fade")->x, one.fade, 0.011f) << one.height;
    EXPECT_LT(Distance(disc.node().position(), {1, 0.01f, 2}), 0.001f);
  }
  player.SetPosition({});
  stage.Run(0.1);
  EXPECT_TRUE(disc.enabled());
  Quality::Set("Desktop High");
  stage.Run(0.1);
  EXPECT_FALSE(disc.enabled());

  stage.Add("Sun")
      .Add<Light>([](Light& sun) {
        sun.kind = Light::Kind::Sun;
        sun.shadows = true;
      })
      .node()
      .SetLocalRotation(Quaternion::Around(Right, 60));
  stage.Run(1);
  EXPECT_FALSE(disc.enabled()) << "one stands in the sun";
  stage.Add("Roof").Add<Collider>([](Collider& roof) { roof.SetBox({0, 3, 0}, {10, 0.2f, 10}); });
  stage.Run(1);
  EXPECT_TRUE(disc.enabled()) << "no sun reaches them";
}
