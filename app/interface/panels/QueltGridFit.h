#pragma once
#include "engine/interface/canvas/LayoutGroup.h"

namespace Quelt::Creator {

// Lets a grid that was given a height grow beyond it when its cells need more.
class QueltGridFit final : public Component {
 public:
  void OnLateFrame() override;
};

}  // namespace Quelt::Creator
