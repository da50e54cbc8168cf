/*
 * Checks ray casts, gaps and sweeps of solids, and the hull and triangle tree that a mesh yields,
 * against answers known in another way. Some tests compare several forms of one shape, or the tree
 * with a plain search of the triangles; others use distances worked out by hand. Random poses and
 * rays come from a generator with a fixed seed that a test makes for itself, so no test depends on
 * what another has drawn.
 */
#include <gtest/gtest.h>

#include <random>

#include "engine/shapes/MeshShape.h"
#include "engine/shapes/Solid.h"

namespace {

std::shared_ptr<MeshShape> Cube() {
  std::vector<Vector3> corners;
  // Bits 0, 1 and 2 of the index choose the sides in x, y and z: corner 5 is (0.5, -0.5, 0.5). The
  // triangles below rely on this numbering, two for each face.
  for (int i = 0; i < 8; ++i) corners.push_back({i & 1 ? 0.5f : -0.5f, i & 2 ? 0.5f : -0.5f, i & 4 ? 0.5f : -0.5f});
  return MeshShape::Of(corners, {0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 4, 6, 0, 6, 2,
                                 1, 3, 7, 1, 7, 5, 0, 1, 5, 0, 5, 4, 2, 6, 7, 2, 7, 3});
}

// The fixed seed makes a failure come back on the next run of the same build. Adding or removing a
// draw shifts all later ones in that test.
struct Dice {
  std::mt19937 random{7};
  float operator()(float from, float to) { return std::uniform_real_distribution<float>(from, to)(random); }
  // Picks from a cube, not a ball. The braces fix the order of the draws: x, then y, then z.
  Vector3 Place(float size) { return {(*this)(-size, size), (*this)(-size, size), (*this)(-size, size)}; }
};

// The same turned, stretched and mirrored cube as a box, as a hull and as a hollow mesh: all answer alike.
TEST(Solid, BoxHullAndMeshAnswerRaysAlike) {
  auto cube = Cube();
  Dice dice;
  int hits = 0;
  for (int i = 0; i < 20000; ++i) {
    // Even rounds get a negative x scale, which mirrors the cube and turns the winding of its
    // triangles around. Normals and hits must survive that.
    Matrix4 pose = Matrix4::Pose(dice.Place(2), Quaternion::Euler(dice.Place(180)),
                                 {dice(0.2f, 3) * (i % 2 ? 1.0f : -1.0f), dice(0.2f, 3), dice(0.2f, 3)});
    Ray ray{dice.Place(6), dice.Place(1).Unit()};
    auto box = Solid::Box(pose, {}, One).Cast(ray, 20), hull = Solid::Of(*cube->Convex(), pose).Cast(ray, 20);
    // The mesh has no pose, so the ray goes into its space instead. The distances can be compared
    // only if the direction keeps the scale: with a stretch of 2 it becomes half as long, and the
    // same number still leads to the same point.
    Matrix4 back = pose.Inverse();
    TriangleTree::Hit hit;
    bool mesh = cube->Hollow()->Cast(back.Point(ray.origin), back.Direction(ray.direction), 20, hit);
    // These must be asserted, since the lines below read the hull's hit whenever the box has one.
    ASSERT_EQ(bool(hull), bool(box));
    ASSERT_EQ(mesh, bool(box));
    if (!box) continue;
    ++hits;
    EXPECT_NEAR(hull->distance, box->distance, 1e-4f);
    EXPECT_NEAR(hit.distance, box->distance, 1e-4f);
    EXPECT_NEAR(Distance(hull->normal, box->normal), 0, 1e-3f);
    EXPECT_LT(Dot(box->normal, ray.direction), 0);
  }
  // Most checks above are skipped on a miss, so without this count the test could pass with hardly
  // a ray meeting anything.
  EXPECT_GT(hits, 200);
}

// Down is minus up: its zeros are below zero.
TEST(Solid, AMeshIsMetFromStraightAbove) {
  TriangleTree::Hit hit;
  // The top is at 0.5, so 3 - 0.5 = 2.5. With x = 0.2 and z = 0.1 the ray stays off the diagonal x
  // = z that the two top triangles share.
  ASSERT_TRUE(Cube()->Hollow()->Cast({0.2f, 3, 0.1f}, -Up, 5, hit));
  EXPECT_FLOAT_EQ(hit.distance, 2.5f);
}

TEST(Solid, RaysMeetSurfacesExactlyAndNeverFromInside) {
  Solid ball = Solid::Ball({0, 0, 10}, 1), capsule = Solid::Capsule({0, 0, 10}, {0, 0.5f, 0}, 0.5f);
  // A capsule is given by its centre, half its axis and its radius, so this one reaches 1 up and
  // down. At 0.3 beside the axis its cap is sqrt(0.25 - 0.09) = 0.4 high, hence 5 - 0.5 - 0.4.
  // Rays that start inside expect no hit, not the far side.
  struct Case {
    Solid solid;
    Ray ray;
    float distance;  // -1: no hit
  } cases[] = {
      {ball, {{0, 0, 0}, Forward}, 9},
      {ball, {{0, 0, -10000}, Forward}, 10009},
      {ball, {{0, 0.9999f, 0}, Forward}, 10 - std::sqrt(1 - 0.9999f * 0.9999f)},
      {ball, {{0, 1.0001f, 0}, Forward}, -1},
      {ball, {{0, 0, 10.5f}, Forward}, -1},
      {ball, {{0, 0, 12}, Forward}, -1},
      {capsule, {{0, 0.5f, 0}, Forward}, 9.5f},
      {capsule, {{0, 5, 10}, {0, -1, 0}}, 4},
      {capsule, {{0.3f, 5, 10}, {0, -1, 0}}, 5 - 0.5f - 0.4f},
      {capsule, {{0, 0.9f, 0}, Forward}, 9.7f},
      {capsule, {{0, 0.6f, 10.2f}, Forward}, -1},
      {Solid::Box({}, {0, 0, 10}, {2, 2, 2}), {{0, 0, 10}, Forward}, -1},
  };
  for (const Case& one : cases) {
    auto touch = one.solid.Cast(one.ray, 20000);
    // The tolerance is just above the spacing of floats near 10009, which is about 0.00098.
    EXPECT_NEAR(touch ? touch->distance : -1, one.distance, 1e-3f) << "case " << &one - cases;
  }
  // The ball begins at 9, just out of reach.
  EXPECT_FALSE(ball.Cast({{0, 0, 0}, Forward}, 8.9f));
}

// Distances between boxes and balls can be worked out by hand.
TEST(Solid, GapsAreExactAlsoBesideAnythingLarge) {
  Solid floor = Solid::Box({}, {0, -50, 0}, {400, 100, 400});
  Dice dice;
  for (int i = 0; i < 2000; ++i) {
    // The lowest height, 0.31, leaves the radius of 0.3 just above the floor's top at y = 0. The
    // capsule's lower axis end is exactly this point, so the gap is its height less 0.3.
    Vector3 at{dice(-190, 190), dice(0.31f, 5), dice(-190, 190)};
    SolidGap gap = Between(Solid::Capsule(at + Up * 0.5f, {0, 0.5f, 0}, 0.3f), floor);
    EXPECT_NEAR(gap.distance, at.y - 0.3f, 1e-5f);
    EXPECT_NEAR(gap.normal.y, 1, 1e-5f);
  }
  auto cube = Cube();
  for (int i = 0; i < 5000; ++i) {
    Matrix4 pose = Matrix4::Pose(dice.Place(3), Quaternion::Euler(dice.Place(180)));
    Vector3 center = dice.Place(3), local = pose.Inverse().Point(center);
    // What is left of each coordinate beyond the half side is the way from the cube to the centre:
    // local (1.5, 0.2, -0.9) gives (1, 0, 0.4), a distance of 1.077 and a gap of 0.827. This holds
    // because the pose only turns and moves.
    Vector3 outside = Max(Vector3{std::abs(local.x), std::abs(local.y), std::abs(local.z)} - One * 0.5f, {});
    // A centre inside the cube gives zero here, which says nothing about how deep it is. Centres
    // nearer than 0.25 stay in and expect a negative gap.
    if (outside.Length() < 0.001f) continue;
    Solid ball = Solid::Ball(center, 0.25f);
    EXPECT_NEAR(Between(ball, Solid::Of(*cube->Convex(), pose)).distance, outside.Length() - 0.25f, 2e-5f);
    // The ball comes second here and first above, so the distance must not depend on the order.
    EXPECT_NEAR(Between(Solid::Box(pose, {}, One), ball).distance, outside.Length() - 0.25f, 2e-5f);
  }
}

TEST(Solid, SweepsStopWhereTheGapIsLeft) {
  Solid wall = Solid::Box({}, {0, 0, 5}, {10, 10, 1}), ball = Solid::Ball({}, 0.5f);
  auto touch = Sweep(ball, {0, 0, 10}, wall, 0.02f);
  ASSERT_TRUE(touch);
  // The wall's front is at 4.5. The radius and the gap asked for come off, which leaves 3.98 as a
  // length, not as a share of the way of 10.
  EXPECT_NEAR(touch->distance, 4.5f - 0.5f - 0.02f, 1e-5f);
  EXPECT_FALSE(Sweep(ball, {0, 0, 3.9f}, wall));
  EXPECT_FALSE(Sweep(ball, {0, 10, 0}, wall));
  // This ball already overlaps the wall at the start, and that counts as no hit.
  EXPECT_FALSE(Sweep(Solid::Ball({0, 0, 4.6f}, 0.5f), {0, 0, 1}, wall));
  // Past the edge of a post: the nearest way is not straight ahead.
  Solid post = Solid::Capsule({0.7f, 0, 5}, {0, 2, 0}, 0.5f);
  auto beside = Sweep(ball, {0, 0, 10}, post);
  ASSERT_TRUE(beside);
  // The radii add up to 1 and the centres pass 0.7 apart, so they touch sqrt(1 - 0.49) = 0.714
  // before the post: at 4.286.
  EXPECT_NEAR(beside->distance, 5 - std::sqrt(1 - 0.49f), 1e-4f);
}

TEST(MeshShape, BrokenMeshesGiveNone) {
  float nan = std::nanf(""), endless = std::numeric_limits<float>::infinity();
  // The hull needs only corners, so missing or wild indices cost just the hollow form. The values
  // of 1e30 are finite, but their squares overflow a float. In the last row one broken triangle
  // beside a good one spoils neither form.
  struct Case {
    std::vector<Vector3> corners;
    std::vector<uint32_t> indices;
    bool hollow, convex;
  } cases[] = {
      {{}, {}, false, false},
      {{{}, Right, Up}, {}, false, true},
      {{{}, Right, Right * 2}, {0, 1, 2}, false, false},
      {{{}, Right, Up}, {0, 1, 7}, false, true},
      {{{}, {nan, 0, 0}, Up}, {0, 1, 2}, false, false},
      {{{}, {endless, 0, 0}, Up}, {0, 1, 2}, false, false},
      {{{}, {1e30f, 0, 0}, {0, 1e30f, 0}}, {0, 1, 2}, false, false},
      {{{}, Right, Up, {nan, 0, 0}}, {0, 1, 2, 1, 2, 3}, true, true},
  };
  for (Case& one : cases) {
    // The shape itself must exist even for broken input; only its two forms may be null.
    auto shape = MeshShape::Of(one.corners, one.indices);
    EXPECT_EQ(shape->Hollow() != nullptr, one.hollow) << "case " << &one - cases;
    EXPECT_EQ(shape->Convex() != nullptr, one.convex) << "case " << &one - cases;
  }
}

TEST(MeshShape, ATreeFindsWhatASearchOfAllTrianglesFinds) {
  Dice dice;
  std::vector<Vector3> corners;
  std::vector<uint32_t> indices;
  for (int i = 0; i < 6000; ++i) {
    Vector3 at = dice.Place(10);
    for (int corner = 0; corner < 3; ++corner) {
      corners.push_back(at + dice.Place(1));
      // The size before the push is the new index, so the triangles share no corners.
      indices.push_back(static_cast<uint32_t>(indices.size()));
    }
  }
  auto shape = MeshShape::Of(corners, indices);
  const TriangleTree& tree = *shape->Hollow();
  for (int i = 0; i < 300; ++i) {
    Ray ray{dice.Place(15), dice.Place(1).Unit()};
    float nearest = 40;
    for (uint32_t at = 0; at < 18000; at += 3) {
      // The reach shrinks to the best distance so far, so a later hit can only be as near or
      // nearer.
      auto touch = Solid::Triangle(corners[at], corners[at + 1], corners[at + 2]).Cast(ray, nearest);
      if (touch) nearest = touch->distance;
    }
    // Starts at the full reach, as the search does, so a miss on both sides compares 40 with 40.
    TriangleTree::Hit hit{40, 0};
    tree.Cast(ray.origin, ray.direction, 40, hit);
    EXPECT_NEAR(hit.distance, nearest, 1e-4f);

    Bounds box = Solid::Ball(dice.Place(10), dice(0, 3)).bounds();
    size_t expected = 0, found = 0;
    for (uint32_t at = 0; at < 18000; at += 3) {
      Bounds own = Solid::Triangle(corners[at], corners[at + 1], corners[at + 2]).bounds();
      expected += own.min.x <= box.max.x && own.max.x >= box.min.x && own.min.y <= box.max.y &&
                  own.max.y >= box.min.y && own.min.z <= box.max.z && own.max.z >= box.min.z;
    }
    tree.Within(box, [&](uint32_t) { return ++found; });
    // One triangle may differ, as rounding can decide whether bounds that barely touch count.
    EXPECT_NEAR(static_cast<double>(found), static_cast<double>(expected), 1);
  }
}

}  // namespace
