/*
 * Draws square ground pictures by arithmetic alone: hashed lattice values are blended into noise,
 * from which a drawing function for each ground makes a colour and a height at a point. Draw looks
 * up the ground, fills colours and heights, has Tune replace the colours by a blend of the table's
 * two, and then turns height differences into a normal map. Noise and Lawn use the same patterns
 * without the table, Mean the table without the patterns. Every pattern has to repeat a whole
 * number of times across the picture, or a seam shows at its sides.
 */
#include "content/spaces/GroundPictures.h"

#include <algorithm>
#include <cmath>

#include "base/Workers.h"

namespace {

// Unsigned on purpose: the products overflow, and only unsigned numbers wrap around by definition.
uint32_t Hash(uint32_t x, uint32_t y, uint32_t seed) {
  uint32_t h = x * 374761393u + y * 668265263u + seed * 2246822519u;
  h = (h ^ (h >> 13)) * 1274126177u;
  return h ^ (h >> 16);
}
float Random(int x, int y, int seed) {
  // 24 bits fit a float exactly, so this runs from 0 to 1 with both ends included.
  return static_cast<float>(Hash(static_cast<uint32_t>(x), static_cast<uint32_t>(y), static_cast<uint32_t>(seed)) &
                            0xFFFFFF) /
         float{0xFFFFFF};
}

// Flat at 0 and at 1, so that neighbouring cells of noise join without a crease.
float Smooth(float t) { return t * t * (3 - 2 * t); }

// From 0 to 1, with `cells` hills across the picture. It meets itself at the sides.
float Hills(float x, float y, int cells, int seed) {
  x *= static_cast<float>(cells);
  y *= static_cast<float>(cells);
  const int left = static_cast<int>(std::floor(x)), low = static_cast<int>(std::floor(y));
  const float across = Smooth(x - static_cast<float>(left)), up = Smooth(y - static_cast<float>(low));
  const auto at = [&](int dx, int dy) {
    // With 6 cells, x = 0.97 lies between corners 5 and 6; 6 becomes 0, the corner with which the
    // left side begins.
    const auto wrap = [cells](int v) { return (v % cells + cells) % cells; };
    return Random(wrap(left + dx), wrap(low + dy), seed);
  };
  return Lerp(Lerp(at(0, 0), at(1, 0), across), Lerp(at(0, 1), at(1, 1), across), up);
}

// Hills on hills, each half as high and half as wide.
float Rough(float x, float y, int cells, int layers, int seed) {
  float sum = 0, most = 0, share = 1;
  for (int layer = 0; layer < layers; ++layer, cells *= 2, share /= 2) {
    // Another seed for each layer, or the hills of all layers would come from the same values.
    sum += share * Hills(x, y, cells, seed + layer);
    most += share;
  }
  // Brings the sum back to 0 to 1: four layers have shares of 1 + 0.5 + 0.25 + 0.125 = 1.875.
  return sum / most;
}

// In Draw only the brightness of the colour counts, since Tune puts another hue in its place. Of
// the height only differences between neighbours count, so a constant one gives a flat surface.
struct Point {
  Color colour;
  float height = 0;  // about 0 to 1
};
using Drawer = Point (*)(float x, float y);

// How near a point is to the joint around its tile, from 0 in the joint to 1.
float Joint(float x, float y, float width) {
  const float near = std::min({x, 1 - x, y, 1 - y});
  return Smooth(Clamp01(near / width));
}

Color Shade(Color colour, float by) { return Color{colour.r * by, colour.g * by, colour.b * by}; }

Point Slab(float x, float y) {
  const float u = x * 4, v = y * 4, grain = Rough(x, y, 24, 4, 3);
  const int column = static_cast<int>(u), row = static_cast<int>(v);
  const float joint = Joint(u - std::floor(u), v - std::floor(v), 0.02f);
  const float tone = 0.92f + 0.1f * Random(column, row, 9) + 0.1f * (grain - 0.5f);
  return {Shade({0.72f, 0.71f, 0.69f}, tone * (0.55f + 0.45f * joint)), 0.5f * joint + 0.04f * grain};
}

Point Marble(float x, float y) {
  // Veins are dark where the sine crosses zero, and the noise bends them. A step of 1 in x or y
  // adds a full turn, which keeps the sides matching.
  const float bend = Rough(x, y, 4, 5, 11), vein = std::abs(std::sin((x + y + 1.2f * bend) * 2 * Pi));
  const float fine = std::abs(std::sin((x - y + 1.6f * Rough(x, y, 6, 4, 21)) * 4 * Pi));
  const float dark = 0.30f * std::pow(1 - vein, 5.0f) + 0.12f * std::pow(1 - fine, 8.0f);
  return {Shade({0.93f, 0.92f, 0.90f}, 1 - dark), 0};
}

Point Concrete(float x, float y) {
  const float large = Rough(x, y, 4, 4, 31), fine = Rough(x, y, 64, 2, 41);
  return {Shade({0.60f, 0.60f, 0.59f}, 0.86f + 0.2f * large + 0.08f * fine), 0.1f * fine};
}

Point Pavers(float x, float y) {
  // Every other row is shifted by half a paver. The number of rows must stay even, or two rows
  // alike would meet at the top and bottom.
  const float v = y * 12, row = std::floor(v), u = x * 6 + (static_cast<int>(row) % 2 ? 0.5f : 0.0f);
  // In a shifted row the half paver at the right is column 6, which becomes 0 and so gets the tone
  // of its other half at the left.
  const int column = static_cast<int>(std::floor(u)) % 6;
  // The 0.5 is the middle of a paver, farthest from a joint, so each call looks at one direction
  // only and can have its own width.
  const float joint = std::min(Joint(u - std::floor(u), 0.5f, 0.03f), Joint(0.5f, v - row, 0.06f));
  const float tone = 0.82f + 0.3f * Random(column, static_cast<int>(row), 51) + 0.12f * (Rough(x, y, 48, 3, 53) - 0.5f);
  return {Shade({0.62f, 0.46f, 0.38f}, tone * (0.5f + 0.5f * joint)), 0.6f * joint};
}

// Short blades that lie as they like, in patches with smooth grass between them. There are about `cells` of them across
// the picture. From -1, in their shade, to 1.
float Blades(float x, float y, int cells, int seed) {
  constexpr float Long = 0.75f, Thick = 0.11f;  // half of a blade; in cells
  const float patches = Smooth(Clamp01(3.2f * Rough(x, y, 6, 2, seed) - 1.1f));
  if (patches == 0) return 0;
  x *= static_cast<float>(cells);
  y *= static_cast<float>(cells);
  const int column = static_cast<int>(x), row = static_cast<int>(y);
  float sum = 0;
  // Looks at the blades rooted in this cell and its eight neighbours. That is enough only while a
  // blade with its bend and shade reaches less than one cell from its root.
  for (int near = 0; near < 9; ++near) {
    const int left = column + near % 3 - 1, low = row + near / 3 - 1;
    const auto random = [&](int what) { return Random((left + cells) % cells, (low + cells) % cells, seed + what); };
    const Vector2 way{x - static_cast<float>(left) - random(1), y - static_cast<float>(low) - random(2)};
    const float angle = 2 * Pi * random(3), along = way.x * std::cos(angle) + way.y * std::sin(angle),
                bend = 0.25f * along * along, aside = way.y * std::cos(angle) - way.x * std::sin(angle) - bend,
                tip = 1 - std::abs(along) / Long;
    if (tip <= 0) continue;
    // The shade is the same shape moved aside by twice the thickness; both get narrower towards
    // the tip.
    const float lit = Clamp01(1.6f - std::abs(aside) / (Thick * (0.4f + tip))),
                shade = Clamp01(1.6f - std::abs(aside + 2 * Thick) / (Thick * (0.4f + tip)));
    sum += (0.4f + 0.6f * random(4)) * (lit - 0.7f * shade) * std::min(3 * tip, 1.0f);
  }
  return patches * std::clamp(sum, -1.0f, 1.0f);
}

Point Grass(float x, float y) {
  const float soft = Rough(x, y, 3, 2, 61), fine = Rough(x, y, 60, 2, 67);
  return {Shade({0.60f, 0.72f, 0.38f}, 0.8f + 0.2f * soft + 0.04f * fine + 0.05f * Blades(x, y, 44, 71)), 0};
}

// Long, low waves: what is mirrored in steeper ones breaks into streaks.
Point Water(float x, float y) {
  const float waves = Rough(x, y, 6, 2, 81);
  return {Lerp(Color{0.07f, 0.24f, 0.30f}, Color{0.16f, 0.40f, 0.45f}, waves), 0.3f * waves};
}

Point Studio(float x, float y) { return {Shade({0.86f, 0.87f, 0.88f}, 0.98f + 0.03f * Rough(x, y, 8, 3, 101)), 0}; }

struct Ground {
  std::string_view id;
  Drawer draw;
  uint32_t dark, bright;  // what its darkest and lightest parts look like
};
constexpr Ground Grounds[]{{"slab", &Slab, 0xB9B2A6, 0xDDD7CB},         {"marble", &Marble, 0xC9C3BA, 0xF1EDE6},
                           {"concrete", &Concrete, 0xA8A7A2, 0xC6C4BD}, {"pavers", &Pavers, 0xA57F68, 0xD9B296},
                           {"grass", &Grass, 0x93B85A, 0xB3D278},       {"water", &Water, 0x66B9C4, 0x7CC8CE},
                           {"studio", &Studio, 0xE4E0D9, 0xEFECE6}};

const Ground& Find(std::string_view id) {
  // An unknown id gets the first entry, so the order of the table matters there.
  const Ground* found = std::ranges::find(Grounds, id, &Ground::id);
  return found == std::end(Grounds) ? Grounds[0] : *found;
}

float Brightness(const uint8_t* pixel) {
  return 0.2126f * static_cast<float>(pixel[0]) + 0.7152f * static_cast<float>(pixel[1]) +
         0.0722f * static_cast<float>(pixel[2]);
}

uint8_t Byte(float value) { return static_cast<uint8_t>(Clamp01(value) * 255 + 0.5f); }

// Its brightness decides between two colours; the few darkest and lightest pixels don't count.
void Tune(Pixels& picture, Color dark, Color bright) {
  const size_t count = picture.rgba.size() / 4;
  std::vector<float> all(count);
  for (size_t i = 0; i < count; ++i) all[i] = Brightness(&picture.rgba[i * 4]);
  // A copy, because nth_element reorders it while the blend below needs the brightness of each
  // pixel in its place.
  std::vector<float> sorted = all;
  const auto at = [&sorted](size_t place) {
    std::ranges::nth_element(sorted, sorted.begin() + static_cast<ptrdiff_t>(place));
    return sorted[place];
  };
  // Skips 2% at either end. The distance of at least 1 prevents a division by zero in a picture of
  // one brightness. With 100 and 180, a pixel of 140 comes halfway between the colours.
  const float low = at(count / 50), high = std::max(at(count - 1 - count / 50), low + 1);
  for (size_t i = 0; i < count; ++i) {
    const Color colour = Lerp(dark, bright, (all[i] - low) / (high - low));
    uint8_t* pixel = &picture.rgba[i * 4];
    pixel[0] = Byte(colour.r);
    pixel[1] = Byte(colour.g);
    pixel[2] = Byte(colour.b);
  }
}

}  // namespace

