#pragma once
#include "app/lab/chemistry/LabMix.h"
#include "base/Math.h"

namespace Quelt::Interactables {

struct SubstanceDef;

// What happens in a mix, and what one sees and measures of it.
struct LabChem {
  struct Happened {
    std::string reaction;
    double units = 0;  // see ReactionDef
  };
  struct Look {  // of what is solid
    double amount = 0;
    Color colour{1, 1, 1};
  };

  // Runs all reactions that can run. Later ones get what earlier ones leave.
  static std::vector<Happened> React(LabMix& mix, double now);

  static float Ph(const LabMix& mix);
  static float PhOf(const SubstanceDef& substance);  // by itself
  static float AcidityFor(float ph);                 // of a substance that has this pH by itself
  static Color Colour(const LabMix& mix);
  static Look Cloud(const LabMix& mix, double now);    // of solids that still float: 0 clear, 1 like milk
  static Look Settled(const LabMix& mix, double now);  // mL on the ground
  static float Boil(const LabMix& mix);                // °C
  static bool Corrosive(const LabMix& mix);
  static void SetTemperature(LabMix& mix, float degrees);  // no liquid gets hotter than it boils
};

}  // namespace Quelt::Interactables
