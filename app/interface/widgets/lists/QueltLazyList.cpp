/*
 * Calls its owner for more items whenever little of a list is left below the view, with a pause
 * after each call.
 */
#include "app/interface/widgets/lists/QueltLazyList.h"

#include "engine/scene/Clock.h"

namespace Quelt::UI {

QueltLazyList* QueltLazyList::Drive(ScrollView* list, Action<> more) {
  if (!list) return nullptr;
  auto& lazy = list->node().Need<QueltLazyList>();
  lazy.scroll = Ref<ScrollView>(list);
  lazy.more = std::move(more);
  lazy.settle_ = 0;
  lazy.hasMore = true;
  return &lazy;
}

void QueltLazyList::Ask() {
  settle_ = Clock::RealTime() + Pause;
  more();
}

void QueltLazyList::OnLateFrame() {
  if (!hasMore || !more || !scroll || !scroll->content() || !scroll->viewport() || Clock::RealTime() < settle_) return;
  float view = scroll->viewport()->height(), content = scroll->content()->height();
  // With 2000 of content, a view of 500 and a position of 0.3, 450 are left; that is within 1.1 *
  // 500, so it asks.
  float below = (content - view) * scroll->position().y;
  if (content <= view + 1 || below <= view * lookAhead) Ask();
}

}  // namespace Quelt::UI
