/*
 * Builds short sounds as lists of samples, MelodyRate of them to a second. Each sound starts as
 * Silence, and Tone and Burst add themselves into it, so parts that overlap are summed. Sounds
 * that need chance start a Chance of their own from the same state, so none depends on which were
 * made before.
 */
#include "base/Math.h"
#include "samples/Samples.h"

namespace {

using Samples::MelodyRate;

std::vector<float> Silence(float seconds) { return std::vector<float>(static_cast<size_t>(MelodyRate * seconds)); }

// The same at every making.
class Chance {
 public:
  float operator()() {  // -1 to 1
    state_ = state_ * 1664525 + 1013904223;
    // Keeps the upper 24 bits, which a float holds exactly and which vary better than the low
    // ones. The first call gives 4006077 / 8388608 - 1, about -0.52.
    return static_cast<float>(state_ >> 8) / static_cast<float>(1 << 23) - 1;
  }
  float Between(float low, float high) { return Lerp(low, high, ((*this)() + 1) / 2); }

 private:
  uint32_t state_ = 7;
};

// A tone that goes from one pitch to another and fades. What would sound past the end sounds at the beginning.
void Tone(std::vector<float>& sound, float at, float from, float to, float lasts, float strength) {
  float turn = 0;
  const auto count = static_cast<size_t>(lasts * MelodyRate);
  for (size_t i = 0; i < count; ++i) {
    const float share = static_cast<float>(i) / static_cast<float>(count);
    // The angle is summed step by step, so the wave stays unbroken while the pitch moves.
    turn += 2 * Pi * Lerp(from, to, share) / MelodyRate;
    // Rises over the first twelfth, then falls to nearly 0, so neither end clicks. A tone of 0.12
    // seconds rises for 0.01.
    const float swell = std::min(share * 12, 1.0f) * (1 - share) * (1 - share);
    sound[(static_cast<size_t>(at * MelodyRate) + i) % sound.size()] +=
        strength * swell * (std::sin(turn) + 0.25f * std::sin(2 * turn));
  }
}

// A short burst of noise: the smaller `dull`, the duller.
void Burst(std::vector<float>& sound, Chance& chance, float at, float lasts, float dull, float strength) {
  float slow = 0;
  const auto count = static_cast<size_t>(lasts * MelodyRate);
  for (size_t i = 0; i < count; ++i) {
    // Moves only a share of the way to each new value, which takes away the high pitches but also
    // loudness.
    slow += (chance() - slow) * dull;
    const float share = static_cast<float>(i) / static_cast<float>(count);
    sound[(static_cast<size_t>(at * MelodyRate) + i) % sound.size()] += strength * slow * std::exp(-6 * share);
  }
}

}  // namespace

std::vector<float> Samples::Rain() {
  std::vector<float> sound = Silence(12);
  Chance chance;
  // About 430 drops a second, some seven sounding at once. Those that start near the end run over
  // into the beginning.
  for (int drop = 0; drop < 5200; ++drop)
    Burst(sound, chance, chance.Between(0, 12), chance.Between(0.004f, 0.03f), chance.Between(0.1f, 0.7f), 0.16f);
  return sound;
}

std::vector<float> Samples::Birds() {
  std::vector<float> sound = Silence(14);
  Chance chance;
  for (float at : {0.4f, 2.1f, 3.0f, 5.2f, 6.9f, 7.6f, 9.8f, 11.3f, 12.4f}) {
    const float pitch = chance.Between(2300, 4100), rise = chance.Between(0.7f, 1.35f);
    const int calls = 2 + static_cast<int>(chance.Between(0, 4));
    for (int call = 0; call < calls; ++call)
      Tone(sound, at + 0.16f * static_cast<float>(call), pitch, pitch * rise, 0.12f, chance.Between(0.12f, 0.3f));
  }
  return sound;
}

std::vector<float> Samples::Ticking() {
  std::vector<float> sound = Silence(4);
  Chance chance;
  // Eight ticks half a second apart fill the four seconds, and their number is even, so pitches
  // still alternate when the sound goes round.
  for (int tick = 0; tick < 8; ++tick) {
    const float at = 0.5f * static_cast<float>(tick), pitch = tick % 2 ? 1900.0f : 2500.0f;
    Burst(sound, chance, at, 0.02f, 0.9f, 0.5f);
    Tone(sound, at, pitch, pitch * 0.8f, 0.04f, 0.35f);
  }
  return sound;
}

std::vector<float> Samples::Knocking() {
  std::vector<float> sound = Silence(1.4f);
  Chance chance;
  for (float at : {0.05f, 0.3f, 0.55f}) {
    // A dullness of 0.12 leaves about a quarter of the noise's level, hence a strength above 1.
    Burst(sound, chance, at, 0.12f, 0.12f, 2.2f);
    Tone(sound, at, 190, 120, 0.14f, 0.6f);
  }
  return sound;
}

std::vector<float> Samples::Fanfare() {
  std::vector<float> sound = Silence(2.6f);
  constexpr std::pair<float, float> Notes[]{{0, 392},       {0.18f, 523.25f}, {0.36f, 659.3f},  {0.54f, 784},
                                            {0.9f, 659.3f}, {1.08f, 784},     {1.08f, 523.25f}, {1.08f, 1046.5f}};
  // The last three notes start together as a chord and end at 2.58 seconds, just before the sound
  // does.
  for (auto [at, pitch] : Notes) Tone(sound, at, pitch, pitch, at < 1 ? 0.5f : 1.5f, 0.28f);
  return sound;
}

std::vector<float> Samples::Countdown() {
  std::vector<float> sound = Silence(4.4f);
  for (float at : {0.0f, 1.0f, 2.0f}) Tone(sound, at, 660, 660, 0.3f, 0.5f);
  Tone(sound, 3, 1320, 1320, 1.3f, 0.55f);
  return sound;
}

std::vector<float> Samples::Applause() {
  std::vector<float> sound = Silence(5);
  Chance chance;
  for (int clap = 0; clap < 900; ++clap) {
    // Swells over the first half second and dies down from 3.4 seconds on.
    const float at = chance.Between(0, 4.7f), swell = std::min({at * 2, (5 - at) / 1.6f, 1.0f});
    Burst(sound, chance, at, chance.Between(0.02f, 0.05f), chance.Between(0.25f, 0.6f), 0.35f * swell);
  }
  return sound;
}
