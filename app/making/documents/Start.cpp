/*
 * Ties the documents code into program start: usage tracking is set up before the first scene, the
 * library after it. Rooms also get a component that reports the scene's library use when a page is
 * saved, besides the report after a scene save.
 */
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "app/making/documents/QueltElementUses.h"
#include "app/making/documents/QueltFlowUses.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/documents/QueltLibraryUsage.h"
#include "app/making/saving/SceneSaver.h"
#include "app/room/WorldScene.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Creator;

namespace {

// What a scene uses changes with its scripts too, and those are saved by themselves.
class ScriptsSaved final : public Component {
 public:
  void OnStart() override {
    // Looked up once: without an AutoSaveManager at this moment, this component listens to nothing
    // and reports nothing.
    if (AutoSaveManager::Instance) AutoSaveManager::Instance->OnPageSaved.Listen(this, &ScriptsSaved::Tell);
  }

 private:
  void Tell(const std::string&, int64_t) { QueltLibraryUsage::ReportScene(); }
};

}  // namespace

void StartMakingDocuments(Start& start) {
  start.BeforeFirstScene(&QueltElementUses::Boot);
  start.BeforeFirstScene(&QueltFlowUses::Boot);
  start.BeforeFirstScene(&QueltLibraryUsage::Boot);
  start.BeforeFirstScene([] { SceneSaver::SceneSaved->Listen(Action<>(&WorkspaceEditSync::SaveForPeopleWhoAreGone)); });
  start.AfterFirstScene(&QueltLibrary::Boot);
  start.Loaded([] { AddToRooms([](Scene& scene) { scene.Add("ScriptsSaved").Add<ScriptsSaved>(); }); });
}
