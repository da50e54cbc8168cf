#pragma once

namespace Quelt::Interactables {

class LabObject;

// Glasses that come to rest near a place made for them settle into it: tubes into racks, beakers onto hot plates, and
// stoppers onto glasses. Racks and plates mark these places by nodes: "..._Slot_1" for tubes, "..._BeakerSpot".
struct LabSlots {
  static constexpr float Reach = 0.035f;  // metres
  static constexpr float Aim = 0.16f;     // the same for what somebody lets go of: nobody walks to the centimetre
  static constexpr double Settle = 0.4;   // seconds of rest
  // Puts a thing where somebody points, or below where they held it: a tube into the rack, a thermometer into the
  // water. False: there is no such place.
  static bool PutIn(LabObject& thing);
  static bool IsAimedAt(const LabObject& thing);  // they point at such a place for it
  static void Boot();
};

}  // namespace Quelt::Interactables
