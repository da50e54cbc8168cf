/*
 * Answers what somebody needs next in the block editor, as boxes to point at, and whether a step
 * is done. Everything is looked up afresh in the palette, the page and the open list; what isn't
 * there gives an empty list, null or false. PaletteWay and PickWay name just the next thing to
 * press, so their answer changes as the person goes on.
 */
#include "app/classroom/tours/BlockLesson.h"

#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/BlockText.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/workspace/BlockPalette.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/classroom/tours/TourIsland.h"
#include "app/classroom/tours/TourTargets.h"
#include "app/interface/kit/QueltMotion.h"
#include "engine/animation/Tween.h"

namespace Quelt::Tutorial {

using Targets = TourTargets;

void BlockLesson::MakeEditable() {
  const PageManager* pages = PageManager::Instance.Get();
  if (pages && pages->CurrentPage && pages->CurrentPage->IsExecuting && CommandsManager::Instance)
    CommandsManager::Instance->Stop();
}

// ---- the palette

namespace {

// Glides there, so that one sees where it is in the list.
void BringIntoView(ScrollView& list, Box& item) {
  constexpr float Margin = 60, Glide = 0.35f;  // units, seconds
  // One glide at a time: while this holds a tween, further calls leave the list alone.
  static PerRun<Ref<Tween>> gliding;
  Box* content = list.content();
  if (*gliding || !content) return;
  const Vector2 from = content->anchoredPosition();
  list.Show(item, Margin);
  // Show has jumped there already, which gives the target. The content then goes back to where it
  // was and glides; with reduced motion the jump simply stays.
  const Vector2 to = content->anchoredPosition();
  if (to == from || UI::QueltMotion::Reduced()) return;
  content->SetAnchoredPosition(from);
  list.Stop();
  *gliding = Tween::MoveTo(*content, to, Glide).SetEase(Ease::OutCubic).InRealTime();
}

// A result also means that the palette exists and is shown, which PaletteWay relies on.
Node* InPalette(const std::string& name) {
  const BlockPalette* palette = BlockPalette::Instance.Get();
  Node* found = palette && palette->node().shown() ? palette->list().content()->node().Find(name) : nullptr;
  return found && found->shown() ? found : nullptr;
}

}  // namespace

BlockLesson::Boxes BlockLesson::PaletteWay(std::string_view block) {
  const BlockDefinition* wanted = BlockCatalog::Find(block);
  if (!wanted || !wanted->category) return {};
  // The innermost comes first: the block, its subcategory, its category, then the button beside
  // the list. Once one of the outer ones is opened, the next call can find something further in.
  Node* next = InPalette(wanted->blockId);
  if (!next && wanted->subcategory)
    next = InPalette("Subcategory (" + BlockText::Category(wanted->subcategory->subcategoryName) + ")");
  if (!next) next = InPalette("Category (" + wanted->category->categoryName + ")");
  if (!next) {  // another category is open: the others are beside the list
    Node* beside = BlockPalette::Instance
                       ? BlockPalette::Instance->node().Find("Jump (" + wanted->category->categoryName + ")")
                       : nullptr;
    return beside && beside->shown() ? Boxes{&beside->Need<Box>()} : Boxes{};
  }
  Box& box = next->Need<Box>();
  BringIntoView(BlockPalette::Instance->list(), box);
  return {&box};
}

bool BlockLesson::PaletteShows(std::string_view block) { return InPalette(std::string(block)) != nullptr; }

// ---- the page

BlockView* BlockLesson::OnPage(std::string_view block) {
  const Workspace* page = Workspace::Instance.Get();
  if (!page || page->dragging()) return nullptr;
  BlockView* found = nullptr;
  for (const Ref<BlockStack>& stack : page->stacks()) {
    for (const Own<BlockView>& head : stack->blocks) {
      head->EachSeen([&](BlockView& one) {
        // The walk can't be ended from here, so the first match is kept and later ones are passed
        // over.
        if (!found && one.definition->blockId == block) found = &one;
      });
    }
    if (found) break;
  }
  return found;
}

bool BlockLesson::Below(const BlockView* block, const BlockView* first) {
  // True for two different blocks of one stack; a block without a stack doesn't count.
  return block && first && block != first && block->stack && block->stack == first->stack;
}

BlockLesson::Boxes BlockLesson::Of(const BlockView* block) {
  return block && block->stack ? Boxes{&block->stack->box()} : Boxes{};
}

BlockLesson::Boxes BlockLesson::Page() { return Targets::One(Targets::Under("EditUI", "CommandPanel")); }

// ---- the piece that a block acts on

bool BlockLesson::Picked(BlockView* block, std::string_view piece) {
  const BlockSlot* target = block ? block->Input("target") : nullptr;
  const RuntimeMadeObject* wanted = TourIsland::Piece(piece);
  // The object itself is compared, not its name, so a namesake doesn't count.
  return target && wanted && !target->value.empty() &&
         ObjectSelectorRegistry::GetObject(target->value) == &wanted->node();
}

BlockLesson::Boxes BlockLesson::OpenList() { return Targets::One(Targets::Under("CobbleDropdownPopup", "Panel")); }

BlockLesson::Boxes BlockLesson::PickWay(BlockView* block, std::string_view piece) {
  const Boxes list = OpenList();
  const RuntimeMadeObject* wanted = TourIsland::Piece(piece);
  // With the list closed, the field that it belongs to is the next thing to press.
  if (list.empty() || !wanted) {
    const BlockSlot* target = block ? block->Input("target") : nullptr;
    return target && target->field && block->stack ? Boxes{&target->field->Cover()} : Boxes{};
  }
  const std::string name = ObjectSelectorRegistry::LabelOf(&wanted->node());
  for (const Label* row : list.front()->node().AllBelow<Label>()) {
    // Rows are told apart by their text; the parent's name leaves out other labels of the list.
    // Without a match the whole list is pointed at.
    if (row->text() == name && row->node().shown() && row->node().parent()->name == "Item")
      return {row->node().parent()->Get<Box>()};
  }
  return list;
}

}  // namespace Quelt::Tutorial
