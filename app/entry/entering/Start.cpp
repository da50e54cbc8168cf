/*
 * Hands the program's start what an entry into a space needs: the template of the loading canvas,
 * the scenes, the callbacks between the parts that take part, and the picture on the loading
 * cover. StartEntering gives each step its phase. Templates and scenes are registered on loading,
 * the callbacks are set before the first scene opens, and the picture comes after it, because it
 * is looked up below a cover that must already stand.
 */
#include "app/entry/entering/Start.h"

#include "app/entry/content/PersistentLoadingCamera.h"
#include "app/entry/content/LoadingManager.h"
#include "app/entry/content/QueltEntry.h"
#include "app/entry/entering/LoadingCanvas.h"
#include "app/entry/entering/LoadingTimer.h"
#include "app/entry/entering/QueltBackdrop.h"
#include "app/entry/entering/QueltLoadingCover.h"
#include "app/entry/entering/QueltLoadingHome.h"
#include "app/entry/home/HomeUIDisabler.h"
#include "app/entry/rooms/QueltPhotonAuth.h"
#include "app/entry/rooms/RoomManager.h"
#include "app/entry/rooms/VirtualWorldManager.h"
#include "app/interface/sound/QueltMusic.h"
#include "app/space/room/WorldScene.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"
#include "engine/spaces/FurnishedSpace.h"

using namespace Quelt::UI;

namespace {

void AddTemplates() { Templates::Add(std::string(PersistentLoadingCamera::CanvasTemplate), BuildLoadingCanvas); }

// The worlds that rooms name, two former scenes for the way there, and the ready-made spaces.
void AddScenes() {
  Scenes::Add("GeneralScene", BuildWorldScene);
  Scenes::Add("QueltSpaceGeneralScene", BuildWorldScene);
  for (const char* name : {"LoadingScene", "LoadingScene2"}) Scenes::Add(name, BuildLoadingScene);
  for (const std::string& space : FurnishedSpace::Names()) {
    // The builder keeps its own copy of the name, since it runs when the scene opens and the loop
    // variable is gone by then.
    Scenes::Add(space, [space](Scene& scene) { BuildReadyMadeSpace(scene, space); });
  }
}

void PreparePicture() {
  PersistentLoadingCamera* cover = PersistentLoadingCamera::Instance.Get().Get();
  // Without a cover, a canvas or a backdrop below it, the step does nothing.
  auto* picture = cover && cover->loadingCanvas ? cover->loadingCanvas->node().Below<QueltBackdrop>() : nullptr;
  if (picture) picture->Prepare();
}

// Who else takes part in an entry hears of it here.
void JoinSeams() {
  QueltLoadingHome::Watch();
  QueltMusic::coverUp = &PersistentLoadingCamera::CoverUp;
  QueltConnectionTrouble::entering = [] { return QueltEntry::IsEntering || QueltLoadingCover::IsShowing || RoomManager::Switching(); };
  QueltConnectionTrouble::leaveLoading = Action<>(&QueltLoadingHome::Leave);
  RoomManager::leftLoadingJustNow = &QueltLoadingHome::LeftJustNow;
  RoomManager::entryDone = Action<>(&QueltEntry::Done);
  VirtualWorldManager::enterAgain = Action<>([] {
    // A request during an entry is dropped, so that Begin isn't called a second time on top of it.
    if (QueltEntry::IsEntering) return;
    HomeUIDisabler::Lock();
    QueltEntry::Begin();
  });
  LoadingManager::roomCounts = [] { return LoadingTimer::Instance.Get() && LoadingTimer::Instance->Get()->isStillCounting(); };
  QueltLoadingCover::giveUpEntry = [] {
    // False tells the caller that there was no entry to give up and that nothing has been done.
    if (!QueltEntry::IsEntering && !RoomManager::Switching()) return false;
    QueltConnectionTrouble::BackToMenu("room.joinFailed.title", "room.joinFailed.body", "", false);
    return true;
  };
}

}  // namespace

void StartEntering(Start& start) {
  start.Loaded(AddTemplates);
  start.Loaded(AddScenes);
  start.BeforeFirstScene(JoinSeams);
  start.AfterFirstScene(PreparePicture);
}
