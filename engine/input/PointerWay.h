#pragma once
#include <span>

#include "base/Math.h"

// All places at which the pointer was since the last frame, in order: for lines that follow its way. A frame alone
// knows where it ended.
namespace PointerWay {

struct Step {
  Vector2 place;  // pixels from the bottom left
  bool pressed = false, began = false;
  int finger = -1;
};
std::span<const Step> OfMouse();    // the current one, with its left button
std::span<const Step> OfFingers();  // all of them

}  // namespace PointerWay
