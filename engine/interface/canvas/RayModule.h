#pragma once
#include "engine/interface/canvas/PointerModule.h"

// A headset's hands point at canvases in the world, beside the mouse that the program may play. The trigger presses,
// the stick scrolls.
class RayModule final : public PointerModule {
 public:
  static constexpr int FirstHand = 1000;  // the pointer of the left hand; the right one's follows
  Ref<Node> hands[2];                     // left and right; each points forwards, and doesn't while it is hidden
  bool scrolls[2] = {true, true};

  void Process(EventSystem& system) override;

 private:
  Live<std::array<bool, 2>> pressed_;
};
