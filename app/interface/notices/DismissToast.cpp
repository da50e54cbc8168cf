/*
 * Finds the toasts below the node named QueltToasts and dismisses each whose message equals the
 * given words; without that node, nothing happens.
 */
#include "app/interface/notices/DismissToast.h"

#include "app/interface/notices/QueltToasts.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

void DismissToast(std::string_view message) {
  const Node* toasts = Scenes::Find("QueltToasts");
  if (!toasts) return;
  for (QueltToastItem* toast : toasts->AllBelow<QueltToastItem>()) {
    if (toast->message == message) toast->Dismiss();
  }
}

}  // namespace Quelt::UI
