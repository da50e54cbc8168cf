/*
 * Builds the page on which the scripts lie and keeps its stacks in step with a page document. Show
 * and Renew queue roots in waiting_, BuildSome turns them into stacks over several frames, and
 * Write gathers built, waiting and held back roots into a document again. Do carries out a
 * person's edits if MayEdit allows it and records their reverse for undo. Listeners on the
 * registries refresh words, renamed values and empty choices, while Bounds and Widths tell the
 * zoom board how much room the scripts take.
 */
#include "app/blocks/workspace/canvas/Workspace.h"

#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/pages/ProjectRepository.h"
#include "app/blocks/workspace/canvas/BlockDrag.h"
#include "app/blocks/workspace/canvas/BlockMenu.h"
#include "app/blocks/workspace/canvas/FieldTyping.h"
#include "app/blocks/workspace/canvas/PageHold.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/panels/DotGrid.h"
#include "engine/interface/graphics/Masks.h"

Workspace& Workspace::Build(Node& parent, Box& over) {
  Node& node = parent.AddHiddenChild("CommandPanel");
  node.Add<Box>();
  node.Add<Canvas>();
  node.Add<PointerTester>();
  node.Add<ClipBox>();
  Workspace& workspace = node.Add<Workspace>();
  Instance = &workspace;
  ZoomBoard& board = node.Add<ZoomBoard>();
  workspace.board_ = board;
  DotGrid& ground = node.AddChild("Ground").Add<DotGrid>([&](DotGrid& grid) {
    grid.board = board;
    grid.ground = CobbleTheme::WorkspaceBg();  // nothing shines through
    grid.dots = CobbleTheme::WorkspaceDot();
  });
  ground.box().Fill();
  workspace.changed.Listen(&ground, &DotGrid::Follow);
  board.content = node.AddChild("Commands").Add<Box>().SetAnchors({0, 1}).SetPivot({0, 1}).SetSizeDelta({0, 0});
  // Bounds and Widths are handed over as functions, so the board gets the present size whenever it
  // asks.
  board.bounds = [&workspace] { return workspace.Bounds(); };
  board.widths = [&workspace] { return workspace.Widths(); };
  workspace.drag_ = BlockDrag::Build(workspace, over);
  // Passed on to the page's own event, through which the dots of the ground follow the board.
  board.changed.Listen(&workspace, [&workspace] { workspace.changed(); });
  board.grabbed.Listen(&workspace, &FieldTyping::End);
  DynamicDropdownRegistry::OptionsChanged->Listen(&workspace, &Workspace::HearOptions);
  DynamicDropdownRegistry::Renamed->Listen(&workspace, &Workspace::HearRenamed);
  ObjectSelectorRegistry::ItemsChanged->Listen(&workspace, &Workspace::HearThings);
  // Switched on only after the board, the drag and the listeners are in place.
  node.SetActive(true);
  return workspace;
}

void Workspace::OnDestroy() { FieldTyping::End(); }

// The words shown in fields may have changed.
void Workspace::HearOptions(const std::string& list) {
  const bool ofVariables = list == "variables";
  for (const Ref<BlockStack>& stack : stacks_) {
    if (!stack) continue;
    for (const Own<BlockView>& head : stack->blocks) {
      head->Each([ofVariables](BlockView& block) {
        if (ofVariables) block.ShowVariable();
        for (const BlockSlot& input : block.inputs) {
          // One such input is enough to touch the block. The return leaves only this lambda, and
          // Each goes on with the next block.
          if (input.parameter->type == ParameterType::DynamicDropdown) return block.Touch();
        }
      });
    }
    stack->MarkStale();
  }
  // For the person who writes the page, empty choices get their first entry.
  const PageLockManager* locks = PageLockManager::Instance.Get();
  // Filling changes the page, so it waits while blocks are in the hand, while the page is held, or
  // while this person lacks its lock.
  if (dragging() || PageHolds::Now() || (locks && !locks->Holds(PageOpenRegistry::OpenPageId()))) return;
  // Carry and not Do, so that this filling leaves no undo step.
  if (const std::vector<BlockEdit> edits = Choices(); !edits.empty()) Carry(edits);
}

