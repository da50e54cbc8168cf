/*
 * Keeps the blocks of a page in stacks and changes them through edits. Apply looks blocks up by
 * guid, moves them with Take and Put or changes them in place, tells listeners through edited, and
 * returns the edit that undoes it, or nothing if it refuses. A block stands either in a chain,
 * which belongs to a stack or to a mouth of its owner, or alone in an input, where ChainOf gives
 * null. known_ maps guids to blocks and must be kept in step as blocks come and go.
 */
#include "app/blocks/workspace/canvas/PageBlocks.h"

#include "app/blocks/pages/DocMutator.h"
#include "app/blocks/workspace/canvas/StackHands.h"
#include "app/interface/panels/ZoomBoard.h"
#include "base/Text.h"

namespace {

bool SameChain(const BlockView& block, const BlockView::Chain& chain) {
  return std::ranges::any_of(chain, [&](const Own<BlockView>& each) { return each == &block; });
}

// Gives the chain's size when the block isn't in it; Between and Take count on that.
size_t PlaceIn(const BlockView::Chain& chain, const BlockView& block) {
  return static_cast<size_t>(std::ranges::find(chain, &block, [](const auto& each) { return each.Get(); }) -
                             chain.begin());
}

}  // namespace

BlockStack& PageBlocks::AddStack(BlockView::Chain blocks, Vector2 at) {
  Know(blocks);
  BlockStack& stack = BlockStack::Make(board_->content->node(), std::move(blocks));
  stack.node().Add<StackHands>();
  stack.box().SetAnchoredPosition(at);
  stacks_.emplace_back(stack);
  return stack;
}

