#pragma once
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// Lets a plate that lies over the room all the time step back behind what one plays: half clear and without an edge,
// until the pointer is on it.
class QuietPlate final : public Component {
 public:
  static void Make(Image& plate);
  void OnFrame() override;

 private:
  float near_ = 0;  // 0 to 1: how much of it has come back
};

}  // namespace Quelt::UI
