#include "app/Start.h"
#include "app/worlds/practical/SDK_Chimie_Main.h"
#include "app/worlds/practical/SDK_Chimie_Protocol.h"
#include "tests/bench/Furnished.h"
#include "tests/support/app/Walker.h"

namespace {

SDK_Chimie_Main& AddMain(Stage& stage) {
  SomebodyWhoWalks(stage, {0.05f, 0, 1.45f});
  return stage.Add("Main").Add<SDK_Chimie_Main>();
}

}  // namespace

// From choosing a protocol until the bench stands: the first time, when its shapes are made too.
MEASURE("practical.start", "ms") {
  Stage stage{StartQuelt};
  SDK_Chimie_Main& main = AddMain(stage);
  const double took = Quickest(1, [&] {
    main.StartProtocol("Purification");
    stage.Frame();
  });
  Expect(SDK_Chimie_Protocol::Current && SDK_Chimie_Protocol::Current->Expected(), "Nothing stands on the bench");
  return took * 1000;
}

// What the bench adds to a frame in which nobody does anything.
MEASURE("practical.calm", "ms") {
  Stage stage{StartQuelt};
  SDK_Chimie_Main& main = AddMain(stage);
  return CalmFrame(stage, [&] { main.StartProtocol("Purification"); });
}
