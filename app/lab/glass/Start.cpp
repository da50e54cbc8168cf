/*
 * Connects the glassware to the rest of the lab at start: registration, boot calls and listeners
 * run on loading, while the check for busy hands is added only after the first scene.
 */
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/core/LabState.h"
#include "app/lab/glass/GlassDeeds.h"
#include "app/lab/glass/Glassware.h"
#include "app/lab/glass/LabPour.h"
#include "app/lab/glass/LabTiltPour.h"
#include "app/lab/stations/LabReadings.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "engine/scene/Program.h"

using namespace Quelt::Interactables;

namespace {

// Answers yes only for temperature, and only if the object is a container with its own
// thermometer.
bool HasThermometer(const LabObject& lab, std::string_view what) {
  const auto* glass = lab.node().Get<LabContainer>();
  return what == LabReadings::Temperature && glass && glass->HasThermometer;
}

}  // namespace

void StartLabGlass(Start& start) {
  start.Loaded([] {
    Glassware::Register();
    GlassDeeds::Boot();
    LabPour::Boot();
    LabTiltPour::Boot();
    LabState::HasTimes("mix", &LabMix::ShiftTimes);
    LabReadings::measured->Add(&HasThermometer);
    LabSubstances::Changed->Listen(&LabContainer::OnSubstancesChanged);
  });
  start.AfterFirstScene([] { QueltFlatGrab::HandsBusy->Add(&LabPour::Picking); });
}
