#pragma once
#include <string>

#include "base/AnyOf.h"
#include "base/PerRun.h"

namespace Quelt::Interactables {

class LabObject;

// Whether a reading of a lab object is shown to the person at this device: always, never, or only with an instrument
// at hand. The object's own rule comes first, then that of its station, then that of the scene.
class LabReadings {
 public:
  static constexpr std::string_view Angle = "angle", Ph = "ph", Temperature = "temp";
  static std::string Rule(const LabObject& lab);
  static bool Shows(const LabObject& lab, std::string_view what);

  // Devices say whether they measure something of an object, as pH paper does in a glass.
  static inline PerRun<AnyOf<const LabObject&, std::string_view>> measured;
};

}  // namespace Quelt::Interactables
