#include "app/classroom/props/QueltSpaceInteractions.h"
#include "app/room/WorldScene.h"
#include "app/worlds/museum/Museum.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

// Only in the ready-made world itself: a scene of somebody's own may have the same walls.
void StartWorldsMuseum(Start& start) {
  start.Loaded(&Museum::AddTools);
  start.Loaded([] {
    QueltSpaceInteractions::Add({Museum::World, 5, &Museum::Find});
    AddToRooms([](Scene& scene) {
      if (scene.name == Museum::World) scene.Add("Museum").Add<Museum>();
    });
  });
}
