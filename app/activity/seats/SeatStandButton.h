#pragma once
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Group.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// Lets who tries a place while they edit get up again: prompts are hidden then.
class SeatStandButton final : public Component {
 public:
  static void Ensure();
  void OnCreate() override;
  void OnFrame() override;

 private:
  Ref<Canvas> canvas_;
  Ref<Group> group_;
  Ref<Box> column_;
  float shown_ = 0;
};

}  // namespace Quelt::Creator
