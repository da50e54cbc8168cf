#include "app/Start.h"
#include "engine/device/Device.h"
#include "engine/scene/Screen.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/HomeWeb.h"

// From the request for the home screen's scene to the first frame in which every card has its picture, with 200 spaces
// and nothing kept on this device yet.
MEASURE("home.open", "s") {
  double best = 1e30;
  for (int run = 0; run < 3; ++run) {
    Stage stage(StartQuelt);
    Screen::Set({1920, 1080});
    Device::SetScreenSize(1920, 1080);
    HomeWeb web;
    web.Furnish(200);
    stage.Run(0.2);
    best = std::min(best, Quickest(1, [&] {
                      web.Open(stage);
                      web.Settle(stage);
                    }));
  }
  return best;
}
