/*
 * Turns a picture into the 4 by 4 pixel blocks that a graphics device reads, 16 bytes a block, and
 * picks the power-of-two size to bring it to beforehand.
 */
#include "engine/files/PackedPixels.h"

#include <bit>
#include <cmath>
#include <cstring>

#include "base/Workers.h"
#include "engine/files/PackedBlocks.h"

int NearestPowerOfTwo(int side, int most) {
  auto below = [](int value) { return static_cast<int>(std::bit_floor(static_cast<unsigned>(std::max(value, 4)))); };
  int low = below(side), high = low * 2;
  // A tie goes down: 96 lies 32 from both 64 and 128 and gives 64, while 100 gives 128.
  return std::min(high - side < side - low ? high : low, below(most));
}

std::pair<int, int> PackedSize(int width, int height, int longest) {
  float scale = std::min(1.0f, static_cast<float>(longest) / static_cast<float>(std::max(width, height)));
  auto side = [&](int from) {
    int scaled = static_cast<int>(std::nearbyint(scale * static_cast<float>(from)));
    // Cutting to a multiple of 4 can tip the choice: 387 becomes 384, halfway between 256 and 512,
    // so 256.
    return NearestPowerOfTwo(std::max(scaled / 4 * 4, 4), longest);
  };
  return {side(width), side(height)};
}

std::vector<uint8_t> Pack(const Pixels& pixels, Packing packing) {
  const size_t across = static_cast<size_t>((pixels.width + 3) / 4),
               rows = static_cast<size_t>((pixels.height + 3) / 4);
  std::vector<uint8_t> packed(across * rows * 16);
  // Rows of blocks write to ranges of their own, so they can be packed at once and in any order.
  auto pack = [&](size_t row) {
    uint8_t block[64], *to = &packed[row * across * 16];
    for (int x = 0; x < pixels.width; x += 4, to += 16) {
      for (int i = 0; i < 16; ++i) {  // what lies beyond the edge is as the edge
        int right = std::min(x + i % 4, pixels.width - 1),
            up = std::min(static_cast<int>(row) * 4 + i / 4, pixels.height - 1);
        std::memcpy(block + i * 4, pixels.At(right, up), 4);
      }
      packing == Packing::Etc2 ? PackEtc2(block, to) : PackBc7(block, to);
    }
  };
  if (rows > 8)
    Workers::Each(rows, pack);
  else
    for (size_t row = 0; row < rows; ++row) pack(row);
  return packed;
}
