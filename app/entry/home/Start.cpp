/*
 * Registers the builder of the home scene before the first scene opens.
 */
#include "app/entry/home/Start.h"

#include "app/entry/home/HomeScene.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartHome(Start& start) {
  start.BeforeFirstScene([] { Scenes::Add("HomeScene", BuildHomeScene); });
}
