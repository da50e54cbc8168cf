/*
 * Draws the flat picture from a lookup. The constructor works out once, for each flat pixel, where
 * both eyes see it and how much each counts, and for each row where the seam runs. Draw then only
 * reads these tables, mixes the colours and fills its rows in parallel, each worker call writing a
 * row of its own.
 */
#include "headsets/pictures/FlatPicture.h"

#include <algorithm>

#include "base/Workers.h"

namespace Quelt::HeadsetHub {

namespace {
size_t Pixels(int width, int height) { return static_cast<size_t>(width) * static_cast<size_t>(height); }
}  // namespace

// For each pixel uv_ holds u and v of the left eye, then of the right, and weights_ one number for
// each. Both need their full size before FillLookup, which throws if they are too small.
FlatPicture::FlatPicture(const LensView& view, int width, int height)
    : width_(width),
      height_(height),
      uv_(Pixels(width, height) * 4),
      weights_(Pixels(width, height) * 2),
      seam_(view, height, 256) {
  view.FillLookup(width, height, uv_, weights_);
}

VideoPicture FlatPicture::Draw(const VideoPicture& raw) const {
  VideoPicture flat{width_, height_, std::vector<uint8_t>(Pixels(width_, height_) * 4), raw.time};
  // Mixing needs two pixels each way; a smaller picture gives one of zeros.
  if (raw.width < 2 || raw.height < 2) return flat;
  // Between the four pixels around the place.
  const auto add = [&](float u, float v, float share, float(&color)[3]) {
    // Pixel centres lie at halves, hence the 0.5. The upper limit keeps the right neighbour
    // inside: with a width of 100, u = 1 gives 98.999, so pixels 98 and 99 are read.
    const float x = std::clamp(u * static_cast<float>(raw.width) - 0.5f, 0.0f, static_cast<float>(raw.width) - 1.001f);
    const float y =
        std::clamp(v * static_cast<float>(raw.height) - 0.5f, 0.0f, static_cast<float>(raw.height) - 1.001f);
    const int left = static_cast<int>(x), top = static_cast<int>(y);
    const float right = x - static_cast<float>(left), below = y - static_cast<float>(top);
    const uint8_t* from = &raw.rgba[(Pixels(raw.width, top) + static_cast<size_t>(left)) * 4];
    const uint8_t* under = from + static_cast<ptrdiff_t>(raw.width) * 4;
    for (int i = 0; i < 3; ++i) {
      const float above = static_cast<float>(from[i]) * (1 - right) + static_cast<float>(from[i + 4]) * right;
      const float low = static_cast<float>(under[i]) * (1 - right) + static_cast<float>(under[i + 4]) * right;
      color[i] += share * (above * (1 - below) + low * below);
    }
  };
  Workers::Each(static_cast<size_t>(height_), [&](size_t row) {
    const size_t known = static_cast<size_t>(height_) - 1 - row;  // the lookup begins with the lowest row
    const float seam = seam_.Seam()[row] * static_cast<float>(width_);
    for (int column = 0; column < width_; ++column) {
      const size_t at = known * static_cast<size_t>(width_) + static_cast<size_t>(column);
      float left = weights_[2 * at], right = weights_[2 * at + 1];
      // If both eyes see the place, each keeps its side of the seam, with a soft step of a few pixels between them.
      const float over = std::clamp((static_cast<float>(column) - seam) / 12 + 0.5f, 0.0f, 1.0f);
      // With both weights 1 and the seam at 100, column 94 is all left, 100 half and half, 106 all
      // right. Where the right eye sees nothing, the left keeps its weight. The next line holds
      // the sum to 1 at most.
      left *= right > 0 ? 1 - over * right : 1;
      right = std::min(right, 1 - left);
      float color[3] = {};
      if (left > 0) add(uv_[4 * at], uv_[4 * at + 1], left, color);
      if (right > 0) add(uv_[4 * at + 2], uv_[4 * at + 3], right, color);
      uint8_t* to = &flat.rgba[(Pixels(width_, static_cast<int>(row)) + static_cast<size_t>(column)) * 4];
      // As the weights add up to 1 at most, the rounded colour still fits a byte. Places that
      // neither eye sees turn black.
      for (int i = 0; i < 3; ++i) to[i] = static_cast<uint8_t>(color[i] + 0.5f);
      to[3] = 255;
    }
  });
  return flat;
}

}  // namespace Quelt::HeadsetHub
