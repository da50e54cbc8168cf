#pragma once
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::UI {

// Whether a row of a list is seen, or soon will be: rows fill themselves only then.
class QueltViewport {
 public:
  // The margin is counted in viewports. Without a list everything is near.
  static bool IsNear(const Box* row, const ScrollView* list, float margin = 1);
  static float DistanceFromView(const Box* row);  // in the world; 0 for what is seen
};

}  // namespace Quelt::UI
