/*
 * Draws a sound as a row of 25 rounded bars. Hear first measures the loudness of 25 equal
 * stretches and how often the signal changes sign; SoundPicture then colours each pixel by its
 * distance from the middle line of the nearest bar.
 */
#include "engine/sound/SoundPicture.h"

#include <algorithm>
#include <cmath>

#include "base/Math.h"

namespace {

constexpr int Bars = 25;

// How loud each part of it is, from 0 to 1, and how often it goes up and down.
struct Heard {
  float loud[Bars] = {};
  float bright = 0;
};

Heard Hear(std::span<const float> samples) {
  Heard heard;
  size_t turns = 0;
  for (size_t i = 1; i < samples.size(); ++i) turns += samples[i] > 0 != samples[i - 1] > 0;
  // Changes of sign per sample: a 4000 Hz tone at 48000 Hz gives about 1/6, which is where the ink
  // becomes fully Bright.
  heard.bright = static_cast<float>(turns) / static_cast<float>(std::max<size_t>(samples.size(), 1));
  // Above zero, so that silence divides to 0 and not to NaN.
  float most = 1e-6f;
  for (size_t bar = 0; bar < Bars; ++bar) {
    const size_t from = samples.size() * bar / Bars, to = samples.size() * (bar + 1) / Bars;
    float sum = 0;
    for (size_t i = from; i < to; ++i) sum += samples[i] * samples[i];
    // With fewer samples than bars some stretches are empty; they count as silent.
    heard.loud[bar] = std::sqrt(sum / static_cast<float>(std::max<size_t>(to - from, 1)));
    most = std::max(most, heard.loud[bar]);
  }
  // A stretch a quarter as loud as the loudest gets half its height.
  for (float& loud : heard.loud) loud = std::sqrt(loud / most);  // as ears tell it
  return heard;
}

}  // namespace

Pixels SoundPicture(std::span<const float> samples, int width, int height) {
  constexpr Color Paper{0.95f, 0.91f, 0.84f}, Dull{0.16f, 0.36f, 0.58f}, Bright{0.82f, 0.33f, 0.22f};
  constexpr float Side = 0.1f, High = 0.36f, Thick = 0.28f;  // shares of the picture, and of the place of a bar
  const Heard heard = Hear(samples);
  const Color ink = Lerp(Dull, Bright, Clamp01(heard.bright * 6));
  const float wide = static_cast<float>(width), high = static_cast<float>(height),
              pitch = wide * (1 - 2 * Side) / static_cast<float>(Bars), round = pitch * Thick;
  Pixels picture(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const float at = static_cast<float>(x) + 0.5f - wide * Side,
                  up = std::abs(static_cast<float>(y) + 0.5f - high / 2);
      const int bar = std::clamp(static_cast<int>(std::floor(at / pitch)), 0, Bars - 1);
      const float aside = at - (static_cast<float>(bar) + 0.5f) * pitch,
                  beyond = std::max(up - high * High * heard.loud[bar], 0.0f);
      // The distance to a line gives the bars round ends, and the clamp a soft edge one pixel
      // wide. A silent bar remains a dot.
      const Color shown = Lerp(Paper, ink, Clamp01(round + 0.5f - std::hypot(aside, beyond)));
      uint8_t* pixel = picture.At(x, y);
      for (int part = 0; part < 3; ++part)
        pixel[part] = static_cast<uint8_t>((part == 0 ? shown.r : part == 1 ? shown.g : shown.b) * 255 + 0.5f);
      pixel[3] = 255;
    }
  }
  return picture;
}
