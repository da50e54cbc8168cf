#pragma once
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// A plate that lies over the room all the time steps back behind what one plays: it is darker than cards and has no
// edge. It is as solid as they are: signs and shelves behind it would be read through its own small words.
class QuietPlate {
 public:
  static void Make(Image& plate);
};

}  // namespace Quelt::UI
