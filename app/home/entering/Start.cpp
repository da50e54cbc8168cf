#include "app/home/entering/LoadingManager.h"
#include "app/home/entering/LoadingTimer.h"
#include "app/home/entering/QueltEntry.h"
#include "app/home/entering/QueltLoadingHome.h"
#include "app/home/lists/HomeUIDisabler.h"
#include "app/interface/cover/LoadingCanvas.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/cover/QueltBackdrop.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/sound/QueltMusic.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/network/RoomManager.h"
#include "app/network/VirtualWorldManager.h"
#include "app/room/WorldScene.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;

namespace {

void AddTemplates() { Templates::Add(std::string(PersistentLoadingCamera::CanvasTemplate), BuildLoadingCanvas); }

// The worlds that rooms name, two former scenes for the way there, and the ready-made spaces.
void AddScenes() {
  Scenes::Add("GeneralScene", BuildWorldScene);
  Scenes::Add("QueltSpaceGeneralScene", BuildWorldScene);
  for (const char* name : {"LoadingScene", "LoadingScene2"}) Scenes::Add(name, BuildLoadingScene);
  for (const std::string& space : FurnishedSpace::Names()) {
    Scenes::Add(space, [space](Scene& scene) { BuildReadyMadeSpace(scene, space); });
  }
}

void PreparePicture() {
  PersistentLoadingCamera* cover = PersistentLoadingCamera::Instance.Get();
  auto* picture = cover && cover->loadingCanvas ? cover->loadingCanvas->node().Below<QueltBackdrop>() : nullptr;
  if (picture) picture->Prepare();
}

// Who else takes part in an entry hears of it here.
void JoinSeams() {
  QueltLoadingHome::Watch();
  QueltMusic::coverUp = &PersistentLoadingCamera::CoverUp;
  QueltConnectionTrouble::entering = [] {
    return QueltEntry::IsEntering || QueltLoadingCover::IsShowing || RoomManager::Switching();
  };
  QueltConnectionTrouble::leaveLoading = Action<>(&QueltLoadingHome::Leave);
  RoomManager::leftLoadingJustNow = &QueltLoadingHome::LeftJustNow;
  RoomManager::entryDone = Action<>(&QueltEntry::Done);
  VirtualWorldManager::enterAgain = Action<>([] {
    if (QueltEntry::IsEntering) return;
    HomeUIDisabler::Lock();
    QueltEntry::Begin();
  });
  LoadingManager::roomCounts = [] {
    return LoadingTimer::Instance.Get() && LoadingTimer::Instance->isStillCounting();
  };
  QueltLoadingCover::giveUpEntry = [] {
    if (!QueltEntry::IsEntering && !RoomManager::Switching()) return false;
    QueltConnectionTrouble::BackToMenu("room.joinFailed.title", "room.joinFailed.body", "", false);
    return true;
  };
}

}  // namespace

void StartHomeEntering(Start& start) {
  start.Loaded(AddTemplates);
  start.Loaded(AddScenes);
  start.BeforeFirstScene(JoinSeams);
  start.AfterFirstScene(PreparePicture);
}
