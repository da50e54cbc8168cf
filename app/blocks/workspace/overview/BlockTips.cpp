/*
 * Shows a block's description once the pointer has rested on it for ShowDelay. Point receives the
 * workspace's pointed block, hides the old tip and restarts the wait; OnFrame adds up the time and
 * shows the tip once.
 */
#include "app/blocks/workspace/overview/BlockTips.h"

#include "app/blocks/language/BlockText.h"
#include "app/blocks/workspace/canvas/FieldTyping.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/notices/QueltTooltip.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Clock.h"

using Quelt::UI::QueltTooltipLayer;

void BlockTips::OnCreate() { node().Need<Workspace>().pointed.Listen(this, &BlockTips::Point); }

void BlockTips::Point(BlockView* block) {
  if (std::exchange(showing_, false)) QueltTooltipLayer::Hide();
  block_ = Ref<BlockView>(block);
  waited_ = 0;
  if (block) Wake();
}

void BlockTips::OnFrame() {
  const Mouse* mouse = Mouse::Current();
  // No tips for people who press or type.
  if (!block_ || !block_->stack || !mouse || mouse->Held() || FieldTyping::Active()) Point(nullptr);
  if (!block_) return Rest();
  // While a tip is showing, the time is no longer counted and the tip isn't built again.
  if (showing_ || (waited_ += Clock::RealDelta()) < ShowDelay) return;
  showing_ = true;
  Rect area = block_->area();
  // For a tall block, only the strip at its top is handed over as the tip's place.
  float head = std::min(area.height, CobbleTheme::BlockMinHeight);
  QueltTooltipLayer::Show(BlockText::Description(block_->definition.Get()),
                          block_->stack->Cover({area.x, area.top() - head, area.width, head}));
}
