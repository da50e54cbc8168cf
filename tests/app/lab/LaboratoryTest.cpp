// The laboratory that a first run has: what stands there works, from the door to the hit.
#include <gtest/gtest.h>

#include "app/lab/card/LabCard.h"
#include "app/lab/card/LabCloseUp.h"
#include "app/lab/core/LabTurn.h"
#include "app/lab/optics/LabTarget.h"
#include "app/lab/stations/LabStation.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Interactables;

namespace {

std::vector<LabObject*> All(const char* kind) {
  std::vector<LabObject*> found;
  LabObject::OfKind(kind, found);
  return found;
}

TEST(Laboratory, TheMazeIsSolvedByTurningItsMirrors) {
  Visitor mila;
  mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  ASSERT_TRUE(mila.Until([] { return All("laser").size() == 5 && All("target").size() == 1; }));
  LabObject& target = *All("target").front();
  ASSERT_TRUE(mila.Until([&] { return bool(target.Station); }));

  // Those of the maze stand on its station. From the laser on: forwards, to the right, and back to the target.
  std::vector<LabObject*> mirrors = All("mirror");
  std::erase_if(mirrors, [&](const LabObject* mirror) { return mirror->Station != target.Station; });
  ASSERT_EQ(mirrors.size(), 3u);
  std::ranges::sort(mirrors, {}, [&](const LabObject* mirror) {
    const Vector3 place = mirror->node().position() - target.node().position();
    return place.x < 0.1f ? 3 : place.z > -0.1f ? 1 : 2;
  });
  const LabTarget& hit = *target.node().Get<LabTarget>();
  mila.Run(0.5);
  EXPECT_FALSE(hit.IsLit());
  for (const auto& [mirror, angle] : {std::pair{0, 45.0f}, {1, -135.0f}, {2, 135.0f}})
    LabTurn::To(*mirrors[static_cast<size_t>(mirror)], angle);
  EXPECT_TRUE(mila.Until([&] { return hit.Hits() == 1; }, 10));
}

TEST(Laboratory, TheCameraLooksAtTheLaserAndGoesBackWhenItIsGone) {
  Visitor mila;
  mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive() && mila.Appear());
  ASSERT_TRUE(mila.Until([] { return All("laser").size() == 5; }));
  mila.Run(1);
  const CameraOrbit& orbit = *CameraManager::Instance->orbits[0];
  const Ref<Node> before = orbit.target;
  LabObject& laser = *All("laser").front();
  LabCard::Open(laser);
  ASSERT_TRUE(LabCloseUp::Active());
  EXPECT_LT(Distance(orbit.target->position(), laser.node().position()), 0.2f) << "not at the middle of its beam";
  DestroyNow(laser.node());
  mila.Run(0.1);
  EXPECT_FALSE(LabCard::Showing() || LabCloseUp::Active());
  EXPECT_EQ(orbit.target, before);
}

}  // namespace
