// The pixels of a block lie on a line between two colours, each in one of sixteen places.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

#include "engine/files/PackedBlocks.h"

namespace {

// A value of each of a block's pixels, row by row: they are worked on all at once.
using Sixteen = float __attribute__((vector_size(64)));
using Steps = int32_t __attribute__((vector_size(64)));
using Four = std::array<float, 4>;

struct Block {
  Sixteen parts[4];  // red, green, blue, alpha
  bool opaque;
};

float Sum(const Sixteen& v) {
  auto eight = __builtin_shufflevector(v, v, 0, 1, 2, 3, 4, 5, 6, 7) +
               __builtin_shufflevector(v, v, 8, 9, 10, 11, 12, 13, 14, 15);
  auto four = __builtin_shufflevector(eight, eight, 0, 1, 2, 3) + __builtin_shufflevector(eight, eight, 4, 5, 6, 7);
  return (four[0] + four[1]) + (four[2] + four[3]);
}

Block Read(const uint8_t* pixels) {
  Block block;
  Steps words;
  std::memcpy(&words, pixels, sizeof words);
  int32_t all = -1;
  for (int i = 0; i < 16; ++i) all &= words[i];
  block.opaque = static_cast<uint32_t>(all) >> 24 == 255;
  for (int part = 0; part < 4; ++part) block.parts[part] = __builtin_convertvector(words >> (8 * part) & 255, Sixteen);
  return block;
}

// One of the two colours between which a block's pixels lie: seven bits for each part, and a last one that all share.
struct End {
  int parts[4], last;
  int Value(int part) const { return parts[part] * 2 + last; }
};

End Nearest(const Four& color, bool opaque) {
  auto with = [&](int last, float& off) {
    End end{{}, last};
    for (int part = 0; part < 4; ++part) {
      end.parts[part] = std::clamp(static_cast<int>((color[part] - static_cast<float>(last)) / 2 + 0.5f), 0, 127);
      float wrong = color[part] - static_cast<float>(end.Value(part));
      off += wrong * wrong;
    }
    return end;
  };
  float even = 0, odd = 0;
  End second = with(1, odd);
  if (opaque) return second;  // the only way to be wholly so
  End first = with(0, even);
  return even < odd ? first : second;
}

// The line along which the colours of the block lie, from one end of them to the other.
void Line(const Block& block, Four& low, Four& high) {
  Four middle;
  Sixteen off[4];
  for (int part = 0; part < 4; ++part) {
    middle[part] = Sum(block.parts[part]) / 16;
    off[part] = block.parts[part] - middle[part];
  }
  float spread[4][4];
  int widest = 0;
  for (int i = 0; i < 4; ++i) {
    for (int j = i; j < 4; ++j) spread[i][j] = spread[j][i] = Sum(off[i] * off[j]);
    if (spread[i][i] > spread[widest][widest]) widest = i;
  }
  Four way{spread[widest][0], spread[widest][1], spread[widest][2], spread[widest][3]};
  for (int round = 0; round < 3; ++round) {
    Four next{};
    float longest = 1e-6f;
    for (int i = 0; i < 4; ++i) {
      for (int j = 0; j < 4; ++j) next[i] += spread[i][j] * way[j];
      longest = std::max(longest, std::abs(next[i]));
    }
    for (int i = 0; i < 4; ++i) way[i] = next[i] / longest;
  }
  float square = std::max(way[0] * way[0] + way[1] * way[1] + way[2] * way[2] + way[3] * way[3], 1e-6f);
  Sixteen along = (off[0] * way[0] + off[1] * way[1] + off[2] * way[2] + off[3] * way[3]) / square;
  float least = along[0], most = along[0];
  for (int i = 1; i < 16; ++i) {
    least = std::min(least, along[i]);
    most = std::max(most, along[i]);
  }
  for (int part = 0; part < 4; ++part) {
    low[part] = std::clamp(middle[part] + way[part] * least, 0.0f, 255.0f);
    high[part] = std::clamp(middle[part] + way[part] * most, 0.0f, 255.0f);
  }
}

// For each pixel how far it is from one end to the other, in fifteen steps.
void Place(const Block& block, const Four& low, const Four& high, Steps& steps) {
  Four way;
  float square = 0;
  for (int part = 0; part < 4; ++part) {
    way[part] = high[part] - low[part];
    square += way[part] * way[part];
  }
  steps = Steps{};
  if (square < 1e-3f) return;
  Sixteen along{};
  for (int part = 0; part < 4; ++part) along += (block.parts[part] - low[part]) * (way[part] * 15 / square);
  steps = __builtin_convertvector(along + 0.5f, Steps);
  steps = steps < 0 ? Steps{} : steps;
  steps = steps > 15 ? Steps{} + 15 : steps;
}

// The two colours that suit the steps best.
void Refine(const Block& block, const Steps& steps, Four& low, Four& high) {
  Sixteen share = __builtin_convertvector(steps, Sixteen) / 15, rest = 1 - share;
  float aa = Sum(rest * rest), ab = Sum(rest * share), bb = Sum(share * share), whole = aa * bb - ab * ab;
  if (std::abs(whole) < 1e-4f) return;
  for (int part = 0; part < 4; ++part) {
    float a = Sum(rest * block.parts[part]), b = Sum(share * block.parts[part]);
    low[part] = std::clamp((a * bb - b * ab) / whole, 0.0f, 255.0f);
    high[part] = std::clamp((b * aa - a * ab) / whole, 0.0f, 255.0f);
  }
}

Four AsShown(const End& end) {
  Four color;
  for (int part = 0; part < 4; ++part) color[part] = static_cast<float>(end.Value(part));
  return color;
}

void Write(End low, End high, Steps& steps, uint8_t* to) {
  // The first step has a bit less: it must be one of the lower half.
  if (steps[0] >= 8) {
    std::swap(low, high);
    steps = 15 - steps;
  }
  uint64_t words[2] = {1 << 6 | static_cast<uint64_t>(low.last) << 63, static_cast<uint64_t>(high.last)};
  for (int part = 0; part < 4; ++part) {
    words[0] |= static_cast<uint64_t>(low.parts[part] | high.parts[part] << 7) << (7 + part * 14);
  }
  words[1] |= static_cast<uint64_t>(steps[0]) << 1;
  for (int i = 1; i < 16; ++i) words[1] |= static_cast<uint64_t>(steps[i]) << (i * 4);
  std::memcpy(to, words, 16);
}

}  // namespace

void PackBc7(const uint8_t* pixels, uint8_t* to) {
  Block block = Read(pixels);
  Four low, high;
  Steps steps;
  Line(block, low, high);
  Place(block, low, high, steps);
  Refine(block, steps, low, high);
  End first = Nearest(low, block.opaque), second = Nearest(high, block.opaque);
  Place(block, AsShown(first), AsShown(second), steps);
  Write(first, second, steps, to);
}
