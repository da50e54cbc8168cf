#pragma once
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// A plate that lies over the room all the time steps back behind what one plays: it is darker than cards and has no
// edge. No letters of the room show through it. `FaintFrame` makes it paler for who plays.
class QuietPlate {
 public:
  static void Make(Image& plate);
};

}  // namespace Quelt::UI
