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
  if (grid) FitWidth(*grid);
  if (!grid || !grid->enabled() || !size || size->height().preferred <= 0) return;
  const float needs = grid->Wants(1).preferred;
  if (needs > size->height().preferred + 0.5f) size->SetMinHeight(needs).SetPreferredHeight(needs);
}

void QueltGridFit::FitWidth(GridLayout& grid) {
  constexpr float Fine = 16;  // parts of a unit: the last column ends where the grid does, and none is too many
  const float gap = grid.spacing().x, width = node().Get<Box>()->width() - grid.padding().Along(0) + gap;
  const float fitting = std::max(std::floor((width + 0.01f) / ((least > 0 ? least : grid.cell().x) + gap)), 1.0f);
  const int usual = *columns_ ? *columns_ : static_cast<int>(fitting);
  const bool isFixed = grid.ColumnCount() != usual;  // by whom it belongs to
  const float columns = isFixed ? fitting : Columns(fitting);
  if (least > 0) grid.SetCell({std::max(std::floor((width / columns - gap) * Fine) / Fine, least), grid.cell().y});
  if (!isFixed) grid.SetColumns(*columns_ = columns < fitting ? static_cast<int>(columns) : 0);
}

float QueltGridFit::Columns(float fitting) const {
  const auto cells = static_cast<float>(std::ranges::count_if(node().children(), &Node::active));
  const bool leavesLoner = cells == fitting + 1;
  if (cells <= fitting || rows == Rows::Full || (rows == Rows::NoLoner && !leavesLoner)) return fitting;
  return std::ceil(cells / std::ceil(cells / fitting));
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
