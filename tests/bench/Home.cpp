#include <sys/resource.h>

#include <thread>

#include "app/Start.h"
#include "app/interface/screen/QueltGraphicsTier.h"
#include "engine/device/Device.h"
#include "engine/render/Camera.h"
#include "engine/scene/Pace.h"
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

// What the home screen takes of a core while nobody touches it, drawn in software.
MEASURE("home.rest", "% of a core") {
  Stage stage(StartQuelt);
  Screen::Set({1280, 720});
  QueltGraphicsTier::Set(QueltGraphicsTier::Low);
  HomeWeb web;
  web.Furnish(30);
  web.Open(stage);
  web.Settle(stage);
  Frames::SetDrawsScreen(true);
  auto used = [] {
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    auto seconds = [](const timeval& time) {
      return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
    };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
  };
  auto now = [] { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); };
  Pace pace(60);
  int drawn = 0, frames = 0;
  auto rest = [&](double seconds) {
    drawn = frames = 0;
    double start = now(), before = start, cost = used();
    while (before - start < seconds) {
      double begun = now();
      stage.Frame(begun - std::exchange(before, begun));
      bool news = Device::Present();
      drawn += news;
      ++frames;
      pace.Rest(news, [](double left) { std::this_thread::sleep_for(std::chrono::duration<double>(left)); });
    }
    return (used() - cost) / (now() - start) * 100;
  };
  rest(3);
  double share = rest(10);
  std::fprintf(stderr, "%d of %d frames were drawn\n", drawn, frames);
  return share;
}

// A frame of the home screen when nothing happens on it.
MEASURE("home.frame", "us") {
  Stage stage(StartQuelt);
  Screen::Set({1920, 1080});
  Device::SetScreenSize(1920, 1080);
  HomeWeb web;
  web.Furnish(200);
  stage.Run(0.2);
  web.Open(stage);
  web.Settle(stage);
  stage.Run(3);
  constexpr int Count = 200;
  return 1e6 / Count * Quickest(10, [&] {
           for (int i = 0; i < Count; ++i) stage.Frame();
         });
}
