#pragma once
#include "app/lab/core/LabObject.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/support/app/LearnersTest.h"

// A room in which its maker places things of the laboratory. Whoever else comes is a learner.
struct LabDevicesTest : AmongLearnersTest {
  using LabObject = Quelt::Interactables::LabObject;
  void Open() {
    PlainWorld::LetWrite(backend.service, 42, "tester");
    TP level = Level();
    level.Id = "42";  // what is kept of a lab belongs to its scene
    Enter();
    Furnish(std::move(level));
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  }
  RuntimeMadeObject& Put(const std::string& what, const std::string& name = "Thing") {
    auto made = PrefabPhotonSpawnManager::Place(what, name, {{0, 0, 2}, {}, One});
    EXPECT_TRUE(Until([&] { return made.Done(); }));
    CatchUp();
    stage.Run(0.1);
    return *made.Result();
  }
  static LabObject& Lab(RuntimeMadeObject& thing) { return *thing.node().Get<LabObject>(); }
};
