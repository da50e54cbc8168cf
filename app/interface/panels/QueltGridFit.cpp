#include "app/interface/panels/QueltGridFit.h"

namespace Quelt::Creator {

void QueltGridFit::OnLateFrame() {
  auto* grid = node().Get<GridLayout>();
  auto* size = node().Get<LayoutSize>();
  if (!grid || !grid->enabled() || !size || size->height().preferred <= 0) return;
  const float needs = grid->Wants(1).preferred;
  if (needs > size->height().preferred + 0.5f) size->SetMinHeight(needs).SetPreferredHeight(needs);
}

}  // namespace Quelt::Creator
