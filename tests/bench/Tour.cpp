// How quickly one stands on the island of the tour, and what it costs to draw.
#include <epoxy/gl.h>

#include "app/classroom/tours/QueltWorldTour.h"
#include "app/classroom/tours/QueltWorldTourEntry.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/device/Device.h"
#include "engine/render/Camera.h"
#include "engine/render/Quality.h"
#include "engine/scene/Screen.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Tutorial;

MEASURE("tour.enter", "s") {
  Visitor mila;
  double best = 1e9;
  for (int visit = 0; visit < 3; ++visit) {
    const double seconds = Quickest(1, [&] {
      QueltWorldTourEntry::Enter();
      if (!mila.Arrive()) std::fprintf(stderr, "Not on the island\n");
    });
    if (visit) best = std::min(best, seconds);  // the first builds it
    if (!mila.GoHome()) std::fprintf(stderr, "Not home\n");
  }
  return best;
}

MEASURE("tour.draw", "ms", Alone) {
  Stage stage;
  Screen::Set({1280, 720});
  Device::SetScreenSize(1280, 720);
  Device::SetScreenSamples(1);
  FurnishedSpace island;
  if (!FurnishedSpace::Read("TutorialIsland", island).empty()) return -1;
  island.Show(stage.Add("Island"));
  const FurnishedSpace::View view = island.GetView("arrival");
  Camera& camera = stage.Add("Camera").Add<Camera>();
  camera.node().SetLocalPose(view.eye, Quaternion::Looking(view.target - view.eye), One);
  camera.fieldOfView = view.angle;
  stage.Frame();
  // Until the picture is complete.
  return 1000 * Quickest(20, [&] {
           camera.Render();
           glFinish();
         });
}
