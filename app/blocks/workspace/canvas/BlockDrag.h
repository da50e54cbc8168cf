#pragma once
#include "app/blocks/workspace/canvas/BlockEdit.h"
#include "app/blocks/workspace/canvas/SnapResolver.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/interface/canvas/Events.h"

class SnapGhost;
class Trash;
class Workspace;
class ZoomBoard;

// The blocks that a pointer holds: those of the page with what hangs below them, or new ones from the palette.
class BlockDrag final : public Component {
 public:
  // `over` lies above everything else: what is dragged is shown there.
  static BlockDrag& Build(Workspace& page, Box& over);
  static float ShelfSize();  // of blocks that one can take from the list: a share of their full size
  void Lift(BlockView& block, PointerEvent& event);
  void LiftNew(const Own<BlockView>& block, Vector3 corner, PointerEvent& event);
  void Follow(PointerEvent& event);
  void Drop(PointerEvent& event);
  void GoBack(PointerEvent& event);  // as if nothing had been dragged
  void Forget();                     // the page is shown anew, without it
  const Ref<BlockStack>& held() const { return held_; }
  // Of events that aren't always somebody's doing: whether this one is, by what is chosen in it. Then a new block below
  // it may go on speaking of "whoever caused it".
  static inline PerRun<AnyOf<BlockView&>> IsCaused;

  void OnFrame() override;

 private:
  void Start(BlockStack& stack, PointerEvent& event);
  void LetGo();
  BlockStack& Free();  // what was held is held no more
  void PutBack(BlockStack& stack);
  void PanAtEdges();
  void HearGrabbed();
  void Land(const SnapTarget& target, BlockView::Chain blocks, Vector2 corner);
  bool MayStand(const BlockView& value, const BlockSpot& spot) const;
  void Rescale();

  Ref<Workspace> page_;
  Ref<ZoomBoard> board_;
  Ref<Box> over_;
  Ref<SnapGhost> ghost_;
  Ref<Trash> trash_;
  Ref<BlockStack> held_;
  std::optional<BlockSpot> from_;  // none for new ones
  Vector2 grab_;
  bool mayPan_ = false;  // the pointer has been away from the edges
  Ref<PointerEvent> event_;
  SnapTarget target_;
};
