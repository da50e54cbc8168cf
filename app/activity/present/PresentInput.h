#pragma once
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// A click, a tap, Space, Enter or the trigger of a headset lets a card go that waits for that.
class PresentInput final : public Component {
 public:
  static constexpr int Order = -200;  // before others hear the key
  void OnFrame() override;
};

}  // namespace Quelt::Creator
