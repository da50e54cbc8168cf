#include "app/blocks/workspace/canvas/Workspace.h"

#include <cmath>

#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/workspace/canvas/BlockMenu.h"
#include "app/blocks/workspace/canvas/FieldTyping.h"
#include "app/blocks/workspace/canvas/PageHold.h"
#include "app/blocks/workspace/canvas/SnapGhost.h"
#include "app/blocks/workspace/canvas/StackHands.h"
#include "app/blocks/workspace/canvas/Trash.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/kit/DeviceManager.h"
#include "base/Text.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"

using T = CobbleTheme;

namespace {

// The ground: dots that move and grow with the page.
class DotGrid final : public Graphic {
 public:
  Ref<Workspace> workspace;
  void Follow() { Repaint(); }

 protected:
  void Paint(Brush& brush) override {
    brush.Fill(box().rect(), T::WorkspaceBg().WithAlpha(0.92f));
    if (!workspace) return;
    float step = 50 * workspace->zoom(), size = std::clamp(4 * workspace->zoom(), 2.0f, 5.0f);
    while (step < 25) step *= 2;
    Rect area = box().rect();
    Vector2 origin = workspace->content().anchoredPosition() + Vector2{area.x, area.top()};
    float left = origin.x + std::floor((area.x - origin.x) / step) * step,
          low = origin.y + std::floor((area.y - origin.y) / step) * step;
    for (float y = low; y < area.top() + step; y += step) {
      for (float x = left; x < area.right() + step; x += step)
        brush.Shape({x - size / 2, y - size / 2, size, size}, {.radius = size / 2}, T::WorkspaceDot());
    }
  }
};

bool SameChain(const BlockView& block, const BlockView::Chain& chain) {
  return std::ranges::any_of(chain, [&](const Own<BlockView>& each) { return each == &block; });
}

size_t PlaceIn(const BlockView::Chain& chain, const BlockView& block) {
  return static_cast<size_t>(std::ranges::find(chain, &block, [](const auto& each) { return each.Get(); }) -
                             chain.begin());
}

}  // namespace

Workspace& Workspace::Build(Node& parent, Box& over) {
  Node& node = parent.AddHiddenChild("CommandPanel");
  node.Add<Box>();
  node.Add<Canvas>();
  node.Add<PointerTester>();
  node.Add<ClipBox>();
  Workspace& workspace = node.Add<Workspace>();
  Instance = &workspace;
  node.AddChild("Ground").Add<DotGrid>([&](DotGrid& grid) { grid.workspace = workspace; }).box().Fill();
  workspace.changed.Listen(node.Child("Ground")->Get<DotGrid>(), &DotGrid::Follow);
  Node& content = node.AddChild("Commands");
  workspace.content_ = content.Add<Box>().SetAnchors({0, 1}).SetPivot({0, 1}).SetSizeDelta({0, 0});
  workspace.over_ = over;
  workspace.ghost_ = SnapGhost::Build(content);
  workspace.trash_ = Trash::Build(node);
  DynamicDropdownRegistry::OptionsChanged->Listen(&workspace, &Workspace::HearOptions);
  ObjectSelectorRegistry::ItemsChanged->Listen(&workspace, &Workspace::HearThings);
  node.SetActive(true);
  return workspace;
}

void Workspace::OnDestroy() { FieldTyping::End(); }

// What fields show may be another word now.
void Workspace::HearOptions(const std::string&) {
  for (const Ref<BlockStack>& stack : stacks_) {
    if (!stack) continue;
    for (const Own<BlockView>& head : stack->blocks) {
      head->Each([](BlockView& block) {
        for (const BlockSlot& input : block.inputs) {
          if (input.parameter->type == ParameterType::DynamicDropdown) return block.Touch();
        }
      });
    }
    stack->MarkStale();
  }
}

// ---- the page

