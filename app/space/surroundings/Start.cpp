/*
 * Hooks the surroundings into the program's start: templates and boot functions are handed to the
 * loaded stage, and before the first scene two nodes join the kept ones, carrying the floor, the
 * automatic lighting and the ground shades.
 */
#include "app/space/surroundings/DayNightManager.h"
#include "app/space/surroundings/GroundShades.h"
#include "app/space/surroundings/QueltAutoLighting.h"
#include "app/space/surroundings/QueltPlanarFloor.h"
#include "app/space/surroundings/QueltSceneLook.h"
#include "app/space/surroundings/QueltSurround.h"
#include "app/space/surroundings/Surroundings.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartSpaceSurroundings(Start& start) {
  start.Loaded(Surroundings::AddTemplates);
  start.Loaded(&QueltSurround::HookUp);
  start.Loaded(&QueltSceneLook::Boot);
  start.Loaded(&DayNightManager::Boot);
  start.BeforeFirstScene([] {
    Node& lighting = Scenes::Kept().Add("[QUELT] Auto lighting");
    lighting.Add<QueltPlanarFloor>();
    lighting.Add<QueltAutoLighting>();
    Scenes::Kept().Add("GroundShades").Add<GroundShades>();
  });
}
