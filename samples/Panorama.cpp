/*
 * Paints a view of the whole surroundings, by day or night, one direction for each pixel. Panorama
 * turns column and row into an angle around and a height, then lays sky, stars or clouds, lamp,
 * hills and ground over each other in that order. Range, Star and Clouds are pure functions of the
 * direction, so pixels don't depend on one another.
 */
#include "base/Math.h"
#include "samples/Samples.h"

namespace {

// How high a range of hills stands in each direction, in shares of a right angle. It meets itself all around.
float Range(int number, float around) {
  const float n = static_cast<float>(number);
  // The factors of `around` must stay whole numbers, or the hills would have a step where the
  // circle closes. The waves add at most 0.06, so range 0 stays between 0.07 and 0.19.
  return 0.13f - 0.03f * n + 0.035f * std::sin(around * (3 + n) + n * 2.1f) +
         0.018f * std::sin(around * (7 + 2 * n) + n * 4.3f) + 0.007f * std::sin(around * 17 + n);
}

// A star here or not, and how bright.
float Star(float x, float y) {
  const float cell = 60, cx = std::floor(x * cell), cy = std::floor(y * cell);
  const float chance = std::sin(cx * 127.1f + cy * 311.7f) * 43758.5453f, share = chance - std::floor(chance);
  // The middle of a star stays far enough inside its cell that its light ends before the border,
  // so neighbouring cells needn't be asked.
  const float from = Vector2{x * cell - cx - 0.3f - 0.4f * share, y * cell - cy - 0.5f}.Length();
  // About 28 in 100 cells have a star, with a brightness from 0.3 up to 1.
  return share > 0.72f ? SmoothStep(0.09f, 0.02f, from) * (share - 0.6f) * 2.5f : 0;
}

// Puffs side by side, flat below: ten clouds all around. How much one sees of them in a direction.
float Clouds(float around, float up) {
  float most = 0;
  for (int cloud = 0; cloud < 10; ++cloud) {
    const float n = static_cast<float>(cloud), middle = n * 2 * Pi / 10 + 0.5f * std::sin(n * 3.7f);
    const float floor = 0.2f + 0.13f * (0.5f + 0.5f * std::sin(n * 5.1f)),
                away = std::remainder(around - middle, 2 * Pi);
    // Skips what no puff can reach, and cuts the cloud off flat at its floor.
    if (std::abs(away) > 0.45f || up < floor || up > floor + 0.2f) continue;
    float outside = 1;
    for (int puff = 0; puff < 5; ++puff) {
      const float place = static_cast<float>(puff) - 2, size = 0.058f + 0.022f * std::sin(n + place * 2.3f);
      // The distance to the nearest puff's edge, negative inside. Height is turned from shares of
      // a right angle into radians, to match `away`.
      outside = std::min(outside, Vector2{away - place * 0.07f, (up - floor - 0.012f) * Pi / 2}.Length() - size);
    }
    most = std::max(most, SmoothStep(0.004f, -0.004f, outside));
  }
  return most;
}

}  // namespace

Pixels Samples::Panorama(int width, bool night) {
  const int height = width / 2;
  const Color high = Color::Hex(night ? 0x0B1430 : 0x5BA3D6), low = Color::Hex(night ? 0x3C4C7C : 0xF6DDB8);
  const Color far = Color::Hex(night ? 0x2B3A63 : 0x9DB7C4), near = Color::Hex(night ? 0x101A2E : 0x4C7F58);
  const Color grass = Color::Hex(night ? 0x0E1A22 : 0x7FA65A), light = Color::Hex(night ? 0xF4F1DC : 0xFFF4CF);
  const Vector3 lamp = Vector3{0.5f, night ? 0.75f : 0.42f, 0.8f}.Unit();
  Pixels pixels(width, height);
  for (int row = 0; row < height; ++row) {
    // Row 0 looks almost straight down, and the last row almost straight up.
    const float up = (static_cast<float>(row) + 0.5f) / static_cast<float>(height) * 2 - 1, tilt = up * Pi / 2;
    for (int column = 0; column < width; ++column) {
      const float around = (static_cast<float>(column) + 0.5f) / static_cast<float>(width) * 2 * Pi;
      const Vector3 way{std::cos(tilt) * std::sin(around), std::sin(tilt), std::cos(tilt) * std::cos(around)};
      const float towards = std::max(Dot(way, lamp), 0.0f);
      Color color = Lerp(low, high, SmoothStep(0, 0.75f, up));
      if (night) color = Lerp(color, {1, 1, 1}, Clamp01(Star(around / Pi * 2 * std::cos(tilt), up * 2)));
      if (!night) color = Lerp(color, {1, 1, 1}, 0.8f * Clouds(around, up));
      color = Lerp(color, light, 0.6f * std::pow(towards, night ? 400.0f : 24.0f));
      // A disc with a radius of about 2.7 degrees, its edge fading out by 3.1.
      color = Lerp(color, light, SmoothStep(0.9985f, 0.9989f, towards));
      // The height of one row, as `up` goes through 2 over the whole picture.
      const float soft = 2.0f / static_cast<float>(height);
      // From far to near, so that nearer hills cover those behind.
      for (int range = 0; range < 4; ++range) {
        const float top = Range(range, around), share = static_cast<float>(range) / 3;
        color = Lerp(color, Lerp(far, near, share), SmoothStep(soft, -soft, up - top));
      }
      // The ground gets lighter to one's feet, with a path across.
      const float ground = SmoothStep(0.03f, -0.04f, up);
      // On flat ground this is a strip of even width, reaching 0.4 of the eye's height to either
      // side.
      const float path = std::abs(way.x) < -0.4f * way.y ? 0.5f : 0;
      color = Lerp(color, Lerp(Lerp(near, grass, Clamp01(-up * 2)), low, path * Clamp01(-up * 4)), ground);
      uint8_t* pixel = pixels.At(column, row);
      for (float level : {color.r, color.g, color.b}) *pixel++ = static_cast<uint8_t>(Clamp01(level) * 255 + 0.5f);
      *pixel = 255;
    }
  }
  return pixels;
}
