/*
 * Checks how a HumanPose, a list of muscle values with a place and a rotation, is turned into
 * bones and back. The main proof is the round trip: a pose is written to a skeleton, read again
 * and must come out the same. Since two matching mistakes could cancel out there, other tests
 * compare limb directions, foot places and the muscle table with fixed figures. PoseHandler does
 * the same round trip on real nodes.
 */
#include <gtest/gtest.h>

#include <random>

#include "engine/animation/Humanoid.h"
#include "engine/animation/PoseHandler.h"
#include "tests/support/engine/Dummy.h"
#include "tests/support/engine/Stage.h"

namespace {

using enum HumanBone;

// The same seed gives the same pose, so a seed printed by a failing test is enough to repeat it.
// Each value uses up random numbers, so changing the order of these steps changes all later
// values.
HumanPose AnyPose(unsigned seed) {
  std::mt19937 random(seed);
  std::uniform_real_distribution<float> value(-0.8f, 0.8f);
  HumanPose pose;
  for (float& muscle : pose.muscles) muscle = value(random);
  // Joints that only bend one way.
  for (int knee : {MuscleAt::LeftLeg + LegMuscle::KneeBend, MuscleAt::RightLeg + LegMuscle::KneeBend,
                   MuscleAt::LeftArm + ArmMuscle::ElbowBend, MuscleAt::RightArm + ArmMuscle::ElbowBend}) {
    // Stays between 0.08 and 0.72, so the joint never bends backwards.
    pose.muscles[static_cast<size_t>(knee)] = 0.4f + 0.4f * value(random);
  }
  // No arm turns by more than half a circle from the T-pose.
  for (int arm : {MuscleAt::LeftArm, MuscleAt::RightArm}) {
    // Stays between -0.1 and 0.7.
    pose.muscles[static_cast<size_t>(arm + ArmMuscle::ArmUp)] = 0.3f + 0.5f * value(random);
  }
  pose.position = {value(random), 1 + value(random) / 2, value(random)};
  pose.rotation = Quaternion::Euler({60 * value(random), 200 * value(random), 60 * value(random)});
  return pose;
}

float Difference(const HumanPose& a, const HumanPose& b) {
  // Takes the absolute value because a quaternion and its negative are the same rotation.
  float most = Distance(a.position, b.position) + 1 - std::abs(Dot(a.rotation, b.rotation));
  for (size_t i = 0; i < MuscleCount; ++i) most = std::max(most, std::abs(a.muscles[i] - b.muscles[i]));
  return most;
}

TEST(Muscles, StayAsStoredMotionsKnowThem) {
  struct Row {
    int number;
    const char* name;
    HumanBone bone;
    // In degrees: a muscle of value v turns its joint to rest + v * unit. "Left Arm Up" at 0 is
    // thus -73, an arm that hangs down, and 73 / 150 brings it level.
    float rest, unit;
  };
  for (Row row : {Row{1, "Spine Lean Left-Right", Spine, 0, 25},
                  {14, "Head Twist", Head, 0, 40},
                  {18, "Right Eye Out", RightEye, 0, 35},
                  {20, "Jaw Slide Left-Right", Jaw, 0, 10},
                  {24, "Left Knee Bend", LeftLowerLeg, 6, 130},
                  {36, "Right Toes Up", RightToes, 0, 60},
                  {39, "Left Arm Up", LeftUpperArm, -73, 150},
                  {54, "Right Hand Tilt", RightHand, 0, 30},
                  {74, "Left Little Bend 3", LeftLittleDistal, 14, 70},
                  {75, "Right Thumb Under", RightThumbProximal, 16, 50},
                  {92, "Right Little Spread", RightLittleProximal, 4, 20}}) {
    const Muscle& muscle = Muscles()[static_cast<size_t>(row.number)];
    EXPECT_EQ(muscle.name, row.name);
    EXPECT_EQ(muscle.bone, row.bone) << row.name;
    EXPECT_EQ(muscle.rest, row.rest) << row.name;
    EXPECT_EQ(muscle.unit, row.unit) << row.name;
  }
  // A muscle of one side must have the same muscle of the other side as its twin; one without a
  // side must be its own twin. Cutting off 4 or 5 letters leaves the space in place, so "Left Arm
  // Up" becomes "Right Arm Up".
  for (int i = 0; i < MuscleCount; ++i) {
    std::string name = Muscles()[static_cast<size_t>(i)].name;
    bool side = name.starts_with("Left ") || name.starts_with("Right ");
    if (side) name = name.starts_with("Left ") ? "Right" + name.substr(4) : "Left" + name.substr(5);
    EXPECT_EQ(MuscleNamed(name), Muscles()[static_cast<size_t>(i)].twin) << name;
  }
}

TEST(Humanoid, WrittenPosesReadTheSame) {
  // One plain body, a small one with lowered arms and odd bone axes, and one a hundred times as
  // large. None of this may show in the pose that is read back.
  for (const Dummy& body : {Dummy{}, {.height = 0.6f, .armsDown = 45, .oddAxes = true}, {.height = 100}}) {
    Own<Humanoid> human = body.Describe();
    ASSERT_TRUE(human);
    EXPECT_NEAR(human->size, 0.93f * body.height, 1e-3f * body.height);
    Humanoid::Skeleton skeleton;
    for (unsigned seed = 0; seed < 200; ++seed) {
      HumanPose pose = AnyPose(seed);
      human->ToSkeleton(pose, skeleton);
      EXPECT_LT(Difference(human->FromSkeleton(skeleton), pose), 1e-4f) << seed;
    }
  }
}

TEST(Humanoid, LimbsGoWhereTheMusclesSay) {
  struct Row {
    std::vector<std::pair<const char*, float>> degrees;  // beyond the T-pose
    HumanBone from, to;
    Vector3 way;
  };
  auto t = [](const char* name, float degrees) { return std::pair{name, degrees}; };
  for (const Row& row : {Row{{}, LeftUpperArm, LeftHand, {-1, 0, 0}},
                         {{t("Left Arm Up", -90)}, LeftUpperArm, LeftLowerArm, {0, -1, 0}},
                         {{t("Right Arm Forward", 90)}, RightUpperArm, RightLowerArm, {0, 0, 1}},
                         {{t("Right Elbow Bend", 90)}, RightLowerArm, RightHand, {0, 0, 1}},
                         {{t("Left Thigh Forward", 90)}, LeftUpperLeg, LeftLowerLeg, {0, 0, 1}},
                         {{t("Right Thigh Out", 90)}, RightUpperLeg, RightLowerLeg, {1, 0, 0}},
                         {{t("Left Knee Bend", 90)}, LeftLowerLeg, LeftFoot, {0, 0, -1}},
                         {{t("Spine Bend", 90)}, Spine, Chest, {0, 0, 1}},
                         {{t("Spine Lean Left-Right", 90)}, Spine, Chest, {1, 0, 0}},
                         {{t("Left Index Bend 1", 90)}, LeftIndexProximal, LeftIndexDistal, {0, -1, 0}}}) {
    Own<Humanoid> human = Dummy{.armsDown = 30, .oddAxes = true}.Describe();
    HumanPose pose;
    // Solves rest + v * unit = 0, which puts every joint in the T-pose; zeros would give the rest
    // angles instead.
    for (size_t i = 0; i < MuscleCount; ++i) pose.muscles[i] = -Muscles()[i].rest / Muscles()[i].unit;
    for (auto [name, degrees] : row.degrees) {
      size_t muscle = static_cast<size_t>(MuscleNamed(name));
      // For "Left Arm Up" by -90 this is 73 / 150 - 90 / 150, about -0.113, and back in degrees
      // -73 - 17 = -90.
      pose.muscles[muscle] += degrees / Muscles()[muscle].unit;
    }
    Humanoid::Figure figure;
    human->Unfold(pose, figure);
    Vector3 way = (figure.places[static_cast<size_t>(row.to)] - figure.places[static_cast<size_t>(row.from)]).Unit();
    // The figure's x axis runs opposite to that of the expected directions.
    way.x = -way.x;
    EXPECT_LT(Distance(way, row.way), 0.02f)
        << (row.degrees.empty() ? "T-pose" : row.degrees[0].first) << ' ' << way.x << ' ' << way.y << ' ' << way.z;
  }
}

TEST(Humanoid, MirroringTwiceChangesNothing) {
  HumanPose pose = AnyPose(3);
  pose.feet[0] = {{0.1f, 0.2f, 0.3f}, Quaternion::Euler({10, 20, 30}), 0.5f};
  HumanPose mirrored = pose.Mirrored();
  EXPECT_EQ(mirrored.muscles[static_cast<size_t>(MuscleNamed("Right Arm Up"))],
            pose.muscles[static_cast<size_t>(MuscleNamed("Left Arm Up"))]);
  // Muscle 1 leans the spine left or right. It has no twin to swap with, so mirroring turns its
  // sign.
  EXPECT_EQ(mirrored.muscles[1], -pose.muscles[1]);
  EXPECT_EQ(mirrored.feet[1].weight, 0.5f);
  // Muscles and place must match exactly. What remains is the rounding in the product of the
  // rotation with itself.
  EXPECT_EQ(Difference(mirrored.Mirrored(), pose), 1 - std::abs(Dot(pose.rotation, pose.rotation)));
}

TEST(Humanoid, FeetStandWhereTheyShallWhateverTheLegs) {
  Own<Humanoid> human = Dummy{.height = 0.7f}.Describe();
  HumanPose pose;
  pose.position = {0, 0.85f, 0};
  // Weight 1 gives the foot wholly to this place, whatever the leg muscles say. Places count in
  // body sizes, so they are multiplied by human->size before they are compared with the ankle.
  pose.feet[0] = {{-0.1f, 0.05f, 0.2f}, Quaternion::Euler({10, -15, 0}), 1};
  Humanoid::Figure figure;
  human->Unfold(pose, figure);
  Vector3 ankle = figure.places[static_cast<size_t>(LeftFoot)] - human->PlaceOf(LeftFoot);
  EXPECT_LT(Distance({-ankle.x, ankle.y, ankle.z}, pose.feet[0].place * human->size), 1e-4f);
  // What is written is what was solved.
  Humanoid::Skeleton skeleton;
  human->ToSkeleton(pose, skeleton);
  HumanPose read = human->FromSkeleton(skeleton);
  human->Unfold(read, figure);
  ankle = figure.places[static_cast<size_t>(LeftFoot)] - human->PlaceOf(LeftFoot);
  EXPECT_LT(Distance({-ankle.x, ankle.y, ankle.z}, pose.feet[0].place * human->size), 1e-4f);
}

TEST(Humanoid, NeedsItsFifteenBones) {
  EXPECT_FALSE((Dummy{.without = {Head}}.Describe()));
  Own<Humanoid> simple =
      Dummy{.without = {Neck, Chest, UpperChest, LeftShoulder, RightShoulder, Jaw, LeftToes}}.Describe();
  ASSERT_TRUE(simple);
  EXPECT_FALSE(simple->Has(Neck));
  HumanPose pose = AnyPose(5);
  for (int arm : {MuscleAt::LeftArm, MuscleAt::RightArm})
    pose.muscles[static_cast<size_t>(arm)] = pose.muscles[static_cast<size_t>(arm) + 1] = 0;
  // Muscles of bones this body lacks read as 0, so the two poses can't be compared directly.
  // Writing the pose that was read must instead turn every existing bone as before.
  Humanoid::Skeleton once, twice;
  simple->ToSkeleton(pose, once);
  HumanPose read = simple->FromSkeleton(once);
  EXPECT_EQ(read.muscles[static_cast<size_t>(MuscleNamed("Neck Bend"))], 0);
  simple->ToSkeleton(read, twice);
  for (size_t i = 0; i < HumanBoneCount; ++i) {
    if (simple->Has(static_cast<HumanBone>(i))) {
      EXPECT_GT(std::abs(Dot(once.rotations[i], twice.rotations[i])), 0.9999f) << i;
    }
  }
}

TEST(PoseHandler, WorksOnASkeletonFarBelowTheWorld) {
  Stage stage;
  Node& deep = stage.Add("Deep");
  // So far out, at -9000, neighbouring floats are about 0.001 apart. Poses worked out from world
  // places could not keep within the 1e-4 asked for below.
  deep.SetLocalPose({5000, -9000, 300}, Quaternion::Euler({0, 70, 0}), One);
  Node& body = Dummy{.oddAxes = true}.Stand(deep);
  auto names = Dummy::Names();
  PoseHandler written(Humanoid::Build(body, names), body), read(Humanoid::Build(body, names), deep);
  ASSERT_TRUE(written.Valid());
  HumanPose pose = AnyPose(1), back;
  EXPECT_TRUE(written.Write(pose));
  EXPECT_TRUE(read.Read(back));
  EXPECT_LT(Difference(back, pose), 1e-4f);
  // One bad muscle makes Write refuse the whole pose. The Read that follows finds the earlier
  // pose, so no bone was touched.
  pose.muscles[7] = NAN;
  EXPECT_FALSE(written.Write(pose));
  EXPECT_TRUE(read.Read(pose));
  EXPECT_LT(Difference(back, pose), 1e-6f);
  DestroyNow(body);
  EXPECT_FALSE(written.Write(back));
  EXPECT_FALSE(read.Read(back));
}

}  // namespace
