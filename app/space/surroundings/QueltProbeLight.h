#pragma once
#include <array>
#include <optional>

#include "base/Action.h"
#include "engine/render/Environment.h"

class Texture;

// What a cube of light shines from all sides, as few values: for the soft light that surfaces get from a sky.
class QueltProbeLight {
 public:
  static constexpr int Columns = 32, Rows = 16;
  // By latitude, from straight up, and longitude. Linear light.
  struct Around {
    std::array<Vector3, Columns * Rows> light{};
    static Vector3 Way(int row, int column);
    static float Share(int row);  // of the whole sphere, times 4 pi
  };
  // The answer comes in a later frame; none if the device failed.
  static void Read(Texture* cube, Action<const Around*> done);
};
