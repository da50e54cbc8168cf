/*
 * Hooks the optics bench into the start of the program: models, the actions of laser and target,
 * and the protractor as an instrument for angles, which LabReadings asks where a rule is neither
 * always nor never.
 */
#include "app/lab/optics/LabLaser.h"
#include "app/lab/optics/LabTarget.h"
#include "app/lab/optics/OpticModels.h"
#include "app/lab/stations/LabReadings.h"
#include "engine/scene/Program.h"

using namespace Quelt::Interactables;

namespace {

// Angles are measured with a protractor on which the thing stands.
bool StandsOnProtractor(const LabObject& lab, std::string_view what) {
  // Measured between origins: up to 0.09 m sideways in any direction, and less than 0.12 m up or
  // down.
  constexpr float Beside = 0.09f, Above = 0.12f;  // metres
  if (what != LabReadings::Angle) return false;
  return std::ranges::any_of(LabObject::Present(), [&](const LabObject* other) {
    const Vector3 way = other->node().position() - lab.node().position();
    return other->kind == "protractor" && std::abs(way.y) < Above && way.x * way.x + way.z * way.z < Beside * Beside;
  });
}

}  // namespace

void StartLabOptics(Start& start) {
  start.Loaded([] {
    OpticModels::Register();
    LabKinds::Run("laser", "pulse", &LabLaser::FirePulse);
    LabKinds::Run("target", "reset", &LabTarget::ResetHits);
    LabReadings::measured->Add(&StandsOnProtractor);
  });
  start.Loaded(&LabLaser::Boot);
  start.Loaded(&LabTarget::Boot);
}
