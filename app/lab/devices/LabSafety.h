#pragma once

namespace Quelt::Interactables {

// Protective wear as things of the lab, and what happens to who holds hot glass without tongs.
struct LabSafety {
  static constexpr float Hot = 50;  // °C
  static void Build();              // the things, when the program is loaded
  static void Boot();
};

}  // namespace Quelt::Interactables
