/*
 * Sets up the lab's devices in two steps: first the kinds with their builders, later the Boot
 * calls that attach listeners.
 */
#include "app/lab/devices/LabInstruments.h"

#include "app/lab/devices/LabHeater.h"
#include "app/lab/devices/LabHeating.h"
#include "app/lab/devices/LabSafety.h"
#include "app/lab/devices/LabSetDown.h"
#include "app/lab/devices/LabSlots.h"
#include "app/lab/devices/LabStopwatch.h"
#include "app/lab/devices/LabThermometer.h"

namespace Quelt::Interactables {

void BuildInstruments() {
  LabKinds::Build(LabHeater::Kind, &LabHeater::Build);
  LabKinds::Build(LabThermometer::Kind, &LabThermometer::Build);
  LabKinds::Build(LabStopwatch::Kind, &LabStopwatch::Build);
  // Can boot this early: it only registers its deed, its time state and its actions.
  LabStopwatch::Boot();
  LabSafety::Build();
}

void StartInstruments() {
  LabHeating::Boot();
  LabThermometer::Boot();
  LabSafety::Boot();
  LabSlots::Boot();
  LabSetDown::Boot();
}

}  // namespace Quelt::Interactables
