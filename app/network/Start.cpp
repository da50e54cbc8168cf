/*
 * Ties the network code to the program's start, its scene loads and its end.
 */
#include "app/files/downloads/BundleLoader.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/network/UnsavedForm.h"
#include "app/network/UnsavedWork.h"
#include "app/network/VirtualWorldManager.h"
#include "engine/scene/Application.h"
#include "engine/scene/Program.h"

namespace {

// Messages that arrive while a scene opens are for that scene.
void HoldWhileScenesOpen() {
  BundleLoader::SceneBegins->Listen(Action<>([] {
    BundleSpawner::ClearAll();
    Multiplayer::Client().Hold(true);
  }));
  // The messages stay held past the end of the scene if the spawner is busy at that moment.
  BundleLoader::SceneEnds->Listen(Action<>([] { Multiplayer::Client().Hold(BundleSpawner::Busy()); }));
}

}  // namespace

void StartNetwork(Start& start) {
  start.BeforeFirstScene(QueltPhotonAuth::Bootstrap);
  start.BeforeFirstScene(HoldWhileScenesOpen);
  start.BeforeFirstScene(UnsavedForm::Boot);
  start.BeforeFirstScene([] {
    // UnsavedWork has a say in whether the program may close; leaving is raised only when it is
    // ending.
    Application::Now().mayClose.push_back(&UnsavedWork::MayGo);
    Application::Now().ending.Listen(Action<>([] { (*VirtualWorldManager::leaving)(); }));
  });
}
