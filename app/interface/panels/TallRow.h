#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// A row whose field has several lines: its name stands beside the first one.
inline Box& TallRow(Node& parent, std::string_view key, float labelWidth = 170) {
  constexpr float FirstLine = 40;
  Box& row = CreatorUI::LabelledRow(parent, key, labelWidth);
  row.node().Get<RowLayout>()->SetAlign(Align::UpperLeft);
  UI::QueltUIFactory::Size(*row.node().Child("Label"), labelWidth, FirstLine);
  return row;
}

}  // namespace Quelt::Creator
