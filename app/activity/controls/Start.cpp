/*
 * Ties the controls of an activity into the program when it starts: their kind of record, tab,
 * blocks, two scene checks and a section of the role panel. The section and the checks are handed
 * over as function pointers, so they read the controls present when they are called and not those
 * at the start. Both checks run through ControlsThat and differ in the condition they give it.
 */
#include "app/activity/cards/QueltInfo.h"
#include "app/activity/controls/ControlBlocks.h"
#include "app/activity/controls/ControlDesk.h"
#include "app/activity/controls/ControlTab.h"
#include "app/activity/items/ItemSupply.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/activity/roles/RoleRows.h"
#include "app/blocks/workspace/picking/ObjectRolePicker.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/panels/CreatorLinks.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// Which controls a role may use. One that is gone stays in sight while it is chosen: else the role could use none.
void BuildControlsOfRole(Node& section, QueltPlayerSetupPanel& panel) {
  CreatorUI::Label(section, "players.can.controls", TextRole::BodyStrong);
  RoleRows::Things controls;
  for (const QueltControl* control : QueltControl::Present()) {
    // A role stores ids, so a control without one could not be chosen.
    if (!control->Id().empty()) controls.push_back({control->Id(), control->Name()});
  }
  for (const std::string& id : panel.Role()->can.controls) {
    // Searches the list as it stands, with the gone ones added before: a role with a, b, b where a
    // and c are present gives a, c and then b once.
    if (!std::ranges::count(controls, id, &CreatorLists::Option::id))
      controls.push_back({id, QueltLoc::Get("players.can.controls.gone")});
  }
  if (controls.empty()) {
    return (void)CreatorLinks::Row(section, "players.can.controls.none", "players.can.controls.new",
                                   Action<>([] { ObjectRolePicker::Ask(QueltControl::Kind, "objects.use.pick"); }),
                                   "add");
  }
  CreatorUI::Hint(section, "players.can.controls.hint");
  RoleRows::Chips(section, panel, RoleRows::Sorted(std::move(controls)),
                  [](RoleDef& role) -> std::vector<std::string>& { return role.can.controls; });
}

// The condition is a plain function pointer, so the lambdas given to it can't capture.
std::vector<QueltSceneCheck::Unfinished> ControlsThat(bool (*lack)(const ControlBlock&)) {
  std::vector<QueltSceneCheck::Unfinished> found;
  for (const QueltControl* control : QueltControl::Present()) {
    if (lack(control->block())) found.push_back({control->Name(), control->element(), "use"});
  }
  return found;
}

std::vector<QueltSceneCheck::Unfinished> DialsThatAreNeverRight() {
  return ControlsThat([](const ControlBlock& block) {
    // A dial without a right answer is left out before CanBeRight is asked.
    return block.kind == ControlBlock::Dial && block.dial.hasRight && !block.dial.CanBeRight();
  });
}

std::vector<QueltSceneCheck::Unfinished> LocksWithoutKey() {
  // The item is tested before it is dereferenced; a control that names none is passed over.
  return ControlsThat(
      [](const ControlBlock& block) { return block.use.item && ItemSupply::ToHold(*block.use.item) < 1; });
}

}  // namespace

void StartActivityControls(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltControl>(QueltControl::Kind);
    ControlTab::Register();
    RegisterControlBlocks();
    QueltSceneCheck::Add({"touch_app", "check.control.neverRight", &DialsThatAreNeverRight});
    QueltSceneCheck::Add({"key", "check.control.noItem", &LocksWithoutKey});
    QueltPlayerSetupPanel::AddRoleRow(QueltPlayerSetupPanel::Tab::Can, &BuildControlsOfRole);
  });
  start.AfterFirstScene(&ControlDesk::Boot);
  // Answers true for a card whose node carries a control.
  start.AfterFirstScene([] {
    QueltInfo::answersOtherwise->Add([](const QueltInfo& card) { return card.node().Get<QueltControl>() != nullptr; });
  });
}
