#include "app/classroom/props/SceneChanger.h"
#include "app/room/WorldScene.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartClassroomProps(Start& start) {
  start.Loaded([] {
    AddToRooms([](Scene& scene) {
      const std::vector<std::string> readyMade = FurnishedSpace::Names();
      if (std::ranges::find(readyMade, scene.name) != readyMade.end())
        SceneChanger::AddDoors(scene.Add("SceneChanger"), scene.name);
    });
  });
}
