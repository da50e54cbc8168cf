#pragma once
#include "base/PerRun.h"
#include "engine/interface/canvas/Box.h"

namespace Quelt::UI {

// Where toasts stand that don't lie over a room: with an open window, at the upper right as well, where that has
// neither words nor buttons; above all that floats before the eyes of who wears a headset.
struct ToastPlace {
  Vector2 from;  // the corner or edge of the screen, as anchor and pivot
  Vector2 at;    // from there
  float width = 460;

  static ToastPlace On(const Node& window, Box& stack);
  static ToastPlace Floating();
  static inline PerRun<Ref<Node>> Page;  // full of lists and buttons: there they stand as on a window
};

}  // namespace Quelt::UI
