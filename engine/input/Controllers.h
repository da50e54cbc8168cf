#pragma once
#include <cstdint>

#include "base/Math.h"

enum class Hand : uint8_t { Left, Right };

// A headset's controller as it is in this frame. One that is missing has nothing pressed.
struct Controller {
  bool connected = false, tracked = false;
  Vector3 position;  // in the room, as the headset measures it
  Quaternion rotation;
  float trigger = 0, grip = 0;
  Vector2 stick;
  bool primary = false, secondary = false, stickClick = false, menu = false;

  static const Controller& Of(Hand hand);
};
