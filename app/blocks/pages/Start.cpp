#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/pages/PageManager.h"
#include "app/space/elements/SceneMaker.h"
#include "engine/scene/Program.h"

namespace {

std::vector<std::string> PageNames() {
  std::vector<std::string> names;
  if (!PageManager::Instance) return names;
  for (const Own<PageData>& page : PageManager::Instance->Pages()) names.push_back(page->Name);
  return names;
}

void WatchWorlds(Scene&, SceneMode) {
  if (SceneMaker::Instance) SceneMaker::Instance->node().Need<PageManager>();
}

}  // namespace

void StartBlocksPages(Start& start) {
  start.Loaded([] { DynamicDropdownRegistry::Register("pages", {.options = &PageNames}); });
  start.BeforeFirstScene([] { Scenes::loaded().Listen(Action<Scene&, SceneMode>(&WatchWorlds)); });
}
