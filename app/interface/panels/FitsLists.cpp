/*
 * Limits a window that is filled with lists to the height at which they needn't scroll. `Most` is
 * asked in each frame but measures at most every tenth of a second, and keeps the largest height
 * until the canvas goes off or the component is disabled. Unlike `FitsContent`, it hands out a new
 * height at once, without gliding.
 */
#include "app/interface/panels/FitsLists.h"

#include "app/interface/panels/CreatorModal.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

void FitsLists::On(CreatorModal& modal) {
  if (UI::QueltPhoneSize::IsPhone()) return;  // nothing is too large there
  modal.card->node().Add<FitsLists>([&](FitsLists& made) { made.body_ = modal.body; });
}

float FitsLists::Most() {
  constexpr float Any = 1e6f;
  constexpr double Every = 0.1;  // seconds
  if (!enabled() || !body_) return Any;
  const Canvas* screen = Canvas::Of(node());
  if (!screen || !screen->enabled()) {
    needed_ = 0;
    nextLook_ = 0;
  } else if (Clock::RealTime() >= nextLook_) {
    nextLook_ = Clock::RealTime() + Every;
    needed_ = std::max(needed_, Needed());
  }
  // Nothing has been measured yet while this is 0, so the window isn't limited.
  return needed_ > 0 ? needed_ : Any;
}

float FitsLists::Needed() const {
  constexpr float Air = 8, Least = 280;
  Layout::Update();
  const float body = body_->height();
  float inside = Layout::Preferred(*body_, 1);
  for (const ScrollView* list : body_->node().AllBelow<ScrollView>()) {
    const ScrollView* around = list->node().parent()->Above<ScrollView>();
    if (!list->vertical || !list->node().shown() || (around && around->vertical)) continue;
    // Adds what the list hides: a body of 400 whose list shows 300 of 500 needs 600. With room to
    // spare the difference is negative, and the preferred height may win.
    inside = std::max(inside, body + list->content()->height() - list->viewport()->height());
  }
  return std::max(node().Get<Box>()->height() - body + inside + Air, Least);
}

}  // namespace Quelt::Creator
