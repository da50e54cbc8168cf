/*
 * Two blocks that put variables back, those of the page or those of the scene, both by way of
 * VariableNews::Reset.
 */
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/events/Events.h"

namespace {

void ResetPage(ScriptRun run) {
  // A page without its own table uses the shared one; the context itself must be there.
  VariablesManager& page = run.Context->PageVariables ? *run.Context->PageVariables : VariablesManager::Instance();
  VariableNews::Reset(page, run.Context->PageId());
}

void ResetScene(ScriptRun) {
  VariableNews::Reset(SceneVariablesManager::Instance(), std::string(ReservedPageIds::SceneScope));
}

}  // namespace

void RegisterVariables() {
  BlockCommandRegistry::Register("variables_reset_all_variables", {}, &ResetPage);
  BlockCommandRegistry::Register("variables_reset_all_scene_variables", {}, &ResetScene);
}
