/*
 * Registers BuildPlayer under the name "PC/Player" on loading.
 */
#include "app/people/arriving/PlayerTemplate.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartPeopleArriving(Start& start) {
  start.Loaded([] { Templates::Add("PC/Player", BuildPlayer); });
}
