#include "app/interface/panels/QueltGridFit.h"

#include "engine/interface/canvas/Canvas.h"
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
  if (grid) FitFingers(*grid);
  if (grid && least > 0) {
    const float width = node().Get<Box>()->width() - grid->padding().Along(0) + grid->spacing().x;
    const float columns = std::max(std::floor((width + 0.01f) / (least + grid->spacing().x)), 1.0f);
    constexpr float Fine = 16;  // parts of a unit: the last column ends where the grid does, and none is too many
    const float cell = std::floor((width / columns - grid->spacing().x) * Fine) / Fine;
    grid->SetCell({std::max(cell, least), grid->cell().y});
  }
  if (grid && even) {
    const float wide = grid->cell().x + grid->spacing().x, count = static_cast<float>(node().children().size());
    const float width = node().Get<Box>()->width() - grid->padding().Along(0) + grid->spacing().x;
    const float rows = std::ceil(count / std::max(std::floor((width + 0.01f) / wide), 1.0f));
    grid->SetColumns(static_cast<int>(std::ceil(count / std::max(rows, 1.0f))));
  }
  if (!grid || !grid->enabled() || !size || size->height().preferred <= 0) return;
  const float needs = grid->Wants(1).preferred;
  if (needs > size->height().preferred + 0.5f) size->SetMinHeight(needs).SetPreferredHeight(needs);
}

// Cells have a size of their own, so the buttons in them don't grow as those in rows do.
void QueltGridFit::FitFingers(GridLayout& grid) {
  const Canvas* canvas = Canvas::Of(node());
  const float finger = canvas ? canvas->finger() : 0;
  if (finger <= 0 || node().children().empty() || !node().children().front()->Get<Button>()) return;
  const Vector2 cell = grid.cell(), gap = grid.spacing();
  grid.SetCell({std::max(cell.x, finger - gap.x), cell.y > 0 ? std::max(cell.y, finger - gap.y) : 0});
}

}  // namespace Quelt::Creator
