#include "app/lab/devices/LabInstruments.h"
#include "engine/scene/Program.h"

using namespace Quelt::Interactables;

void StartLabDevices(Start& start) {
  start.Loaded(&BuildInstruments);
  start.AfterFirstScene(&StartInstruments);
}
