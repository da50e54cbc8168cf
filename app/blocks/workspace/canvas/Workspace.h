#pragma once
#include "app/blocks/workspace/canvas/BlockEdit.h"
#include "app/blocks/workspace/canvas/SnapResolver.h"
#include "base/Only.h"
#include "engine/interface/canvas/Events.h"

class SnapGhost;
class Trash;

// The page that is open in the editor: its blocks on a surface that can be moved and zoomed. What people do to them
// goes through it, can be undone, and is told to whoever listens.
class Workspace final : public Component,
                        public DragBeginHandler,
                        public DragHandler,
                        public DragEndHandler,
                        public ScrollHandler,
                        public ClickHandler,
                        public SizeHandler {
 public:
  static inline Only<Workspace> Instance;
  static constexpr float MinZoom = 0.25f, MaxZoom = 2;
  // `over` lies above everything else: what is dragged is shown there.
  static Workspace& Build(Node& parent, Box& over);

  // ---- the page
  void Show(const UnifiedPageDocument& page);  // a large one over several frames
  bool Ready() const { return waiting_.empty(); }
  // Others have changed these blocks: the scripts that they are in are shown as the page has them now.
  void Renew(const UnifiedPageDocument& page, const std::vector<std::string>& blocks);
  void Write(UnifiedPageDocument& page) const;      // its scripts
  UnifiedBlock Copy(const BlockView& block) const;  // with those below it, to be put elsewhere
  static void ForgetGuids(UnifiedBlock& block);     // with all in it: a copy is another one
  BlockView* Find(std::string_view guid) const;
  BlockView::Chain Between(std::string_view first, std::string_view last) const;  // those below one another
  std::span<const Ref<BlockStack>> stacks() const { return stacks_; }
  size_t Count() const;                                 // of blocks
  size_t HeldBack() const { return heldBack_.size(); }  // scripts that can't be shown here; they stay in the page

  // ---- what people do
  static bool MayEdit();  // asked before each change: nothing holds the page (PageHold.h), and it is ours from now on
  void Do(const std::vector<BlockEdit>& edits);
  void SetValue(BlockView& block, BlockSlot& input, const std::string& value);
  void Delete(BlockView& block);  // with those below it
  void DeleteAll();
  UndoRedoManager::Step Carry(const std::vector<BlockEdit>& edits);  // answers what takes them back
  // As others have to do it to have the same page: what is moved takes along all that hangs below it.
  Event<const BlockEdit&> edited;
  Event<> changed;            // something else is seen: blocks, the selection or the view
  Event<> shown;              // all of the page is here
  Event<BlockView*> pointed;  // the mouse is over another block, or none

  BlockView* selected() const { return selected_ && selected_->stack ? selected_.Get() : nullptr; }
  void Select(BlockView* block);
  BlockSpot SpotOf(const BlockView& block) const;
  Vector2 PlaceOf(const BlockView& block) const;        // its upper left corner on the page
  std::optional<Vector2> PlaceAt(Vector2 pixel) const;  // none beside the page

  // ---- dragging: blocks of the page with what hangs below them, or new ones from the palette
  void Lift(BlockView& block, PointerEvent& event);
  void LiftNew(const Own<BlockView>& block, Vector3 corner, PointerEvent& event);
  void Follow(PointerEvent& event);
  void Drop(PointerEvent& event);
  bool dragging() const { return bool(dragged_); }

  // ---- the view
  float zoom() const { return zoom_; }
  void ZoomTo(float zoom, Vector2 pixel);   // what is seen there stays there
  void ZoomBy(float factor);                // around the middle
  void Fit();                               // all of the page, or its beginning
  void Pan(Vector2 units);                  // of the canvas
  void Glide(float factor, Vector2 pixel);  // zooms smoothly
  Rect Bounds() const;                      // of all blocks, on the page
  Rect Seen() const;                        // what of the page is in view
  Box& viewport() const { return node().Need<Box>(); }
  Box& content() const { return *content_; }

  void OnFrame() override;
  void OnDestroy() override;
  void OnResized() override { changed(); }
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnPointerScroll(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;

 private:
  friend class StackHands;
  BlockStack& AddStack(BlockView::Chain blocks, Vector2 at);
  void Know(const BlockView::Chain& blocks);
  BlockView::Chain* ChainOf(const BlockView& block) const;
  // Takes the blocks out of where they stand; a stack that is left empty goes.
  BlockView::Chain Take(BlockView& first, BlockView& last, bool keepStack = false);
  void Put(BlockView::Chain blocks, const BlockSpot& spot);
  std::optional<BlockEdit> Apply(const BlockEdit& edit, bool tells = true);  // answers what takes it back
  void TellPlace(const BlockView& block);
  void Start(BlockStack& stack, PointerEvent& event);
  void Land(const SnapTarget& target, BlockView::Chain blocks, Vector2 corner);
  bool MayStand(const BlockView& value, const BlockSpot& spot) const;
  Vector2 OnPage(Vector3 world) const;
  void PanAtEdges();
  void HearOptions(const std::string&);
  void HearThings() { HearOptions(""); }

  std::vector<Ref<BlockStack>> stacks_;
  std::unordered_map<std::string, Ref<BlockView>> known_;
  void BuildSome();
  std::vector<UnifiedBlock> waiting_;   // scripts that aren't shown yet, the last one first
  std::vector<UnifiedBlock> heldBack_;  // scripts with blocks that nobody here knows
  Ref<BlockView> selected_;
  Ref<Box> content_, over_;
  Ref<SnapGhost> ghost_;
  Ref<Trash> trash_;
  float zoom_ = 1, wantedZoom_ = 0;  // 0: it doesn't glide
  Vector2 zoomPixel_;
  struct Finger {
    int id;
    Vector2 at;
  };
  std::vector<Finger> fingers_;  // on the ground

  Ref<BlockStack> dragged_;
  std::optional<BlockSpot> from_;  // none for new ones
  Vector2 grab_;
  bool mayPan_ = false;  // the pointer has been away from the edges
  Ref<PointerEvent> dragEvent_;
  SnapTarget target_;
};
