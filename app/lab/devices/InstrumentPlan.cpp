/*
 * Makes the plan on the first call and shares it among all callers.
 */
#include "app/lab/devices/InstrumentPlan.h"

#include "base/PerRun.h"

namespace Quelt::Interactables {

DrawnPlan& InstrumentPlan() {
  static PerRun<DrawnPlan> plan{DrawnPlan("lab/instruments.json")};
  return plan;
}

}  // namespace Quelt::Interactables
