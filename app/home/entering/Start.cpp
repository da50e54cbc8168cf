/*
 * Registers what the way into a world needs at program start and ties other features to it through
 * their events and questions. The template and the scenes are added in the loaded step, the
 * listeners before the first scene, and the backdrop is prepared after it. The links run both
 * ways: some features ask here whether an entry is on, others announce something that ends,
 * restarts or leaves one.
 */
#include "app/files/downloads/CacheSystem.h"
#include "app/home/entering/LoadingManager.h"
#include "app/home/entering/QueltEntry.h"
#include "app/home/entering/QueltLoadingHome.h"
#include "app/interface/cover/LoadingCanvas.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/cover/QueltBackdrop.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/cover/QueltLoadingHomeWatch.h"
#include "app/interface/sound/QueltMusic.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/network/RoomManager.h"
#include "app/network/VirtualWorldManager.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;

namespace {

void AddTemplates() { Templates::Add(std::string(PersistentLoadingCamera::CanvasTemplate), BuildLoadingCanvas); }

// Two former scenes for the way into a world.
void AddEntryScenes() {
  for (const char* name : {"LoadingScene", "LoadingScene2"}) Scenes::Add(name, BuildLoadingScene);
}

void PreparePicture() {
  PersistentLoadingCamera* cover = PersistentLoadingCamera::Instance.Get();
  // Each step may be missing; then there is simply no picture to prepare.
  auto* picture = cover && cover->loadingCanvas ? cover->loadingCanvas->node().Below<QueltBackdrop>() : nullptr;
  if (picture) picture->Prepare();
}

// Connects the other features that take part in an entry.
void JoinSeams() {
  // Listening starts before the first scene, so home is caught even when it is the first one
  // loaded.
  Scenes::loaded().Listen(Action<Scene&, SceneMode>([](Scene& scene, SceneMode) {
    if (scene.name == "HomeScene") QueltLoadingHomeWatch::Reach();
  }));
  QueltLoadingHomeWatch::Pressed->Listen(Action<>(&QueltLoadingHome::Leave));
  QueltMusic::coverUp->Add(&PersistentLoadingCamera::CoverUp);
  // A cover on show or a change of rooms counts as entering too, not just the time between Begin
  // and Done.
  QueltConnectionTrouble::entering->Add(
      [] { return QueltEntry::IsEntering || QueltLoadingCover::IsShowing || RoomManager::Switching(); });
  QueltConnectionTrouble::leaveLoading->Listen(Action<>(&QueltLoadingHome::Leave));
  RoomManager::leftLoadingJustNow->Add(&QueltLoadingHome::LeftJustNow);
  RoomManager::entryDone->Listen(Action<>(&QueltEntry::Done));
  VirtualWorldManager::enterAgain->Listen(Action<>(&QueltEntry::Begin));
  CacheSystem::entering->Add([] { return QueltEntry::IsEntering.Get(); });
  CacheSystem::goHome->Listen(Action<>([] {
    if (LoadingManager* entry = LoadingManager::Instance.Get()) entry->returnHome();
  }));
  QueltLoadingCover::giveUpEntry->Add([] {
    // False tells that there was no entry or change of rooms to give up, and that nothing was
    // done.
    if (!QueltEntry::IsEntering && !RoomManager::Switching()) return false;
    QueltConnectionTrouble::BackToMenu("room.joinFailed.title", "room.joinFailed.body", "", false);
    return true;
  });
}

}  // namespace

void StartHomeEntering(Start& start) {
  start.Loaded(AddTemplates);
  start.Loaded(AddEntryScenes);
  start.BeforeFirstScene(JoinSeams);
  start.AfterFirstScene(PreparePicture);
}
