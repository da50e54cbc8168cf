#pragma once
#include "engine/interface/controls/Control.h"

namespace Quelt::UI {

// Makes the card of one's space a door to its scenes.
class QueltOpenInAllSpaces final : public Component {
 public:
  void Open();
  void OnEnable() override;
};

}  // namespace Quelt::UI
