/*
 * Connects gates and turnstiles to the rest of the program. Once loaded, it registers their
 * records, tab, blocks, scene check and role settings, and tells walking and the characters'
 * navigation what stands in the way. The scene check and the role settings go through the gates
 * that are present each time they run, so they keep no list of their own.
 */
#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/gates/GateDesk.h"
#include "app/activity/gates/GateTab.h"
#include "app/activity/gates/TurnstileState.h"
#include "app/activity/gates/ZoneBlocks.h"
#include "app/activity/items/ItemSupply.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/activity/roles/RoleRows.h"
#include "app/activity/zones/GateState.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/people/moving/Passage.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// Without a key, a role or a script, a closed door is a wall. Barriers may be meant so, unless they have a key.
std::vector<QueltSceneCheck::Unfinished> DoorsThatNobodyOpens() {
  std::vector<QueltSceneCheck::Unfinished> found;
  for (const QueltGate* gate : QueltGate::Present()) {
    const GateBlock& block = gate->block();
    // A turnstile's key is left out: here it counts as openable only if it starts open or
    // SomebodyOpens says so.
    const std::string key = gate->IsTurnstile() ? "" : block.key.value_or("");
    const bool isMeantToOpen = block.kind == GateBlock::Door || gate->IsTurnstile() || !key.empty();
    // A key that is in no supply opens nothing. A barrier with such a key is therefore still
    // reported, with the line about the missing key, while a barrier without any key is not.
    const bool hasKey = !key.empty() && ItemSupply::Of(key) > 0;
    if (isMeantToOpen && !block.StartsOpen() && !hasKey && !GateState::SomebodyOpens(gate->Id(), gate->Name()))
      found.push_back({.name = gate->Name(),
                       .element = Ref<RuntimeMadeObject>(gate->element()),
                       .tab = QueltGate::Kind,
                       .lineKey = key.empty() ? "" : "check.gate.noKey"});
  }
  return found;
}

// Which doors are open, or shut, for a role whatever they say themselves.
void BuildGatesOfRole(Node& section, QueltPlayerSetupPanel& panel) {
  constexpr std::array Rules{"players.can.gates.asGate", "players.can.gates.always", "players.can.gates.never"};
  CreatorUI::Label(section, "players.can.gates", TextRole::BodyStrong);
  RoleRows::Things gates;
  for (const QueltGate* gate : QueltGate::Present()) {
    // Rules are stored by id, so a gate without one can't have a rule.
    if (!gate->Id().empty()) gates.push_back({gate->Id(), gate->Name()});
  }
  if (gates.empty()) {
    CreatorLinks::ToTool(section, "players.can.gates.none", "zones");
    return;
  }
  CreatorUI::Hint(section, "players.can.gates.hint");
  for (const auto& [id, words] : RoleRows::Sorted(std::move(gates))) {
    Box& row = CreatorUI::Row(section, "Gate_" + id, 10, 38);
    Label& name = CreatorUI::Words(row, words, TextRole::BodySmall);
    name.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
    Quelt::UI::QueltUIFactory::Size(name, 220, 38, 0);
    const ByName<bool>& rules = panel.Role()->can.gates;
    // The map holds three states: no entry leaves it to the gate (0), true is always open (1),
    // false is never open (2).
    const auto rule = rules.find(id);
    CreatorUI::Dropdown(row, {QueltLoc::Get(Rules[0]), QueltLoc::Get(Rules[1]), QueltLoc::Get(Rules[2])},
                        rule == rules.end() ? 0
                        : rule->second      ? 1
                                            : 2,
                        {&panel, [&panel, id](int chosen) {
                           // The role is asked for again at the moment of choosing, as the panel
                           // may by then show another one or none. The id is captured by value
                           // because the loop's list is gone by then.
                           RoleDef* role = panel.Role();
                           if (!role) return;
                           // Erasing first lets choice 0 leave no entry at all. Choice 1 then
                           // stores true, and choice 2 stores false.
                           role->can.gates.erase(id);
                           if (chosen > 0) role->can.gates[id] = chosen == 1;
                           panel.Changed();
                         }});
  }
}

}  // namespace

void StartActivityGates(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltGate>(QueltGate::Kind);
    GateTab::Register();
    RegisterZoneBlocks();
    QueltSceneCheck::Add({"door_front", "check.gate.closed", &DoorsThatNobodyOpens});
    QueltPlayerSetupPanel::AddRoleRow(QueltPlayerSetupPanel::Tab::Can, &BuildGatesOfRole);
    Passage::Barred->Add(&QueltGate::AnyBars);
    // Doors that open for characters don't block their ways.
    QueltNavMesh::PassesOver->Add([](const Collider& one) {
      // The collider may sit on a part below the gate's node, so the gate is looked for upwards.
      // Anything without a gate above it keeps blocking.
      const auto* gate = one.node().Above<QueltGate>();
      return gate && gate->block().forCharacters;
    });
  });
  start.AfterFirstScene(&GateDesk::Boot);
}
