/*
 * Puts the ground and atmosphere panels on the edit rail at loading, and ties the ground panel to
 * taps and selection changes of the edit session. The two handlers share state: when a selection
 * ends, its frame number is kept, and a tap in that same frame is ignored. Selecting something
 * closes the ground panel.
 */
#include <utility>

#include "app/making/editing/EditSession.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/look/GroundRole.h"
#include "app/making/look/QueltSceneLookPanel.h"
#include "app/room/RoomTool.h"
#include "app/space/surroundings/QueltGround.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// A click on the ground opens its panel; one that only ends a selection doesn't.
PerRun<int64_t> deselected;
PerRun<bool> selected;

void HearTap(const Ray& ray) {
  constexpr float Reach = 5000;
  constexpr Physics::Filter Solid{Physics::Filter::Usual, Physics::Filter::Pass};
  // This works only if SelectionChanged was heard before the tap within the frame.
  if (*deselected == Clock::Frame()) return;
  Physics::Hit hit;
  // The hit must be on the ground's own collider, so a click on another solid body opens nothing.
  if (!QueltGround::Here || !Physics::Cast(ray, hit, Reach, Solid) || hit.collider != QueltGround::Here->collider())
    return;
  QueltEditRail::OpenTool("ground");
}

}  // namespace

void StartMakingLook(Start& start) {
  start.Loaded([] {
    GroundRole::Register();
    QueltEditRail::Add<QueltGroundPanel>(
        {.id = "ground", .group = RoomTool::Group::Places, .order = 3, .icon = "landscape", .label = "look.ground"});
    QueltEditRail::Add<QueltAtmospherePanel>({.id = "atmosphere",
                                              .group = RoomTool::Group::Places,
                                              .order = 4,
                                              .icon = "wb_twilight",
                                              .label = "look.atmosphere"});
  });
  start.BeforeFirstScene([] {
    QueltEditPresenter::Made->Listen(Action<QueltEditPresenter&>([](QueltEditPresenter& made) {
      auto& session = made.Session();
      session.TappedNothing.Listen(Action<const Ray&>(&HearTap));
      session.SelectionChanged.Listen(Action<Quelt::Editing::IEditTarget*>([](Quelt::Editing::IEditTarget* now) {
        if (now) QueltEditRail::CloseTool("ground");  // it gives way to the thing's own panel
        // exchange stores the new state and returns the old, so only a step from something to
        // nothing marks the frame.
        if (std::exchange(selected.Get(), now != nullptr) && !now) deselected = Clock::Frame();
      }));
    }));
  });
}
