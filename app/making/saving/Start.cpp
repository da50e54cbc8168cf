#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/saving/QueltSceneChip.h"
#include "app/making/saving/RoomBaseline.h"
#include "app/making/saving/SceneSaver.h"
#include "app/making/saving/WindowSaver.h"
#include "app/room/WorldScene.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartMakingSaving(Start& start) {
  start.Loaded([] {
    AddToRooms([](Scene& scene) {
      Node& saver = scene.Add("SceneSaver");
      saver.Add<SceneSaver>();
      saver.Add<WindowSaver>();
      saver.Add<QueltSceneChip>();
    });
  });
  start.BeforeFirstScene([] { QueltSceneChanges::Ensure().node().Add<RoomBaseline>(); });
  start.BeforeFirstScene(QueltSceneChip::AddToBar);
  start.Loaded(&QueltSceneChip::Boot);
}
