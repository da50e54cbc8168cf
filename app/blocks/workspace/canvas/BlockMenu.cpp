/*
 * Builds the menu of a block or of the page from the registered makers and opens it at the
 * pointer. AddBasics registers the usual entries, and Open lets each maker add to one list in the
 * order of registration. Labels are chosen when the menu opens, but the work behind an entry runs
 * at the click, for a block through With.
 */
#include "app/blocks/workspace/canvas/BlockMenu.h"

#include "app/blocks/workspace/canvas/FieldTyping.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/interface/kit/QueltLoc.h"

using namespace Quelt::UI;
using Item = QueltContextMenu::Item;

namespace {

// For something to be done with the block, if it is still there by then.
Action<> With(BlockView& block, void (*work)(BlockView&)) {
  return {[ref = Ref<BlockView>(block), work] {
    // The block may be deleted or leave its stack while the menu is open; then the click does
    // nothing.
    if (ref && ref->stack) work(*ref);
  }};
}

void Toggle(BlockView& block) {
  // An empty value unlocks and "1" locks. The state is read at the click, so a lock that changed
  // meanwhile is turned round from its new state.
  Workspace::Instance->Do({{.kind = BlockEdit::Lock, .first = block.Guid, .value = block.locked ? "" : "1"}});
}

void Fold(BlockView& block) { block.SetFolded(!block.folded()); }
// The edit carries no value, so what remains is an empty comment, which counts as none.
void DeleteComment(BlockView& block) { Workspace::Instance->Do({{.kind = BlockEdit::Comment, .first = block.Guid}}); }
void Delete(BlockView& block) { Workspace::Instance->Delete(block); }

void ForBlock(BlockView& block, BlockMenu::Items& items) {
  items.push_back(Item::Keyed(block.comment.empty() ? "flow.menu.addComment" : "flow.menu.editComment", "comment",
                              With(block, &FieldTyping::Comment)));
  if (block.CanFold())
    items.push_back(Item::Keyed(block.folded() ? "flow.menu.unfold" : "flow.fold",
                                block.folded() ? "unfold_more" : "unfold_less", With(block, &Fold)));
  items.push_back(Item::Keyed(block.locked ? "flow.menu.unlock" : "flow.menu.lock", block.locked ? "lock_open" : "lock",
                              With(block, &Toggle)));
  items.push_back(Item::Line());
  items.push_back(
      Item::Keyed("flow.menu.delete", "delete", With(block, &Delete), true).WithHint(QueltLoc::Get("flow.key.delete")));
}

void ForPage(BlockMenu::Items& items) {
  UndoRedoManager& history = UndoRedoManager::Instance();
  items.push_back(Item::Keyed("flow.menu.undo", "undo", {[] { UndoRedoManager::Instance().Undo(); }})
                      .Off(!history.CanUndo())
                      .WithHint("Ctrl+Z"));
  items.push_back(Item::Keyed("flow.menu.redo", "redo", {[] { UndoRedoManager::Instance().Redo(); }})
                      .Off(!history.CanRedo())
                      .WithHint("Ctrl+Y"));
}

}  // namespace

void BlockMenu::AddBasics() {
  Add([](BlockView* block, Items& items) { block ? ForBlock(*block, items) : ForPage(items); });
}

void BlockMenu::OpenForComment(BlockView& block, Vector2 pixel) {
  if (Workspace::MayEdit())
    QueltContextMenu::Open(pixel,
                           {Item::Keyed("flow.menu.deleteComment", "delete", With(block, &DeleteComment), true)});
}

void BlockMenu::Open(BlockView* block, Vector2 pixel) {
  if (!Workspace::MayEdit()) return;
  // Set before the makers run, so that they and their entries can ask OpenedAt.
  at = pixel;
  Items items;
  for (const Maker& maker : *makers) maker(block, items);
  QueltContextMenu::Open(pixel, items);
}
