#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/gates/GateDesk.h"
#include "app/activity/gates/GateTab.h"
#include "app/activity/gates/ZoneBlocks.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/people/moving/Passage.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// Without a key, a role or a script, a closed door is a wall.
std::vector<QueltSceneCheck::Unfinished> DoorsThatNobodyOpens() {
  constexpr std::string_view Opens[]{"zones_open_gate"};
  std::vector<QueltSceneCheck::Unfinished> found;
  for (const QueltGate* gate : QueltGate::Present()) {
    const GateBlock& block = gate->block();
    const std::string names[]{gate->Id(), gate->Name()};
    const bool closed = (block.kind == GateBlock::Door || block.kind == GateBlock::Turnstile) && !block.StartsOpen();
    const bool someRole = std::ranges::any_of(QueltPlayers::Setup().roles, [&](const RoleDef& role) {
      const auto rule = role.can.gates.find(gate->Id());
      return rule != role.can.gates.end() && rule->second;
    });
    if (closed && !block.key && !someRole && !SceneBlocks::HasFor(Opens, names))
      found.push_back({gate->Name(), Ref<RuntimeMadeObject>(gate->element())});
  }
  return found;
}

}  // namespace

void StartActivityGates(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltGate>(QueltGate::Kind);
    GateTab::Register();
    RegisterZoneBlocks();
    QueltSceneCheck::Add({"door_front", "check.gate.closed", &DoorsThatNobodyOpens});
    Passage::Barred->Add(&QueltGate::AnyBars);
    // What opens for characters is no wall to them.
    QueltNavMesh::PassesOver->Add([](const Collider& one) {
      const auto* gate = one.node().Above<QueltGate>();
      return gate && gate->block().forCharacters;
    });
  });
  start.AfterFirstScene(&GateDesk::Boot);
}
