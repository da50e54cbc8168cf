#include "rooms/people/WalkPose.h"

#include <gtest/gtest.h>

namespace {

TEST(WalkTrail, ShowsAWalkEvenlyAndALeapAtOnce) {
  struct Case {
    const char* what;
    Vector3 to;
    bool between;  // it is shown on the way
  };
  for (const Case& one : {Case{"a run", {0.25f, 0, 0}, true}, {"a fall", {0, -2, 0}, true}, {"to another room", {6, 0, 0}, false},
                          {"back up from a fall", {0, 40, 0}, false}}) {
    SCOPED_TRACE(one.what);
    WalkTrail trail;
    trail.Add(10, {});
    trail.Add(10.05, {.position = one.to});
    auto share = [&](double at) { return trail.At(at + WalkTrail::Delay).position.Length() / one.to.Length(); };
    EXPECT_NEAR(share(10.03), one.between ? 0.6f : 0, 0.01f);
    EXPECT_NEAR(share(10.06), 1, 0.01f);
  }
}

}  // namespace
