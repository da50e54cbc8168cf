/*
 * Makes smooth noise by giving each whole-number corner a fixed pseudo-random height and blending
 * the four corners around a point.
 */
#pragma once
#include <cmath>
#include <cstdint>

// Soft hills between 0 and 1, the same everywhere: for flames that waver and chalk that is uneven.
inline float Noise(float x, float y) {
  const auto chance = [](int32_t column, int32_t row) {
    // Unsigned numbers wrap around, so negative columns and rows work as well.
    uint32_t mixed = static_cast<uint32_t>(column) * 374761393u + static_cast<uint32_t>(row) * 668265263u;
    mixed = (mixed ^ (mixed >> 13)) * 1274126177u;
    // Keeps the upper 24 bits, which a float holds exactly, and scales them to 0 up to just below
    // 1.
    return static_cast<float>((mixed ^ (mixed >> 16)) >> 8) * 0x1p-24f;
  };
  // Rounds down for negative numbers, too: -0.25 lies in cell -1, 0.75 of the way across.
  const float left = std::floor(x), below = std::floor(y);
  const auto column = static_cast<int32_t>(left), row = static_cast<int32_t>(below);
  // Flat at both ends, so neighbouring cells meet without a crease: 0.25 becomes 0.156, and 0.5
  // stays 0.5.
  const auto soft = [](float way) { return way * way * (3 - 2 * way); };
  const float across = soft(x - left), up = soft(y - below);
  const float low = chance(column, row) * (1 - across) + chance(column + 1, row) * across,
              high = chance(column, row + 1) * (1 - across) + chance(column + 1, row + 1) * across;
  return low * (1 - up) + high * up;
}