void Workspace::HearRenamed(const std::string& list, const std::string& from, const std::string& to) {
  for (const Ref<BlockStack>& stack : stacks_) {
    if (!stack) continue;
    for (const Own<BlockView>& head : stack->blocks) {
      head->Each([&](BlockView& block) {
        for (BlockSlot& input : block.inputs) {
          // Written straight into the slot, without an edit, so a rename adds nothing to undo
          // here.
          if (input.parameter->dynamicProviderKey == list && input.value == from) input.value = to;
        }
      });
    }
  }
}

std::vector<BlockEdit> Workspace::Choices() {
  std::vector<BlockEdit> edits;
  for (const Ref<BlockStack>& stack : stacks_) {
    if (!stack) continue;
    for (const Own<BlockView>& head : stack->blocks) {
      head->Each([&](const BlockView& block) {
        for (const BlockSlot& input : block.inputs) {
          const ParameterDefinition& asked = *input.parameter;
          // Only gathers edits and changes nothing itself. Left out are inputs that have a value,
          // have no field, or may stay empty, and later those for which First has nothing to
          // offer.
          if (asked.type != ParameterType::DynamicDropdown || !input.value.empty() || !input.field) continue;
          if (asked.empty != ParameterDefinition::Empty::Never) continue;
          const std::string first = input.field->First();
          if (!first.empty())
            edits.push_back({.kind = BlockEdit::Value, .first = block.Guid, .socket = input.Socket(), .value = first});
        }
      });
    }
  }
  return edits;
}

bool Workspace::dragging() const { return bool(drag_->held()); }

// ---- the page

void Workspace::Show(const UnifiedPageDocument& page) {
  FieldTyping::End();
  // Kept as a Guid, because the view itself is destroyed below.
  std::string selected = selected_ ? selected_->Guid : "";
  Select(nullptr);
  // The drag lets go before the stacks are destroyed, since one of them may be in the hand.
  drag_->Forget();
  for (const Ref<BlockStack>& stack : stacks_) {
    if (stack) DestroyNow(stack->node());
  }
  stacks_.clear();
  known_.clear();
  heldBack_.clear();
  // Reversed, because BuildSome takes roots from the back, where removal is cheap. The scripts
  // still come in the order of the page.
  waiting_.assign(page.Roots.rbegin(), page.Roots.rend());
  BuildSome();
  Select(Find(selected));  // the same page may have come again
}

// Rebuilds only the stacks in which the given blocks stand, and builds roots that aren't there
// yet. Selection and folding are carried over by Guid, as the old views are gone by then.
void Workspace::Renew(const UnifiedPageDocument& page, const std::vector<std::string>& blocks) {
  FieldTyping::End();
  std::string selected = selected_ ? selected_->Guid : "";
  std::vector<std::string> folded;
  for (const std::string& guid : blocks) {
    const BlockView* block = Find(guid);
    // Skips a stack in the hand. Two Guids from one stack are fine: the first erases all of its
    // blocks from known_, so the second isn't found.
    if (!block || block->stack == drag_->held()) continue;
    Own<BlockStack> stack(block->stack.Get());
    for (const Own<BlockView>& head : stack->blocks) {
      head->Each([&](const BlockView& each) {
        if (each.folded()) folded.push_back(each.Guid);
        known_.erase(each.Guid);
      });
    }
    std::erase(stacks_, Ref<BlockStack>(stack));
    DestroyNow(stack->node());
  }
  heldBack_.clear();
  waiting_.clear();
  for (auto root = page.Roots.rbegin(); root != page.Roots.rend(); ++root) {
    // A root whose first block is still known was left standing. If only a block of B was named
    // among A, B and C, only B is queued.
    if (!Find(root->Guid)) waiting_.push_back(*root);
  }
  BuildSome();
  for (const std::string& guid : folded) {
    if (BlockView* block = Find(guid)) block->SetFolded(true);
  }
  Select(Find(selected));
}

void Workspace::ShowRunning(const std::vector<std::string>& scripts) {
  for (const Ref<BlockStack>& stack : stacks_) {
    if (!stack || stack->blocks.empty()) continue;
    // A script goes by the Guid of its first block.
    const bool runs = std::ranges::find(scripts, stack->blocks.front()->Guid) != scripts.end();
    if (std::exchange(stack->runs, runs) != runs) stack->Repaint();
  }
}

