#pragma once
#include "app/blocks/workspace/canvas/Workspace.h"

// Says what a block of the page does when the mouse rests on it.
class BlockTips final : public Component {
 public:
  static constexpr float ShowDelay = 0.45f;  // seconds
  static void AttachTo(Workspace& workspace) { workspace.node().Add<BlockTips>(); }
  void OnCreate() override;
  void OnFrame() override;

 private:
  void Point(BlockView* block);
  Ref<BlockView> block_;
  float waited_ = 0;
  bool showing_ = false;
};
