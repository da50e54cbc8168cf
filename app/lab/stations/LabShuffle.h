#pragma once

namespace Quelt::Interactables {

class LabStation;

// Exchanges what is in the unnamed bottles of a station, so that learners can't tell their neighbours which is which.
// The deciding device does it, once after each reset.
struct LabShuffle {
  static void Ask(const LabStation& station);  // as who plays here begins to use it
  static void Boot();
};

}  // namespace Quelt::Interactables