// Spreads a large page over frames. The limit is checked between scripts, so one is never split:
// after 140 blocks a script of 50 is still built, and the batch ends at 190.
void Workspace::BuildSome() {
  constexpr size_t BlocksAFrame = 150;
  size_t before = known_.size();
  while (!waiting_.empty() && known_.size() - before < BlocksAFrame) {
    UnifiedBlock root = std::move(waiting_.back());
    waiting_.pop_back();
    BlockView::Chain blocks = BlockView::Read(root);
    // What can't be read as blocks is kept as it came, so that Write can put it back into the
    // page.
    if (blocks.empty())
      heldBack_.push_back(std::move(root));
    else
      AddStack(std::move(blocks), {root.X.value_or(0), root.Y.value_or(0)});
  }
  changed();
  if (waiting_.empty()) shown();
}

void Workspace::Write(UnifiedPageDocument& page) const {
  page.Roots.clear();
  for (const Ref<BlockStack>& stack : stacks_) {
    if (!stack || stack->blocks.empty()) continue;
    Vector2 at = SpotOf(*stack->blocks.front()).at;
    UnifiedBlock root = BlockView::Write(stack->blocks);
    root.X = at.x;
    root.Y = at.y;
    page.Roots.push_back(std::move(root));
  }
  // Without these two, a page written while it still loads would lose the scripts that aren't
  // built. waiting_ runs backwards, so it is turned round again.
  page.Roots.insert(page.Roots.end(), waiting_.rbegin(), waiting_.rend());
  page.Roots.insert(page.Roots.end(), heldBack_.begin(), heldBack_.end());
}

void Workspace::ForgetGuids(UnifiedBlock& block) {
  block.Guid.clear();
  // Goes through the blocks in inputs and in branches too, so that nothing in a copy shares a Guid
  // with its original.
  for (auto& [socket, value] : *block.Arguments) {
    if (value.block()) ForgetGuids(*value.block());
  }
  for (UnifiedBranch& branch : block.Body) std::ranges::for_each(branch.Statements, &ForgetGuids);
}

UnifiedBlock Workspace::Copy(const BlockView& block) const {
  const BlockView::Chain* chain = ChainOf(block);
  // In a chain, the copy takes the block and all below it. A block outside of one is copied alone.
  UnifiedBlock copy = chain ? BlockView::Write(Between(block.Guid, chain->back()->Guid)) : block.Write();
  Vector2 at = PlaceOf(block);
  copy.X = at.x;
  copy.Y = at.y;
  ForgetGuids(copy);
  return copy;
}

// ---- edits

// A block in the hand is put down first.
bool Workspace::MayEdit() {
  // The lock is asked for last because that tries to take it, which would be pointless if one of
  // the other checks already refuses.
  return Instance && !Instance->dragging() && !PageHolds::Now() && PageLockManager::TryAcquireCurrentPage();
}

UndoRedoManager::Step Workspace::Carry(const std::vector<BlockEdit>& edits) {
  FieldTyping::End();
  UndoRedoManager::Step back;
  for (const BlockEdit& edit : edits) {
    auto undone = Apply(edit);
    if (!undone) continue;
    // Put in front, so that undoing runs backwards: edits 1, 2, 3 give the steps 3, 2, 1. An edit
    // that couldn't be applied adds none.
    back.insert(back.begin(), std::move(*undone));
  }
  if (!back.empty()) changed();
  return back;
}

void Workspace::Do(const std::vector<BlockEdit>& edits) {
  if (!MayEdit()) return;
  // Empty choices are filled before the edits and outside the recorded step, so undoing it doesn't
  // empty them again.
  Carry(Choices());
  UndoRedoManager::Instance().Record(Carry(edits));
}

void Workspace::FillEmptyChoices() {
  // Looks for something to fill first, so the page's lock isn't taken for nothing.
  if (const std::vector<BlockEdit> edits = Choices(); !edits.empty() && MayEdit()) Carry(edits);
}

