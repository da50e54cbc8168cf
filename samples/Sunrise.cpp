/*
 * Paints one moment of a sunrise over five layers of hills, with `time` moving the sun, the clouds
 * and the colours of the sky. Sunrise works in heights of the picture, with y going up from the
 * bottom, so shapes keep their form at any width. For each pixel it paints the sky where it can be
 * seen, then lays the hills over it from far to near.
 */
#include "base/Math.h"
#include "samples/Samples.h"

namespace {

// Rolling ground: how high a layer of hills stands at x.
float Hill(int layer, float x) {
  float l = static_cast<float>(layer);
  // Each layer stands 0.115 lower than the one behind it, from 0.46 down to 0, and its waves add
  // at most 0.072.
  return 0.46f - 0.115f * l + 0.05f * std::sin(x * (2.1f + 0.7f * l) + l * 2.3f) +
         0.022f * std::sin(x * (5.3f + 1.1f * l) + l * 4.1f);
}

// Puffs in a row, flat below.
struct Cloud {
  Vector2 puffs[5];
  float radii[5], left, right, floor;

  Cloud(int number, float time) {
    // Drifts by 0.16 while time goes from 0 to 1: the first cloud moves from 0.1 to 0.26.
    float n = static_cast<float>(number), centre = std::fmod(0.2f + 0.45f * n + 0.16f * time, 1.5f) - 0.1f;
    floor = 0.848f - 0.11f * n;
    for (int i = 0; i < 5; ++i) {
      float p = static_cast<float>(i);
      radii[i] = 0.026f + 0.015f * std::sin(p * 0.79f + 0.2f);
      puffs[i] = {centre + 0.04f * (p - 2), floor + 0.012f + 0.012f * std::sin(p * 1.7f + n)};
    }
    left = puffs[0].x - 0.05f;
    right = puffs[4].x + 0.05f;
  }
  float Cover(float x, float y, float soft) const {
    // The box is wider than the puffs, so it only saves work and doesn't cut their sides.
    if (x < left || x > right || y < floor - soft || y > floor + 0.1f) return 0;
    float outside = 1;
    for (int i = 0; i < 5; ++i) outside = std::min(outside, (Vector2{x, y} - puffs[i]).Length() - radii[i]);
    // The greater of the two distances keeps only what is inside a puff and also above the floor,
    // with a soft edge on both.
    return SmoothStep(soft, -soft, std::max(outside, floor - y));
  }
};

}  // namespace

Pixels Samples::Sunrise(int width, int height, float time) {
  const Color night = Color::Hex(0x35507A), day = Color::Hex(0x8CC6E0), dawn = Color::Hex(0xF7B58A);
  const Color glow = Color::Hex(0xFFE3B0), disc = Color::Hex(0xFFF6DC), white = Color::Hex(0xFFF3E6);
  const Color low = Lerp(dawn, glow, time), high = Lerp(night, day, time);
  const Color far = Lerp(Color::Hex(0xD9A48F), dawn, 0.3f * time), near = Color::Hex(0x1F5C57);
  // At time 0 the disc, 0.085 in radius, reaches 0.505, barely above the farthest hills there at
  // about 0.49.
  const Vector2 sun{0.62f, 0.42f + 0.36f * time};
  const Cloud clouds[] = {{0, time}, {1, time}, {2, time}};
  const float soft = 1.0f / static_cast<float>(height);

  Pixels pixels(width, height);
  for (int column = 0; column < width; ++column) {
    // The middle of the picture is the same, however wide it is.
    float x = (static_cast<float>(column - width / 2) + 0.5f) * soft + 0.5f, tops[5];
    for (int layer = 0; layer < 5; ++layer) tops[layer] = Hill(layer, x * 1.6f + 0.4f);
    for (int row = 0; row < height; ++row) {
      float y = (static_cast<float>(row) + 0.5f) * soft;
      Color color;
      // Below this some layer covers the pixel fully, so the sky is left out and the unset colour
      // never shows.
      if (y > *std::max_element(tops, tops + 5) - soft) {
        float distance = (Vector2{x, y} - sun).Length();
        color = Lerp(Lerp(low, high, SmoothStep(0.35f, 1.05f, y)), glow, 0.55f * std::exp(-distance * 5));
        color = Lerp(color, disc, SmoothStep(0.085f + soft, 0.085f - soft, distance));
        for (const Cloud& cloud : clouds) color = Lerp(color, white, 0.75f * cloud.Cover(x, y, soft));
      }
      for (int layer = 0; layer < 5; ++layer) {
        if (y > tops[layer] + soft) continue;
        float share = static_cast<float>(layer) / 4;
        // Far hills take on more glow, and each layer gets a lighter rim over its upper 0.05.
        Color ground = Lerp(Lerp(far, near, share), glow,
                            0.18f * (1 - share) + 0.1f * SmoothStep(tops[layer] - 0.05f, tops[layer], y));
        color = Lerp(color, ground, SmoothStep(soft, -soft, y - tops[layer]));
      }
      uint8_t* pixel = pixels.At(column, row);
      for (float level : {color.r, color.g, color.b}) *pixel++ = static_cast<uint8_t>(Clamp01(level) * 255 + 0.5f);
      *pixel = 255;
    }
  }
  return pixels;
}
