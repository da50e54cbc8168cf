#pragma once
#include "engine/interface/controls/Control.h"

class TPAllInterfacesManager;

namespace Quelt::UI {

// Leads from anywhere on the home screen to the form for a new space.
class QueltOpenCreate final : public Component {
 public:
  Ref<TPAllInterfacesManager> windows;
  void Go();
  void OnEnable() override;
};

// Makes the card of one's space a door to its scenes.
class QueltOpenInAllSpaces final : public Component {
 public:
  void Open();
  void OnEnable() override;
};

}  // namespace Quelt::UI
