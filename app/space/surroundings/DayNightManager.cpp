/*
 * Decides whether it is night in the room and lights the scene to match. The answer combines a
 * record shared by the room with the state of a control, and Show turns it into lamps and a light
 * wish in a building, or a look on open ground. Boot has to run first, as it ties Show to changes
 * of the record and to RoomLight. ChangeTime only writes the record; the scene follows from there.
 */
#include "app/space/surroundings/DayNightManager.h"

#include "app/files/models/QueltShaderWarmup.h"
#include "app/network/hub/RoomEntries.h"
#include "app/space/looks/SceneLookPresets.h"
#include "app/space/surroundings/QueltAtmosphere.h"
#include "app/space/surroundings/QueltSceneLook.h"
#include "app/space/surroundings/RoomLight.h"
#include "app/space/surroundings/Surroundings.h"
#include "base/PerRoom.h"
#include "content/spaces/NightLight.h"

using Quelt::Creator::QueltCreatorNet, Quelt::Creator::RoomRecord;

namespace {

constexpr const char* Night = "night";
PerRun<Own<RoomRecord<std::string>>> kept;  // empty: day
PerRoom<bool> byControl;
PerRun<bool> shown;  // what people see, also while a new session begins in the same room

SceneLookBlock UnderTheMoon(const NightLight::Moon& moon) {
  constexpr const char* Sky = "moon";
  // The sky is turned by the difference of the two angles: a sunYaw of 120 and an azimuth of 30
  // give 90.
  return {.sky = Sky, .skyTurn = SceneLookPresets::Sky(Sky).sunYaw - moon.Azimuth(), .haze = moon.mist};
}

// Open ground has the night among its looks; a building has lamps.
void Show() {
  const bool night = DayNightManager::IsNight();
  // Noted before the early returns below, because Follow compares against it.
  shown = night;
  Surroundings* building = Surroundings::Here.Get();
  if (!night || !building) RoomLight::Forget(RoomLight::Night);  // also that of a building that is gone
  if (!building) return QueltSceneLook::Show();
  auto* lights = building->node().Get<NightLight>();
  // Lamps are made at the first nightfall, never by day. If there are none even then, the general
  // night sky serves below.
  if (!lights && night) lights = NightLight::On(building->node(), building->identifier);
  if (lights) lights->Show(night);
  if (!night) return;
  RoomLight::Wish wish;
  if (!lights) {
    wish = QueltAtmosphere::Wish({.sky = "night"}, building->node());
  } else {
    const NightLight::Moon& moon = lights->moon();
    wish = QueltAtmosphere::Wish(UnderTheMoon(moon), building->node(), moon.height);
    wish.grids = lights->Grids(RoomLight::Space().grids, RoomLight::Space().ambient);
    wish.ambient = lights->Garden(RoomLight::Space().ambient);
    // The light travels away from the moon, hence the minus: a moon straight above shines straight
    // down.
    wish.sun = {Quaternion::Looking(-moon.from.Unit()), moon.colour, moon.strength};
  }
  RoomLight::Say(RoomLight::Night, std::move(wish));
}

// Open ground has a sky from the start.
void Rehearse(Camera& eye) {
  if (Surroundings::Here.Get()) QueltAtmosphere::Rehearse({.sky = "night"}, eye);
}

}  // namespace

void DayNightManager::Boot() {
  kept = Make<RoomRecord<std::string>>(Night);
  (*kept)->Changed.Listen(Action<>(&Show));
  RoomLight::Stands->Listen(Action<>(&Show));
  QueltShaderWarmup::Begins->Listen(Action<Camera&>(&Rehearse));
}

// Changing the time by hand inverts the controls.
bool DayNightManager::IsNight() { return !QueltCreatorNet::RoomInfo(Night).empty() != *byControl; }

void DayNightManager::Follow(bool control) {
  byControl = control;
  if (IsNight() != *shown) Show();
}

void DayNightManager::ChangeTime() {
  const bool changed = !QueltCreatorNet::RoomInfo(Night).empty();
  // Flips the record and so flips IsNight, whatever the control says. With the control on and no
  // record it is night, and writing "1" makes it day, which is what SetDay relies on.
  QueltCreatorNet::SetRoomInfo(Night, changed ? RoomValue() : RoomValue(std::string("1")));
}

void DayNightManager::SetDay() {
  if (IsNight()) ChangeTime();
}