void Workspace::Show(const UnifiedPageDocument& page) {
  FieldTyping::End();
  std::string selected = selected_ ? selected_->Guid : "";
  Select(nullptr);
  if (std::exchange(dragged_, nullptr)) {
    trash_->Show(false);
    ghost_->Hide();
  }
  for (const Ref<BlockStack>& stack : stacks_) {
    if (stack) DestroyNow(stack->node());
  }
  stacks_.clear();
  known_.clear();
  heldBack_.clear();
  waiting_.assign(page.Roots.rbegin(), page.Roots.rend());
  BuildSome();
  Select(Find(selected));  // the same page may have come again
}

void Workspace::Renew(const UnifiedPageDocument& page, const std::vector<std::string>& blocks) {
  FieldTyping::End();
  std::string selected = selected_ ? selected_->Guid : "";
  std::vector<std::string> folded;
  for (const std::string& guid : blocks) {
    const BlockView* block = Find(guid);
    if (!block || block->stack == dragged_) continue;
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
    if (!Find(root->Guid)) waiting_.push_back(*root);
  }
  BuildSome();
  for (const std::string& guid : folded) {
    if (BlockView* block = Find(guid)) block->SetFolded(true);
  }
  Select(Find(selected));
}

void Workspace::BuildSome() {
  constexpr size_t BlocksAFrame = 150;
  size_t before = known_.size();
  while (!waiting_.empty() && known_.size() - before < BlocksAFrame) {
    UnifiedBlock root = std::move(waiting_.back());
    waiting_.pop_back();
    BlockView::Chain blocks = BlockView::Read(root);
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
  page.Roots.insert(page.Roots.end(), waiting_.rbegin(), waiting_.rend());
  page.Roots.insert(page.Roots.end(), heldBack_.begin(), heldBack_.end());
}

void Workspace::ForgetGuids(UnifiedBlock& block) {
  block.Guid.clear();
  for (auto& [socket, value] : *block.Arguments) {
    if (value.block()) ForgetGuids(*value.block());
  }
  for (UnifiedBranch& branch : block.Body) std::ranges::for_each(branch.Statements, &ForgetGuids);
}

UnifiedBlock Workspace::Copy(const BlockView& block) const {
  const BlockView::Chain* chain = ChainOf(block);
  UnifiedBlock copy =
      chain ? BlockView::Write({chain->begin() + static_cast<ptrdiff_t>(PlaceIn(*chain, block)), chain->end()})
            : block.Write();
  Vector2 at = PlaceOf(block);
  copy.X = at.x;
  copy.Y = at.y;
  ForgetGuids(copy);
  return copy;
}

BlockStack& Workspace::AddStack(BlockView::Chain blocks, Vector2 at) {
  Know(blocks);
  BlockStack& stack = BlockStack::Make(content_->node(), std::move(blocks));
  stack.node().Add<StackHands>();
  stack.box().SetAnchoredPosition(at);
  stacks_.emplace_back(stack);
  return stack;
}

// Each guid belongs to one block.
void Workspace::Know(const BlockView::Chain& blocks) {
  for (const Own<BlockView>& head : blocks) {
    head->Each([&](BlockView& block) {
      Ref<BlockView>& known = known_[block.Guid];
      if (known && known != &block) {
        block.Guid = BlockView::NewGuid();
        known_[block.Guid] = block;
      } else {
        known = block;
      }
    });
  }
}

BlockView* Workspace::Find(std::string_view guid) const {
  auto found = known_.find(std::string(guid));
  return found != known_.end() && found->second && found->second->stack ? found->second.Get() : nullptr;
}

BlockView::Chain Workspace::Between(std::string_view first, std::string_view last) const {
  const BlockView *from = Find(first), *to = Find(last);
  if (!from) return {};
  const BlockView::Chain* chain = ChainOf(*from);
  if (!chain) return {Own<BlockView>(const_cast<BlockView*>(from))};
  size_t begin = PlaceIn(*chain, *from), end = to ? PlaceIn(*chain, *to) : chain->size();
  end = end < chain->size() ? std::max(begin, end) + 1 : begin + 1;
  return {chain->begin() + static_cast<ptrdiff_t>(begin), chain->begin() + static_cast<ptrdiff_t>(end)};
}

size_t Workspace::Count() const {
  size_t count = 0;
  for (const Ref<BlockStack>& stack : stacks_) {
    if (!stack) continue;
    for (const Own<BlockView>& head : stack->blocks) head->Each([&](BlockView&) { ++count; });
  }
  return count;
}

// ---- where blocks stand

BlockView::Chain* Workspace::ChainOf(const BlockView& block) const {
  if (!block.owner) return block.stack ? &block.stack->blocks : nullptr;
  for (BlockView::Mouth& mouth : block.owner->mouths) {
    if (SameChain(block, mouth.blocks)) return &mouth.blocks;
  }
  return nullptr;
}

Vector2 Workspace::OnPage(Vector3 world) const {
  Vector3 point = content_->node().world().Inverse().Point(world);
  return {point.x, point.y};
}

Vector2 Workspace::PlaceOf(const BlockView& block) const {
  return OnPage(block.stack->node().world().Point({block.corner.x, block.corner.y, 0}));
}

std::optional<Vector2> Workspace::PlaceAt(Vector2 pixel) const {
  const Canvas* canvas = Canvas::Of(node());
  auto point = viewport().PointAt(pixel, canvas ? canvas->view() : nullptr);
  Rect area = viewport().rect();
  if (!point || !area.Contains(*point)) return std::nullopt;
  return (*point - Vector2{area.x, area.top()} - content_->anchoredPosition()) * (1 / zoom_);
}

BlockSpot Workspace::SpotOf(const BlockView& block) const {
  BlockSpot spot;
  const BlockView::Chain* chain = ChainOf(block);
  if (!chain) {  // in an input
    for (const BlockSlot& input : block.owner->inputs) {
      if (input.block == &block) spot = {.parent = block.owner->Guid, .socket = input.Socket()};
    }
    return spot;
  }
  if (size_t place = PlaceIn(*chain, block); place > 0) {
    spot.below = (*chain)[place - 1]->Guid;
  } else if (block.owner) {
    spot.parent = block.owner->Guid;
    for (const BlockView::Mouth& mouth : block.owner->mouths) {
      if (&mouth.blocks == chain) spot.socket = mouth.socket;
    }
  } else {
    const Box& box = block.stack->box();
    spot.at = box.node().parent() == &content_->node() ? box.anchoredPosition() : OnPage(box.node().position());
  }
  return spot;
}

BlockView::Chain Workspace::Take(BlockView& first, BlockView& last, bool keepStack) {
  Own<BlockStack> stack(first.stack.Get());
  Own<BlockView> owner(first.owner.Get());
  BlockView::Chain taken;
  if (BlockView::Chain* chain = ChainOf(first)) {
    size_t from = PlaceIn(*chain, first), to = std::max(PlaceIn(*chain, last) + 1, from + 1);
    to = std::min(to, chain->size());
    float height = 0;
    for (size_t i = from; i < to; ++i) height += (*chain)[i]->size.y;
    taken.assign(chain->begin() + static_cast<ptrdiff_t>(from), chain->begin() + static_cast<ptrdiff_t>(to));
    chain->erase(chain->begin() + static_cast<ptrdiff_t>(from), chain->begin() + static_cast<ptrdiff_t>(to));
    // What is left of a script stays where it is seen.
    if (!owner && from == 0 && !chain->empty())
      stack->box().SetAnchoredPosition(stack->box().anchoredPosition() - Vector2{0, height});
  } else {
    for (BlockSlot& input : owner->inputs) {
      if (input.block == &first) taken.push_back(std::exchange(input.block, nullptr));
    }
  }
  for (const Own<BlockView>& block : taken) block->owner = nullptr;
  if (owner) owner->Touch();
  if (!stack->blocks.empty()) {
    stack->Arrange();
  } else if (!keepStack) {
    std::erase(stacks_, Ref<BlockStack>(stack));
    stack->node().SetActive(false);
    Destroy(stack->node());
  }
  return taken;
}

void Workspace::Put(BlockView::Chain blocks, const BlockSpot& spot) {
  if (blocks.empty()) return;
  if (BlockView* above = spot.below.empty() ? nullptr : Find(spot.below)) {
    if (BlockView::Chain* chain = ChainOf(*above)) {
      Know(blocks);
      for (const Own<BlockView>& block : blocks) block->owner = above->owner;
      chain->insert(chain->begin() + static_cast<ptrdiff_t>(PlaceIn(*chain, *above)) + 1, blocks.begin(), blocks.end());
      if (above->owner) above->owner->Touch();
      return above->stack->Arrange();
    }
  }
  if (BlockView* owner = spot.parent.empty() ? nullptr : Find(spot.parent)) {
    auto settle = [&] {
      for (const Own<BlockView>& block : blocks) block->owner = owner;
      Know(blocks);
      owner->Touch();
      owner->stack->Arrange();
    };
    for (BlockView::Mouth& mouth : owner->mouths) {
      if (!Text::EqualIgnoringCase(mouth.socket, spot.socket)) continue;
      mouth.blocks.insert(mouth.blocks.begin(), blocks.begin(), blocks.end());
      return settle();
    }
    BlockSlot* input = owner->Input(spot.socket);
    if (input && !input->block && blocks.size() == 1) {
      input->block = blocks.front();
      return settle();
    }
  }
  AddStack(std::move(blocks), spot.at);
}

// ---- edits

// What is in the hand is put down first.
bool Workspace::MayEdit() {
  return Instance && !Instance->dragging() && !PageHolds::Now() && PageLockManager::TryAcquireCurrentPage();
}

void Workspace::TellPlace(const BlockView& block) {
  edited({.kind = BlockEdit::Move, .first = block.Guid, .last = ChainOf(block)->back()->Guid, .spot = SpotOf(block)});
}

std::optional<BlockEdit> Workspace::Apply(const BlockEdit& edit, bool tells) {
  BlockEdit done = edit;
  if (edit.kind == BlockEdit::Create) {
    BlockView::Chain blocks = BlockView::Read(edit.script);
    if (blocks.empty() || Find(blocks.front()->Guid)) return std::nullopt;
    Put(blocks, edit.spot);
    done.first = blocks.front()->Guid;
    done.last = blocks.back()->Guid;
    done.spot = SpotOf(*blocks.front());
    done.script = BlockView::Write(blocks);
    if (tells) edited(done);
    return BlockEdit{.kind = BlockEdit::Delete, .first = done.first, .last = done.last};
  }
  Own<BlockView> block(Find(edit.first));
  if (!block) return std::nullopt;
  BlockEdit back{.kind = edit.kind, .first = edit.first, .last = edit.last, .socket = edit.socket};
  switch (edit.kind) {
    case BlockEdit::Delete:
    case BlockEdit::Move: {
      BlockView* last = edit.last.empty() ? nullptr : Find(edit.last);
      BlockView::Chain* chain = ChainOf(*block);
      if (!last || ChainOf(*last) != chain) last = block.Get();
      back.last = done.last = last->Guid;
      back.spot = SpotOf(*block);
      if (edit.kind == BlockEdit::Move) {
        // Into itself it can't go.
        for (BlockView* at = Find(edit.spot.below.empty() ? edit.spot.parent : edit.spot.below); at;
             at = at->owner.Get()) {
          if (at == block.Get()) return std::nullopt;
        }
      }
      size_t next = chain ? PlaceIn(*chain, *last) + 1 : 0;
      Own<BlockView> stays = chain && next < chain->size() ? (*chain)[next] : nullptr;
      BlockView::Chain taken = Take(*block, *last);
      if (stays && tells) TellPlace(*stays);
      if (edit.kind == BlockEdit::Move) {
        Put(taken, edit.spot);
        done.spot = SpotOf(*block);
      } else {
        back.kind = BlockEdit::Create;
        back.script = done.script = BlockView::Write(taken);
        for (const Own<BlockView>& head : taken) {
          head->Each([&](BlockView& each) {
            each.stack = nullptr;
            known_.erase(each.Guid);
          });
        }
      }
      if (tells) edited(done);
      return back;
    }
    case BlockEdit::Value: {
      BlockSlot* input = block->Input(edit.socket);
      if (!input || input->value == edit.value) return std::nullopt;
      back.value = std::exchange(input->value, edit.value);
      break;
    }
    case BlockEdit::Lock:
      back.value = block->locked ? "1" : "";
      block->locked = !edit.value.empty();
      break;
    case BlockEdit::Comment: back.value = std::exchange(block->comment, edit.value); break;
    default: return std::nullopt;
  }
  block->Touch();
  block->stack->Arrange();
  if (tells) edited(done);
  return back;
}

UndoRedoManager::Step Workspace::Carry(const std::vector<BlockEdit>& edits) {
  FieldTyping::End();
  UndoRedoManager::Step back;
  for (const BlockEdit& edit : edits) {
    auto undone = Apply(edit);
    if (!undone) continue;
    back.insert(back.begin(), std::move(*undone));
  }
  if (!back.empty()) changed();
  return back;
}

void Workspace::Do(const std::vector<BlockEdit>& edits) {
  if (MayEdit()) UndoRedoManager::Instance().Record(Carry(edits));
}

void Workspace::SetValue(BlockView& block, BlockSlot& input, const std::string& value) {
  std::vector<BlockEdit> edits{
      {.kind = BlockEdit::Value, .first = block.Guid, .socket = input.Socket(), .value = value}};
  // What others of its inputs offer may depend on it.
  std::string before = std::exchange(input.value, value);
  for (const BlockSlot& other : block.inputs) {
    if (!other.field || &other == &input) continue;
    if (std::string fitting = other.field->Fitting(); fitting != other.value)
      edits.push_back({.kind = BlockEdit::Value, .first = block.Guid, .socket = other.Socket(), .value = fitting});
  }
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
  auto mark = [](BlockView* old, BlockView* now) {
    if (!old || !old->stack) return;
    old->stack->selected = Ref<BlockView>(now);
    old->stack->Repaint();
  };
  mark(selected_.Get(), nullptr);
  selected_ = block;
  mark(block, block);
  changed();
}

// ---- dragging

void Workspace::Lift(BlockView& block, PointerEvent& event) {
  if (dragged_) return;
  from_ = SpotOf(block);
  Own<BlockView> lifted(&block);
  BlockStack* stack = block.stack.Get();
  if (!block.owner && stack->blocks.front() == &block) return Start(*stack, event);
  Vector2 at = PlaceOf(block);
  const BlockView::Chain* chain = ChainOf(block);
  Own<BlockView> last(chain ? chain->back().Get() : &block);
  Start(AddStack(Take(block, *last), at), event);
}

void Workspace::LiftNew(const Own<BlockView>& block, Vector3 corner, PointerEvent& event) {
  if (dragged_ || !MayEdit()) return;
  from_.reset();
  Start(AddStack({block}, OnPage(corner)), event);
}

void Workspace::Start(BlockStack& stack, PointerEvent& event) {
  Select(nullptr);
  dragged_ = stack;
  dragEvent_ = event;
  stack.lifted = true;
  stack.pointed = Ref<BlockView>();
  stack.node().SetParent(&over_->node());
  stack.Repaint();
  Vector3 at = stack.node().localPosition();
  Vector2 now = std::exchange(event.position, event.pressPosition);
  auto pressed = event.PointOn(*over_);
  event.position = now;
  grab_ = (pressed ? *pressed : Vector2{}) - Vector2{at.x, at.y};
  if (!from_) grab_ = grab_ * zoom_;  // the palette shows blocks in full size
  mayPan_ = false;
  trash_->Show(true);
  Follow(event);
}

void Workspace::Follow(PointerEvent& event) {
  if (!dragged_ || !(dragEvent_ == &event)) return;  // another finger has nothing in its hand
  auto point = event.PointOn(*over_);
  if (!point) return;
  Vector2 at = *point - grab_;
  dragged_->node().SetLocalPosition({at.x, at.y, 0});
  trash_->SetHot(trash_->Contains(event));
  auto inside = event.PointOn(viewport());
  bool over = inside && viewport().rect().Contains(*inside);
  target_ = trash_->hot() || (!over && !from_)
                ? SnapTarget{}
                : SnapResolver::Resolve(*dragged_, OnPage(dragged_->node().position()), stacks_);
  if (target_)
    ghost_->Show(target_, *dragged_);
  else
    ghost_->Hide();
}

void Workspace::Drop(PointerEvent& event) {
  if (!dragged_ || !(dragEvent_ == &event)) return;
  Follow(event);
  BlockStack& stack = *dragged_;
  dragged_ = nullptr;
  dragEvent_ = nullptr;
  bool away = trash_->hot();
  trash_->Show(false);
  ghost_->Hide();
  stack.lifted = false;
  Vector2 corner = OnPage(stack.node().position());
  const Rect seen = Seen();
  const BlockView &head = *stack.blocks.front(), &tail = *stack.blocks.back();
  if (!from_ && !away) {  // a new one counts once half of it is on the page
    float inside = std::min(corner.x + head.size.x, seen.right()) - std::max(corner.x, seen.x);
    float high = std::min(corner.y, seen.top()) - std::max(corner.y - head.size.y, seen.y);
    away = inside <= 0 || high <= 0 || inside * high < head.size.x * head.size.y / 2;
  }
  if (from_ && !MayEdit()) {  // somebody has taken or started the page meanwhile
    Put(Take(*stack.blocks.front(), *stack.blocks.back()), *from_);
    return changed();
  }
  if (away || !MayEdit()) {
    std::string first = head.Guid, last = tail.Guid;
    if (from_) {
      // As if it were deleted where it was.
      BlockEdit edit{.kind = BlockEdit::Delete, .first = first, .last = last};
      auto back = Apply(edit);
      if (back) back->spot = *from_;
      if (back) UndoRedoManager::Instance().Record({*back});
    } else {
      Apply({.kind = BlockEdit::Delete, .first = first, .last = last}, false);
    }
    return changed();
  }
  // Something of it stays in sight.
  constexpr float Least = 60;
  corner.x =
      std::clamp(corner.x, seen.x + Least - head.size.x, std::max(seen.right() - Least, seen.x + Least - head.size.x));
  corner.y = std::clamp(corner.y, seen.y + Least, std::max(seen.top() + head.size.y - Least, seen.y + Least));
  SnapTarget target = std::exchange(target_, {});
  stack.node().SetParent(&content_->node());
  stack.node().SetLocalScale(One);
  stack.box().SetAnchoredPosition(target.kind == SnapTarget::Above ? target.corner : corner);
  stack.Repaint();
  Land(target, stack.blocks, stack.box().anchoredPosition());
}

bool Workspace::MayStand(const BlockView& value, const BlockSpot& spot) const {
  if (spot.parent.empty()) return true;
  BlockView* owner = Find(spot.parent);
  const BlockSlot* input = owner ? owner->Input(spot.socket) : nullptr;
  if (!input || !value.Fits(*input)) return false;
  while (owner && owner != &value) owner = owner->owner.Get();
  return !owner;
}

// The dragged blocks are a script of their own by now.
void Workspace::Land(const SnapTarget& target, BlockView::Chain blocks, Vector2 corner) {
  std::string first = blocks.front()->Guid, last = blocks.back()->Guid;
  BlockSpot spot;
  UndoRedoManager::Step back;
  auto also = [&](const BlockEdit& edit) {
    if (auto undone = Apply(edit)) back.insert(back.begin(), std::move(*undone));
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
          from_ = {.at = corner};
          const BlockEdit away{.kind = BlockEdit::Move, .first = first, .last = last, .spot = *from_};
          back.push_back({.kind = BlockEdit::Move, .first = first, .last = last, .spot = room});
          edited(away);
        }
        also({.kind = BlockEdit::Move, .first = other->Guid, .spot = room});
      }
      break;
    default: spot.at = corner;
  }
  if (from_ && spot == *from_) {
    // It is back where it was.
    if (target) Put(Take(*blocks.front(), *blocks.back()), spot);
    return changed();
  }
  bool moved = from_.has_value();
  BlockEdit edit{.kind = moved ? BlockEdit::Move : BlockEdit::Create, .first = first, .last = last, .spot = spot};
  if (!moved) edit.script = BlockView::Write(blocks);
  if (target && target.kind != SnapTarget::Above) Put(Take(*blocks.front(), *blocks.back()), spot);
  back.insert(back.begin(), moved ? BlockEdit{.kind = BlockEdit::Move, .first = first, .last = last, .spot = *from_}
                                  : BlockEdit{.kind = BlockEdit::Delete, .first = first, .last = last});
  edited(edit);
  if (target.kind == SnapTarget::Above) {
    const BlockView::Chain* chain = ChainOf(*target.block);
    also({.kind = BlockEdit::Move, .first = target.block->Guid, .last = chain->back()->Guid, .spot = {.below = last}});
  }
  UndoRedoManager::Instance().Record(std::move(back));
  changed();
}

