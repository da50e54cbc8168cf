/*
 * Drop spots are wired into start-up here: record kind and tab on load, booting and the ghost
 * component after the first scene.
 */
#include "app/activity/spots/DropSpotTab.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Creator;

namespace {

class SpotGhosts final : public Component {
 public:
  void OnLateFrame() override {
    if (Clock::RealTime() < next_) return;
    // Ghosts refresh at most once per 0.15 seconds of real time.
    next_ = Clock::RealTime() + 0.15;
    QueltDropSpot::ShowGhosts();
  }

 private:
  double next_ = 0;
};

}  // namespace

void StartActivitySpots(Start& start) {
  start.Loaded([] { QueltRecords::Add<QueltDropSpot>(QueltDropSpot::Kind); });
  start.Loaded(&DropSpotTab::Register);
  start.AfterFirstScene(&QueltDropSpot::Boot);
  start.AfterFirstScene([] { Scenes::Kept().Add("SpotGhosts").Add<SpotGhosts>(); });
}
