#pragma once
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Events.h"

// A stick on the screen, for a thumb.
class FixedJoystick final : public Component,
                            public DownHandler,
                            public DragReadyHandler,
                            public DragHandler,
                            public UpHandler {
 public:
  Ref<Box> handle;
  float Horizontal = 0, Vertical = 0;  // -1 to 1
  bool isSelected = false;             // held

  void OnDisable() override { LetGo(); }
  void OnPointerDown(PointerEvent& event) override;
  void OnDragReady(PointerEvent& event) override { event.useThreshold = false; }
  void OnDrag(PointerEvent& event) override { Follow(event); }
  void OnPointerUp(PointerEvent& event) override;

 private:
  void Follow(const PointerEvent& event);
  void LetGo();
};