// ---- the view

Rect Workspace::Bounds() const {
  Vector2 low{1e9f, 1e9f}, high{-1e9f, -1e9f};
  for (const Ref<BlockStack>& stack : stacks_) {
    if (!stack || stack == dragged_) continue;
    Vector2 at = stack->box().anchoredPosition(), size = stack->box().size();
    low = {std::min(low.x, at.x), std::min(low.y, at.y - size.y)};
    high = {std::max(high.x, at.x + size.x), std::max(high.y, at.y)};
  }
  for (const UnifiedBlock& root : waiting_) {  // about as large as a short script
    Vector2 at{root.X.value_or(0), root.Y.value_or(0)};
    low = {std::min(low.x, at.x), std::min(low.y, at.y - 400)};
    high = {std::max(high.x, at.x + 400), std::max(high.y, at.y)};
  }
  return low.x > high.x ? Rect{} : Rect{low.x, low.y, high.x - low.x, high.y - low.y};
}

Rect Workspace::Seen() const {
  Vector2 size = viewport().size() * (1 / zoom_), at = content_->anchoredPosition() * (-1 / zoom_);
  return {at.x, at.y - size.y, size.x, size.y};
}

void Workspace::ZoomTo(float zoom, Vector2 pixel) {
  zoom = std::clamp(zoom, MinZoom, MaxZoom);
  const Canvas* canvas = Canvas::Of(node());
  auto point = viewport().PointAt(pixel, canvas ? canvas->view() : nullptr);
  if (!point || zoom == zoom_) return;
  Rect area = viewport().rect();
  Vector2 from = *point - Vector2{area.x, area.top()};
  Vector2 onPage = (from - content_->anchoredPosition()) * (1 / zoom_);
  zoom_ = zoom;
  content_->node().SetLocalScale(One * zoom);
  content_->SetAnchoredPosition(from - onPage * zoom);
  if (dragged_) dragged_->node().SetLocalScale(One * zoom);
  Pan({});
}

