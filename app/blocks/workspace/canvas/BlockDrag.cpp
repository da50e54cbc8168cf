/*
 * Carries blocks under the pointer from the moment they are lifted until they land, go back or are
 * deleted. Lift and LiftNew make them a stack of their own, Start hangs it over the editor, Follow
 * moves it and looks for a place to snap to, and LetGo decides what becomes of it. from_ holds the
 * spot they came from and is empty for new blocks, which changes much of what follows. Land turns
 * the result into edits for the others and steps for undo.
 */
#include "app/blocks/workspace/canvas/BlockDrag.h"

#include "app/blocks/workspace/canvas/SnapGhost.h"
#include "app/blocks/workspace/canvas/Trash.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

BlockDrag& BlockDrag::Build(Workspace& page, Box& over) {
  BlockDrag& drag = page.node().Add<BlockDrag>();
  drag.page_ = page;
  drag.board_ = page.board();
  drag.over_ = over;
  drag.ghost_ = SnapGhost::Build(page.board().content->node());
  drag.trash_ = Trash::Build(Quelt::UI::QueltPhoneSize::IsPhone() ? over.node() : page.node());
  page.board().changed.Listen(&drag, &BlockDrag::Rescale);
  page.board().grabbed.Listen(&drag, &BlockDrag::HearGrabbed);
  return drag;
}

// About as large as on a page that has just been opened. On phones nothing may be smaller.
float BlockDrag::ShelfSize() { return Quelt::UI::QueltPhoneSize::IsPhone() ? 1 : 0.88f; }

// Lets go of the stack without placing it or recording anything.
void BlockDrag::Forget() {
  if (!std::exchange(held_, nullptr)) return;
  trash_->Show(false);
  ghost_->Hide();
}

// The held stack hangs outside the board's content, so it doesn't get the zoom from there.
void BlockDrag::Rescale() {
  if (held_) held_->node().SetLocalScale(One * board_->zoom());
}

void BlockDrag::Lift(BlockView& block, PointerEvent& event) {
  if (held_) return;
  // The spot must be read before the block is taken out, as it is gone afterwards.
  from_ = page_->SpotOf(block);
  Own<BlockView> lifted(&block);
  BlockStack* stack = block.stack.Get();
  // The first block of a script takes the whole stack along as it is. Another one takes what hangs
  // below it, or only itself if it is in no chain, and becomes a new stack at the same place.
  if (!block.owner && stack->blocks.front() == &block) return Start(*stack, event);
  Vector2 at = page_->PlaceOf(block);
  const BlockView::Chain* chain = page_->ChainOf(block);
  Own<BlockView> last(chain ? chain->back().Get() : &block);
  Start(page_->AddStack(page_->Take(block, *last), at), event);
}

void BlockDrag::LiftNew(const Own<BlockView>& block, Vector3 corner, PointerEvent& event) {
  if (held_ || !Workspace::MayEdit()) return;
  // No spot to go back to: this marks the blocks as new.
  from_.reset();
  Start(page_->AddStack({block}, board_->PlaceOf(corner)), event);
}

void BlockDrag::Start(BlockStack& stack, PointerEvent& event) {
  page_->Select(nullptr);
  held_ = stack;
  event_ = event;
  stack.lifted = true;
  stack.pointed = Ref<BlockView>();
  stack.node().SetParent(&over_->node());
  stack.Repaint();
  Vector3 at = stack.node().localPosition();
  // The pointer has moved before the drag began. Its position is set to the pressed point for a
  // moment, so that the block is held where it was touched.
  Vector2 now = std::exchange(event.position, event.pressPosition);
  auto pressed = event.PointOn(*over_);
  event.position = now;
  grab_ = (pressed ? *pressed : Vector2{}) - Vector2{at.x, at.y};
  // A new block was touched at the size of the shelf but hangs at the page's zoom. At zoom 1.1 a
  // grip 40 from the corner becomes 40 * 1.1 / 0.88 = 50.
  if (!from_) grab_ = grab_ * (board_->zoom() / ShelfSize());
  mayPan_ = false;
  if (Quelt::UI::QueltPhoneSize::IsPhone()) {  // it would lie on the script: it stands on the list of blocks
    Box& bin = *trash_->node().Get<Box>();
    bin.SetAnchors({0, 0}).SetAnchoredPosition({board_->viewport().offsetMin().x / 2, bin.anchoredPosition().y});
  }
  trash_->Show(true);
  Follow(event);
}

