#include "app/interface/panels/CalmFields.h"

#include "app/interface/focus/QueltField.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::Creator {

void CalmFields(Node& row) {
  for (UI::QueltField* field : row.AllBelow<UI::QueltField>()) field->ShowEdgeOnlyInUse();
  if (DeviceManager::IsMobile()) return;  // nothing points there
  for (DropDown* list : row.AllBelow<DropDown>()) {
    auto* press = list->node().Get<UI::QueltRowPress>();
    if (!press || !press->edge) continue;
    press->restEdge.a = 0;
    press->edge->SetColor(press->restEdge);
    // Without an edge, its arrow ends the row: it stands below the buttons that end others.
    constexpr float FromEnd = 4;
    if (Node* arrow = list->node().Child("ArrowImage"))
      arrow->Get<Box>()->SetAnchoredPosition({-FromEnd, arrow->Get<Box>()->anchoredPosition().y});
  }
}

}  // namespace Quelt::Creator
