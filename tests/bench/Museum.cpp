#include "app/worlds/museum/Museum.h"

#include "app/classroom/props/QueltSceneProp.h"
#include "app/room/places/PlayersPositionChanger.h"
#include "app/worlds/museum/BowlingBall.h"
#include "app/worlds/museum/PinsManager.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Visitor.h"

// A strike: what the ball and ten pins add to a frame, on average until they lie.
MEASURE("bowling.frame", "ms") {
  constexpr int Frames = 240;
  Visitor mila;
  if (!mila.EnterReadyMade("Museum") || !mila.Appear() || !mila.Until([] { return Museum::Instance.Get(); }))
    return 1e9;
  auto& lane = *Museum::Instance->node().Below<PinsManager>();
  PlayersPositionChanger::Stand(lane.Ball().startPos + Vector3{0.4f, -0.1f, 0}, -90);
  mila.Run(4);
  const auto frames = [&] {
    const auto began = std::chrono::steady_clock::now();
    for (int i = 0; i < Frames; ++i) mila.stage.Frame();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - began).count() / Frames;
  };
  const double calm = std::min({frames(), frames(), frames()});
  lane.Ball().Prop().TakeInFront();
  mila.Run(0.6);
  lane.Ball().Prop().Pressed();
  const double strike = frames();
  return lane.Fallen() > 0 ? strike - calm : 1e9;
}
