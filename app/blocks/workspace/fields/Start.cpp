/*
 * Hands two things to the block editor from a callback given to Start::Loaded: the field for
 * variable values, and the function that finds a tool for a list.
 */
#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/canvas/StandardFields.h"
#include "app/blocks/workspace/fields/VariableValueField.h"
#include "app/making/panels/ListMakers.h"
#include "app/making/panels/QueltEditRail.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// "creator.zones" is looked up as "zones". A list without the prefix, or one that no tool is found
// for, gives nullopt.
std::optional<ChoiceField::Maker> ToolFor(std::string_view list) {
  constexpr std::string_view Ours = "creator.";
  const KeptTool tool = list.starts_with(Ours) ? ListMakers::Of(list.substr(Ours.size())) : nullptr;
  if (!tool) return std::nullopt;
  const auto go = [id = tool->id] {
    if (CommandsManager::Instance) CommandsManager::Instance->Close();
    QueltEditRail::GoTo(id);
  };
  return ChoiceField::Maker{tool->label, Action<>(go), true};
}

}  // namespace

void StartBlocksWorkspaceFields(Start& start) {
  start.Loaded([] {
    BlockFields::Add<VariableValueField>();
    *ChoiceField::toolFor = &ToolFor;
  });
}
