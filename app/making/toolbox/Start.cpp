#include "app/making/toolbox/ToolsGenerator.h"
#include "app/room/WorldScene.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartMakingToolbox(Start& start) {
  start.Loaded([] { AddToRooms([](Scene& scene) { scene.Add("Toolbox").Add<ToolsGenerator>(); }); });
}
