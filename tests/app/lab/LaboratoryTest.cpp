// The laboratory that a first run has: what stands there works, from the door to the hit.
#include <gtest/gtest.h>

#include "app/activity/objectives/QueltObjectives.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/card/LabCloseUp.h"
#include "app/lab/core/LabParts.h"
#include "app/lab/core/LabTurn.h"
#include "app/lab/core/LabWear.h"
#include "app/lab/glass/LabContainer.h"
#include "app/lab/optics/LabLaser.h"
#include "app/lab/optics/LabTarget.h"
#include "app/lab/stations/LabStation.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/map/QueltMiniMap.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/render/Camera.h"
#include "engine/render/Material.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Interactables;

namespace {

// Sends a visitor into the scene "Light and reactions" and checks its tasks, its unsaved changes,
// and what camera, map and cards do near a device. Each test enters the scene anew and, where it
// needs devices, waits until they are present, because All lists just those that exist at that
// moment. Tests that move the player or open a card then let time run before they look at the
// result.
std::vector<LabObject*> All(const char* kind) {
  std::vector<LabObject*> found;
  LabObject::OfKind(kind, found);
  return found;
}

// An empty id means either that no list is pinned or that the list has no current task left. The
// maze test waits for the empty id as its sign that all is done.
std::string CurrentTask() {
  const auto* list = Quelt::Creator::QueltObjectives::Pinned();
  const auto* task = list ? list->View().Current() : nullptr;
  return task ? task->id : "";
}

TEST(Laboratory, TheMazeIsSolvedByTurningItsMirrorsAndTheAcidFoundWithBakingSoda) {
  Visitor mila;
  mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  ASSERT_TRUE(mila.Until([] { return All("laser").size() == 5 && All("target").size() == 1; }));
  LabObject& target = *All("target").front();
  // The station is needed before the mirrors are filtered: compared with an empty one, mirrors
  // that stand on no station would be kept as well.
  ASSERT_TRUE(mila.Until([&] { return bool(target.Station); }));

  // Those of the maze stand on its station. From the laser on: forwards, to the right, and back to the target.
  std::vector<LabObject*> mirrors = All("mirror");
  std::erase_if(mirrors, [&](const LabObject* mirror) { return mirror->Station != target.Station; });
  ASSERT_EQ(mirrors.size(), 3u);
  // Sorts by the place relative to the target, in the order in which light meets the mirrors. An
  // offset of (1, 0, 0) gives 1, (1, 0, -1) gives 2 and (0, 0, -1) gives 3. The angles below are
  // paired with the mirrors by this index, so another order would turn the wrong ones.
  std::ranges::sort(mirrors, {}, [&](const LabObject* mirror) {
    const Vector3 place = mirror->node().position() - target.node().position();
    return place.x < 0.1f ? 3 : place.z > -0.1f ? 1 : 2;
  });
  const LabTarget& hit = *target.node().Get<LabTarget>();
  mila.Run(0.5);
  // The target has to be dark before any mirror is turned, or the hit further down would prove
  // nothing.
  EXPECT_FALSE(hit.IsLit());
  constexpr float Board = 2.9f;  // along z: it stands behind the bench with the prism
  for (const LabLaser* laser : LabLaser::Present()) {
    for (const BeamPaths::Segment& light : laser->paths->segments) EXPECT_LT(light.b.z, Board);
  }
  for (const auto& [mirror, angle] : {std::pair{0, 45.0f}, {1, 45.0f}, {2, -45.0f}})
    LabTurn::To(*mirrors[static_cast<size_t>(mirror)], angle);
  EXPECT_EQ(CurrentTask(), "light");
  EXPECT_TRUE(mila.Until([&] { return hit.Hits() == 1; }, 10));

  EXPECT_TRUE(mila.Until([] { return CurrentTask() == "acid"; }, 5));
  // Looks for the glass by its content each time it is called. Some container must hold the
  // substance, since the result of the search is used without a check.
  const auto glass = [](std::string_view substance) {
    const auto& all = LabContainer::Present();
    return *std::ranges::find_if(all, [&](const LabContainer* one) { return one->Contains(substance); });
  };
  LabWear::Set(LabWear::Goggles, true);
  // Sodium hydroxide frees no gas from baking soda, so the task must still be open two seconds
  // later. Hydrochloric acid does, and that ends it.
  EXPECT_GT(glass("naoh")->DropInto(*glass("nahco3"), 1), 0);
  mila.Run(2);
  EXPECT_EQ(CurrentTask(), "acid");
  EXPECT_GT(glass("hcl")->DropInto(*glass("nahco3"), 3), 0);
  EXPECT_TRUE(mila.Until([] { return CurrentTask().empty(); }, 5));
}

TEST(Laboratory, WhoOnlyLooksAroundHasNothingToSave) {
  Visitor mila;
  mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive() && mila.Appear());
  mila.Run(3);
  // Reports each entry by name instead of comparing a count, so that a failure tells which thing
  // was changed by merely being there.
  for (const auto& entry : QueltSceneChanges::Ensure().Entries())
    ADD_FAILURE() << entry.Name << " differs from what is saved";
}

