/*
 * Shows one menu of the home screen by turning the other panels off first, and locks them all or
 * reloads a list on request.
 */
#include "app/home/lists/HomeUIDisabler.h"

#include "app/home/lists/spaces/TPSLoader.h"

void HomeUIDisabler::OnCreate() {
  if (!Instance.Get()) Instance = this;
}

void HomeUIDisabler::Show(Menu menu) {
  Group* wanted = cgl[menu].Get();
  for (const auto& group : cgl) {
    // Compares groups, not indices: learning and training mode may share one, which must not be
    // turned off for either.
    if (group && group.Get() != wanted) group->node().SetActive(false);
  }
  for (const auto& group : others) group->node().SetActive(false);
  if (wanted) wanted->node().SetActive(true);
}

void HomeUIDisabler::Unlock(bool usable) {
  for (const auto& group : cgl) {
    if (group) group->SetInteractable(usable);
  }
  for (const auto& group : others) group->SetInteractable(usable);
}

void HomeUIDisabler::ReloadTpFromApi(TPSLoader* list) {
  if (list && list->loadedOnce) list->ReloadScenesFromAPI();
}
