#pragma once
#include "app/blocks/workspace/canvas/ZoomBoard.h"
#include "engine/interface/graphics/Graphic.h"

// The ground of a board: dots that move and grow with it.
class DotGrid final : public Graphic {
 public:
  Ref<ZoomBoard> board;
  void Follow() { Repaint(); }

 protected:
  void Paint(Brush& brush) override;
};
