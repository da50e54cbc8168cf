#pragma once
#include "content/spaces/Shapes.h"

namespace Shapes {

// The land of the Earth on a ball around the origin, whose radius the line's `land` says. 0° east looks along z. Small
// islands are left out with `fewest`: so many points has a coast at least.
Patch Land(const Json& line);

}  // namespace Shapes
