/*
 * Drives a walking capsule through small worlds of boxes and triangles, 60 frames to the second,
 * and checks where it ends up. A test fills the world, places the feet with Stand, lets Go run
 * without speed so that the ground is found, then walks and compares the feet with positions
 * worked out from the layout. Go adds the fall speed, which Person keeps between frames, to the
 * speed asked for and hands the way of one frame to Move. Whether the person is then on the ground
 * decides how the next frame's fall begins.
 */
#include <gtest/gtest.h>

#include <random>

#include "engine/physics/Walk.h"
#include "engine/shapes/MeshShape.h"

namespace {

constexpr float Frame = 1.0f / 60;

// A person who walks as players do: gravity, and a pull down that keeps them on the ground.
struct Person : Walk {
  std::vector<Obstacle> world;
  // The vertical speed in metres a second, negative on the way down. A test may set it above zero
  // to make the person jump.
  float falling = 0;

  // The bounds are stored beside the solid, so a solid changed in place would need new ones.
  void Add(const Solid& solid) { world.push_back({solid, solid.bounds()}); }
  void Block(Vector3 center, Vector3 size, Vector3 turn = {}) {
    Add(Solid::Box(Matrix4::Pose(center, Quaternion::Euler(turn)), {}, size));
  }
  // Takes three indices at a time, so their count must be a multiple of three. Each triangle
  // becomes an obstacle of its own.
  void Mesh(const std::vector<Vector3>& corners, const std::vector<uint32_t>& indices) {
    for (size_t i = 0; i < indices.size(); i += 3) {
      Add(Solid::Triangle(corners[indices[i]], corners[indices[i + 1]], corners[indices[i + 2]]));
    }
  }
  // The skin is the gap kept to the ground, so it counts as part of the height. Someone at rest on
  // a floor at y = 0 then has feet at 0, and feet() undoes exactly this sum.
  void Stand(Vector3 feet) { center = feet + Up * (height / 2 + skin); }
  Vector3 feet() const { return center - Up * (height / 2 + skin); }
  void Go(Vector3 speed) {
    // On the ground the fall speed starts again from 2 down instead of growing. With gravity that
    // makes about 2.16 m/s, or 3.6 cm a frame, enough to follow steps and ramps downwards. A
    // rising speed is left alone, or no jump would leave the ground.
    if (onGround() && falling < 0) falling = -2;
    falling -= 9.8f * Frame;
    Move(world, (speed + Up * falling) * Frame);
  }
  void Go(Vector3 speed, float seconds) {
    // Rounding matters: the division may come out just under a whole number, and cutting it off
    // would lose a frame.
    for (int frames = static_cast<int>(std::round(seconds / Frame)); frames > 0; --frames) Go(speed);
  }
};

// Four steps up, a landing, a gap, a ramp up, a ramp down, a drop and a wall: 18 metres at 3 metres a second.
TEST(Walk, ACourseOfStepsRampsAndGapsEndsWhereItShould) {
  Person person;
  person.Block({0, -0.5f, -3}, {4, 1, 10});  // the floor, up to z = 2
  for (int i = 0; i < 4; ++i) {              // steps of 17 cm, 30 cm deep
    float number = static_cast<float>(i);
    // The blocks are 1 thick, so half comes off to put the tops at 0.17, 0.34, 0.51 and 0.68. They
    // reach from z = 2 to 3.2, where the landing begins at the same height.
    person.Block({0, 0.17f * (number + 1) - 0.5f, 2.15f + 0.3f * number}, {4, 1, 0.3f});
  }
  person.Block({0, 0.18f, 4.1f}, {4, 1, 1.8f});  // the landing, up to z = 5
  // Lays a board so that its upper side runs from (low, from) to (high, to). The up vector is
  // square to that line, and moving the middle half the thickness against it keeps the surface in
  // place. A rise of 1.2 over 3 gives 21.8 degrees; the sign is turned because a negative turn
  // about x lifts the far end.
  auto ramp = [&](float from, float to, float low, float high) {
    Vector3 along{0, high - low, to - from};
    Vector3 up = Vector3{0, to - from, low - high}.Unit();
    float slope = std::atan2(high - low, to - from) * ToDegrees;
    person.Block(Vector3{0, (low + high) / 2, (from + to) / 2} - up * 0.5f, {4, 1, along.Length()}, {-slope, 0, 0});
  };
  ramp(5.2f, 8.2f, 0.68f, 1.88f);  // beyond a gap of 20 cm
  ramp(8.2f, 11.2f, 1.88f, 0.28f);
  person.Block({0, -0.5f, 16.2f}, {4, 1, 10});  // a drop of 28 cm at its end
  person.Block({0, 1, 17.5f}, {4, 2, 1});       // the wall, at z = 17
  person.Stand({0, 0, -2});
  // One frame at rest, so that the walk begins on the ground.
  person.Go({});
  float highest = 0, time = 0, longestFlight = 0, flight = 0;
  for (; time < 6; time += Frame) {
    person.Go({0, 0, 3});
    highest = std::max(highest, person.feet().y);
    flight = person.onGround() ? 0 : flight + Frame;
    longestFlight = std::max(longestFlight, flight);
    // Steps, ramps and the gap must not slow the way forward: 3 metres a second are measured along
    // z, not along the slope.
    EXPECT_NEAR(person.feet().z, -2 + 3 * (time + Frame), 0.01f) << "after " << time << " s";
  }
  EXPECT_NEAR(highest, 1.88f, 0.01f);
  // Falling 28 cm from rest takes 0.24 s, so a longer flight means that the person left the ground
  // where it should have followed it.
  EXPECT_LT(longestFlight, 0.25f);
  EXPECT_NEAR(Distance(person.feet(), {0, 0, 16}), 0, 0.01f);
  person.Go({0, 0, 3}, 1);
  // The wall stops the capsule's side, not its middle, so the radius and the skin come off.
  EXPECT_NEAR(Distance(person.feet(), {0, 0, 17 - person.radius - person.skin}), 0, 0.001f);
  EXPECT_TRUE(person.onGround());
}

// A floor of triangles, as models have them: nothing to stumble over at their seams.
TEST(Walk, AFloorOfTrianglesIsAsSmoothAsABox) {
  Person person;
  for (int x = -4; x < 4; ++x) {
    for (int z = -4; z < 20; ++z) {
      Vector3 at{static_cast<float>(x), 0, static_cast<float>(z)};
      person.Mesh({at, at + Forward, at + Forward + Right, at + Right}, {0, 1, 2, 0, 2, 3});
    }
  }
  // Begins 5 cm up and off the seams, then gets a second to settle.
  person.Stand({0.13f, 0.05f, 0.07f});
  person.Go({}, 1);
  float height = person.feet().y;
  EXPECT_NEAR(height, 0, 2e-4f);
  for (int frame = 1; frame <= 300; ++frame) {
    person.Go({0.3f, 0, 3});
    // Compared with the settled height and not with zero, so the tolerance can be far tighter than
    // the one above. The slanted way crosses the edges of the squares as well as their diagonals.
    ASSERT_NEAR(person.feet().y, height, 1e-5f);
    ASSERT_NEAR(person.feet().z, 0.07f + 3 * Frame * static_cast<float>(frame), 1e-3f);
    ASSERT_TRUE(person.onGround());
  }
}

TEST(Walk, StepsUpToTheStepHeightAreClimbedAtAnySpeedAndAngle) {
  // The limit is 0.3, so 0.295 must still be climbed and 0.32 must not.
  for (float height : {0.02f, 0.1f, 0.2f, 0.295f, 0.32f, 0.5f}) {
    for (float speed : {0.2f, 3.0f, 8.0f}) {
      for (float aside : {0.0f, 1.5f}) {
        Person person;
        person.Block({0, -0.5f, 0}, {60, 1, 60});
        person.Block({0, height - 0.5f, 26}, {60, 1, 50});
        person.Stand({0, 0, 0.5f});
        person.Go({});
        // The time shrinks as the speed grows, so the way is always 2 forward and twice the value
        // of aside to the side. The step begins at z = 1.
        person.Go({aside * speed, 0, speed}, 2 / speed);
        bool up = height < 0.3f;
        auto what = std::to_string(height) + " m at " + std::to_string(speed) + " m/s, aside " + std::to_string(aside);
        EXPECT_NEAR(person.feet().y, up ? height : 0, 0.001f) << what;
        // Too high a step must stop only the way forward; sideways the person slides along it for
        // the full distance. The tolerance allows for one frame's way, 13 cm at 8 m/s.
        EXPECT_NEAR(person.feet().x, aside * 2, 0.01f + speed * Frame) << what;
        EXPECT_NEAR(person.feet().z, up ? 2.5f : 1 - person.radius - person.skin, 0.01f + speed * Frame) << what;
      }
    }
  }
}

TEST(Walk, RampsAreClimbedUpToTheSlopeLimit) {
  for (float slope : {5.0f, 20.0f, 35.0f, 44.0f, 47.0f, 60.0f, 80.0f}) {
    Person person;
    person.Block({0, -0.5f, 0}, {20, 1, 20});
    // A thick board whose upper side rises from z = 1.
    Vector3 up = Quaternion::Euler({-slope, 0, 0}) * Up, along = Quaternion::Euler({-slope, 0, 0}) * Forward;
    // The middle lies 5 along the board and half its thickness below the surface, so the lower
    // edge of the upper side is exactly at y = 0, z = 1.
    person.Block(Forward + along * 5 - up * 0.5f, {20, 1, 10}, {-slope, 0, 0});
    person.Stand({0, 0, -1});
    person.Go({});
    float least = 0;
    for (int frame = 0; frame < 60; ++frame) {
      person.Go({0, 0, 3});
      // Keeps the lowest point of the whole walk, since being pressed into the floor at the foot
      // of the ramp for a moment would not show at the end.
      least = std::min(least, person.feet().y);
    }
    EXPECT_GT(least, -0.001f);
    if (slope > 45) {
      EXPECT_NEAR(person.feet().y, 0, 0.001f) << slope;
      EXPECT_LT(person.feet().z, 1) << slope;
    } else {
      EXPECT_NEAR(person.feet().z, 2, 0.01f) << slope;
      // Three metres from z = -1 end one metre past the foot, where the ramp is tan(slope) high:
      // 0.70 at 35 degrees. The factor leaves room below that.
      EXPECT_GT(person.feet().y, std::tan(slope * ToRadians) * 0.7f) << slope;
      // Standing on it nobody slides.
      Vector3 before = person.feet();
      person.Go({}, 3);
      EXPECT_NEAR(Distance(person.feet(), before), 0, 0.002f) << slope;
      EXPECT_TRUE(person.onGround()) << slope;
    }
  }
}

TEST(Walk, WallsCornersAndLintelsLeadOrStopIt) {
  constexpr float Room = 0.32f;  // the radius and the skin
  struct Case {
    const char* what;
    Vector3 speed;
    // A plain function pointer is enough, as the lambdas capture nothing and get the person passed
    // in.
    void (*build)(Person&);
    Vector3 end;
    // Whether the person must then stay put while still pushing. It is false where the walk goes
    // on.
    bool rests;
  } cases[] = {
      {"corner",
       {3, 0, 3},
       [](Person& p) {
         p.Block({2, 1, 0}, {1, 4, 10});
         p.Block({0, 1, 3}, {10, 4, 1});
       },
       {1.5f - Room, 0, 2.5f - Room},
       true},
      {"narrowing walls",
       {0, 0, 3},
       [](Person& p) {
         p.Block(Quaternion::Euler({0, 30, 0}) * Vector3{-0.5f, 1, 0} + Forward * 2, {1, 4, 8}, {0, 30, 0});
         p.Block(Quaternion::Euler({0, -30, 0}) * Vector3{0.5f, 1, 0} + Forward * 2, {1, 4, 8}, {0, -30, 0});
       },
       {0, 0, 2 - Room / 0.5f},
       true},
      {"along a wall", {1, 0, 1}, [](Person& p) { p.Block({0, 1, 1.5f}, {50, 4, 1}); }, {4, 0, 1 - Room}, false},
      {"door", {0, 0, 1}, [](Person& p) { p.Block({0, 3.85f, 2}, {4, 4, 0.2f}); }, {0, 0, 4}, false},
      {"low door", {0, 0, 1}, [](Person& p) { p.Block({0, 2.7f, 2}, {4, 2, 0.2f}); }, {0, 0, 1.9f - 0.2646f}, true},
  };
  for (const Case& one : cases) {
    Person person;
    person.Block({0, -0.5f, 0}, {50, 1, 50});
    one.build(person);
    person.Stand({});
    person.Go({});
    person.Go(one.speed, 4);
    Vector3 before = person.feet();
    EXPECT_NEAR(Distance(before, one.end), 0, 0.01f)
        << one.what << " " << before.x << " " << before.y << " " << before.z;
    // Pushing on into a corner must not cause trembling, so each frame is compared with the same
    // resting place.
    for (int frame = 0; one.rests && frame < 60; ++frame) {
      person.Go(one.speed);
      EXPECT_NEAR(Distance(person.feet(), before), 0, 1e-4f) << one.what;
    }
  }
}

TEST(Walk, AFloorThatMovesCarriesItUpAndDown) {
  Person person;
  person.Block({0, -0.5f, 0}, {4, 1, 4});
  person.Stand({});
  person.Go({});
  float top = 0;
  for (int frame = 0; frame < 600; ++frame) {
    float speed = frame % 300 < 150 ? 1.5f : -1.5f;
    // The floor moves 2.5 cm a frame, before the person does. Downwards that is less than the 3.6
    // cm pull of Go, so contact is never lost; upwards the floor comes at the feet from below.
    top += speed * Frame;
    person.world.clear();
    person.Block({0, top - 0.5f, 0}, {4, 1, 4});
    person.Go({});
    ASSERT_NEAR(person.feet().y, top, 0.001f) << frame;
    ASSERT_TRUE(person.onGround()) << frame;
  }
}

TEST(Walk, WhoIsWedgedStandsStillAndGetsOut) {
  Person person;
  person.Block({0, -0.5f, 0}, {20, 1, 20});
  // The table's side is at x = -0.25, nearer than the radius and skin of a person standing at x =
  // 0, so the start is already too tight.
  person.Block({-0.75f, 0.5f, 0}, {1, 1, 1});  // a table, and a stool half a metre from it
  person.Block({0.45f, 0.3f, 0.1f}, {0.4f, 0.6f, 0.4f}, {0, 30, 0});
  person.Stand({0, 0, 0});
  person.Go({});
  // Taken after the first frame, which may still push the person out of the table's reach.
  const Vector3 there = person.feet();
  for (int frame = 0; frame < 30; ++frame) {
    person.Go({});
    ASSERT_LT(Distance(person.feet(), there), 1e-3f) << frame;
  }
  person.Go({0, 0, -1.5f}, 1.5f);  // where the stool ends first
  // The table ends at z = -0.5, and 0.32 more clears it at -0.82, so this point is reached only by
  // getting out.
  EXPECT_LT(person.feet().z, -0.9f);
}

// Whatever stands around: it never gets into anything, never gets through, and always finds a way back.
TEST(Walk, NothingHoldsOrSwallowsIt) {
  std::mt19937 random(3);
  auto dice = [&](float from, float to) { return std::uniform_real_distribution<float>(from, to)(random); };
  for (int world = 0; world < 40; ++world) {
    Person person;
    person.Block({0, -0.5f, 0}, {200, 1, 200});
    for (int i = 0; i < 60; ++i) {
      Vector3 at{dice(-8, 8), dice(-0.3f, 1), dice(-8, 8)};
      // Keeps the start free: a block reaches at most 1.73 from its middle, which leaves at least
      // 0.77 around the person.
      if (Vector3{at.x, 0, at.z}.Length() < 2.5f) continue;
      person.Block(at, {dice(0.1f, 2), dice(0.1f, 2), dice(0.1f, 2)}, {dice(-40, 40), dice(0, 360), dice(-40, 40)});
    }
    person.Stand({});
    person.Go({});
    Vector3 speed;
    for (int frame = 0; frame < 1200; ++frame) {
      // A new direction and speed every half second; frame 0 sets the first.
      if (frame % 30 == 0) speed = Quaternion::Euler({0, dice(0, 360), 0}) * Forward * dice(0, 8);
      Vector3 before = person.feet();
      person.Go(speed);
      // Built from the person's own measures, so the gap is measured apart from what Move reports.
      // The axis half is the half height without the rounded end.
      Solid capsule = Solid::Capsule(person.center, {0, person.height / 2 - person.radius, 0}, person.radius);
      for (const Obstacle& obstacle : person.world) {
        ASSERT_GT(Between(capsule, obstacle.solid).distance, person.skin * 0.9f) << world << " " << frame;
      }
      // The extra half metre allows for steps, falls and being pushed aside, but not for a leap
      // through a block.
      ASSERT_LT(Distance(person.feet(), before), speed.Length() * Frame + 0.5f) << world << " " << frame;
    }
    // Even out of a pit: it stands there, so it may jump, and in some direction it gets on.
    for (int frame = 0; frame < 60 && !person.onGround(); ++frame) person.Go({});
    EXPECT_TRUE(person.onGround()) << world;
    float farthest = 0;
    Vector3 from = person.center;
    for (int turn = 0; turn < 360; turn += 30) {
      person.center = from;
      // Set again for each direction, as the try before has used it up. Being positive, it passes
      // the reset in Go and makes a jump, which would rise about 1.3 m with nothing overhead.
      person.falling = 5;
      person.Go(Quaternion::Euler({0, static_cast<float>(turn), 0}) * Forward * 3, 0.5f);
      farthest = std::max(farthest, Distance(person.center, from));
    }
    EXPECT_GT(farthest, 0.3f) << world;
  }
}

}  // namespace
