/*
 * Compresses pictures in blocks of 4 by 4 pixels, 16 bytes each, in the layout of BC7's mode 6.
 * For each block, Line() proposes two end colours, and Fit() rounds them to what can be stored and
 * picks a step between them for each pixel. Refine() then computes better ends from those steps,
 * and Fit() judges them again. Write() packs the best choice into bits. Two separate functions
 * choose a size for a picture, with sides that are powers of two.
 */
#include "engine/render/PackedPixels.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "base/Workers.h"

namespace {

constexpr int Steps[16] = {0, 4, 9, 13, 17, 21, 26, 30, 34, 38, 43, 47, 51, 55, 60, 64};  // of 64, between the two colours

using Four = std::array<float, 4>;
struct Block {
  Four pixels[16];
};

float Dot(const Four& a, const Four& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2] + a[3] * b[3]; }

// Seven bits for each part, and a last one that all four share.
struct End {
  // `parts` go from 0 to 127 and `last` is 0 or 1, so values reach 0 to 255. The shared bit makes
  // all four values even or all odd: 100 with 1 is 201.
  int parts[4], last;
  int Value(int part) const { return parts[part] * 2 + last; }
};

End Nearest(const Four& color) {
  End best{};
  float least = 1e9f;
  // Tries both last bits and keeps the one with the smaller error. For (200, 200, 200, 255), 0 is
  // off by 1 in the fourth part, weighted to 8, while 1 is off by 1 in the other three, so 1 wins.
  for (int last : {0, 1}) {
    End end{{}, last};
    float off = 0;
    for (int part = 0; part < 4; ++part) {
      end.parts[part] = std::clamp(static_cast<int>(std::lround((color[part] - static_cast<float>(last)) / 2)), 0, 127);
      float wrong = color[part] - static_cast<float>(end.Value(part));
      off += wrong * wrong * (part == 3 ? 8.0f : 1.0f);  // what is opaque stays opaque
    }
    if (off < least) least = off, best = end;
  }
  return best;
}

struct Choice {
  End ends[2];
  int steps[16];
  float off = 0;
};

// For each pixel the step that comes nearest.
Choice Fit(const Block& block, const Four& low, const Four& high) {
  // The ends are rounded first, so that steps and error are measured against the colours that can
  // really be stored.
  Choice choice{{Nearest(low), Nearest(high)}, {}, 0};
  Four colors[16];
  for (int step = 0; step < 16; ++step) {
    for (int part = 0; part < 4; ++part) {
      // Whole-number mixing with 32 added for rounding: 10 and 20 at step 8 give (10 * 30 + 20 *
      // 34 + 32) >> 6 = 15.
      int mixed = choice.ends[0].Value(part) * (64 - Steps[step]) + choice.ends[1].Value(part) * Steps[step] + 32;
      colors[step][part] = static_cast<float>(mixed >> 6);
    }
  }
  Four way;
  for (int part = 0; part < 4; ++part) way[part] = colors[15][part] - colors[0][part];
  // Equal ends have length 0; the limit avoids dividing by it, and the guess becomes 0.
  float length = std::max(Dot(way, way), 1e-6f);
  for (int i = 0; i < 16; ++i) {
    const Four& pixel = block.pixels[i];
    Four from;
    for (int part = 0; part < 4; ++part) from[part] = pixel[part] - colors[0][part];
    int guess = std::clamp(static_cast<int>(std::lround(Dot(from, way) / length * 15)), 0, 15);
    float least = 1e9f;
    // The steps aren't quite evenly spaced and the colours are rounded, so the neighbours of the
    // guess are tried too.
    for (int step = std::max(guess - 1, 0); step <= std::min(guess + 1, 15); ++step) {
      Four wrong;
      for (int part = 0; part < 4; ++part) wrong[part] = pixel[part] - colors[step][part];
      if (float off = Dot(wrong, wrong); off < least) least = off, choice.steps[i] = step;
    }
    choice.off += least;
  }
  return choice;
}

// The two colours that suit the steps best.
bool Refine(const Block& block, const Choice& choice, Four& low, Four& high) {
  // Least squares: each pixel should be rest * low + share * high. These are the sums of the two
  // equations that follow from it, solved below for each part.
  float aa = 0, ab = 0, bb = 0;
  Four a{}, b{};
  for (int i = 0; i < 16; ++i) {
    float share = static_cast<float>(Steps[choice.steps[i]]) / 64, rest = 1 - share;
    aa += rest * rest, ab += rest * share, bb += share * share;
    for (int part = 0; part < 4; ++part) a[part] += rest * block.pixels[i][part], b[part] += share * block.pixels[i][part];
  }
  float whole = aa * bb - ab * ab;
  // If all pixels chose the same step, two ends can't be told apart: all at step 0 give 16 * 0 - 0
  // = 0. Then low and high stay as they were.
  if (std::abs(whole) < 1e-4f) return false;
  for (int part = 0; part < 4; ++part) {
    low[part] = std::clamp((a[part] * bb - b[part] * ab) / whole, 0.0f, 255.0f);
    high[part] = std::clamp((b[part] * aa - a[part] * ab) / whole, 0.0f, 255.0f);
  }
  return true;
}

