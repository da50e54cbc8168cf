// Somebody is shown around on the island: what they see at each place.
#include "app/classroom/tours/QueltWorldTour.h"
#include "app/classroom/tours/QueltWorldTourEntry.h"
#include "app/classroom/tours/TourIsland.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "engine/render/Quality.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Tutorial;

namespace {

void ShowAround(const char* language) {
  Visitor mila;
  Quelt::UI::QueltLoc::SetLanguage(language);
  Picture::SetSize({1280, 720});
  QueltWorldTourEntry::Enter();
  const auto line = [] { return *QueltWorldTour::CurrentLine; };
  if (!mila.Arrive() || !mila.Appear() || !mila.Until([&] { return !line().empty(); })) {
    std::printf("Not on the island\n");
    return;
  }
  while (mila.In("GeneralScene") && QueltWorldTour::IsRunning()) {
    const std::string now = line();
    const TourStep* shown = nullptr;
    TourLearner learner;
    const std::vector<TourStep> steps = QueltWorldTour::Steps(learner);
    for (const TourStep& step : steps) {
      if (step.line == now) shown = &step;
    }
    // From the place before, looking at the light.
    if (const auto place = shown ? TourIsland::Anchor(shown->beacon) : std::nullopt) {
      const Vector3 way = place->position - PlayerMovement::Instance()->node().position();
      if (CameraOrbit* view = CameraOrbit::Current()) view->xDeg = std::atan2(way.x, way.z) / ToRadians;
      PlayerMovement::Instance()->node().SetRotation(Quaternion::Looking({way.x, 0, way.z}));
    }
    mila.Run(1.5);
    Frames::Picture().SavePng(Picture::Path("tour-" + std::string(language) + "-" + now + ".png"));
    if (now == "tut_all_finish") return;
    if (const auto place = shown ? TourIsland::Anchor(shown->beacon) : std::nullopt)
      PlayerMovement::Instance()->changeMyPosition(place->position + shown->beaconOffset + Vector3{0.4f, 0.1f, 0.9f});
    if (line() == now) Scenes::Find("QueltWorldTour")->Get<QueltWorldTour>()->OnSkipStep();
    if (!mila.Until([&] { return line() != now; }, 10)) return;
  }
}

}  // namespace

PICTURE("tour.en") { ShowAround("en"); }
PICTURE("tour.fr") { ShowAround("fr"); }
