/*
 * Walking meshes are built from colliders on a stage and judged mostly by their routes: how long
 * these are, where their corners lie, or whether there is none. The fixture lays the floor, a test
 * adds obstacles, and Build runs workers and frames until the task is done. After a change to the
 * colliders the tests build again before they ask for a route.
 */
#include <gtest/gtest.h>

#include "base/Workers.h"
#include "engine/physics/WalkingMesh.h"
#include "engine/shapes/MeshShape.h"
#include "tests/support/engine/Stage.h"

namespace {

// A floor of 30 by 20 m, over several tiles.
struct WalkingMeshTest : testing::Test {
  Stage stage;
  // The box is 0.2 m thick about y = -0.1, so people walk at y = 0; it spans x from -15 to 15 and
  // z from -10 to 10.
  WalkingMeshTest() { Box({0, -0.1f, 0}, {30, 0.2f, 20}); }

  Collider& Box(Vector3 at, Vector3 size, float tilt = 0) {
    Node& node = stage.Add("box");
    node.SetPosition(at);
    node.SetRotation(Quaternion::Around(Right, tilt));
    return node.Add<Collider>([&](Collider& collider) { collider.SetBox({}, size); });
  }
  Own<WalkingMesh> Build(WalkingMesh::Counts counts = [](const Collider&) { return true; }) {
    const Task<Own<WalkingMesh>> mesh = WalkingMesh::Build({{-16, -2, -12}, {16, 8, 12}}, {}, std::move(counts));
    // The task needs both the workers and the stage's frames to go on. The limit keeps a build
    // that never ends from hanging the run.
    for (int frame = 0; frame < 2000 && !mesh.Done(); ++frame) {
      Workers::Finish();
      stage.Frame();
    }
    return mesh.Result();
  }
  static float Length(const std::vector<Vector3>& way) {
    float length = 0;
    for (size_t i = 1; i < way.size(); ++i) length += Distance(way[i - 1], way[i]);
    return length;
  }
  // The two lie 24 m apart. The underscore keeps the member from hiding the axis Right that Box
  // turns things around.
  static constexpr Vector3 Left{-12, 0, -5}, Right_{12, 0, -5};
};

TEST_F(WalkingMeshTest, GoesStraightWhereNothingStands) {
  const Own<WalkingMesh> mesh = Build();
  ASSERT_TRUE(mesh);
  const std::vector<Vector3> way = mesh->Route(Left, Right_, 2.5f);
  EXPECT_NEAR(Length(way), 24, 0.1);
  EXPECT_FALSE(mesh->Nearest({0, 0, 15}, 2.5f)) << "beside the floor";
  // Asked from half a metre outside, it answers with a place about 0.3 m within the edge at z =
  // 10.
  EXPECT_NEAR(mesh->Nearest({0, 0, 10.5f}, 2.5f)->z, 9.7, 0.15) << "it keeps a body's width from the edge";
}

TEST_F(WalkingMeshTest, GoesAroundWhatStandsThereAndKeepsAwayFromIt) {
  Collider& wall = Box({0, 1, -4}, {0.4f, 2, 12});  // from one edge to z = 2
  const std::vector<Vector3> way = Build()->Route(Left, Right_, 2.5f);
  ASSERT_GE(way.size(), 3u);
  // The shortest detour touches the wall's end at (0, 2): twice the root of 12² + 7², about 27.8
  // m.
  EXPECT_GT(Length(way), 27);
  for (const Vector3 corner : way)
    EXPECT_FALSE(std::abs(corner.x) < 0.4f && corner.z < 2.2f) << corner.x << " " << corner.z;
  EXPECT_NEAR(Length(Build([&](const Collider& one) { return &one != &wall; })->Route(Left, Right_, 2.5f)), 24, 0.1);
  // Now it reaches from z = -24 to 16 and cuts the whole floor in two.
  wall.SetBox({}, {0.4f, 2, 40});
  EXPECT_TRUE(Build()->Route(Left, Right_, 2.5f).empty()) << "no way is left";
}

// Steps of 30 cm, then a ramp, up to a floor above; and things that are too steep, low or high.
TEST_F(WalkingMeshTest, ClimbsWhatPeopleClimb) {
  // A step stands on the floor and its top is at 0.3 m times its number, so the fifth ends at 1.5
  // m, level with the top of the floor above.
  for (int step = 1; step <= 5; ++step)
    Box({-5, 0.15f * static_cast<float>(step), 0.4f * static_cast<float>(step)},
        {2, 0.3f * static_cast<float>(step), 0.4f});
  Box({-5, 1.4f, 4.2f}, {2, 0.2f, 4});
  const Own<WalkingMesh> up = Build();
  const std::vector<Vector3> way = up->Route({-5, 0, -2}, {-5, 1.5f, 4}, 0.5f);
  ASSERT_FALSE(way.empty());
  EXPECT_NEAR(way.back().y, 1.5, 0.35);
  // That floor's underside is at 1.3 m, too low for a person, and its top is beyond the 0.3 m
  // searched.
  EXPECT_FALSE(up->Nearest({-5, 0, 4.2f}, 0.3f)) << "under the floor one can't stand";

  Box({5, 0.5f, 0}, {3, 1, 3});
  const Own<WalkingMesh> block = Build();
  EXPECT_TRUE(block->Route({5, 0, -3}, {5, 1, 0}, 0.5f).empty()) << "nobody jumps onto a block";
  EXPECT_TRUE(block->Route({5, 0, -3}, {5, 0, 0}, 0.4f).empty()) << "nor walks inside it";
}

TEST_F(WalkingMeshTest, KnowsMeshesRoundThingsAndThoseThatAreTurned) {
  const std::vector<Vector3> corners{{-6, 0, 0}, {6, 0, 0}, {6, 2, 0}, {-6, 2, 0}};
  Node& screen = stage.Add("screen");  // has no thickness
  screen.SetRotation(Quaternion::Around(Up, 90));
  // Turned by 90 degrees, it covers z from -10 to 2 like the wall above, so the same detour is
  // due.
  screen.SetPosition({0, 0, -4});
  screen.Add<Collider>(
      [&](Collider& collider) { collider.SetMesh(MeshShape::Of(corners, {0, 1, 2, 0, 2, 3}), false); });
  EXPECT_GT(Length(Build()->Route(Left, Right_, 2.5f)), 27);
  // Otherwise the screen would still force the detour and the column would prove nothing.
  screen.SetActive(false);
  Node& column = stage.Add("column");
  column.SetPosition({0, 1, -5});
  column.Add<Collider>([](Collider& collider) { collider.SetCapsule({}, 1.5f, 4); });
  const std::vector<Vector3> way = Build()->Route(Left, Right_, 2.5f);
  ASSERT_GE(way.size(), 3u);
  // The axis is taken at the corner's own height, so the distance is purely horizontal.
  for (const Vector3 corner : way) EXPECT_GT(Distance(corner, {0, corner.y, -5}), 1.5f);
}

TEST_F(WalkingMeshTest, AnEmptyWorldHasNoWays) {
  EXPECT_FALSE(Build([](const Collider&) { return false; }));
}

}  // namespace
