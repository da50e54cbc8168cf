#pragma once

namespace Quelt::Interactables {

// What somebody lets go of in the lab stands where they point or click, or else below where they held it: in its rack,
// on the hot plate, on the bench, or on the floor. Nothing of the lab falls, so without this it would hang in the air.
struct LabSetDown {
  static void Boot();
};

}  // namespace Quelt::Interactables