void Workspace::SetValue(BlockView& block, BlockSlot& input, const std::string& value) {
  std::vector<BlockEdit> edits{
      {.kind = BlockEdit::Value, .first = block.Guid, .socket = input.Socket(), .value = value}};
  // The choices of its other inputs may depend on it.
  std::string before = std::exchange(input.value, value);
  // The new value already stands in the slot here, so Fitting of the other inputs sees it. If
  // another thing is picked that lacks the chosen animation, a second edit joins the list, and
  // both are undone in one step.
  for (const BlockSlot& other : block.inputs) {
    if (!other.field || &other == &input) continue;
    if (std::string fitting = other.field->Fitting(); fitting != other.value)
      edits.push_back({.kind = BlockEdit::Value, .first = block.Guid, .socket = other.Socket(), .value = fitting});
  }
  // Put back before Do, so that the edit is applied to the old value and undo can return to it.
  input.value = std::move(before);
  Do(edits);
}

void Workspace::Delete(BlockView& block) {
  const BlockView::Chain* chain = ChainOf(block);
  Do({{.kind = BlockEdit::Delete, .first = block.Guid, .last = chain ? chain->back()->Guid : block.Guid}});
}

void Workspace::DeleteAll() {
  std::vector<BlockEdit> edits;
  for (const Ref<BlockStack>& stack : stacks_) {
    if (stack)
      edits.push_back(
          {.kind = BlockEdit::Delete, .first = stack->blocks.front()->Guid, .last = stack->blocks.back()->Guid});
  }
  Do(edits);
}

void Workspace::Select(BlockView* block) {
  if (selected_ == block) return;
  const Ref<BlockView> before = std::exchange(selected_, Ref<BlockView>(block));
  // Both the block that loses the selection and the one that gains it need a repaint; either may
  // be null.
  for (const BlockView* one : {before.Get(), block}) {
    if (one && one->stack) one->stack->Repaint();
  }
  changed();
}

// One begins with the script at the left. Comments high above the buttons needn't keep clear of them.
ZoomBoard::Widths Workspace::Widths() const {
  // Measured from the top of all scripts. at.y is 0 for the topmost and negative further down, so
  // a script that begins 100 lower is measured in its upper 350 only.
  constexpr float High = 450;
  const Rect all = Bounds();
  ZoomBoard::Widths found{{1, 1}, {all.width, all.width}};
  float left = 1e9f;
  for (const Ref<BlockStack>& stack : stacks_) {
    if (!stack || stack == drag_->held()) continue;
    const Vector2 at = stack->box().anchoredPosition() - Vector2{all.x, all.top()};
    const ZoomBoard::Width one{at.x + stack->Width(High + at.y), at.x + stack->Width()};
    found.whole = {std::max(found.whole.clear, one.clear), std::max(found.whole.all, one.all)};
    // The script that reaches furthest left, with what stands before it counted in, gives the
    // width to begin with.
    if (at.x - stack->Before() < left) found.first = one;
    left = std::min(left, at.x - stack->Before());
  }
  // Scripts that aren't built have no widths yet, so the full width stands in until all are there.
  if (!waiting_.empty()) found.whole = {all.width, all.width};
  return found;
}

Rect Workspace::Bounds() const {
  // Starts inside out, so that the first script sets all four sides. If there is none, low stays
  // above high and the result is an empty Rect.
  Vector2 low{1e9f, 1e9f}, high{-1e9f, -1e9f};
  for (const Ref<BlockStack>& stack : stacks_) {
    if (!stack || stack == drag_->held()) continue;
    const Vector2 at = stack->box().anchoredPosition(), size{stack->Width(), stack->box().height()};
    // A stack hangs down from its position, with y growing upwards, so its height is subtracted
    // for the lower edge.
    low = {std::min(low.x, at.x - stack->Before()), std::min(low.y, at.y - size.y)};
    high = {std::max(high.x, at.x + size.x), std::max(high.y, at.y)};
  }
  for (const UnifiedBlock& root : waiting_) {  // about as large as a short script
    Vector2 at{root.X.value_or(0), root.Y.value_or(0)};
    low = {std::min(low.x, at.x), std::min(low.y, at.y - 400)};
    high = {std::max(high.x, at.x + 400), std::max(high.y, at.y)};
  }
  return low.x > high.x ? Rect{} : Rect{low.x, low.y, high.x - low.x, high.y - low.y};
}

void Workspace::OnFrame() {
  // One batch each frame until nothing waits.
  if (!waiting_.empty()) BuildSome();
}

void Workspace::OnPointerClick(PointerEvent& event) {
  FieldTyping::End();
  Select(nullptr);
  if (event.button == PointerEvent::Right || event.clicks == 2) BlockMenu::Open(nullptr, event.position);
}
