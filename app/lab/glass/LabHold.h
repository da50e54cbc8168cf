#pragma once
#include "engine/interface/canvas/Events.h"
#include "engine/scene/Node.h"

namespace Quelt::Interactables {

// A button that does something for as long as it is held. However that ends, it ends once.
class LabHold final : public Component, public DownHandler, public UpHandler, public ExitHandler {
 public:
  Action<> down, up;
  void Let() {
    if (std::exchange(held_, false)) up();
  }
  void OnPointerDown(PointerEvent&) override {
    if (!std::exchange(held_, true)) down();
  }
  void OnPointerUp(PointerEvent&) override { Let(); }
  void OnPointerExit(PointerEvent&) override { Let(); }
  void OnDisable() override { Let(); }

 private:
  bool held_ = false;
};

}  // namespace Quelt::Interactables
