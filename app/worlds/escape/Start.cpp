#include "app/classroom/props/QueltSpaceInteractions.h"
#include "app/room/WorldScene.h"
#include "app/worlds/SDK_PlayerSetup.h"
#include "app/worlds/escape/LevelManager.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

// Only in the ready-made world itself: a scene of somebody's own may have the same walls.
void StartWorldsEscape(Start& start) {
  start.Loaded([] {
    QueltSpaceInteractions::Add({LevelManager::World, 5, &LevelManager::Find});
    AddToRooms([](Scene& scene) {
      if (scene.name != LevelManager::World) return;
      scene.Add("EscapeGame").Add<LevelManager>();
      scene.Add("PlayerSetup").Add<SDK_PlayerSetup>([](SDK_PlayerSetup& walk) {
        walk.jumpFroce = 0.6f;  // nobody gets over the water that way
      });
    });
  });
}
