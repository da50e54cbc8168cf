#pragma once
#include "app/interface/panels/ZoomBoard.h"
#include "engine/interface/graphics/Graphic.h"

// The ground of a board: dots that move and grow with it.
class DotGrid final : public Graphic {
 public:
  Ref<ZoomBoard> board;
  Color ground, dots;
  float step = 50, dot = 4;  // at full size
  void Follow() { Repaint(); }

 protected:
  void Paint(Brush& brush) override;
};