void BlockDrag::Follow(PointerEvent& event) {
  if (!held_ || !(event_ == &event)) return;  // another finger has nothing in its hand
  auto point = event.PointOn(*over_);
  if (!point) return;
  Vector2 at = *point - grab_;
  held_->node().SetLocalPosition({at.x, at.y, 0});
  auto inside = event.PointOn(board_->viewport());
  // Left of the viewport counts as the trash, but only for blocks that were on the page: new ones
  // set out from there.
  const bool overList = from_ && inside && inside->x < board_->viewport().rect().x;  // back to where blocks come from
  trash_->SetHot(overList || trash_->Contains(event));
  bool over = inside && board_->viewport().rect().Contains(*inside);
  // Nothing is sought over the trash, nor for new blocks outside the viewport. Blocks from the
  // page may still snap when the pointer has left it.
  target_ = trash_->hot() || (!over && !from_)
                ? SnapTarget{}
                : SnapResolver::Resolve(*held_, board_->PlaceOf(held_->node().position()), page_->stacks());
  if (target_)
    ghost_->Show(target_, *held_);
  else
    ghost_->Hide();
}

void BlockDrag::Drop(PointerEvent& event) {
  if (!held_ || !(event_ == &event)) return;
  // Brings target_ and the trash up to the last position before they are judged.
  Follow(event);
  LetGo();
}

void BlockDrag::GoBack(PointerEvent& event) {
  if (!held_ || !(event_ == &event)) return;
  BlockStack& stack = Free();
  if (from_) return PutBack(stack);
  // A new block is only removed again, and no step is recorded for undo.
  page_->Apply({.kind = BlockEdit::Delete, .first = stack.blocks.front()->Guid, .last = stack.blocks.back()->Guid},
               false);
  page_->changed();
}

// Ends the holding but leaves the stack hanging over the editor and target_ as it was: LetGo still
// reads it.
BlockStack& BlockDrag::Free() {
  BlockStack& stack = *held_;
  held_ = nullptr;
  event_ = nullptr;
  trash_->Show(false);
  ghost_->Hide();
  stack.lifted = false;
  return stack;
}

void BlockDrag::PutBack(BlockStack& stack) {
  page_->Put(page_->Take(*stack.blocks.front(), *stack.blocks.back()), *from_);
  page_->changed();
}

// Two fingers move and zoom the page, wherever they are on it: what the first one has only just picked up goes back.
void BlockDrag::HearGrabbed() {
  constexpr float Beginning = 0.08f;  // of the screen's height
  if (!held_ || !from_ || !event_ || event_->kind != PointerEvent::Touch) return;
  // On a screen 1080 high, up to 86 pixels from the pressed point count as a beginning.
  if ((event_->position - event_->pressPosition).Length() > Beginning * Screen::Size().y) return;
  // Free clears event_, so the finger is kept here and then handed to the board, which goes on
  // with the same drag.
  Own<PointerEvent> finger(event_.Get());
  PutBack(Free());
  finger->dragged = board_->node();
  board_->OnDragBegin(*finger);
}

