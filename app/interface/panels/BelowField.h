#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// A row under a labelled one, which begins where the field of that does.
inline Box& BelowField(const Node& labelled) {
  const float label = labelled.children().front()->Get<LayoutSize>()->width().preferred;
  Box& row = CreatorUI::Row(*labelled.parent(), "Below", 0);
  row.node().Get<RowLayout>()->SetPadding({label + labelled.Get<RowLayout>()->spacing(), 0, 0, 0});
  return row;
}

}  // namespace Quelt::Creator
