#pragma once
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// A plate that lies over the room all the time steps back behind what one plays: it is darker than cards and has no
// edge. It is about as solid as they are; `FaintFrame` makes it fainter for who plays.
class QuietPlate {
 public:
  static constexpr float Solid = 0.96f;
  static void Make(Image& plate);
};

}  // namespace Quelt::UI