GroundPictures GroundPictures::Draw(std::string_view id) {
  const Ground& ground = Find(id);
  GroundPictures made{Pixels(Size, Size), Pixels(Size, Size)};
  std::vector<float> heights(static_cast<size_t>(Size) * Size);
  // Each row writes only its own pixels and heights, so rows can run side by side. What follows
  // needs all of them finished.
  Workers::Each(Size, [&](size_t row) {
    const int y = static_cast<int>(row);
    for (int x = 0; x < Size; ++x) {
      const Point point = ground.draw((static_cast<float>(x) + 0.5f) / Size, (static_cast<float>(y) + 0.5f) / Size);
      uint8_t* pixel = made.colour.At(x, y);
      pixel[0] = Byte(point.colour.r);
      pixel[1] = Byte(point.colour.g);
      pixel[2] = Byte(point.colour.b);
      pixel[3] = 255;
      heights[static_cast<size_t>(y * Size + x)] = point.height;
    }
  });
  Tune(made.colour, Color::Hex(ground.dark), Color::Hex(ground.bright));
  const auto height = [&](int x, int y) {
    // Wraps around: -1 becomes Size - 1, and Size becomes 0. This works only while Size is a power
    // of two.
    return heights[static_cast<size_t>((y & (Size - 1)) * Size + (x & (Size - 1)))];
  };
  constexpr float Steep = 6;
  Workers::Each(Size, [&](size_t row) {
    const int y = static_cast<int>(row);
    for (int x = 0; x < Size; ++x) {
      const Vector3 normal =
          Vector3{Steep * (height(x - 1, y) - height(x + 1, y)), Steep * (height(x, y - 1) - height(x, y + 1)), 1}
              .Unit();
      uint8_t* pixel = made.bump.At(x, y);
      pixel[0] = Byte(normal.x * 0.5f + 0.5f);
      pixel[1] = Byte(normal.y * 0.5f + 0.5f);
      pixel[2] = Byte(normal.z * 0.5f + 0.5f);
      pixel[3] = 255;
    }
  });
  return made;
}