void BlockDrag::LetGo() {
  // Read before Free hides the trash.
  bool away = trash_->hot();
  BlockStack& stack = Free();
  Vector2 corner = board_->PlaceOf(stack.node().position());
  const Rect seen = board_->Seen();
  const BlockView &head = *stack.blocks.front(), &tail = *stack.blocks.back();
  if (!from_ && !away && !target_) {  // a new one that snaps to nothing counts once half of it is on the page
    float inside = std::min(corner.x + head.size.x, seen.right()) - std::max(corner.x, seen.x);
    float high = std::min(corner.y, seen.top()) - std::max(corner.y - head.size.y, seen.y);
    // A block of 200 by 40 with 90 of its width in view shows 3600 of 8000, less than half, and is
    // removed.
    away = inside <= 0 || high <= 0 || inside * high < head.size.x * head.size.y / 2;
  }
  if (from_ && !Workspace::MayEdit()) return PutBack(stack);  // somebody has taken or started the page meanwhile
  if (away || !Workspace::MayEdit()) {
    // Copies, because the blocks may be gone once the edit has been applied.
    std::string first = head.Guid, last = tail.Guid;
    if (from_) {
      // As if it were deleted where it was.
      BlockEdit edit{.kind = BlockEdit::Delete, .first = first, .last = last};
      auto back = page_->Apply(edit);
      // The blocks were deleted from a loose stack under the pointer; undo shall bring them back
      // to where they were lifted.
      if (back) back->spot = *from_;
      if (back) UndoRedoManager::Instance().Record({*back});
    } else {
      page_->Apply({.kind = BlockEdit::Delete, .first = first, .last = last}, false);
    }
    return page_->changed();
  }
  // Something of it stays in sight.
  constexpr float Least = 60;
  // With a view from 0 to 1000 and a block 200 wide, x stays between -140 and 940. The max keeps
  // the upper limit from falling below the lower one in a very small view, which std::clamp
  // doesn't allow.
  corner.x =
      std::clamp(corner.x, seen.x + Least - head.size.x, std::max(seen.right() - Least, seen.x + Least - head.size.x));
  corner.y = std::clamp(corner.y, seen.y + Least, std::max(seen.top() + head.size.y - Least, seen.y + Least));
  SnapTarget target = std::exchange(target_, {});
  stack.node().SetParent(&board_->content->node());
  stack.node().SetLocalScale(One);
  stack.box().SetAnchoredPosition(target.kind == SnapTarget::Above ? target.corner : corner);
  stack.Repaint();
  Land(target, stack.blocks, stack.box().anchoredPosition());
}

// Says whether a value fits into the socket of a spot. It walks up the owners too, since a block
// can't stand inside itself. A spot without a parent takes anything.
bool BlockDrag::MayStand(const BlockView& value, const BlockSpot& spot) const {
  if (spot.parent.empty()) return true;
  BlockView* owner = page_->Find(spot.parent);
  const BlockSlot* input = owner ? owner->Input(spot.socket) : nullptr;
  if (!input || !value.Fits(*input)) return false;
  while (owner && owner != &value) owner = owner->owner.Get();
  return !owner;
}

