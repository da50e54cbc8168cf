#pragma once
#include "engine/interface/canvas/LayoutGroup.h"

namespace Quelt::Creator {

// Lets a grid that was given a height grow beyond it when its cells need more. Its buttons fill their cells, and these
// are large enough for fingers where the window is.
class QueltGridFit final : public Component {
 public:
  float least = 0;    // its columns share the width of the grid, and are at least as wide as this
  bool even = false;  // its rows are about equally long: the last one doesn't hold a single cell
  void OnLateFrame() override;

 private:
  void FitFingers(GridLayout& grid);
  Live<uint32_t> last_;  // the last cell that was seen to
};

}  // namespace Quelt::Creator
