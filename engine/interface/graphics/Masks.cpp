/*
 * Tells the canvas when a clip or a mask has changed, and says whether a pixel gets through one.
 * Turning one on or off marks the canvas's trees and shades; a move, a padding or a softness marks
 * only the shades.
 */
#include "engine/interface/graphics/Masks.h"

#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/graphics/Graphic.h"

namespace {

void Changed(const Node& node, bool tree) {
  Canvas* canvas = Canvas::Of(node);
  if (!canvas) return;
  if (tree) canvas->MarkTrees();
  canvas->MarkShades();
}

}  // namespace

void ClipBox::SetPadding(const Margins& padding) {
  if (padding == padding_) return;
  padding_ = padding;
  // Treated like a move, so it does nothing while the clip is off; turning it on marks everything
  // anyway.
  OnMoved();
}

void ClipBox::SetSoftness(float units) {
  if (units == softness_) return;
  softness_ = units;
  OnMoved();
}

Rect ClipBox::area() const {
  Rect rect = node().Need<Box>().rect();
  return {rect.x + padding_.left, rect.y + padding_.bottom, std::max(rect.width - padding_.left - padding_.right, 0.0f),
          std::max(rect.height - padding_.bottom - padding_.top, 0.0f)};
}

bool ClipBox::LetsThrough(Vector2 pixel, const View* view) const {
  auto point = node().Need<Box>().PointAt(pixel, view);
  // A pixel for which the box has no point counts as outside.
  return point && area().Contains(*point);
}

bool ShapeMask::LetsThrough(Vector2 pixel, const View* view) const { return node().Need<Box>().Contains(pixel, view); }

void ClipBox::OnEnable() { Changed(node(), true); }
void ClipBox::OnDisable() { Changed(node(), true); }
void ClipBox::OnMoved() {
  if (ActiveAndEnabled()) Changed(node(), false);
}

void ShapeMask::SetShowsGraphic(bool shows) {
  if (shows == showsGraphic_) return;
  showsGraphic_ = shows;
  if (Graphic* graphic = node().Get<Graphic>()) graphic->Repaint();
}

void ShapeMask::OnEnable() {
  Changed(node(), true);
  // The graphic on the same node serves as the mask's shape, so it is painted anew when the mask
  // comes or goes.
  if (Graphic* graphic = node().Get<Graphic>()) graphic->Repaint();
}
void ShapeMask::OnDisable() {
  Changed(node(), true);
  if (Graphic* graphic = node().Get<Graphic>()) graphic->Repaint();
}
void ShapeMask::OnMoved() {
  if (ActiveAndEnabled()) Changed(node(), false);
}
