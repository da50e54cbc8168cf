#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/canvas/BelongsTo.h"

namespace Quelt::Creator {

// A row for a small button that stands alone among labelled fields. It begins where they do, and the button is as wide
// as its words. Two buttons share the whole width of their page instead.
inline Box& AmongFields(Node& page, float labelWidth) {
  constexpr float Between = 12;  // of a label and its field
  Box& row = CreatorUI::Row(page, "AmongFields", 0);
  row.node().Get<RowLayout>()->SetPadding({labelWidth + Between, 0, 0, 0});
  return row;
}

// The same, for a hint about the field above it.
inline Label& HintBelow(Node& page, float labelWidth, std::string_view key, const QueltLoc::Arguments& arguments = {}) {
  Box& row = AmongFields(page, labelWidth);
  row.node().Add<BelongsTo>();
  return CreatorUI::Hint(row, key, arguments);
}

// The same, for a button that belongs to the field above it.
inline Box& BelowField(const Node& labelled) {
  return AmongFields(*labelled.parent(), labelled.children().front()->Get<LayoutSize>()->width().preferred);
}

}  // namespace Quelt::Creator
