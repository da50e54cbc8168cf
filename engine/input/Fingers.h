#pragma once
#include <span>

#include "base/Math.h"

// A finger on the screen. In the frame in which it is lifted it is still there, with `ended` set.
struct Finger {
  int id = 0;                         // stays the same while it touches; from 0
  Vector2 start, position, movement;  // pixels from the bottom left; the movement is that of this frame
  double startTime = 0;               // real time
  bool began = false, ended = false;
};

namespace Fingers {

bool Present();  // whether there is a touch screen
std::span<const Finger> All();
const Finger* Find(int id);
// The one that touched first, while nothing else did; none before, and after it has gone.
const Finger* Primary();

}  // namespace Fingers