Color GroundPictures::Mean(std::string_view id) {
  const Ground& ground = Find(id);
  const Color dark = Color::Hex(ground.dark), bright = Color::Hex(ground.bright);
  // Averages in linear light and also answers in it, unlike the colours in the table. It is an
  // estimate from the two ends, not a count of pixels.
  const auto mean = [](float a, float b) { return (ToLinear(a) + ToLinear(b)) / 2; };
  return {mean(dark.r, bright.r), mean(dark.g, bright.g), mean(dark.b, bright.b)};
}

Pixels GroundPictures::Noise() {
  constexpr int Side = 256;
  Pixels made(Side, Side);
  for (int y = 0; y < Side; ++y) {
    for (int x = 0; x < Side; ++x) {
      const float value = Rough((static_cast<float>(x) + 0.5f) / Side, (static_cast<float>(y) + 0.5f) / Side, 6, 4, 7);
      uint8_t* pixel = made.At(x, y);
      // Stretches the contrast around the middle: 0.3 becomes 0.18, and what is below 0.1875 or
      // above 0.8125 ends at 0 or 1.
      pixel[0] = pixel[1] = pixel[2] = Byte(0.5f + (value - 0.5f) * 1.6f);
      pixel[3] = 255;
    }
  }
  return made;
}

Pixels GroundPictures::Lawn() {
  constexpr int Stripes = 2;
  constexpr float Mown = 0.035f, Grown = 0.08f, Patches = 0.22f;
  Pixels made(Size, Size);
  Workers::Each(Size, [&](size_t row) {
    for (int column = 0; column < Size; ++column) {
      const float x = (static_cast<float>(column) + 0.5f) / Size, y = (static_cast<float>(row) + 0.5f) / Size;
      // The steep sine is cut off at 1 and -1, which makes even stripes with short soft edges.
      const float stripe = std::clamp(4 * std::sin(2 * Pi * Stripes * x), -1.0f, 1.0f);
      uint8_t* pixel = made.At(column, static_cast<int>(row));
      // Red and green hold half of a factor around 1, so that 0.5 means no change and brighter
      // parts fit in a byte too. Red, with stripes and blades, stays within about 0.44 to 0.56,
      // green within 0.39 to 0.61.
      pixel[0] = Byte(0.5f * (1 + Mown * stripe + Grown * Blades(x, y, 36, 71)));
      pixel[1] = Byte(0.5f * (1 + Patches * (2 * Rough(x, y, 5, 4, 61) - 1)));
      pixel[2] = 0;
      pixel[3] = 255;
    }
  });
  return made;
}
