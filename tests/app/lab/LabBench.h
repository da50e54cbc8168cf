#pragma once
#include "app/lab/core/LabObject.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/support/app/LearnersTest.h"

// A room in which lab objects of any kind stand, also of those whose devices are built elsewhere.
struct LabBenchTest : AmongLearnersTest {
  using LabObject = Quelt::Interactables::LabObject;
  using Fill = void (*)(Node& root);

  void Open() {
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  }
  LabObject& Put(const std::string& kind, Vector3 at = {0, 0, 2}, Fill fill = [](Node&) {}) {
    const std::string path = "Plain " + kind;
    if (!Templates::Has(path)) {
      ElementTemplates::AddAt(path, [kind, fill](Node& root) {
        fill(root);
        root.Add<LabObject>([&](LabObject& lab) { lab.kind = kind; });
      });
    }
    return Place(path, at);
  }
  LabObject& Place(const std::string& path, Vector3 at, Quaternion turn = {}) {
    auto made = PrefabPhotonSpawnManager::Place(path, path, {at, turn, One});
    EXPECT_TRUE(Until([&] { return made.Done(); }));
    CatchUp();
    stage.Run(0.3);  // stations gather what stands on them
    return *made.Result()->node().Get<LabObject>();
  }
};
