#pragma once
#include <string_view>

#include "engine/scene/Node.h"

// What stands on the bench. Protocols call things by these names: "portoire" (a rack), "eppendorf15" and "eppendorf20"
// (tubes), "embout" (a tip), "extracteur" (a column), "Pipette", "Thermocycleur", "source" (the burner), "Poubelle",
// "Centrifugeuse", "Four", "Vortex", "PipetteStand",
// "generateurObjet" (a box that hands out others).
class BenchThings {
 public:
  static constexpr float Top = 1.089f;  // metres: of the bench
  // Below that node, upright at its origin; `colour` is that of a pipette. None: nothing is called so.
  static Node* Make(Node& bench, std::string_view name, std::string_view colour = {});
};
