/*
 * Turns one channel of samples into four bytes per frame: loudness, then the strength of three
 * frequency bands. A first pass measures each frame, its loudness over its own samples and its
 * bands over a window around its middle, and keeps the greatest value of each kind. A second pass
 * divides by these, so it can begin only once all frames are measured.
 */
#include "engine/sound/SpokenFrames.h"

#include <array>
#include <cmath>
#include <complex>

#include "base/Math.h"

namespace {

constexpr int Hz = 30;
constexpr size_t Values = 4;
constexpr size_t Window = 512;                // samples that are looked at for one frame
constexpr float Bands[] = {500, 2000, 6000};  // Hz, where each ends
using Strengths = std::array<float, Values>;

const std::array<float, Window>& Hann() {
  static const std::array<float, Window> weights = [] {
    std::array<float, Window> made;
    for (size_t i = 0; i < Window; ++i)
      made[i] = 0.5f - 0.5f * std::cos(2 * std::numbers::pi_v<float> * static_cast<float>(i) / (Window - 1));
    return made;
  }();
  return weights;
}

// The root of the mean square. Dividing by at least 1 makes an empty span give 0 instead of NaN.
float Loudness(std::span<const float> samples) {
  double sum = 0;
  for (const float sample : samples) sum += static_cast<double>(sample) * sample;
  return static_cast<float>(std::sqrt(sum / static_cast<double>(std::max<size_t>(samples.size(), 1))));
}

// The spectrum of a signal, in its place. Both parts have the same length, a power of two.
void Transform(std::span<float> real, std::span<float> imaginary) {
  const size_t length = real.size();
  // `other` counts along with `i`, but with its bits mirrored: for a length of 8, 1, 2, 3 give 4,
  // 2, 6. Swapping only while `i` is the smaller keeps a pair from being swapped back.
  for (size_t i = 1, other = 0; i < length; ++i) {  // each changes places with that of the mirrored number
    size_t bit = length / 2;
    for (; other & bit; bit /= 2) other ^= bit;
    other ^= bit;
    if (i < other) std::swap(real[i], real[other]), std::swap(imaginary[i], imaginary[other]);
  }
  for (size_t size = 2; size <= length; size *= 2) {
    const std::complex<double> turn = std::polar(1.0, -2 * std::numbers::pi / static_cast<double>(size));
    for (size_t start = 0; start < length; start += size) {
      std::complex<double> factor = 1;
      for (size_t a = start, b = start + size / 2; b < start + size; ++a, ++b, factor *= turn) {
        const std::complex<double> upper(real[a], imaginary[a]);
        const std::complex<double> lower = factor * std::complex<double>(real[b], imaginary[b]);
        real[a] = static_cast<float>((upper + lower).real()), imaginary[a] = static_cast<float>((upper + lower).imag());
        real[b] = static_cast<float>((upper - lower).real()), imaginary[b] = static_cast<float>((upper - lower).imag());
      }
    }
  }
}

void MeasureBands(std::span<const float> samples, size_t start, int rate, Strengths& into) {
  std::array<float, Window> real{}, imaginary{};
  // Past the end of the samples the window stays zero, so short recordings work too.
  for (size_t i = 0; i < Window && start + i < samples.size(); ++i) real[i] = samples[start + i] * Hann()[i];
  Transform(real, imaginary);
  std::array<float, 3> power{};
  // Number 0 is the constant part and no sound. The upper half only mirrors the lower one, as the
  // signal is real.
  for (size_t i = 1; i < Window / 2; ++i) {
    const float frequency = static_cast<float>(i) * static_cast<float>(rate) / Window;
    // A frequency on a border counts to the band above: at a rate of 16000, number 16 is exactly
    // 500 Hz and goes to the second band. From 6000 Hz on the result is 3, and it is left out.
    const auto band = std::ranges::upper_bound(Bands, frequency) - std::begin(Bands);
    if (band < 3) power[static_cast<size_t>(band)] += real[i] * real[i] + imaginary[i] * imaginary[i];
  }
  for (size_t band = 0; band < 3; ++band) into[band + 1] = std::sqrt(power[band]);
}

}  // namespace

std::vector<uint8_t> SpokenFrames(std::span<const float> samples, int rate) {
  if (samples.empty() || rate <= 0) return {};
  const auto step = static_cast<size_t>(std::max(rate / Hz, 1));
  // Rounded up, so that an incomplete last frame counts: 1000 samples in steps of 533 make 2
  // frames.
  std::vector<Strengths> measured((samples.size() + step - 1) / step);
  Strengths most;
  // Above zero, so that silence divides to 0 and not to NaN.
  most.fill(0.000001f);
  for (size_t i = 0; i < measured.size(); ++i) {
    const size_t begin = i * step, end = std::min(samples.size(), begin + step);
    const size_t latest = samples.size() > Window ? samples.size() - Window : 0;
    // Centred on the frame, but kept inside the recording. At 16000, frame 0 covers samples 0 to
    // 533 and its window starts at 266 - 256 = 10. The first check keeps the unsigned subtraction
    // from wrapping below zero.
    const size_t start = begin + end < Window ? 0 : std::min((begin + end) / 2 - Window / 2, latest);
    measured[i][0] = Loudness(samples.subspan(begin, end - begin));
    MeasureBands(samples, start, rate, measured[i]);
    for (size_t value = 0; value < Values; ++value) most[value] = std::max(most[value], measured[i][value]);
  }
  std::vector<uint8_t> frames;
  frames.reserve(measured.size() * Values);
  for (const Strengths& frame : measured) {
    for (size_t value = 0; value < Values; ++value)
      frames.push_back(static_cast<uint8_t>(std::nearbyint(std::clamp(frame[value] / most[value], 0.0f, 1.0f) * 255)));
  }
  return frames;
}
