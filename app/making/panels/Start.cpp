/*
 * Puts off the buttons of both tool cards and the object panel until the first scene is there.
 */
#include "app/making/panels/QueltEditRail.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "engine/scene/Program.h"

void StartMakingPanels(Start& start) {
  start.AfterFirstScene(&Quelt::Creator::QueltEditRail::Boot);
  start.AfterFirstScene(&Quelt::Creator::QueltCreatorHud::Boot);
  start.AfterFirstScene(&Quelt::Creator::QueltInspectorTabs::Boot);
}