void Workspace::ZoomBy(float factor) {
  auto corners = viewport().Corners();
  Vector3 middle = (corners[0] + corners[2]) * 0.5f;
  const Canvas* canvas = Canvas::Of(node());
  const View* view = canvas ? canvas->view() : nullptr;
  if (view) middle = view->ToScreen(middle);
  Glide(factor, {middle.x, middle.y});
}

// Some of the page always stays in sight.
void Workspace::Pan(Vector2 units) {
  Vector2 at = content_->anchoredPosition() + units;
  Rect bounds = Bounds();
  Vector2 size = viewport().size();
  constexpr float Least = 120;
  if (bounds.width > 0) {
    at.x = std::clamp(at.x, Least - bounds.right() * zoom_, size.x - Least - bounds.x * zoom_);
    at.y = std::clamp(at.y, Least - size.y - bounds.top() * zoom_, -Least - bounds.y * zoom_);
  }
  content_->SetAnchoredPosition(at);
  changed();
}

void Workspace::Fit() {
  wantedZoom_ = 0;
  Rect bounds = Bounds();
  Vector2 size = viewport().size();
  constexpr float Around = 60;
  float least = DeviceManager::IsMobile() ? 1 : 0.4f;  // fingers need it in full size
  zoom_ =
      bounds.width <= 0
          ? 1
          : std::clamp(std::min({(size.x - 2 * Around) / bounds.width, (size.y - 2 * Around) / bounds.height, 1.0f}),
                       least, 1.0f);
  content_->node().SetLocalScale(One * zoom_);
  // What doesn't fit shows its beginning.
  Vector2 room = size - Vector2{bounds.width, bounds.height} * zoom_;
  Vector2 corner{std::min(std::max(room.x / 2, Around), 86.0f), -std::min(std::max(room.y / 2, Around), 72.0f)};
  content_->SetAnchoredPosition(bounds.width <= 0 ? Vector2{} : corner - Vector2{bounds.x, bounds.top()} * zoom_);
  changed();
}

