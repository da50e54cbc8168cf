#include "app/people/players/AvatarOf.h"
#include "app/people/players/MyFeet.h"
#include "app/space/carrying/GrabPolicy.h"
#include "tests/support/app/RoomScreen.h"

namespace {

struct FindingPeopleTest : RoomScreen {};

TEST_F(FindingPeopleTest, OneFindsOneselfAndWhereOneStands) {
  EXPECT_FALSE(AvatarOf());
  EXPECT_FALSE(MyFeet());
  Enter(DeviceManager::PC);
  EXPECT_EQ(AvatarOf(), player->Get<PlayerNetworkSetup>());
  ASSERT_TRUE(MyFeet());
  EXPECT_NEAR(MyFeet()->y, 0, 0.05f);
}

TEST(GrabPolicyTest, SaysWhyAThingStaysWhereItIs) {
  using Quelt::XR::GrabPolicy;
  using Verdict = GrabPolicy::Verdict;
  const GrabPolicy::Thing ball{.grabbable = true, .distanceGrabbable = true};
  struct Case {
    GrabPolicy::Thing thing;
    float distance;
    bool inSight;
    Verdict verdict;
  };
  const auto with = [&](auto change) {
    GrabPolicy::Thing thing = ball;
    change(thing);
    return thing;
  };
  const Case cases[] = {
      {ball, 0.1f, false, Verdict::Allowed},
      {ball, 2, true, Verdict::Allowed},
      {ball, 2, false, Verdict::OutOfSight},
      {ball, 4, true, Verdict::TooFar},
      {with([](auto& thing) { thing.distanceGrabbable = false; }), 0.5f, true, Verdict::NoDistanceGrab},
      {with([](auto& thing) { thing.locked = true; }), 0, true, Verdict::Locked},
      {with([](auto& thing) { thing.locked = thing.heldByOther = true; }), 0, true, Verdict::HeldByOther},
      {{}, 0, true, Verdict::NotGrabbable},
  };
  for (const Case& each : cases) EXPECT_EQ(GrabPolicy::Decide(each.thing, each.distance, each.inSight), each.verdict);
}

}  // namespace
