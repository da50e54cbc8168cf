/*
 * At loading, adds the tools of the ready-made places and a step for rooms: a scene named among
 * the furnished spaces gets ReadyMadePlaces on a "Places" node.
 */
#include "app/room/WorldScene.h"
#include "app/room/places/ReadyMadePlaces.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartRoomPlaces(Start& start) {
  start.Loaded(&ReadyMadePlaces::AddTools);
  start.Loaded([] {
    AddToRooms([](Scene& scene) {
      const std::vector<std::string> readyMade = FurnishedSpace::Names();
      if (std::ranges::find(readyMade, scene.name) != readyMade.end()) scene.Add("Places").Add<ReadyMadePlaces>();
    });
  });
}
