#pragma once
#include "app/space/looks/DrawnPlan.h"

namespace Quelt::Interactables {
DrawnPlan& InstrumentPlan();  // what instruments and protective wear look like
}
