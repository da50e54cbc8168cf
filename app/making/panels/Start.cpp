#include "app/making/panels/QueltEditRail.h"
#include "engine/scene/Program.h"

void StartMakingPanels(Start& start) {
  start.AfterFirstScene(&Quelt::Creator::QueltEditRail::Boot);
  start.AfterFirstScene(&Quelt::Creator::QueltCreatorHud::Boot);
}
