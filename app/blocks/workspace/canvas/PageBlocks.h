#pragma once
#include <span>
#include <unordered_map>

#include "app/blocks/workspace/canvas/BlockEdit.h"
#include "app/blocks/workspace/canvas/BlockStack.h"
#include "base/Event.h"

class ZoomBoard;

// The blocks of the page and where each of them stands.
class PageBlocks : public Component {
 public:
  std::span<const Ref<BlockStack>> stacks() const { return stacks_; }
  BlockView* Find(std::string_view guid) const;
  BlockView::Chain Between(std::string_view first, std::string_view last) const;  // those below one another
  size_t Count() const;
  BlockSpot SpotOf(const BlockView& block) const;
  Vector2 PlaceOf(const BlockView& block) const;  // its upper left corner on the page
  // As others have to do it to have the same page: what is moved takes along all that hangs below it.
  Event<const BlockEdit&> edited;

 protected:
  friend class BlockDrag;
  BlockStack& AddStack(BlockView::Chain blocks, Vector2 at);
  BlockView::Chain* ChainOf(const BlockView& block) const;  // none for one in an input
  // Takes the blocks out of where they stand; a stack that is left empty goes.
  BlockView::Chain Take(BlockView& first, BlockView& last, bool keepStack = false);
  void Put(BlockView::Chain blocks, const BlockSpot& spot);
  std::optional<BlockEdit> Apply(const BlockEdit& edit, bool tells = true);  // answers what takes it back

  std::vector<Ref<BlockStack>> stacks_;
  std::unordered_map<std::string, Ref<BlockView>> known_;
  Ref<ZoomBoard> board_;  // on which they lie

 private:
  void Know(const BlockView::Chain& blocks);
  void TellPlace(const BlockView& block);
};
