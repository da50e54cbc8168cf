/*
 * Passes clicks on two kinds of button on: one chooses the panel of windows in every live tab bar
 * and then shows the form for a new space, the other calls the nearest TPElement above it.
 */
#include "app/making/portal/QueltOpenCreate.h"

#include "app/home/lists/QueltPanelTabs.h"
#include "app/making/portal/MyTpLister.h"
#include "app/making/portal/TPAllInterfacesManager.h"

namespace Quelt::UI {

void QueltOpenCreate::OnEnable() { node().Get<Button>()->clicked.Listen(this, &QueltOpenCreate::Go); }

void QueltOpenCreate::Go() {
  // Without a manager to lead to, the click does nothing.
  if (!windows) return;
  for (QueltPanelTabs* tabs : std::vector<QueltPanelTabs*>(*QueltPanelTabs::Live))
    tabs->Choose(tabs->PanelFor(&windows->node()));
  windows->ShowCreateTPInterface();
}

void QueltOpenInAllSpaces::OnEnable() { node().Get<Button>()->clicked.Listen(this, &QueltOpenInAllSpaces::Open); }

void QueltOpenInAllSpaces::Open() {
  if (auto* card = node().Above<TPElement>()) card->OnClickScenes();
}

}  // namespace Quelt::UI
