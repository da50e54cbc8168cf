/*
 * Gives a stack its pointer handling: drags, clicks and hovering arrive here as events and are
 * passed on to the page, while leaving the stack clears the block that was pointed at.
 */
#pragma once
#include "app/blocks/workspace/canvas/BlockStack.h"
#include "engine/interface/canvas/Events.h"

// What a pointer does to the blocks of the page.
class StackHands final : public Component,
                         public DragBeginHandler,
                         public DragHandler,
                         public DragEndHandler,
                         public DragCancelHandler,
                         public ClickHandler,
                         public MoveHandler,
                         public ExitHandler {
 public:
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnDragCancel(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;
  void OnPointerMove(PointerEvent& event) override;
  void OnPointerExit(PointerEvent&) override { Point(nullptr); }

 private:
  // Looked up on the same node, so this component belongs beside a BlockStack.
  BlockStack& stack() const { return node().Need<BlockStack>(); }
  void Point(BlockView* block);
};
