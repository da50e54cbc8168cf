#pragma once
#include <string_view>

#include "base/Math.h"
#include "engine/files/Pixels.h"

// Draws the pictures that cover grounds: stone, concrete, grass, water. They repeat without a seam. Works on any
// thread.
struct GroundPictures {
  static constexpr int Size = 512;
  Pixels colour, bump;  // `bump`: the way the surface faces, as normal maps have it

  static GroundPictures Draw(std::string_view id);  // one that isn't known looks like "slab"
  static Color Mean(std::string_view id);           // of its colours, in linear light
  static Pixels Noise();                            // soft hills, for patches
  // What makes a mown lawn lighter and darker: red its stripes and blades, green soft patches; a half changes nothing.
  static Pixels Lawn();
};