// The dragged blocks are a script of their own by now.
void BlockDrag::Land(const SnapTarget& target, BlockView::Chain blocks, Vector2 corner) {
  std::string first = blocks.front()->Guid, last = blocks.back()->Guid;
  BlockSpot spot;
  // Newest first: the undoing of a later edit goes to the front, as it must be taken back before
  // the earlier ones.
  UndoRedoManager::Step back;
  auto also = [&](const BlockEdit& edit) {
    if (auto undone = page_->Apply(edit)) back.insert(back.begin(), std::move(*undone));
  };
  switch (target.kind) {
    case SnapTarget::Below: spot.below = target.block->Guid; break;
    case SnapTarget::IntoMouth:
      spot.parent = target.block->Guid;
      spot.socket = target.block->mouths[target.mouth].socket;
      break;
    case SnapTarget::IntoInput:
      spot.parent = target.block->Guid;
      spot.socket = target.input->Socket();
      if (BlockView* other = target.input->block.Get()) {
        // The two change places. A new one pushes it out of the script.
        BlockSpot room{.at = target.corner + Vector2{40, -target.block->size.y - 20}};
        if (from_ && MayStand(*other, *from_)) {
          room = *from_;
          // From here on the dragged block counts as having moved to the open page first, which
          // frees its old socket for the other. Undo then runs in three steps: it leaves the input
          // for this corner, the other returns to the input, and the last step, pushed below,
          // takes it home.
          from_ = {.at = corner};
          const BlockEdit away{.kind = BlockEdit::Move, .first = first, .last = last, .spot = *from_};
          back.push_back({.kind = BlockEdit::Move, .first = first, .last = last, .spot = room});
          page_->edited(away);
        }
        also({.kind = BlockEdit::Move, .first = other->Guid, .spot = room});
      }
      break;
    default: spot.at = corner;
  }
  if (from_ && spot == *from_) {
    // It is back where it was.
    if (target) page_->Put(page_->Take(*blocks.front(), *blocks.back()), spot);
    return page_->changed();
  }
  bool moved = from_.has_value();
  // New blocks joined to a script get input values that suit the event at its head. This comes
  // before the script is written below, so that the others receive these values.
  if (!moved && target) {
    BlockView& head = *target.block->stack->blocks.front();
    const BlockDefinition& event = *head.definition;
    const bool isCaused = event.cause == BlockDefinition::Cause::Perhaps && (*IsCaused)(head);
    for (BlockSlot& input : blocks.front()->inputs) {
      if (input.field && !isCaused) input.value = input.field->Below(event);
    }
    blocks.front()->Touch();
  }
  BlockEdit edit{.kind = moved ? BlockEdit::Move : BlockEdit::Create, .first = first, .last = last, .spot = spot};
  if (!moved) edit.script = BlockView::Write(blocks);
  // For Above the dragged stack stays where it is, and the target's chain is moved under it
  // further down.
  if (target && target.kind != SnapTarget::Above) page_->Put(page_->Take(*blocks.front(), *blocks.back()), spot);
  back.insert(back.begin(), moved ? BlockEdit{.kind = BlockEdit::Move, .first = first, .last = last, .spot = *from_}
                                  : BlockEdit{.kind = BlockEdit::Delete, .first = first, .last = last});
  // Announced before the target's chain moves, because that move refers to the last of these
  // blocks.
  page_->edited(edit);
  if (target.kind == SnapTarget::Above) {
    const BlockView::Chain* chain = page_->ChainOf(*target.block);
    also({.kind = BlockEdit::Move, .first = target.block->Guid, .last = chain->back()->Guid, .spot = {.below = last}});
  }
  UndoRedoManager::Instance().Record(std::move(back));
  page_->changed();
}

// The row of the palette on which the drag began may be gone: then nobody else tells how it goes on.
void BlockDrag::OnFrame() {
  if (!held_) return;
  // A pointer that is gone or no longer drags means the drop wasn't heard, so the stack lands now.
  if (!event_ || !event_->dragging) return LetGo();
  if (!event_->dragged) Follow(*event_);
  PanAtEdges();
}

void BlockDrag::PanAtEdges() {
  auto point = event_->PointOn(board_->viewport());
  Rect area = board_->viewport().rect();
  if (!point || !area.Contains(*point)) return;
  Vector2 zone = area.size() * 0.04f, push;
  for (int axis : {0, 1}) {
    // The push grows towards the edge. In a viewport 1000 wide the zone is 40; 10 from the left
    // gives (40 - 10) / 40 = 0.75, thus 450 a second. At the right and the top it is negative.
    float low = axis ? area.y : area.x, high = axis ? area.top() : area.right(), at = (*point)[axis];
    if (at < low + zone[axis]) push[axis] = (low + zone[axis] - at) / zone[axis];
    if (at > high - zone[axis]) push[axis] = (high - zone[axis] - at) / zone[axis];
  }
  // Panning waits until the pointer has once been clear of the edges, so a block lifted near one
  // doesn't move the page at once.
  if (push == Vector2{}) mayPan_ = true;
  if (push == Vector2{} || !mayPan_) return;
  board_->Pan(push * (600 * Clock::RealDelta()));
  // The page has moved under a pointer at rest, so the snap target must be sought anew.
  Follow(*event_);
}
