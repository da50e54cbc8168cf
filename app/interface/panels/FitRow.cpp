#include "app/interface/panels/FitRow.h"

#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// How high the field or the list is that this part of a row holds; 0 for others, and for fields of several lines.
float WrittenHeight(const Node& part) {
  constexpr float Line = 50;
  const auto* field = part.Get<UI::QueltField>();
  if (!field && part.name == "Search") field = part.Below<UI::QueltField>();
  const Node* written = field && field->input ? &field->input->node() : part.Get<DropDown>() ? &part : nullptr;
  const auto* size = written ? written->Get<LayoutSize>() : nullptr;
  const float height = size ? size->height().preferred : 0;
  return height < Line ? std::max(height, 0.0f) : 0;
}

}  // namespace

void FitRow(Node& row) {
  float height = 0;
  if (row.Get<RowLayout>()) {
    for (const Node* part : row.children()) height = std::max(height, WrittenHeight(*part));
  }
  if (height <= 0) return;
  for (Node* part : row.children()) {
    const auto* button = part->Get<UI::QueltButton>();
    if (!button) continue;
    if (button->variant == UI::ButtonVariant::Primary || button->variant == UI::ButtonVariant::Secondary)
      Factory::Size(*part, button->label ? -1 : height, height);
    else if (part->Need<LayoutSize>().height().preferred > height)
      Factory::Size(*part, -1, height);  // its ground shows on tablets, and while it is chosen or pointed at
  }
}

}  // namespace Quelt::Creator
