#pragma once
#include "engine/interface/canvas/Box.h"

namespace Quelt::Creator {

// On something that was opened in a list or window: it scrolls there, once that has found its new size.
class ComesIntoSight final : public Component {
 public:
  void Begin();
  void OnLateFrame() override;

 private:
  int wait_ = 0;  // frames
};

}  // namespace Quelt::Creator
