#pragma once
#include "app/lab/chemistry/SubstanceDef.h"

namespace Quelt::Interactables {

// What every laboratory has.
struct BuiltInSubstances {
  static std::vector<SubstanceDef> Substances();
  static std::vector<ReactionDef> Reactions();

  // In the reactions above, one substance can do what another one does.
  struct StandIn {
    std::string_view replaced, id;
    double strength;        // what 1 mmol of it replaces, in mmol
    std::string_view salt;  // that it leaves; empty: the same
  };
  static constexpr StandIn StandIns[]{
      {"hcl", "vinegar", 1, "acetate"}, {"hcl", "lemon", 3, "citrate"}, {"naoh", "limewater", 2, ""}};
};

}  // namespace Quelt::Interactables