void Workspace::OnFrame() {
  if (!waiting_.empty()) BuildSome();
  if (dragged_) PanAtEdges();
  if (wantedZoom_ <= 0) return;
  float step = 1 - std::exp(-14 * Clock::RealDelta());
  bool there = std::abs(wantedZoom_ / zoom_ - 1) < 0.004f;
  float zoom = there ? std::exchange(wantedZoom_, 0) : Lerp(zoom_, wantedZoom_, step);
  ZoomTo(zoom, zoomPixel_);
}

void Workspace::PanAtEdges() {
  if (!dragEvent_) return;
  auto point = dragEvent_->PointOn(viewport());
  Rect area = viewport().rect();
  if (!point || !area.Contains(*point)) return;
  Vector2 zone = area.size() * 0.04f, push;
  for (int axis : {0, 1}) {
    float low = axis ? area.y : area.x, high = axis ? area.top() : area.right(), at = (*point)[axis];
    if (at < low + zone[axis]) push[axis] = (low + zone[axis] - at) / zone[axis];
    if (at > high - zone[axis]) push[axis] = (high - zone[axis] - at) / zone[axis];
  }
  if (push == Vector2{}) mayPan_ = true;
  if (push == Vector2{} || !mayPan_) return;
  Pan(push * (600 * Clock::RealDelta()));
  Follow(*dragEvent_);
}

