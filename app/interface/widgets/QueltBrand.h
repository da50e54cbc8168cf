#pragma once
#include "engine/interface/canvas/Box.h"

namespace Quelt::UI {

// The sign of the system with its name, 36 high: hangs at the upper left unless its owner places it elsewhere.
class QueltBrand {
 public:
  static Box& Build(Node& parent);
};

}  // namespace Quelt::UI
