/*
 * Connects the script pages with the rest of the program at its start. It registers the blocks
 * that run, stop and await pages, the list of page names for dropdowns and the entry for unsaved
 * scripts. It also sets up what has to be ready before the first scene, and from then on each
 * loaded scene is checked for a SceneMaker that needs a PageManager. The page blocks look the
 * manager up when they run, so without one, or with a name that no page has, they do nothing.
 */
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PageStateLoader.h"
#include "app/blocks/pages/PageSubscriptionRegistry.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/network/UnsavedWork.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "engine/scene/Program.h"
#include "engine/scene/Waits.h"

namespace {

std::vector<std::string> PageNames() {
  std::vector<std::string> names;
  // The dropdown may ask while no scene with pages is open; it then gets an empty list.
  if (!PageManager::Instance) return names;
  for (const Own<PageData>& page : PageManager::Instance->Pages()) names.push_back(page->Name);
  return names;
}

// ---- the blocks that start and stop pages

PageData* Find(const Choice& name) {
  return PageManager::Instance && !name.empty() ? PageManager::Instance->GetPageByName(name) : nullptr;
}

void RunPage(ScriptRun, Choice page) {
  if (PageData* found = Find(page)) PageManager::Instance->ExecutePage(*found);
}

void StopPage(ScriptRun, Choice page) {
  if (PageData* found = Find(page)) PageManager::Instance->StopPage(*found);
}

void RestartPage(ScriptRun, Choice page) {
  PageData* found = Find(page);
  if (!found) return;
  // A running page is stopped first, so that it starts anew; one that isn't running is just
  // started.
  if (found->IsExecuting) PageManager::Instance->StopPage(*found);
  PageManager::Instance->ExecutePage(*found);
}

Task<> WaitUntilPageStops(ScriptRun run, Choice page) {
  // The page is looked up once, so renaming it during the wait makes no difference. A page that
  // isn't found or isn't running ends the wait at once. Otherwise its state is checked about every
  // 0.05 seconds, and run.Token goes along with each pause.
  Own<PageData> found(Find(page));
  while (found && found->IsExecuting) co_await Seconds(0.05f, run.Token);
}

void RunAllPages(ScriptRun) {
  if (PageManager::Instance) PageManager::Instance->ExecuteAll();
}

void StopAllPages(ScriptRun) {
  if (PageManager::Instance) PageManager::Instance->StopAll();
}

void RegisterPageBlocks() {
  // The names in the braces are those of the block's arguments, one for each parameter after
  // ScriptRun.
  BlockCommandRegistry::Register("pages_run_page", {"page"}, &RunPage);
  BlockCommandRegistry::Register("pages_stop_page", {"page"}, &StopPage);
  BlockCommandRegistry::Register("pages_restart_page", {"page"}, &RestartPage);
  BlockCommandRegistry::Register("pages_wait_until_stops", {"page"}, &WaitUntilPageStops);
  BlockCommandRegistry::Register("pages_run_all", {}, &RunAllPages);
  BlockCommandRegistry::Register("pages_stop_all", {}, &StopAllPages);
}

// Runs for each scene that is loaded; one without a SceneMaker gets no PageManager from here.
void WatchWorlds(Scene&, SceneMode) {
  if (SceneMaker::Instance) SceneMaker::Instance->node().Need<PageManager>();
}

}  // namespace

void StartBlocksPages(Start& start) {
  start.Loaded([] { DynamicDropdownRegistry::Register(PageManager::PagesList, {.options = &PageNames}); });
  start.Loaded(RegisterPageBlocks);
  start.Loaded([] {
    UnsavedWork::Add({.name = "scripts",
                      .count = &AutoSaveManager::CountUnsaved,
                      .isSaving = &AutoSaveManager::SavingBeforeLeaving,
                      .save = &AutoSaveManager::SaveAll,
                      .letGo = &AutoSaveManager::LetGo});
  });
  start.BeforeFirstScene(PageSubscriptionRegistry::Begin);
  // The film with which a room begins comes before the choice of a role.
  start.BeforeFirstScene([] { ScreenTurns::Held->Add(&PageStateLoader::AwaitsFirstScripts); });
  // Listening has to begin before the first scene, or that one would be loaded without a call to
  // WatchWorlds.
  start.BeforeFirstScene([] { Scenes::loaded().Listen(Action<Scene&, SceneMode>(&WatchWorlds)); });
}
