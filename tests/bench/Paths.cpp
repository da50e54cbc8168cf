/*
 * Measures what a thousand movers do in a frame: each gets a looping path, one whole frame runs to
 * settle them, and then their OnFrame is called directly, so that nothing else of a frame is in
 * the number.
 */
#include "app/Start.h"
#include "app/activity/paths/QueltMover.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

// What it takes, in each frame, that a thousand things travel on paths of twenty stops.
MEASURE("moves.many", "ms") {
  Stage stage(StartQuelt);
  std::vector<QueltMover*> movers;
  for (int i = 0; i < 1000; ++i) {
    Node& thing = Scenes::Active().Add("Thing");
    thing.Add<Collider>([](Collider& box) { box.SetBox({}, One); });
    thing.Add<QueltNetworkTransform>();
    MoveState state;
    state.repeat = "loop";
    // Each mover began 1 earlier than the one before it, so they are spread along their paths.
    state.t0 = QueltMover::Now() - i;
    for (int stop = 0; stop < 20; ++stop) {
      // Steps of Pi / 10 make twenty stops a full circle, here with radius 9.
      const float angle = static_cast<float>(stop) * Pi / 10;
      state.stops.push_back({{{std::sin(angle) * 9, 0, std::cos(angle) * 9}}, static_cast<float>(stop % 2)});
    }
    movers.push_back(&QueltMover::Of(thing));
    movers.back()->Apply(state, false);
  }
  stage.Frame();
  return Quickest(20,
                  [&] {
                    for (QueltMover* mover : movers) mover->OnFrame();
                  }) *
         1000;
}
