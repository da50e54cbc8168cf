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
  struct Covered {  // by what somebody has just pressed, though it may be gone
    Vector3 way;
    float distance = 0;
    double until = -1;
  };
  Hit Find(const Ray& ray, const Covered& covered, Node& instead) const;
  Live<std::array<bool, 2>> pressed_;
  Live<std::array<Covered, 2>> covered_;
};
