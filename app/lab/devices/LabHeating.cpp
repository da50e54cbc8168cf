/*
 * Passes heat from plates to glasses on each slow tick, on the device that decides. OnSlowTick
 * first moves the plates on, then WarmGlass heats or cools each glass, and Follow compares it with
 * the last tick to raise the warming and boiling events. The list of followed glasses is dropped
 * while another device decides.
 */
#include "app/lab/devices/LabHeating.h"

#include "app/lab/core/LabRunner.h"
#include "app/lab/core/LabScene.h"
#include "app/lab/devices/LabHeater.h"
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Interactables {

using Net = Creator::QueltCreatorNet;

namespace {

// The time one tick stands for, so it has to be the interval of the ticks listened to in Boot.
constexpr float Seconds = LabRunner::SlowEvery;

// A glass that is or was heated.
struct Heated {
  Ref<LabContainer> glass;
  float degrees = 0;  // when it was looked at last
  bool boils = false;
};
PerRun<std::vector<Heated>> heated;
PerRun<bool> takesOver{false};  // another device decided until now: it has told who boils

const LabHeater* Under(const LabContainer& glass) {
  const Vector3 place = glass.node().position();
  for (const LabHeater* heater : LabHeater::Present()) {
    if (heater->Carries(place)) return heater;
  }
  return nullptr;
}

void Follow(LabContainer& glass, float before, bool heats, bool boils) {
  auto found = std::ranges::find(heated.Get(), &glass, [](const Heated& one) { return one.glass.Get(); });
  if (found == heated->end()) {
    // A glass that merely cools is not taken into the list.
    if (!heats) return;
    // Starts from the temperature before this tick, so the first warming is told too. After a
    // takeover a glass that already boils is entered as boiling, and its start is not announced
    // twice.
    found = heated->insert(heated->end(), {Ref<LabContainer>(glass), before, *takesOver && boils});
  }
  const float now = glass.Temperature(), last = std::exchange(found->degrees, now);
  // True only on the change from not boiling to boiling.
  const bool begins = !std::exchange(found->boils, boils) && boils;
  if (begins) (*LabHeater::BoilingStarted)(glass);
  if (heats && now > last) (*LabHeater::Warmed)(glass, last, now);
}

void WarmGlass(LabContainer& glass) {
  constexpr float OnPlate = 0.18f, InAir = 0.02f, Near = 0.2f, Cracks = 60;
  const LabHeater* heater = Under(glass);
  const float air = LabHeater::RoomTemperature;
  // Close enough to the air to be left alone.
  if (!heater && std::abs(glass.Temperature() - air) <= Near) return;
  const float before = glass.Temperature();
  const bool boils =
      heater ? glass.Heat(heater->PlateTemp(), heater->Rate() * OnPlate, Seconds) : glass.Heat(air, InAir, Seconds);
  Follow(glass, before, heater, heater && boils);
  if (heater && LabScene::Settings().safety && !glass.HeatProof() && glass.Temperature() > Cracks &&
      !glass.Mix().cracked)
    glass.Crack();
}

void OnSlowTick() {
  if (!Net::Decides()) {
    heated->clear();
    takesOver = true;
    return;
  }
  for (LabHeater* heater : LabHeater::Present()) heater->Warm(Seconds);
  for (LabContainer* glass : LabContainer::Present()) WarmGlass(*glass);
  // Glasses that no longer exist leave empty references behind.
  std::erase_if(heated.Get(), [](const Heated& one) { return !one.glass; });
  // Cleared only now, as every glass in this first tick needs to see it.
  takesOver = false;
}

}  // namespace

void LabHeating::Boot() { LabRunner::SlowTicks->Listen(&OnSlowTick); }

}  // namespace Quelt::Interactables
