/*
 * Turns what a pointer does on a stack into work for the page. The part under the pointer decides:
 * a drag lifts blocks through the page's BlockDrag or is handed to the board to pan, and a click
 * selects, then opens a menu, folds, or presses a field. Drags and clicks do nothing while there
 * is no Workspace::Instance.
 */
#include "app/blocks/workspace/canvas/StackHands.h"

#include "app/blocks/workspace/canvas/BlockDrag.h"
#include "app/blocks/workspace/canvas/BlockMenu.h"
#include "app/blocks/workspace/canvas/FieldTyping.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "engine/input/Keyboard.h"

namespace {

// A drag is judged by where the button went down, since the pointer has moved on by the time it
// begins. An event with a ray uses the ray in both cases. A miss gives an empty Part.
BlockStack::Part PartUnder(BlockStack& stack, const PointerEvent& event, bool pressed) {
  const Box& box = stack.box();
  auto point = event.ray ? box.PointAt(*event.ray)
                         : box.PointAt(pressed ? event.pressPosition : event.position, event.pressView());
  return point ? stack.PartAt(*point) : BlockStack::Part{};
}

// A locked block stays: what it hangs on moves with it.
BlockView* Movable(BlockView* block) {
  // Climbs to the block above, or from the first of a chain to the block that it stands in. With B
  // and C locked below a free A, dragging C lifts A. If no free block turns up the result is null,
  // and the drag pans instead.
  while (block && block->locked) {
    BlockSpot spot = Workspace::Instance->SpotOf(*block);
    block = Workspace::Instance->Find(spot.below.empty() ? spot.parent : spot.below);
  }
  return block;
}

}  // namespace

void StackHands::OnDragBegin(PointerEvent& event) {
  if (!Workspace::Instance) return;
  FieldTyping::End();
  Workspace& page = *Workspace::Instance;
  BlockStack::Part part = PartUnder(stack(), event, true);
  bool pans = Keyboard::Held(Key::Space) || event.button != PointerEvent::Left || page.board().IsHeld();
  // MayEdit tries to take the page's lock, so it is asked only when the drag isn't a pan anyway.
  BlockView* block = !pans && Workspace::MayEdit() ? Movable(part.block) : nullptr;
  if (block && part.what != BlockStack::Part::Comment) return page.drag().Lift(*block, event);
  // The page itself, from wherever one begins.
  event.dragged = page.board().node();
  page.board().OnDragBegin(event);
}

void StackHands::OnDrag(PointerEvent& event) {
  if (Workspace::Instance) Workspace::Instance->drag().Follow(event);
}

void StackHands::OnDragEnd(PointerEvent& event) {
  if (Workspace::Instance) Workspace::Instance->drag().Drop(event);
}

void StackHands::OnDragCancel(PointerEvent& event) {
  if (Workspace::Instance) Workspace::Instance->drag().GoBack(event);
}

void StackHands::OnPointerClick(PointerEvent& event) {
  BlockStack::Part part = PartUnder(stack(), event, false);
  if (!part || !Workspace::Instance) return;
  Workspace::Instance->Select(part.block);
  // Has to come before the general right click below, or a comment would get the menu of its
  // block.
  if (part.what == BlockStack::Part::Comment && event.button != PointerEvent::Middle)
    return event.button == PointerEvent::Right ? BlockMenu::OpenForComment(*part.block, event.position)
                                               : FieldTyping::Comment(*part.block);
  if (event.button == PointerEvent::Right ||
      (event.button == PointerEvent::Left && event.clicks == 2 && part.what == BlockStack::Part::Body))
    return BlockMenu::Open(part.block, event.position);
  if (event.button != PointerEvent::Left) return;
  // Folding stands before the MayEdit check, so it also works on a page that can't be edited now.
  if (part.what == BlockStack::Part::Fold) return part.block->SetFolded(!part.block->folded());
  if (!Workspace::MayEdit()) return;
  Own<BlockField> field = part.input ? part.input->field : nullptr;
  if (part.what == BlockStack::Part::Field) field->Press();
  if (part.what == BlockStack::Part::Beside) field->PressBeside();
}

void StackHands::OnPointerMove(PointerEvent& event) { Point(PartUnder(stack(), event, false).block); }

void StackHands::Point(BlockView* block) {
  // Moves within one block end here, without a repaint or a pointed event.
  if (*stack().pointed == block) return;
  stack().pointed = Ref<BlockView>(block);
  stack().Repaint();
  if (Workspace::Instance) Workspace::Instance->pointed(block);
}
