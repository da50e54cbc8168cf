#include <gtest/gtest.h>

#include "content/motions/Gait.h"
#include "content/motions/Gesture.h"
#include "content/motions/Jump.h"
#include "content/motions/Seat.h"
#include "content/motions/Standing.h"
#include "content/motions/Walker.h"
#include "tests/support/engine/Dummy.h"

namespace {

using enum HumanBone;

Humanoid::Figure FigureOf(const HumanPose& pose, const Humanoid& body) {
  Humanoid::Figure figure;
  body.Unfold(pose, figure);
  return figure;
}

float Apart(const HumanPose& a, const HumanPose& b, const Humanoid& body) {
  Humanoid::Figure first = FigureOf(a, body), second = FigureOf(b, body);
  float most = 0;
  for (size_t i = 0; i < HumanBoneCount; ++i) most = std::max(most, Distance(first.places[i], second.places[i]));
  return most;
}

TEST(Motions, FeetOnTheFloorStayWhereTheyAre) {
  for (float height : {0.7f, 1.0f}) {
    Own<Humanoid> body = Dummy{.height = height}.Describe();
    for (float speed : {0.3f, 0.7f, 1.4f, 2.0f, 3.0f, 5.0f, 8.0f}) {
      Gait gait(speed, body->size);
      int planted = 0;
      for (float phase = 0; phase < 1; phase += 0.01f) {
        constexpr float Step = 1 / 400.0f;
        Posing now = gait.At(phase), next = gait.At(phase + Step);
        if (now.feet[0].lift > 0 || next.feet[0].lift > 0) continue;
        ++planted;
        // The heel or the ball stands still while the body moves on, whatever the ankle does.
        float moved = (next.feet[0].z - now.feet[0].z) * body->size + speed * Step / gait.cyclesPerSecond;
        EXPECT_LT(std::abs(moved), 0.001f) << speed << " at " << phase;
      }
      EXPECT_GT(planted, speed < 2.5f ? 40 : 15) << speed;
    }
  }
}

// After a frame that took long the body is a metre further on, and its feet with it.
TEST(Motions, NobodyLeavesTheirFeetBehind) {
  const Own<Humanoid> body = Dummy{}.Describe();
  for (const float wished : {0.0f, 1.2f}) {
    Walker walker;
    Footing object;
    for (int i = 0; i < 30; ++i) walker.Next(*body, object, 0, 1 / 60.0f);
    for (int i = 0; i < 40; ++i) {
      object.place.z += i == 2 ? 1.1f : 0.02f;
      const Humanoid::Figure figure = FigureOf(walker.Next(*body, object, wished, 1 / 60.0f), *body);
      EXPECT_GT(figure.places[static_cast<size_t>(Hips)].y, 0.75f * body->PlaceOf(Hips).y)
          << wished << " in frame " << i;
    }
  }
}

// Those that go round end as they begin. Who lifts a box keeps it, and puts it down out of the hands.
TEST(Motions, GesturesBeginAndEndAtRest) {
  Own<Humanoid> body = Dummy{}.Describe();
  EXPECT_GE(Gesture::All().size(), 60u);
  auto rest = [&](const Gesture& gesture, float time) {
    return gesture.seated ? Seated(time, *body) : Standing(time, RestingWeight).Finish(*body);
  };
  auto check = [&](const Gesture& gesture) {
    const HumanPose begin = gesture.At(0, *body);
    if (gesture.repeats) {
      EXPECT_LT(Apart(begin, gesture.At(gesture.length - 0.001f, *body), *body), 0.03f) << gesture.name;
      return;
    }
    const bool lifts = gesture.name == "lift_box", puts = gesture.name == "put_down";
    EXPECT_EQ(Apart(begin, rest(gesture, 0), *body) < 0.03f, !puts) << gesture.name;
    EXPECT_EQ(Apart(gesture.At(gesture.length, *body), rest(gesture, gesture.length), *body) < 0.03f, !lifts)
        << gesture.name;
  };
  for (const Gesture& gesture : Gesture::All()) {
    check(gesture);
    if (const Gesture* seated = gesture.Seated(); seated && seated != &gesture) check(*seated);
  }
}

// No joint goes where none can, and nothing jumps from one frame to the next.
TEST(Motions, BodiesMoveLikeBodies) {
  Own<Humanoid> body = Dummy{}.Describe();
  struct Row {
    std::string name;
    float length;
    std::function<HumanPose(float)> at;
  };
  std::vector<Row> rows = {{"idle", IdleSeconds, [&](float t) { return Idle(t).Finish(*body); }},
                           {"jump", JumpSeconds, [&](float t) { return Jumping(t).Finish(*body); }},
                           {"land", LandSeconds, [&](float t) { return Landing(t).Finish(*body); }},
                           {"sit", SitSeconds, [&](float t) { return SittingDown(t, *body); }},
                           {"seated", 12, [&](float t) { return Seated(t, *body); }},
                           {"table", TableSeconds, [&](float t) { return AtTable(t, *body); }},
                           {"stand", StandUpSeconds, [&](float t) { return StandingUp(t, *body); }}};
  for (const Gesture& gesture : Gesture::All()) {
    rows.push_back({gesture.name, gesture.length, [&](float t) { return gesture.At(t, *body); }});
  }
  for (const Row& row : rows) {
    HumanPose last = row.at(0);
    for (float t = 0; t <= row.length; t += 1 / 60.0f) {
      HumanPose pose = row.at(t);
      ASSERT_TRUE(pose.Finite()) << row.name << " at " << t;
      EXPECT_LT(Apart(last, pose, *body), 0.14f) << row.name << " at " << t;
      for (int side = 0; side < 2; ++side) {
        auto angle = [&](int muscle) {
          size_t i = static_cast<size_t>(muscle);
          return Muscles()[i].rest + pose.muscles[i] * Muscles()[i].unit;
        };
        int leg = side ? MuscleAt::RightLeg : MuscleAt::LeftLeg, arm = side ? MuscleAt::RightArm : MuscleAt::LeftArm;
        EXPECT_GT(angle(leg + LegMuscle::KneeBend), 2) << row.name << " at " << t;
        EXPECT_GT(angle(arm + ArmMuscle::ElbowBend), 5) << row.name << " at " << t;
        EXPECT_LT(std::hypot(angle(arm + ArmMuscle::HandBend), angle(arm + ArmMuscle::HandTilt)), 60)
            << row.name << " at " << t;
      }
      last = pose;
    }
  }
}

}  // namespace
