#pragma once
#include "engine/interface/canvas/Events.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Node.h"

namespace Quelt::UI {

// Lets a button do something for as long as it is held, until the pointer leaves it. However that ends, it ends once.
class HoldPress final : public Component, public DownHandler, public UpHandler, public ExitHandler, public DragHandler {
 public:
  Action<> down, up;
  Action<double> held;  // each frame, with the seconds since it went down

  void Release() {
    if (std::exchange(since_, -1) >= 0) up();
  }
  void OnPointerDown(PointerEvent&) override {
    if (since_ >= 0) return;
    since_ = Clock::RealTime();
    Wake();
    down();
  }
  void OnPointerUp(PointerEvent&) override { Release(); }
  void OnPointerExit(PointerEvent&) override { Release(); }
  void OnDrag(PointerEvent&) override {}  // the list around it would take the press
  void OnFrame() override {
    if (since_ < 0 || !held) return Rest();
    held(Clock::RealTime() - since_);
  }
  void OnDisable() override { Release(); }

 private:
  double since_ = -1;
};

}  // namespace Quelt::UI
