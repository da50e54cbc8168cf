#pragma once
#include <map>
#include <string>

#include "base/Math.h"
#include "engine/device/Texture.h"

// A headset's controller as drawn with chalk. The left one is the mirror image of the right one.
struct ChalkController {
  static constexpr int Width = 520, Height = 700;
  Own<Texture> picture;
  std::map<std::string, Vector2> parts;  // where its buttons are, in pixels from the bottom left

  static ChalkController Draw(bool right);
};
