/*
 * Connects the creation dialogs and the variable menu to the block editor once the program has
 * loaded. The palette gets buttons for page variables, scene variables and messages, and the
 * choice fields for messages and variables get an entry that opens the same dialogs. AddToMenu
 * serves the menus of the page and the palette, where it adds entries for the first value and for
 * deletion.
 */
#include "app/blocks/language/values/VariablesManager.h"
#include "app/blocks/workspace/BlockPalette.h"
#include "app/blocks/workspace/canvas/BlockMenu.h"
#include "app/blocks/workspace/canvas/BlockView.h"
#include "app/blocks/workspace/canvas/StandardFields.h"
#include "app/blocks/workspace/names/MessageCreatorPanel.h"
#include "app/blocks/workspace/names/VariableCreatorPanel.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"
#include "engine/scene/Program.h"

using Quelt::UI::QueltLoc;
using Item = Quelt::UI::QueltContextMenu::Item;

namespace {

// On the page and in the palette alike.
void AddToMenu(BlockView* block, BlockMenu::Items& items) {
  // Without a block, or when its key resolves to no variable, the menu stays as it was.
  Variable* variable = block ? VariableLabel::Resolve(block->VariableKey, nullptr) : nullptr;
  if (!variable) return;
  if (!items.empty()) items.push_back(Item::Line());  // not to be taken for deleting the block
  const bool truth = variable->Type == VariableType::Bool;
  // The hint beside the entry is the present first value: for a Bool, "True" and "true" both give
  // the word for true and other text the word for false; longer text of other types is cut.
  const std::string first =
      truth ? QueltLoc::Get(Text::EqualIgnoringCase(variable->DeclaredDefault, "true") ? "flow.bool.true"
                                                                                       : "flow.bool.false")
            : Text::Cut(variable->DeclaredDefault, 12);
  items.push_back(Item::Keyed("flow.variable.value", "flag",
                              {variable, [variable] { VariableCreatorPanel::AskFirstValue(*variable); }})
                      .WithHint(first));
  items.push_back(Item::Keyed("flow.deleteVariable", "delete_forever",
                              {variable, [variable] { VariableCreatorPanel::AskToDelete(variable).Forget(); }}, true));
}

}  // namespace

void StartBlocksWorkspaceNames(Start& start) {
  start.Loaded([] {
    BlockPalette::AddButton("Variables", "flow.newVariable", Action<>(&VariableCreatorPanel::OpenForPage));
    BlockPalette::AddButton("Variables", "flow.newSceneVariable", Action<>(&VariableCreatorPanel::OpenForScene));
    BlockPalette::AddButton("Events", "flow.newMessage", Action<>(&MessageCreatorPanel::Open));
    (*ChoiceField::makers)["messages"] = {"flow.newMessage", Action<>(&MessageCreatorPanel::Open)};
    (*ChoiceField::makers)["variables"] = {"flow.newVariable", Action<>(&VariableCreatorPanel::OpenForPage)};
    BlockMenu::Add(&AddToMenu);
    BlockPalette::AddToMenu(&AddToMenu);
  });
}
