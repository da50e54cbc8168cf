#pragma once
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// A ring around the control that the keys are for. Text fields show it by their edge.
class QueltFocusRing final : public Component {
 public:
  static void Install();
  static Image& Draw(Node& control);
  void OnLateFrame() override;

 private:
  Ref<Node> shown_, ring_;
};

}  // namespace Quelt::UI
