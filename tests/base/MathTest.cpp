/*
 * Checks the direction of rotations, their conversion to angles and back, and the inverse of a
 * pose, with tolerances for float rounding.
 */
#include <gtest/gtest.h>

#include "base/Math.h"

namespace {

TEST(Math, TurnsTheLeftHandedWay) {
  EXPECT_NEAR((Quaternion::Euler({0, 90, 0}) * Forward).x, 1, 1e-6);
  EXPECT_NEAR((Quaternion::Euler({90, 0, 0}) * Forward).y, -1, 1e-6);
}

TEST(Math, AnglesSurviveTheWayThroughARotation) {
  // With 90 or 270 degrees about x, several sets of angles describe one rotation, so rotations are
  // compared instead of angles.
  for (Vector3 angles : {Vector3{10, 20, 30}, {300, 200, 100}, {0, 359, 1}, {89, 45, 0}, {90, 45, 0}, {270, 45, 0}}) {
    Quaternion rotation = Quaternion::Euler(angles);
    EXPECT_LT(Angle(rotation, Quaternion::Euler(rotation.ToEuler())), 0.1f) << angles.x << ' ' << angles.y;
  }
}

TEST(Math, LooksWhereItIsTold) {
  for (Vector3 way : {Vector3{1, 2, 3}, {0, 1, 0}, {0, -1, 0}, {-1, 0, 0}, {0, 0, -1}, {-3, 0.1f, -2}}) {
    EXPECT_LT(Distance(Quaternion::Looking(way) * Forward, way.Unit()), 1e-5f);
    EXPECT_LT(Distance(Quaternion::Between({0, 0, -1}, way) * Vector3{0, 0, -1}, way.Unit()), 1e-3f);
  }
}

TEST(Math, InverseUndoesAMirroringPose) {
  // One negative scale mirrors the pose: the determinant is -2 * 1 * 0.5 = -1.
  Matrix4 pose = Matrix4::Pose({1, 2, 3}, Quaternion::Euler({40, 50, 60}), {-2, 1, 0.5f});
  EXPECT_LT(pose.Determinant3(), 0);
  EXPECT_LT(Distance((pose.Inverse() * pose).Point({4, 5, 6}), {4, 5, 6}), 1e-4f);
}

}  // namespace
