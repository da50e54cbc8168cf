#pragma once
#include "engine/scene/Node.h"

namespace Quelt::UI {

// A way from one screen to another: shows the one and hides the other.
class QueltExitTo final : public Component {
 public:
  Ref<Node> show, hide;
  void Go() {
    if (show) show->SetActive(true);
    if (hide) hide->SetActive(false);
  }
};

}  // namespace Quelt::UI
