#include "app/Start.h"

#include <chrono>

#include "engine/files/Pixels.h"
#include "engine/render/Camera.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

// From nothing to the first picture that somebody sees. A second one in the same run finds the shaders compiled, as a
// second start does.
MEASURE("start.window", "s") {
  double seconds = 0;
  for (int start = 0; start < 2; ++start) {
    auto begun = std::chrono::steady_clock::now();
    Stage stage(StartQuelt, "StartScene");
    stage.Frame();
    Frames::Picture();
    seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - begun).count();
  }
  return seconds;
}
