#include "app/activity/zones/GateState.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityZones(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltZone>(QueltZone::Kind);
    ZoneState::Boot();
    GateState::Boot();
  });
  start.AfterFirstScene(&QueltZonePresence::Boot);
}
