#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/gates/GateDesk.h"
#include "app/activity/gates/GateTab.h"
#include "app/activity/gates/ZoneBlocks.h"
#include "app/people/moving/Passage.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityGates(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltGate>(QueltGate::Kind);
    GateTab::Register();
    RegisterZoneBlocks();
    Passage::Barred->Add(&QueltGate::AnyBars);
    // What opens for characters is no wall to them.
    QueltNavMesh::PassesOver->Add([](const Collider& one) {
      const auto* gate = one.node().Above<QueltGate>();
      return gate && gate->block().forCharacters;
    });
  });
  start.AfterFirstScene(&GateDesk::Boot);
}
