#pragma once
#include "base/PerRun.h"
#include "engine/interface/canvas/Box.h"

namespace Quelt::UI {

// Where toasts stand: at the top right, beside the map of a room. Where standing notices reach that far, below them on
// the same axis, and one alone; where news do, further down. On an open window, where it has neither words nor buttons.
struct ToastPlace {
  Vector2 from;  // the corner or edge of the screen, as anchor and pivot
  Vector2 at;    // from there
  float width = 460;
  size_t most = 4;

  static ToastPlace Of(const Box& stack, const Node* window);
  static inline PerRun<Ref<Node>> Page;  // full of lists and buttons: there they stand as on a window

 private:
  static ToastPlace InRoom(const Box& stack);
  static ToastPlace On(const Node& window, const Box& stack);
};

}  // namespace Quelt::UI