// ---- the ground

void Workspace::OnDragBegin(PointerEvent& event) {
  FieldTyping::End();
  if (event.kind == PointerEvent::Touch) fingers_.push_back({event.id, event.position});
}

void Workspace::OnDragEnd(PointerEvent& event) {
  std::erase_if(fingers_, [&](const Finger& finger) { return finger.id == event.id; });
}

void Workspace::OnDrag(PointerEvent& event) {
  float share = 1;
  auto finger = std::ranges::find(fingers_, event.id, &Finger::id);
  if (finger != fingers_.end() && fingers_.size() == 2) {  // the other one holds the page where it is
    const Finger& other = fingers_[finger == fingers_.begin() ? 1 : 0];
    float before = (finger->at - other.at).Length(), now = (event.position - other.at).Length();
    if (before > 1 && now > 1) ZoomTo(zoom_ * now / before, (event.position + other.at) * 0.5f);
    share = 0.5f;
  }
  if (finger != fingers_.end()) finger->at = event.position;
  auto now = event.PointOn(viewport());
  Vector2 at = std::exchange(event.position, event.position - event.delta);
  auto before = event.PointOn(viewport());
  event.position = at;
  if (now && before) Pan((*now - *before) * share);
}

void Workspace::Glide(float factor, Vector2 pixel) {
  wantedZoom_ = std::clamp((wantedZoom_ > 0 ? wantedZoom_ : zoom_) * factor, MinZoom, MaxZoom);
  zoomPixel_ = pixel;
}

void Workspace::OnPointerScroll(PointerEvent& event) {
  if (event.scroll.y != 0) Glide(1 + 0.15f * std::clamp(event.scroll.y, -1.0f, 1.0f), event.position);
}

void Workspace::OnPointerClick(PointerEvent& event) {
  FieldTyping::End();
  Select(nullptr);
  if (event.button == PointerEvent::Right || event.clicks == 2) BlockMenu::Open(nullptr, event.position);
}
