#pragma once
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// A ring around what the keys are for. A field that is written in shows it by its edge.
class QueltFocusRing final : public Component {
 public:
  static void Install();
  static Image& Draw(Node& control);
  void OnLateFrame() override;

 private:
  Ref<Node> shown_, ring_;
};

}  // namespace Quelt::UI
