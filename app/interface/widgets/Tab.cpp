/*
 * Switches a strip of tabs so that choosing one first turns off the whole strip. OnStart must hand
 * the strip to its tabs before it chooses the first.
 */
#include "app/interface/widgets/Tab.h"

void Tab::Show(bool active) {
  isAcitve = active;
  if (tabContainer) tabContainer->SetActive(active);
  if (TabImage) TabImage->SetColor(active ? Color{1, 1, 1, 1} : InactiveColor);
  shown();
}

void Tab::setTabActive(bool active) {
  // This reaches the chosen tab as well, so its shown event is raised twice.
  if (tabui_) tabui_->disableTabs();
  Show(active);
}

void Tab::disableMe() { Show(false); }

void TabsUI::disableTabs() {
  for (const Ref<Tab>& tab : tabs) {
    if (tab) tab->disableMe();
  }
}

void TabsUI::OnStart() {
  for (const Ref<Tab>& tab : tabs) {
    if (tab) tab->initTab(this);
  }
  if (!tabs.empty() && tabs.front()) tabs.front()->setTabActive(true);
  onStart();
}

void Quelt::UI::QueltTabMark::OnLateFrame() {
  if (!tab || !skin) return;
  tab->shown.Listen(this, &QueltTabMark::Wake);
  Rest();
  skin->SetSelected(tab->isAcitve);
}
