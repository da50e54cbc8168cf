/*
 * Stores a page of scripts for a space and later reads from the running program what those scripts
 * did. Keep writes through the page store, while Count and Copies only look at what is loaded now,
 * so tests poll them while frames run.
 */
#include "tests/support/app/SpaceScripts.h"

#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PageStore.h"
#include "app/blocks/world/ScriptCopies.h"
#include "app/network/NetView.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/support/app/OwnSpace.h"

bool SpaceScripts::Keep(SpaceVisit& space, const std::vector<std::string>& counts, Blocks roots,
                        const std::string& name) {
  UnifiedPageDocument page;
  // Count looks only for the page called Page, so numbers kept under another name aren't found by
  // it.
  page.PageId = page.PageName = name;
  page.SceneId = space.scene["Id"].get<std::string>();
  for (const std::string& count : counts) page.Variables.push_back({count, "int", "0"});
  page.Roots = std::move(roots);
  const auto saving = IPageStore::Current().Save(page.SceneId, page);
  // False both when saving takes too long and when it fails.
  return space.Until([&] { return saving.Done(); }) && saving.Result();
}

int SpaceScripts::Count(const std::string& name) {
  const PageData* page = PageManager::Instance ? PageManager::Instance->GetPage(Page) : nullptr;
  const Variable* variable = page ? page->VariablesManager->GetVariableByKey(name) : nullptr;
  // -1 can't be mistaken for a counter that is here and still at its first 0.
  return variable ? variable->Int() : -1;
}

int SpaceScripts::Copies() {
  return static_cast<int>(std::ranges::count_if(*RuntimeMadeObject::All, [](const RuntimeMadeObject* element) {
    const NetView* view = element->node().Get<NetView>();
    return view && ScriptCopies::IsCopy(view->id());
  }));
}
