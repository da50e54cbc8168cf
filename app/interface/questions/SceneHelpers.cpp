/*
 * Fits the cells of a grid to its box, and gives a canvas the camera and layer for drawing it.
 */
#include "app/interface/questions/SceneHelpers.h"

#include <cmath>

namespace {

void PutOn(Node& node, uint8_t layer) {
  node.layer = layer;
  for (Node* child : node.children()) PutOn(*child, layer);
}

}  // namespace

void ResponsiveGridLayout::AdjustCellSize() {
  auto* grid = node().Get<GridLayout>();
  Box* box = node().Get<Box>();
  if (!grid || !box) return;
  auto across = static_cast<float>(std::max(columns, 1)), count = static_cast<float>(node().children().size());
  // A row that is not full counts as well: 5 children in 2 columns make 3 rows. Without children
  // the height of the cells stays as it was.
  float rows = std::ceil(count / across);
  Vector2 cell = grid->cell(), gap = grid->spacing();
  cell.x = std::max((box->width() - gap.x * (across - 1) - grid->padding().Along(0)) / across, 0.0f);
  if (rows > 0) cell.y = std::max((box->height() - gap.y * (rows - 1) - grid->padding().Along(1)) / rows, 0.0f);
  grid->SetCell(cell);
}

void UiCameraSetter::OnStart() {
  if (!canvas) return;
  if (auto* getter = UiCameraGetter::Instance.Get()) canvas->SetCamera(getter->myCamera.Get());
  PutOn(canvas->node(), Layer);
  // From here on the canvas doesn't go away with this node, so OnDestroy has to destroy it.
  canvas->node().SetParent(nullptr);
}

void UiCameraSetter::OnFrame() {
  if (canvas) canvas->node().SetLocalScale(One);
}

void UiCameraSetter::OnDestroy() {
  if (canvas) Destroy(canvas->node());
}
