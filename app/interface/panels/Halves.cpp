/*
 * Widens the card of a window to its screen and splits a form into two columns where that leaves
 * enough width. `Halves::In` looks for a `WholeWidth` above the parent; without one, or on a card
 * that stays too narrow, both halves are the parent itself, so callers can fill them in the same
 * way.
 */
#include "app/interface/panels/Halves.h"

#include "app/interface/panels/CreatorUI.h"
#include "app/interface/widgets/QueltLayoutFits.h"

namespace Quelt::Creator {

void WholeWidth::OnLateFrame() {
  const ::Canvas& screen = ::Canvas::Of(node())->Root();
  const auto* fit = node().Get<UI::QueltFitOnScreen>();  // none on those that fill the screen themselves
  if (!fit || screen.kind() == ::Canvas::Kind::World) return;
  Box& card = *node().Get<Box>();
  const float width = screen.node().Get<Box>()->width() - 2 * fit->margin;
  // It only ever widens: a card that is already wider keeps its size.
  if (card.width() < width) card.SetSize(0, width);
}

Halves Halves::In(Node& parent) {
  auto* card = parent.Above<WholeWidth>();
  if (!card) return {parent, parent};
  card->SetEnabled(true);
  // Run by hand, because the width is tested just below and the next late frame would come too
  // late for that.
  card->OnLateFrame();
  constexpr float Between = 28, Least = 1150;  // the largest letters need the whole width
  if (card->node().Get<Box>()->width() < Least) return {parent, parent};
  const auto* lines = parent.Get<ColumnLayout>();
  Box& row = CreatorUI::Row(parent, "Halves", Between, -1, Align::UpperLeft);
  const auto half = [&](const char* name) -> Node& {
    Box& column = CreatorUI::Column(row, name, lines ? lines->spacing() : 14);
    UI::QueltUIFactory::Size(column, 10, -1, 1);  // both are as wide, whatever they hold
    return column.node();
  };
  Node& first = half("First");
  return {first, half("Second")};
}

}  // namespace Quelt::Creator
