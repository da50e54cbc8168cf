#include "app/interface/panels/QueltGridFit.h"

#include "engine/interface/controls/Control.h"

namespace Quelt::Creator {

void QueltGridFit::OnLateFrame() {
  auto* grid = node().Get<GridLayout>();
  auto* size = node().Get<LayoutSize>();
  // Buttons take the whole width of their cells: as wide as their words, they would stand in crooked columns.
  const uint32_t last = node().children().empty() ? 0 : node().children().back()->id();
  if (grid && std::exchange(*last_, last) != last) {
    for (Node* child : node().children()) {
      auto* fitter = child->Get<ContentFitter>();
      if (fitter && child->Get<Button>()) fitter->SetWidth(ContentFitter::Free);
    }
    grid->Mark();
  }
  if (grid && least > 0) {
    const float width = node().Get<Box>()->width() - grid->padding().Along(0) + grid->spacing().x;
    const float columns = std::max(std::floor((width + 0.01f) / (least + grid->spacing().x)), 1.0f);
    constexpr float Fine = 16;  // parts of a unit: the last column ends where the grid does, and none is too many
    const float cell = std::floor((width / columns - grid->spacing().x) * Fine) / Fine;
    grid->SetCell({std::max(cell, least), grid->cell().y});
  }
  if (!grid || !grid->enabled() || !size || size->height().preferred <= 0) return;
  const float needs = grid->Wants(1).preferred;
  if (needs > size->height().preferred + 0.5f) size->SetMinHeight(needs).SetPreferredHeight(needs);
}

}  // namespace Quelt::Creator
