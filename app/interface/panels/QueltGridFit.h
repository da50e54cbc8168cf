#pragma once
#include "engine/interface/canvas/LayoutGroup.h"

namespace Quelt::Creator {

// Lets a grid that was given a height grow beyond it when its cells need more. Its buttons fill their cells, and these
// are large enough for fingers where the window is.
class QueltGridFit final : public Component {
 public:
  enum class Rows : uint8_t {
    Full,     // as long as they can be
    NoLoner,  // unless a single cell would be left for a second one
    Even      // all about equally long
  };
  float least = 0;  // its columns share the width of the grid, and are at least as wide as this
  Rows rows = Rows::NoLoner;
  void OnLateFrame() override;

 private:
  void FitFingers(GridLayout& grid);
  void FitWidth(GridLayout& grid);
  float Columns(float fitting) const;
  Live<uint32_t> last_;  // the last cell that was seen to
  Live<int> columns_;    // that it chose
};

}  // namespace Quelt::Creator
