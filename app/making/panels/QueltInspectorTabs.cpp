/*
 * Keeps the pages of the object panel in a list and passes requests on to that panel. Pages may be
 * registered before the panel exists: they wait in the list until Boot makes it and hands them
 * over. Later registrations give it the whole list again. Without a panel, requests do nothing and
 * questions about it get an empty or false answer.
 */
#include "app/making/panels/QueltInspectorTabs.h"

#include "app/interface/focus/EditMode.h"
#include "app/making/panels/ObjectPanel.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {

PerRun<std::vector<Own<InspectorTab>>> registered;

}  // namespace

void QueltInspectorTabs::Register(Own<InspectorTab> tab) {
  // The newcomer goes to the end of the list, not to the place of the one it replaces.
  std::erase_if(*registered, [&](const Own<InspectorTab>& other) { return other->Id() == tab->Id(); });
  registered->push_back(std::move(tab));
  if (ObjectPanel::Instance) ObjectPanel::Instance->TakeTabs(*registered);
}

std::string_view QueltInspectorTabs::TitleKeyOf(std::string_view id) {
  for (const Own<InspectorTab>& tab : *registered) {
    if (tab->Id() == id) return tab->TitleKey();
  }
  return {};
}

// Null outside editing, and also while no session has set `chosen`.
RuntimeMadeObject* QueltInspectorTabs::Selected() { return EditMode::IsOn() && *chosen ? (*chosen)() : nullptr; }

std::string QueltInspectorTabs::Shown() { return ObjectPanel::Instance ? ObjectPanel::Instance->Shown() : ""; }
void QueltInspectorTabs::Open(std::string_view id) {
  if (ObjectPanel::Instance) ObjectPanel::Instance->Open(id);
}
void QueltInspectorTabs::OpenSoon(std::string_view id) {
  if (ObjectPanel::Instance) ObjectPanel::Instance->OpenSoon(id);
}
void QueltInspectorTabs::Rebuild(std::string_view id) {
  if (ObjectPanel::Instance) ObjectPanel::Instance->Rebuild(id);
}
void QueltInspectorTabs::Renew(std::string_view id) {
  if (!ObjectPanel::Instance) return;
  ObjectPanel::Instance->DropPage(id);
  ObjectPanel::Instance->TakeTabs(*registered);
}
bool QueltInspectorTabs::ShowsAll(const InspectorTab& tab) {
  return ObjectPanel::Instance && ObjectPanel::Instance->ShowsAll(tab);
}
void QueltInspectorTabs::KeepPage(const InspectorTab& tab) {
  if (ObjectPanel::Instance) ObjectPanel::Instance->KeepPage(tab);
}

void QueltInspectorTabs::Boot() { ObjectPanel::Make().TakeTabs(*registered); }

}  // namespace Quelt::Creator
