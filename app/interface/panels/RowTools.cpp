#include "app/interface/panels/RowTools.h"

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltButton.h"

namespace Quelt::Creator {

void RowTools::Behind(Node& before, Node& card) {
  if (!DeviceManager::IsDesktop()) return;
  RowTools& tools = card.Add<RowTools>();
  for (Node* node : before.parent()->children()) {
    const auto* button = node->Get<UI::QueltButton>();
    if (node->index() > before.index() && button && !button->selected()) tools.tools_.emplace_back(node->Need<Group>());
  }
  for (const Ref<Group>& tool : tools.tools_) tool->SetAlpha(0);
}

void RowTools::Show(bool shown) {
  for (const Ref<Group>& tool : tools_) {
    if (!tool) continue;
    Tween::StopAll(*tool);
    if (UI::QueltMotion::Reduced())
      tool->SetAlpha(shown);
    else
      Tween::FadeTo(*tool, shown, UI::QueltMotion::Fast()).InRealTime();
  }
}

}  // namespace Quelt::Creator
