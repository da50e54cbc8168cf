#include "app/interface/panels/ComesIntoSight.h"

#include "engine/interface/canvas/Layout.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Creator {

void ComesIntoSight::Begin() {
  constexpr int UntilItScrolls = 4;  // a window on a phone begins to only when it has become too high
  wait_ = UntilItScrolls;
  Wake();
}

void ComesIntoSight::OnLateFrame() {
  if (wait_ > 0 && --wait_ > 0) return;
  Rest();
  auto* view = node().Above<ScrollView>();
  if (!view || !view->vertical) return;
  Layout::Update();
  constexpr float Title = 44;  // what was pressed stays in sight
  view->Show(*node().Get<Box>(), Title);
}

}  // namespace Quelt::Creator
