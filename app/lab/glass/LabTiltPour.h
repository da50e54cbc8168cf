#pragma once
#include "app/lab/glass/LabContainer.h"

class LineRenderer;

namespace Quelt::Interactables {

// Pouring with a headset: one takes a glass and tilts it. What leaves it goes into the glass below, or to the floor.
class LabTiltPour {
 public:
  static constexpr float FullRate = 25;               // mL a second
  static constexpr double ShareEvery = 0.12;          // seconds: so often the room hears of it
  static float Threshold(const LabContainer& glass);  // degrees from which it flows; the fuller, the sooner
  static float Rate(const LabContainer& glass);       // mL a second, as it is held now
  static Vector3 Lip(const LabContainer& glass);      // where the liquid leaves it
  static void Boot();
};

}  // namespace Quelt::Interactables
