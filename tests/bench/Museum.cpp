#include "app/worlds/museum/Museum.h"

#include "app/classroom/props/QueltSceneProp.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/worlds/museum/BowlingBall.h"
#include "app/worlds/museum/PinsManager.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Visitor.h"

// A strike: what the ball and ten pins add to a frame while these fall.
MEASURE("bowling.frame", "ms") {
  constexpr int Frames = 61;  // a second: so long they fall
  Visitor mila;
  if (!mila.EnterReadyMade("Museum") || !mila.Appear() || !mila.Until([] { return Museum::Instance.Get(); }))
    return 1e9;
  auto& lane = *Museum::Instance->node().Below<PinsManager>();
  PlayerMovement::Stand(lane.Ball().startPos + Vector3{0.4f, -0.1f, 0}, -90);
  mila.Run(4);
  // The one in the middle: what else the machine does counts in neither.
  const auto frame = [&] {
    std::vector<double> took;
    for (int i = 0; i < Frames; ++i) took.push_back(Quickest(1, [&] { mila.stage.Frame(); }) * 1000);
    std::ranges::nth_element(took, took.begin() + Frames / 2);
    return took[Frames / 2];
  };
  const double calm = frame();
  lane.Ball().Prop().TakeInFront();
  mila.Run(0.6);
  lane.Ball().Prop().Pressed();
  if (!mila.Until([&] { return lane.Fallen() > 0; }, 20)) return 1e9;
  const double strike = frame();
  return strike - calm;
}
