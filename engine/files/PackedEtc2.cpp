// Each half of a block has a colour of its own, and each pixel is as much lighter or darker as one of four steps says.
// Alpha stands beside it, with eight steps.
#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>

#include "engine/files/PackedBlocks.h"

namespace {

constexpr int Lighter[8][2] = {{2, 8}, {5, 17}, {9, 29}, {13, 42}, {18, 60}, {24, 80}, {33, 106}, {47, 183}};
// In each row the fourth step is the lowest and the last the highest; PackAlpha takes its reach
// from these two.
constexpr int Clearer[16][8] = {
    {-3, -6, -9, -15, 2, 5, 8, 14}, {-3, -7, -10, -13, 2, 6, 9, 12}, {-2, -5, -8, -13, 1, 4, 7, 12},
    {-2, -4, -6, -13, 1, 3, 5, 12}, {-3, -6, -8, -12, 2, 5, 7, 11},  {-3, -7, -9, -11, 2, 6, 8, 10},
    {-4, -7, -8, -11, 3, 6, 7, 10}, {-3, -5, -8, -11, 2, 4, 7, 10},  {-2, -6, -8, -10, 1, 5, 7, 9},
    {-2, -5, -8, -10, 1, 4, 7, 9},  {-2, -4, -8, -10, 1, 3, 7, 9},   {-2, -5, -7, -10, 1, 4, 6, 9},
    {-3, -4, -7, -10, 2, 3, 6, 9},  {-1, -2, -3, -10, 0, 1, 2, 9},   {-4, -6, -8, -9, 3, 5, 7, 8},
    {-3, -5, -7, -9, 2, 4, 6, 8}};
constexpr int NoChange = 13, SameStep = 4;  // the steps that have a place for what is the same everywhere

using Color = std::array<int, 3>;

// `off` is the summed square error of the best steps so far. It starts at the maximum, so that the
// first row tried in Choose is always taken.
struct Half {
  int pixels[8];  // by their numbers in the block
  Color color;    // as it is written
  int steps = 0, choices[8] = {}, off = std::numeric_limits<int>::max();
};

// Tries all eight rows of `Lighter` around the colour as a reader will see it, and keeps the one
// with the least error. The low bit of a choice picks the larger step, the high bit makes it
// darker: in the first row, choices 0 to 3 are +2, +8, -2 and -8.
void Choose(const uint8_t* pixels, Half& half, const Color& shown) {
  for (int steps = 0; steps < 8; ++steps) {
    int off = 0, choices[8];
    // A row that is already no better is given up. Its later choices stay unset, but the test
    // below keeps them from being copied.
    for (int i = 0; i < 8 && off < half.off; ++i) {
      const uint8_t* pixel = pixels + half.pixels[i] * 4;
      int nearest = std::numeric_limits<int>::max();
      for (int choice = 0; choice < 4; ++choice) {
        int by = Lighter[steps][choice & 1] * (choice & 2 ? -1 : 1), wrong = 0;
        for (int part = 0; part < 3; ++part) {
          int one = std::clamp(shown[part] + by, 0, 255) - pixel[part];
          wrong += one * one;
        }
        if (wrong < nearest) {
          nearest = wrong;
          choices[i] = choice;
        }
      }
      off += nearest;
    }
    if (off < half.off) {
      half.off = off;
      half.steps = steps;
      std::copy_n(choices, 8, half.choices);
    }
  }
}

// Packs the block both ways, split into left and right and into top and bottom, and keeps the one
// with less error; on a tie the first stays.
uint64_t PackColors(const uint8_t* pixels) {
  uint64_t best = 0;
  int least = std::numeric_limits<int>::max();
  for (uint64_t above : {0, 1}) {  // one half above the other, or beside it
    Half halves[2];
    Color mean[2];
    for (int side = 0; side < 2; ++side) {
      Half& half = halves[side];
      Color sum{};
      for (int i = 0; i < 8; ++i) {
        // Side by side, pixel 5 of the second half is 2 * 4 + 2 + 1 = 11: third row, last column.
        half.pixels[i] = above ? side * 8 + i : i / 2 * 4 + side * 2 + i % 2;
        for (int part = 0; part < 3; ++part) sum[part] += pixels[half.pixels[i] * 4 + part];
      }
      for (int part = 0; part < 3; ++part) mean[side][part] = (sum[part] + 4) / 8;
    }
    // Colours that are much alike are written more exactly.
    auto in = [&](int side, int part, int most) { return (mean[side][part] * most + 127) / 255; };
    // The second colour is then written as its difference from the first, in three bits with a
    // sign, hence -4 to 3. One part out of range sends both colours to four bits.
    bool alike = true;
    for (int part = 0; part < 3; ++part) {
      int apart = in(1, part, 31) - in(0, part, 31);
      alike = alike && apart >= -4 && apart <= 3;
    }
    for (int side = 0; side < 2; ++side) {
      Color shown;
      for (int part = 0; part < 3; ++part) {
        int written = halves[side].color[part] = in(side, part, alike ? 31 : 15);
        // Widens the number as a reader does, so that errors are measured against what will be
        // seen. A mean of 165 is written as 20 in five bits and comes back as 165; in four bits it
        // is 10 and comes back as 170.
        shown[part] = alike ? written << 3 | written >> 2 : written * 17;
      }
      Choose(pixels, halves[side], shown);
    }
    if (halves[0].off + halves[1].off >= least) continue;
    least = halves[0].off + halves[1].off;
    best = static_cast<uint64_t>(alike) << 33 | above << 32 | static_cast<uint64_t>(halves[0].steps) << 37 |
           static_cast<uint64_t>(halves[1].steps) << 34;
    for (int part = 0; part < 3; ++part) {
      auto first = static_cast<uint64_t>(halves[0].color[part]), second = static_cast<uint64_t>(halves[1].color[part]);
      // With 20 and 18 the difference -2 becomes 6 in three bits, and the byte is 20 * 8 + 6 =
      // 166. Red takes the highest byte, then green and blue.
      best |= (alike ? first << 3 | ((second - first) & 7) : first << 4 | second) << (56 - part * 8);
    }
    for (const Half& half : halves) {
      for (int i = 0; i < 8; ++i) {
        // Pixel 6, in the second row and third column, gets place 9: its low bit goes to bit 9,
        // its high bit to bit 25.
        int place = half.pixels[i] % 4 * 4 + half.pixels[i] / 4;  // they are written by columns
        best |= static_cast<uint64_t>(half.choices[i] >> 1) << (16 + place) | static_cast<uint64_t>(half.choices[i] & 1)
                                                                                  << place;
      }
    }
  }
  return best;
}

uint64_t PackAlpha(const uint8_t* pixels) {
  int low = 255, high = 0;
  for (int i = 0; i < 16; ++i) {
    low = std::min<int>(low, pixels[i * 4 + 3]);
    high = std::max<int>(high, pixels[i * 4 + 3]);
  }
  auto written = [](int middle, int stretch, int steps) {
    return static_cast<uint64_t>(middle) << 56 | static_cast<uint64_t>(stretch) << 52 |
           static_cast<uint64_t>(steps) << 48;
  };
  // With the same alpha everywhere this is exact, since that step is 0 and leaves `middle` as it
  // is.
  uint64_t best = written(low, 1, NoChange);
  for (int i = 0; i < 16; ++i) best |= uint64_t{SameStep} << (i * 3);
  if (low == high) return best;
  int least = std::numeric_limits<int>::max();
  for (int steps = 0; steps < 16; ++steps) {
    const int* by = Clearer[steps];
    // Fits the row's reach to the spread of the alpha. For 0 to 255 the first row reaches 29, so
    // the stretch is 269 / 29 = 9 and the middle 132; its ends are -3 and 258, clamped to 0 and
    // 255. The stretch has four bits, and below 1 all steps would fall together.
    int reach = by[7] - by[3], stretch = std::clamp((high - low + reach / 2) / reach, 1, 15);
    int middle = std::clamp((low + high - (by[7] + by[3]) * stretch) / 2, 0, 255), off = 0;
    uint64_t block = written(middle, stretch, steps);
    // Stopping early leaves the block half filled, but its error then keeps it from becoming the
    // best.
    for (int i = 0; i < 16 && off < least; ++i) {
      int nearest = std::numeric_limits<int>::max();
      uint64_t choice = 0;
      for (int step = 0; step < 8; ++step) {
        int wrong = std::abs(std::clamp(middle + by[step] * stretch, 0, 255) - pixels[i * 4 + 3]);
        if (wrong < nearest) {
          nearest = wrong;
          choice = static_cast<uint64_t>(step);
        }
      }
      off += nearest * nearest;
      // Three bits for each pixel, by columns, with the first pixel highest.
      block |= choice << (45 - (i % 4 * 4 + i / 4) * 3);
    }
    if (off < least) {
      least = off;
      best = block;
    }
  }
  return best;
}

// The highest byte comes first, whatever the byte order of the machine.
void Write(uint64_t value, uint8_t* to) {
  for (int i = 0; i < 8; ++i) to[i] = static_cast<uint8_t>(value >> (56 - i * 8));
}

}  // namespace

// The alpha takes the first eight bytes and the colours the last eight.
void PackEtc2(const uint8_t* pixels, uint8_t* to) {
  Write(PackAlpha(pixels), to);
  Write(PackColors(pixels), to + 8);
}
