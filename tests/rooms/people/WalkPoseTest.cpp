/*
 * Feeds a WalkTrail made-up poses and asks what it shows. Add takes the time a pose was said, the
 * pose and the time it was heard, while At takes the time of showing, so nothing here waits for a
 * real clock. One test tells steps from leaps, the other measures the pace shown.
 */
#include <gtest/gtest.h>

#include "rooms/people/WalkPose.h"

namespace {

TEST(WalkTrail, ShowsAWalkEvenlyAndALeapAtOnce) {
  struct Case {
    const char* what;
    Vector3 to;
    bool between;  // it is shown on the way
  };
  for (const Case& one : {Case{"a run", {0.25f, 0, 0}, true},
                          {"a fall", {0, -2, 0}, true},
                          {"to another room", {6, 0, 0}, false},
                          {"back up from a fall", {0, 40, 0}, false}}) {
    SCOPED_TRACE(one.what);
    WalkTrail trail;
    trail.Add(10, {}, 10);
    trail.Add(10.05, {.position = one.to}, 10.05);
    trail.Add(10.06, {.position = {0, NAN, 0}}, 10.06);  // nobody stands there
    // Delay is added to ask for what was said at that moment. At 10.03, 0.03 of 0.05 s have
    // passed, so a step stands at 0.6 and a leap still at 0. At 10.06 the NAN pose, had it been
    // taken, would spoil the 1.
    auto share = [&](double at) { return trail.At(at + WalkTrail::Delay).position.Length() / one.to.Length(); };
    EXPECT_NEAR(share(10.03), one.between ? 0.6f : 0, 0.01f);
    EXPECT_NEAR(share(10.06), 1, 0.01f);
  }
}

TEST(WalkTrail, MovesEvenlyOverEveryLine) {
  struct Case {
    const char* what;
    double apart, late;  // seconds between two words, and until they are heard
    int uneven = 0;      // some come later still, by so many milliseconds
  };
  for (const Case& line : {Case{"next door", 0.05, 0.002},
                           {"across the world", 0.05, 0.18},
                           {"by a crowded line", 0.05, 0.06, 80},
                           {"from a slow phone", 0.2, 0.03}}) {
    SCOPED_TRACE(line.what);
    constexpr float Speed = 1.6f;
    constexpr double Frame = 1.0 / 60;
    WalkTrail trail;
    double heard = 0, least = 1e9, most = 0;
    float before = 0;
    int said = 0;
    for (double now = 0; now < 8; now += Frame) {
      for (;; ++said) {
        const double at = said * line.apart;
        // The remainder runs from 0 to 10, so an uneven of 80 adds up to 10 * 80 / 1e4 = 0.08 s.
        // The maximum keeps the words in order.
        heard = std::max(heard, at + line.late + (said * 37 % 11) * line.uneven / 1e4);
        if (heard > now) break;
        trail.Add(at, {.position = {Speed * static_cast<float>(at), 0, 0}, .speed = Speed}, now);
      }
      const float place = trail.At(now).position.x,
                  pace = (place - std::exchange(before, place)) / static_cast<float>(Frame);
      if (now < 2) continue;
      least = std::min<double>(least, pace);
      most = std::max<double>(most, pace);
    }
    EXPECT_GT(least, 0.65 * Speed);
    EXPECT_LT(most, 1.35 * Speed);
  }
}

}  // namespace
