#pragma once
#include <array>

#include "app/lab/chemistry/SubstanceDef.h"

namespace Quelt::Interactables {

// What every laboratory has.
struct BuiltInSubstances {
  static std::vector<SubstanceDef> Substances();
  static std::vector<ReactionDef> Reactions();

  // In the reactions above, but for exact ones, one substance can do what another one does.
  struct StandIn {
    struct Change {
      std::string_view id;
      double mmol;
    };
    std::string_view replaced, id;
    double strength;                // what 1 mmol of it replaces, in mmol
    std::array<Change, 2> instead;  // for each mmol of it, this is made in addition; or less of it, below 0
  };
  static constexpr StandIn StandIns[]{{"hcl", "vinegar", 1, {{{"acetate", 1}, {"nacl", -1}}}},
                                      {"hcl", "lemon", 3, {{{"citrate", 1}, {"nacl", -3}}}},
                                      {"naoh", "limewater", 2, {{{"calcium", 1}, {"nacl", -2}}}},
                                      {"calcium", "limewater", 1, {{{"naoh", 2}, {"nacl", -2}}}},
                                      {"nahco3", "hardwater", 1, {{{"calcium", 0.5}, {"nacl", -1}}}},
                                      {"calcium", "hardwater", 0.5, {{{"nahco3", 1}, {"nacl", -1}}}}};

  // Carbon dioxide in water is an acid.
  static constexpr std::string_view CarbonDioxide = "co2";
  static double MostCarbonDioxide(float degrees);  // mol/L that water takes up without binding it
  static const WeakAcid& CarbonicAcid();
};

}  // namespace Quelt::Interactables
