/*
 * Draws the shape that dragged blocks would take at a snap target. Show copies the outline of the
 * first dragged block, moves the ghost to the target and repaints; statements get a fill and a
 * stroke, values just a halo in the accent colour.
 */
#include "app/blocks/workspace/canvas/SnapGhost.h"

#include "app/blocks/workspace/look/CobbleTheme.h"

using T = CobbleTheme;

SnapGhost& SnapGhost::Build(Node& page) {
  Node& node = page.AddHiddenChild("SnapGhost");
  node.Add<Box>().SetAnchors({0, 1}).SetPivot({0, 1});
  node.Add<Canvas>();
  return node.Add<SnapGhost>([](SnapGhost& ghost) { ghost.pointerTarget = false; });
}

void SnapGhost::Show(const SnapTarget& target, const BlockStack& dragged) {
  const BlockView& head = *dragged.blocks.front();
  BlockOutline outline = head.outline();
  Vector2 size = head.size;
  // In an input the ghost takes the size and shape of the input, not those of the dragged block.
  if (target.kind == SnapTarget::IntoInput) {
    size = target.input->area.size();
    outline.kind =
        target.input->parameter->type == ParameterType::Bool ? BlockOutline::Boolean : BlockOutline::Reporter;
  }
  outline.area = {0, -size.y, size.x, size.y};
  outline_ = outline;
  box().SetAnchoredPosition(target.corner).SetSize(size);
  node().SetActive(true);
  // Makes it the last child again, after stacks added since.
  node().SetIndex(static_cast<int>(node().parent()->children().size()) - 1);
  Repaint();
}

void SnapGhost::Paint(Brush& brush) {
  bool value = outline_.kind != BlockOutline::Statement;
  if (!value) CobbleShapes::Paint(brush, outline_, CobbleShapes::Fill, T::GhostFill);
  CobbleShapes::Paint(brush, outline_, value ? CobbleShapes::Halo : CobbleShapes::Stroke,
                      value ? T::Accent() : T::GhostStroke);
}
