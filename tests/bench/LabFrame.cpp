#include "app/Start.h"
#include "tests/bench/Furnished.h"
#include "tests/support/app/PutLab.h"

// A calm frame with 500 lab objects, 200 of them glasses with something in them.
MEASURE("lab.frame", "ms") {
  Stage stage{StartQuelt};
  return CalmFrame(stage, [] {
    for (int i = 0; i < 200; ++i) PutLab("beaker", InRows(i, 20, 0.5f), {{"start", "water"}});
    constexpr const char* Others[]{"heater", "thermometer", "stopwatch", "goggles", "holder"};
    for (int i = 0; i < 300; ++i) PutLab(Others[i % 5], InRows(i, 20, 0.5f) + Vector3{0, 0, 20});
  });
}
