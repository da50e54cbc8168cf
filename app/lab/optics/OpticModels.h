#pragma once

namespace Quelt::Interactables {

// What lasers, mirrors and the rest of the optics bench look like. All are made for light that runs 0.11 m above the
// bench; each turns about the place where that light meets it.
struct OpticModels {
  static constexpr float BeamHeight = 0.11f;  // metres
  static void Register();
};

}  // namespace Quelt::Interactables
