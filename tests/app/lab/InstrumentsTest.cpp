// Hot plates warm what stands on them, instruments show the same to all, and glasses settle where they belong.
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabWear.h"
#include "app/lab/devices/LabHeater.h"
#include "app/lab/devices/LabStopwatch.h"
#include "app/lab/devices/LabThermometer.h"
#include "app/space/nodes/ElementText.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "tests/support/app/PutLab.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Interactables;

namespace {

// Where a beaker stands on a plate that is placed at the origin. Glasses put down a little beside
// it are drawn to this very point.
constexpr Vector3 OnPlate{0, 0.084f, 0.02f};

struct InstrumentsTest : testing::Test {
  Stage stage{StartQuelt};
  std::vector<float> reached;
  int boiled = 0;
  InstrumentsTest() {
    stage.Frame();
    LabHeater::Warmed->Listen([this](LabContainer&, float before, float now) {
      // Counts a step when the tens change upwards: from 59.8 to 60.1 is one, from 60.1 to 60.4 is
      // none. Cooling adds nothing.
      if (std::floor(now / 10) > std::floor(before / 10)) reached.push_back(now);
    });
    LabHeater::BoilingStarted->Listen([this](LabContainer&) { ++boiled; });
  }
  static LabContainer& Glass(LabObject& lab) { return *lab.node().Get<LabContainer>(); }
};

TEST_F(InstrumentsTest, APlateHeatsWaterUntilItBoilsAndNoFurther) {
  LabObject& plate = PutLab("heater", {}, {{"on", true}, {"target", 200}});
  LabObject& beaker = PutLab("beaker", OnPlate, {{"capacity", "50"}, {"start", "water"}, {"startMl", 20}});
  stage.Run(14);
  const auto& heater = *plate.node().Get<LabHeater>();
  // From 20 degrees, 14 seconds at 6 degrees each make 104.
  EXPECT_NEAR(heater.PlateTemp(), 104, 4) << "6 degrees a second";
  stage.Run(200);
  EXPECT_EQ(heater.PlateTemp(), 200);
  EXPECT_EQ(heater.display->label->text(), "200 °C  ▶ 200");
  // The plate goes on to 200, but the water stays at its boiling point and reports boiling once,
  // not in each frame.
  EXPECT_NEAR(Glass(beaker).Temperature(), 100, 0.01f);
  EXPECT_EQ(boiled, 1);
  // From 20 to 100 degrees, the steps are 30, 40 and so on up to 100.
  ASSERT_EQ(reached.size(), 8u) << "each step of ten degrees once";
  // Lifted, it cools; set down again, it reaches those steps anew.
  reached.clear();
  beaker.node().SetPosition({0, 0.2f, 0.02f});
  stage.Run(60);
  const float cooled = Glass(beaker).Temperature();
  EXPECT_LT(cooled, 90);
  beaker.node().SetPosition(OnPlate);
  stage.Run(100);
  // Cooled to 47 degrees, for example, it passes 50 to 100 again: 10 - 4 = 6 steps.
  EXPECT_EQ(reached.size(), static_cast<size_t>(10 - std::floor(cooled / 10)));
}

TEST_F(InstrumentsTest, APlateSwitchedOffCoolsAlsoAtLowPower) {
  LabObject& plate = PutLab("heater", {}, {{"power", "low"}});
  // Warm, but never switched on. After twenty seconds it must be at exactly 20 degrees, so cooling
  // has to stop there and not run past it.
  plate.SetState("plate", 40.0);
  stage.Run(20);
  EXPECT_EQ(plate.node().Get<LabHeater>()->PlateTemp(), 20);
}

TEST_F(InstrumentsTest, AThermometerReadsTheGlassItStandsIn) {
  LabObject& tube = PutLab("tube", {}, {{"start", "water"}});
  LabObject& thermometer = PutLab("thermometer", {0, 0.003f, 0});
  Glass(tube).SetTemperature(60);
  stage.Run(0.6);
  const auto& reads = *thermometer.node().Get<LabThermometer>();
  EXPECT_NEAR(reads.Degrees(), 60, 0.5f);
  EXPECT_TRUE(Glass(tube).HasThermometer);
  // Two rays from the front: at 5 cm one meets the tube, although the thermometer stands in it,
  // and at 25 cm the part of the thermometer that sticks out.
  for (const auto& [high, met] : {std::pair{0.05f, &tube}, {0.25f, &thermometer}}) {
    const auto hit = Physics::Nearest({{0, high, -1}, Forward}, 2, {Physics::Filter::All, Physics::Filter::Pass},
                                      [](const Collider&) { return true; });
    ASSERT_TRUE(hit);
    EXPECT_TRUE(hit->collider->node().IsBelow(met->node())) << "one can point at both";
  }
  // A metre away it stands in no glass: it shows the 20 degrees of the room, and the tube must no
  // longer claim to have a thermometer.
  thermometer.node().SetPosition({1, 0, 0});
  stage.Run(0.6);
  EXPECT_EQ(reads.Degrees(), 20);
  EXPECT_FALSE(Glass(tube).HasThermometer);
}

TEST_F(InstrumentsTest, AStopwatchAddsUpAndTwoWhoStartItDontStopIt) {
  auto& watch = *PutLab("stopwatch", {}).node().Get<LabStopwatch>();
  watch.Run(true);
  // The second call asks for what is already so. It must neither stop the watch nor begin the
  // count again.
  watch.Run(true);
  stage.Run(5);
  watch.Run(false);
  stage.Run(2);
  watch.StartStop();
  stage.Run(3);
  watch.Lap();
  watch.StartStop();
  // 5 and 3 seconds while it ran. The 2 seconds between them don't count.
  EXPECT_NEAR(watch.Elapsed(), 8, 0.1);
  std::vector<ILabReadout::Reading> shown;
  watch.Readouts(shown);
  ASSERT_EQ(shown.size(), 2u) << "the time, and a lap";
  EXPECT_EQ(shown[0].value(), LabStopwatch::Words(watch.Elapsed()));
  EXPECT_EQ(shown[1].value(), LabStopwatch::Words(watch.lab().State("laps")[0].get<double>()));
  watch.ResetWatch();
  stage.Frame();
  EXPECT_EQ(watch.display->label->text(), "00:00.00");
  EXPECT_EQ(LabStopwatch::Words(75.5), "01:15.50");
}

TEST_F(InstrumentsTest, GlassesSettleIntoTheirPlaces) {
  PutLab("heater", {});
  // 3 cm off the place is near enough to be drawn in. The other beaker, 30 cm off, must not move
  // at all, hence the exact comparison.
  LabObject& beaker = PutLab("beaker", OnPlate + Vector3{0.03f, 0, 0});
  LabObject& far = PutLab("beaker", OnPlate + Vector3{0.3f, 0, 0});
  const Vector3 before = far.node().position();
  stage.Run(1.2);
  EXPECT_NEAR(Distance(beaker.node().position(), OnPlate), 0, 1e-4f);
  EXPECT_EQ(far.node().position(), before);
}

TEST_F(InstrumentsTest, WhoWearsSomethingIsToldOnce) {
  LabWear::Set(LabWear::Goggles, true);
  LabWear::Set(LabWear::Coat, true);
  // Putting on what one already wears adds no second letter.
  LabWear::Set(LabWear::Goggles, true);
  EXPECT_EQ(LabWear::Of(), "gc");
  EXPECT_FALSE(LabWear::Blocks(true));
  LabWear::Toggle(LabWear::Goggles);
  EXPECT_EQ(LabWear::Of(), "c");
  // The coat alone isn't enough where protection is asked for: without the goggles it blocks.
  EXPECT_TRUE(LabWear::Blocks(true));
  EXPECT_FALSE(LabWear::Blocks(false));
}

}  // namespace
