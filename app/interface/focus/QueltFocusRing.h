#pragma once
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// A ring around what the keys are for. Fields show it by their edge.
class QueltFocusRing final : public Component {
 public:
  static void Install();
  static Image& Draw(Node& control);
  void OnLateFrame() override;

 private:
  Ref<Node> shown_, ring_;
};

}  // namespace Quelt::UI
