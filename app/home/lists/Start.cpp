#include "app/home/lists/HomeScene.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartHomeLists(Start& start) {
  start.BeforeFirstScene([] { Scenes::Add("HomeScene", BuildHomeScene); });
}