TEST(Laboratory, TheCameraLooksAtTheLaserAndGoesBackWhenItIsGone) {
  Visitor mila;
  mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive() && mila.Appear());
  ASSERT_TRUE(mila.Until([] { return All("laser").size() == 5; }));
  mila.Run(1);
  const CameraOrbit& orbit = *CameraManager::Instance->orbits[0];
  // Taken before the card opens, because the close-up gives the orbit another target and this one
  // has to come back at the end.
  const Ref<Node> before = orbit.target;
  LabObject& laser = *All("laser").front();
  LabCard::Open(laser);
  ASSERT_TRUE(LabCloseUp::Active());
  EXPECT_LT(Distance(orbit.target->position(), laser.node().position()), 1) << "not at the middle of its beam";
  // The laser goes while its card is still open, so card and close-up have to end by themselves.
  // The reference must not be used after this.
  DestroyNow(laser.node());
  mila.Run(0.1);
  EXPECT_FALSE(LabCard::Showing() || LabCloseUp::Active());
  EXPECT_EQ(orbit.target, before);
}

TEST(Laboratory, WhoTurnsAMirrorSeesWhereTheLightGoes) {
  Visitor mila;
  mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive() && mila.Appear());
  ASSERT_TRUE(mila.Until([] { return All("target").size() == 1 && All("target").front()->Station; }));
  const Ref<LabObject> maze = All("target").front()->Station;
  // The target comes first, then the mirrors, then the laser, so index 1 is a mirror. One target,
  // three mirrors and one laser make the five expected below.
  std::vector<LabObject*> optics = All("target");
  for (const char* kind : {"mirror", "laser"}) {
    for (LabObject* thing : All(kind)) {
      if (thing->Station == maze) optics.push_back(thing);
    }
  }
  ASSERT_EQ(optics.size(), 5u);
  const Vector3 mirror = optics[1]->node().position();
  PlayerMovement::Stand({mirror.x, 0, mirror.z + 0.9f}, 180);
  LabCard::Open(*optics[1]);
  mila.Run(2);
  for (const LabObject* thing : optics) {
    const Bounds area = LabParts::BoundsOf(thing->node());
    const Vector3 seen = Camera::Main()->ToScreen(area.center());
    const Vector2 size = Screen::Size();
    for (const Vector3 end : {area.min, area.max}) {
      const Vector3 edge = Camera::Main()->ToScreen(end);
      EXPECT_TRUE(Rect(0, 0, size.x, size.y).Contains({edge.x, edge.y})) << thing->kind << " is cut";
    }
    // Asks what the interface has at the middle of each device. Finding nothing is fine, and so is
    // anything that is not part of the card.
    const Hit covers = Hits::First({seen.x, seen.y});
    EXPECT_FALSE(covers && covers.node->IsBelow(mila.stage.Find("QueltLabCard"))) << thing->kind;
  }
}

TEST(Laboratory, WhoLooksDownAtABenchSeesItWithoutMapAndMarks) {
  Visitor mila;
  mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive() && mila.Appear());
  ASSERT_TRUE(mila.Until([] { return All("mirror").size() >= 3; }));
  const Vector3 mirror = All("mirror").front()->node().position();
  CameraManager::Instance->switchCamera();
  mila.Run(0.5);
  PlayerMovement::Stand({mirror.x, 0, mirror.z + 0.9f}, 180);
  // Looking down comes first, so the second round also shows that map, dots and the long task card
  // return once the view is raised.
  for (const bool down : {true, false}) {
    CameraOrbit::Current()->yDeg = down ? 45 : -20;
    mila.Run(3);
    EXPECT_EQ(QueltMiniMap::Showing(), !down);
    EXPECT_EQ(mila.stage.Has("GuideDots"), !down);
    const Quelt::UI::ScreenCard* task = Quelt::UI::ScreenPlaces::Task();
    ASSERT_TRUE(task);
    EXPECT_EQ(task->IsShort(), down);
  }
}

TEST(Laboratory, OnesOwnHeadDoesNotHideTheDeviceOneLooksAt) {
  Visitor mila;
  mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive() && mila.Appear());
  ASSERT_TRUE(mila.Until([] { return All("mirror").size() >= 3; }));
  LabObject& mirror = *All("mirror").front();
  const Vector3 there = mirror.node().position();
  PlayerMovement::Instance()->changeMyPosition({there.x, 0, there.z + 0.9f});
  mila.Run(0.5);
  const auto gone = [] { return OwnBodyFade::Fades(PlayerNetworkSetup::Instance->node()); };
  EXPECT_FALSE(gone());
  LabCard::Open(mirror);
  ASSERT_TRUE(LabCloseUp::Active());
  const Node& eye = CameraManager::Instance->orbits[0]->node();
  mila.Run(2);
  const Vector3 away = eye.position() - PlayerNetworkSetup::Instance->node().position();
  // Makes sure the camera really is within 1 of the body, measured on the floor plane. From
  // further off, the body would have no reason to fade and the last check would mean little.
  ASSERT_LT(std::hypot(away.x, away.z), 1) << "the view is right behind the shoulder";
  EXPECT_TRUE(gone());
}

}  // namespace
