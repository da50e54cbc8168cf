#pragma once
#include "engine/interface/controls/Slider.h"

namespace Quelt::UI {

// Lets the handle of a slider answer the pointer: a little larger under it, and more while it is held.
class QueltSliderFeel final : public Component,
                              public EnterHandler,
                              public ExitHandler,
                              public DownHandler,
                              public UpHandler {
 public:
  void OnDisable() override;
  void OnPointerEnter(PointerEvent&) override { Show(); }
  void OnPointerExit(PointerEvent&) override { Show(); }
  void OnPointerDown(PointerEvent&) override { Show(); }
  void OnPointerUp(PointerEvent&) override { Show(); }

 private:
  void Show();
};

}  // namespace Quelt::UI