// Each guid belongs to one block.
void PageBlocks::Know(const BlockView::Chain& blocks) {
  // A block put back after a move is already known and keeps its guid; a second block with a guid
  // in use gets a new one.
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

// A block that has no stack counts as not found, even if its guid is still known.
BlockView* PageBlocks::Find(std::string_view guid) const {
  auto found = known_.find(std::string(guid));
  return found != known_.end() && found->second && found->second->stack ? found->second.Get() : nullptr;
}

BlockView::Chain PageBlocks::Between(std::string_view first, std::string_view last) const {
  const BlockView *from = Find(first), *to = Find(last);
  if (!from) return {};
  const BlockView::Chain* chain = ChainOf(*from);
  if (!chain) return {Own<BlockView>(const_cast<BlockView*>(from))};
  size_t begin = PlaceIn(*chain, *from), end = to ? PlaceIn(*chain, *to) : chain->size();
  // The end is one past last. In a chain of four, from 1 to 3 gives places 1, 2 and 3; a last that
  // is missing, in another chain or above first leaves just the first block.
  end = end < chain->size() ? std::max(begin, end) + 1 : begin + 1;
  return {chain->begin() + static_cast<ptrdiff_t>(begin), chain->begin() + static_cast<ptrdiff_t>(end)};
}

size_t PageBlocks::Count() const {
  size_t count = 0;
  for (const Ref<BlockStack>& stack : stacks_) {
    if (!stack) continue;
    for (const Own<BlockView>& head : stack->blocks) head->Each([&](BlockView&) { ++count; });
  }
  return count;
}

BlockView::Chain* PageBlocks::ChainOf(const BlockView& block) const {
  if (!block.owner) return block.stack ? &block.stack->blocks : nullptr;
  for (BlockView::Mouth& mouth : block.owner->mouths) {
    if (SameChain(block, mouth.blocks)) return &mouth.blocks;
  }
  return nullptr;
}

Vector2 PageBlocks::PlaceOf(const BlockView& block) const {
  return board_->PlaceOf(block.stack->node().world().Point({block.corner.x, block.corner.y, 0}));
}

BlockSpot PageBlocks::SpotOf(const BlockView& block) const {
  BlockSpot spot;
  const BlockView::Chain* chain = ChainOf(block);
  if (!chain) {  // in an input
    for (const BlockSlot& input : block.owner->inputs) {
      if (input.block == &block) spot = {.parent = block.owner->Guid, .socket = input.Socket()};
    }
    return spot;
  }
  // The block above is enough to name a place; only the topmost of a chain is described by its
  // owner's mouth or, without an owner, by its point on the board.
  if (size_t place = PlaceIn(*chain, block); place > 0) {
    spot.below = (*chain)[place - 1]->Guid;
  } else if (block.owner) {
    spot.parent = block.owner->Guid;
    for (const BlockView::Mouth& mouth : block.owner->mouths) {
      if (&mouth.blocks == chain) spot.socket = mouth.socket;
    }
  } else {
    const Box& box = block.stack->box();
    spot.at = box.node().parent() == &board_->content->node() ? box.anchoredPosition()
                                                              : board_->PlaceOf(box.node().position());
  }
  return spot;
}

BlockView::Chain PageBlocks::Take(BlockView& first, BlockView& last, bool keepStack) {
  // Held from the start, because the owner links are cleared below while the owner still has to be
  // touched.
  Own<BlockStack> stack(first.stack.Get());
  Own<BlockView> owner(first.owner.Get());
  BlockView::Chain taken;
  if (BlockView::Chain* chain = ChainOf(first)) {
    // Takes at least the first block, even if last stands above it. If last isn't in the chain,
    // its place is the chain's size and the range runs to the end.
    size_t from = PlaceIn(*chain, first), to = std::max(PlaceIn(*chain, last) + 1, from + 1);
    to = std::min(to, chain->size());
    // Up is positive: taking blocks 40 and 30 high off the top moves the stack from y 200 to 130,
    // where the next block was.
    float height = 0;
    for (size_t i = from; i < to; ++i) height += (*chain)[i]->size.y;
    taken.assign(chain->begin() + static_cast<ptrdiff_t>(from), chain->begin() + static_cast<ptrdiff_t>(to));
    chain->erase(chain->begin() + static_cast<ptrdiff_t>(from), chain->begin() + static_cast<ptrdiff_t>(to));
    // The rest of the script stays where it is seen.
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

// Tries the block above, then the owner's mouth, then its input, which must be empty and takes a
// single block. When none of these fits, the blocks become a stack of their own at spot.at, so
// they aren't lost.
void PageBlocks::Put(BlockView::Chain blocks, const BlockSpot& spot) {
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

void PageBlocks::TellPlace(const BlockView& block) {
  edited({.kind = BlockEdit::Move, .first = block.Guid, .last = ChainOf(block)->back()->Guid, .spot = SpotOf(block)});
}

std::optional<BlockEdit> PageBlocks::Apply(const BlockEdit& edit, bool tells) {
  BlockEdit done = edit;
  if (edit.kind == BlockEdit::Create) {
    BlockView::Chain blocks = BlockView::Read(edit.script);
    // A Create whose first guid is already on the page is refused, so applying it twice doesn't
    // double the blocks.
    if (blocks.empty() || Find(blocks.front()->Guid)) return std::nullopt;
    Put(blocks, edit.spot);
    // Read back after Put, as Know may have replaced guids and the blocks may have ended up in a
    // stack of their own.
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
      // Must be read before Take, while the block still stands in its old place.
      back.spot = SpotOf(*block);
      if (edit.kind == BlockEdit::Move) {
        // Into itself it can't go.
        for (BlockView* at = Find(edit.spot.below.empty() ? edit.spot.parent : edit.spot.below); at;
             at = at->owner.Get()) {
          if (at == block.Get()) return std::nullopt;
        }
      }
      // Listeners carry along all that hangs below a moved block. When only B leaves A, B, C, D,
      // they are first told that C to D now stands below A, and then where B went.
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
          // Forgetting the guids lets the Create that undoes this pass its check and keep the same
          // guids.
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
      // back already has the plain socket; only the edit that is told gets the suffix for an input
      // covered by a block.
      if (input->block) done.socket += DocMutator::Beneath;
      break;
    }
    case BlockEdit::Lock:
      // Any text that isn't empty locks; the empty one unlocks.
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
