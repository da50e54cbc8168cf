#pragma once

namespace Quelt::Interactables {

// Glasses that come to rest near a place made for them settle into it: tubes into racks, beakers onto hot plates, and
// stoppers onto glasses. Racks and plates mark these places by nodes: "..._Slot_1" for tubes, "..._BeakerSpot".
struct LabSlots {
  static constexpr float Reach = 0.035f;  // metres
  static constexpr double Settle = 0.4;   // seconds of rest
  static void Boot();
};

}  // namespace Quelt::Interactables
