#pragma once
#include "app/blocks/workspace/canvas/PageBlocks.h"
#include "app/interface/panels/ZoomBoard.h"
#include "base/Only.h"

class BlockDrag;

// The page that is open in the editor: its blocks on a surface that can be moved and zoomed. What people do to them
// goes through it, can be undone, and is told to whoever listens.
class Workspace final : public PageBlocks, public ClickHandler {
 public:
  static inline Only<Workspace> Instance;
  // `over` lies above everything else: what is dragged is shown there.
  static Workspace& Build(Node& parent, Box& over);
  ZoomBoard& board() const { return *board_; }
  BlockDrag& drag() const { return *drag_; }
  bool dragging() const;
  Event<> changed;            // something else is seen: blocks, the selection or the view
  Event<> shown;              // all of the page is here
  Event<BlockView*> pointed;  // the mouse is over another block, or none

  // ---- the page
  void Show(const UnifiedPageDocument& page);  // a large one over several frames
  bool Ready() const { return waiting_.empty(); }
  // Others have changed these blocks: the scripts that they are in are shown as the page has them now.
  void Renew(const UnifiedPageDocument& page, const std::vector<std::string>& blocks);
  void Write(UnifiedPageDocument& page) const;                // its scripts
  UnifiedBlock Copy(const BlockView& block) const;            // with those below it, to be put elsewhere
  static void ForgetGuids(UnifiedBlock& block);               // with all in it: a copy is another one
  void ShowRunning(const std::vector<std::string>& scripts);  // lights up those that begin with these blocks
  size_t HeldBack() const { return heldBack_.size(); }        // scripts that can't be shown here; they stay in the page

  // ---- what people do
  static bool MayEdit();  // asked before each change: nothing holds the page (PageHold.h), and it is ours from now on
  void Do(const std::vector<BlockEdit>& edits);
  void SetValue(BlockView& block, BlockSlot& input, const std::string& value);
  void Delete(BlockView& block);  // with those below it
  void DeleteAll();
  void FillEmptyChoices();  // those that had nothing to choose from, with what there is now
  UndoRedoManager::Step Carry(const std::vector<BlockEdit>& edits);  // answers what takes them back
  BlockView* selected() const { return selected_ && selected_->stack ? selected_.Get() : nullptr; }
  void Select(BlockView* block);

  void OnFrame() override;
  void OnDestroy() override;
  void OnPointerClick(PointerEvent& event) override;

 private:
  void BuildSome();
  Rect Bounds() const;  // of all blocks, on the page
  ZoomBoard::Widths Widths() const;
  void HearOptions(const std::string&);
  void HearThings() { HearOptions(""); }
  void HearRenamed(const std::string& list, const std::string& from, const std::string& to);
  std::vector<BlockEdit> Choices();  // for those that were empty, as far as there is something to choose now

  std::vector<UnifiedBlock> waiting_;   // scripts that aren't shown yet, the last one first
  std::vector<UnifiedBlock> heldBack_;  // scripts with blocks that nobody here knows
  Ref<BlockView> selected_;
  Ref<BlockDrag> drag_;
};
