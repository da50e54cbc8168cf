#pragma once
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Events.h"

// A stick on the screen, for a thumb. One sees the room through it: a short tap is meant for what stands there, and
// neither walks nor turns.
class FixedJoystick final : public Component,
                            public DownHandler,
                            public DragReadyHandler,
                            public DragHandler,
                            public UpHandler {
 public:
  Ref<Box> handle;
  float Horizontal = 0, Vertical = 0;  // -1 to 1
  bool isSelected = false;             // held

  void OnDisable() override;
  void OnFrame() override;
  void OnPointerDown(PointerEvent& event) override;
  void OnDragReady(PointerEvent& event) override { event.useThreshold = false; }
  void OnDrag(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;

 private:
  void Follow(const PointerEvent& event);
  void Steer();
  void LetGo();
  Routine PassOn(Vector2 tap);
  void LetPass(bool fingers);
  Vector2 way_;            // of the handle, as a share of its reach
  double steersFrom_ = 0;  // real time: until then, it may become a tap
};
