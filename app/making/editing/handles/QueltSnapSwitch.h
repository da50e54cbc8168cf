#pragma once
#include "engine/interface/controls/Control.h"

namespace Quelt::UI {

// Binds a toggle to whether things settle on surfaces while they are moved, whoever else changes that.
class QueltSnapSwitch final : public Component, public ClickHandler {
 public:
  static void Attach(Node* onto);
  void OnCreate() override;
  void OnPointerClick(PointerEvent& event) override;

 private:
  void Follow();
  Ref<Toggle> chip_;
};

}  // namespace Quelt::UI
