/*
 * Ties the rooms to the program before its first scene: the bootstrap of their sign-in, the
 * holding of messages while scenes load, and a say in whether the program may close.
 */
#include "app/entry/rooms/Start.h"

#include "app/entry/content/BundleLoader.h"
#include "app/entry/rooms/BundleSpawner.h"
#include "app/entry/rooms/Multiplayer.h"
#include "app/entry/rooms/QueltPhotonAuth.h"
#include "app/entry/rooms/VirtualWorldManager.h"
#include "engine/scene/Application.h"
#include "engine/scene/Program.h"

namespace {

// What the room says while a scene opens is for that scene.
void HoldWhileScenesOpen() {
  BundleLoader::SceneBegins->Listen(Action<>([] {
    BundleSpawner::ClearAll();
    Multiplayer::Client().Hold(true);
  }));
  // A scene that has ended its load doesn't release the messages while the spawner is still busy.
  BundleLoader::SceneEnds->Listen(Action<>([] { Multiplayer::Client().Hold(BundleSpawner::Busy()); }));
}

}  // namespace

void StartRooms(Start& start) {
  start.BeforeFirstScene(QueltPhotonAuth::Bootstrap);
  start.BeforeFirstScene(HoldWhileScenesOpen);
  start.BeforeFirstScene([] { Application::Now().mayClose.push_back(&VirtualWorldManager::MayQuit); });
}
