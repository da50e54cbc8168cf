/*
 * Computes the clips of the hall from formulas and plays the fire as a loop. Note, Tick and
 * Crackle go through Once, which fills an empty place in the shared store and afterwards returns
 * the same clip. The sample functions use fixed seeds where they need noise, so a sound comes out
 * the same whenever it is made. QueltLoungeLoop sets up its source on creation and plays it at the
 * start.
 */
#include "app/home/lounge/QueltLoungeSounds.h"

#include <array>

#include "base/PerRun.h"
#include "base/Random.h"

namespace {

struct Made {
  std::array<Own<SoundClip>, QueltLoungeSounds::Notes> notes;
  Own<SoundClip> tick, crackle;
};
PerRun<Made> made;

constexpr float PerSecond = QueltLoungeSounds::Rate;

template <class F>
const Own<SoundClip>& Once(Own<SoundClip>& clip, std::string name, F samples) {
  if (!clip) {
    clip = SoundClip::Made(std::move(name), [samples] {
      return std::make_shared<const SoundData>(SoundData{1, QueltLoungeSounds::Rate, samples()});
    });
  }
  return clip;
}

}  // namespace

const Own<SoundClip>& QueltLoungeSounds::Note(int bar) {
  // Any number is allowed here, -3 gives bar 0 and 20 gives 7; NoteSamples itself indexes its
  // scale unchecked.
  bar = std::clamp(bar, 0, Notes - 1);
  return Once(made->notes[static_cast<size_t>(bar)], "LoungeNote" + std::to_string(bar),
              [bar] { return NoteSamples(bar); });
}

const Own<SoundClip>& QueltLoungeSounds::Tick() { return Once(made->tick, "LoungeTick", &TickSamples); }
const Own<SoundClip>& QueltLoungeSounds::Crackle() { return Once(made->crackle, "LoungeFire", &CrackleSamples); }

// A struck bar of wood: its tone, a higher one that dies away sooner, and a bright click.
std::vector<float> QueltLoungeSounds::NoteSamples(int bar) {
  constexpr int Scale[Notes] = {0, 2, 4, 5, 7, 9, 11, 12};  // half tones
  // Twelve half tones double the pitch, so bar 7 sounds at 1046.5 Hz, an octave above bar 0.
  const float w = 2 * Pi * 523.25f * std::exp2(static_cast<float>(Scale[bar]) / 12);
  std::vector<float> samples(61740);
  for (size_t i = 0; i < samples.size(); ++i) {
    const float t = static_cast<float>(i) / PerSecond;
    // The factor 400 * t rises to 1 within 2.5 milliseconds, which softens the onset.
    samples[i] = (std::sin(w * t) * std::exp(-3.2f * t) + 0.35f * std::sin(4 * w * t) * std::exp(-14 * t) +
                  0.2f * std::sin(9.2f * w * t) * std::exp(-60 * t)) *
                 std::min(1.0f, 400 * t) * 0.55f;
  }
  return samples;
}

std::vector<float> QueltLoungeSounds::TickSamples() {
  Random chance(3);
  std::vector<float> samples(3675);
  for (size_t i = 0; i < samples.size(); ++i) {
    const float t = static_cast<float>(i) / PerSecond;
    samples[i] =
        (0.6f * std::sin(2 * Pi * 1850 * t) * std::exp(-90 * t) + 0.4f * std::exp(-400 * t) * (2 * chance.Unit() - 1)) *
        0.8f;
  }
  return samples;
}

std::vector<float> QueltLoungeSounds::CrackleSamples() {
  // Eight seconds are made and seven and a half kept; the half second left over is for the blend.
  constexpr size_t Whole = 352800, Kept = 330750, Blend = Whole - Kept;
  Random chance(11);
  std::vector<float> samples(Whole);
  float rumble = 0;
  for (float& sample : samples) {
    rumble += ((2 * chance.Unit() - 1) - rumble) * 0.02f;
    sample = 0.9f * rumble;
  }
  for (int pop = 0; pop < 220; ++pop) {
    // The latest start plus the longest pop, 349800 + 2600, stays below Whole, so the inner loop
    // needs no check.
    const auto start = static_cast<size_t>(chance.Below(349800));
    const float size = chance.Unit();
    const bool large = size > 0.93f;
    const size_t length = large ? 2600 : 900;
    const float loud = large ? 0.9f : 0.15f + 0.35f * size, dies = large ? 300 : 900 + 1500 * chance.Unit();
    for (size_t j = 0; j < length; ++j)
      samples[start + j] += std::exp(-dies * static_cast<float>(j) / PerSecond) * loud * (2 * chance.Unit() - 1);
  }
  // The end of the loop is blended into its beginning.
  for (size_t i = 0; i < Blend; ++i)
    samples[i] = Lerp(samples[i + Kept], samples[i], static_cast<float>(i) / static_cast<float>(Blend));
  // The first sample now equals the one that followed the last kept one, so the loop runs on
  // without a jump and the tail can go.
  samples.resize(Kept);
  return samples;
}

void QueltLoungeLoop::OnCreate() {
  auto& source = node().Need<SoundSource>();
  source.clip = QueltLoungeSounds::Crackle();
  source.loop = true;
  source.volume = volume;
  source.spatial = 1;
  source.rollOff = SoundSource::RollOff::Logarithmic;
  source.minDistance = 1.2f;
  source.maxDistance = 14;
}

// Something else, such as a QueltLoungeToggle, may have started the source already; playing it
// again is avoided.
void QueltLoungeLoop::OnStart() {
  auto* source = node().Get<SoundSource>();
  if (source && !source->playing()) source->Play();
}
