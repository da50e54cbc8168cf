/*
 * Checks that a baked space places itself so that its spawn point meets the visitor, that it
 * changes the ambient light only while its node is active, and that a second statistics manager
 * gives way to the first.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/classroom/props/QueltBakedSpace.h"
#include "app/classroom/props/StatisticsManager.h"
#include "tests/support/engine/Stage.h"

namespace {

TEST(BakedSpace, StandsAroundWhoPlacedItAndLightsTheRoomWhileItIsShown) {
  Stage stage{StartQuelt};
  const Vector3 before = Environment::Now().ambient.At(Up);
  Node& node = stage.Add("Space");
  Node& points = node.AddChild("Points");
  points.AddChild("Spawn").SetLocalPosition({2, 1, 3});
  const auto& space = node.Add<QueltBakedSpace>([&](QueltBakedSpace& made) {
    made.Points = points;
    made.AmbientSky = {1, 0, 0, 1};
  });
  // Only x and z of Spawn count: 10 - 2 = 8 and 10 - 3 = 7. The height stays 0.5, although Spawn
  // is 1 up.
  EXPECT_EQ(space.PlaceFor({10, 0.5f, 10}), (Vector3{8, 0.5f, 7}));
  EXPECT_FALSE(space.Point("Door"));
  const Vector3 up = Environment::Now().ambient.At(Up), down = Environment::Now().ambient.At(-Up);
  // The sky is pure red, so from above there is more red and less green.
  EXPECT_GT(up.x, down.x);
  EXPECT_LT(up.y, down.y);
  node.SetActive(false);
  EXPECT_EQ(Environment::Now().ambient.At(Up), before);
}

TEST(Statistics, AreCountedOnceAndLeaveNothingBehind) {
  Stage stage{StartQuelt};
  stage.Run(0.1);
  StatisticsManager& first = *StatisticsManager::Instance;
  stage.Add("Another").Add<StatisticsManager>();
  stage.Run(0.1);
  EXPECT_FALSE(stage.Has("Another"));
  for (int i = 0; i < 3; ++i) GameEvents::TriggerEvent("opened", {{"page", i}});
  EXPECT_EQ(first.eventQueue.size(), 3u);
  stage.Run(first.sendInterval);
  EXPECT_TRUE(first.eventQueue.empty());
}

}  // namespace