// The line along which the colours of the block lie.
void Line(const Block& block, Four& low, Four& high) {
  Four middle{};
  for (const Four& pixel : block.pixels) {
    for (int part = 0; part < 4; ++part) middle[part] += pixel[part] / 16;
  }
  float spread[4][4] = {};
  for (const Four& pixel : block.pixels) {
    for (int i = 0; i < 4; ++i) {
      for (int j = 0; j < 4; ++j) spread[i][j] += (pixel[i] - middle[i]) * (pixel[j] - middle[j]);
    }
  }
  // Repeated multiplication by the spread turns this start towards the direction in which the
  // colours vary most.
  Four way{1, 1, 1, 0.5f};
  for (int round = 0; round < 6; ++round) {
    Four next{};
    for (int i = 0; i < 4; ++i) {
      for (int j = 0; j < 4; ++j) next[i] += spread[i][j] * way[j];
    }
    float length = std::sqrt(Dot(next, next));
    // A block of a single colour has no spread. The start direction stays, and both ends become
    // that colour.
    if (length < 1e-4f) break;
    for (int i = 0; i < 4; ++i) way[i] = next[i] / length;
  }
  float length = std::sqrt(Dot(way, way)), least = 1e9f, most = -1e9f;
  // Needed because the start direction isn't of length 1 and may have been kept.
  for (float& part : way) part /= length;
  for (const Four& pixel : block.pixels) {
    float along = Dot(pixel, way) - Dot(middle, way);
    least = std::min(least, along), most = std::max(most, along);
  }
  for (int part = 0; part < 4; ++part) {
    low[part] = std::clamp(middle[part] + way[part] * least, 0.0f, 255.0f);
    high[part] = std::clamp(middle[part] + way[part] * most, 0.0f, 255.0f);
  }
}

void Write(Choice choice, uint8_t* to) {
  // The first step has a bit less: it must be one of the lower half.
  if (choice.steps[0] >= 8) {
    // Swapping the ends and mirroring the steps leaves the colours the same, since Steps[15 - s]
    // is 64 - Steps[s]. Step 9 becomes 6, whose top bit is 0 and needn't be stored.
    std::swap(choice.ends[0], choice.ends[1]);
    for (int& step : choice.steps) step = 15 - step;
  }
  uint64_t words[2] = {};
  int at = 0;
  auto put = [&](int value, int bits) {
    // Lowest bit first, running over from the first word into the second.
    for (int bit = 0; bit < bits; ++bit, ++at) words[at / 64] |= static_cast<uint64_t>(value >> bit & 1) << at % 64;
  };
  put(1 << 6, 7);  // the kind of block
  for (int part = 0; part < 4; ++part) put(choice.ends[0].parts[part], 7), put(choice.ends[1].parts[part], 7);
  put(choice.ends[0].last, 1), put(choice.ends[1].last, 1);
  // Fills the block exactly: 7 + 56 + 2 + 3 + 60 = 128 bits.
  for (int i = 0; i < 16; ++i) put(choice.steps[i], i ? 4 : 3);
  for (int i = 0; i < 16; ++i) to[i] = static_cast<uint8_t>(words[i / 8] >> i % 8 * 8);
}

}  // namespace

int NearestPowerOfTwo(int side, int most) {
  auto below = [](int value) { return static_cast<int>(std::bit_floor(static_cast<unsigned>(std::max(value, 4)))); };
  // A side of 100 lies between 64 and 128 and becomes 128, and a tie such as 96 goes down to 64.
  // The result is at least 4 and at most the power of two within `most`.
  int low = below(side), high = low * 2;
  return std::min(high - side < side - low ? high : low, below(most));
}

// Scales down to `longest` but not up, then rounds each side by itself, so proportions may shift:
// 3000 by 1000 with 1024 becomes 1024 by 256.
std::pair<int, int> PackedSize(int width, int height, int longest) {
  float scale = std::min(1.0f, static_cast<float>(longest) / static_cast<float>(std::max(width, height)));
  auto side = [&](int from) {
    int scaled = static_cast<int>(std::nearbyint(scale * static_cast<float>(from)));
    return NearestPowerOfTwo(std::max(scaled / 4 * 4, 4), longest);
  };
  return {side(width), side(height)};
}

std::vector<uint8_t> Pack(const Pixels& pixels) {
  int across = (pixels.width + 3) / 4, up = (pixels.height + 3) / 4;
  std::vector<uint8_t> packed(static_cast<size_t>(across) * static_cast<size_t>(up) * 16);
  auto row = [&](size_t y) {
    for (int x = 0; x < across; ++x) {
      Block block;
      for (int i = 0; i < 16; ++i) {
        // Blocks that stick out over the edge repeat the last column or row. A width of 10 makes 3
        // blocks, and the third reads columns 8, 9, 9, 9.
        const uint8_t* from = pixels.At(std::min(x * 4 + i % 4, pixels.width - 1), std::min(static_cast<int>(y) * 4 + i / 4, pixels.height - 1));
        for (int part = 0; part < 4; ++part) block.pixels[i][part] = from[part];
      }
      Four low, high;
      Line(block, low, high);
      Choice best = Fit(block, low, high);
      for (int round = 0; round < 2 && best.off > 0 && Refine(block, best, low, high); ++round) {
        Choice next = Fit(block, low, high);
        // Rounded ends can turn out worse than computed, so a round without gain is dropped.
        if (next.off >= best.off) break;
        best = next;
      }
      // Each block has 16 bytes of its own, so rows can be packed at the same time.
      Write(best, &packed[(y * static_cast<size_t>(across) + static_cast<size_t>(x)) * 16]);
    }
  };
  // Up to 8 rows of blocks, 32 pixels, are done right here without the workers.
  up > 8 ? Workers::Each(static_cast<size_t>(up), row) : [&] { for (int y = 0; y < up; ++y) row(static_cast<size_t>(y)); }();
  return packed;
}
