#pragma once
#include <string>

namespace Quelt::Interactables {

// The inside of a glass: metres along the node of its container, which stands upright with its origin on the table.
struct LabVessel {
  float innerR = 0.008f, bottom = 0.001f, top = 0.15f;  // bottom: its lowest point inside; top: the rim
  float capacityMl = 20;                                // to its uppermost mark; there is room above
  bool round = true;                                    // its bottom is half a ball

  static const LabVessel& For(std::string_view kind, std::string_view capacity);
  double MaxMl() const;              // up to the rim
  float HeightFor(double ml) const;  // of the surface
};

}  // namespace Quelt::Interactables
