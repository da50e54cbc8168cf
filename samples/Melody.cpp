#include <cstring>
#include <span>

#include "base/Math.h"
#include "samples/Samples.h"

namespace {

using Samples::MelodyRate;

// A soft bell: a few tones that fade, the high ones first.
void Strike(std::vector<float>& sound, float at, float pitch, float strength) {
  constexpr struct {
    float times, share, lasts;
  } Tones[] = {{1, 1, 1.6f}, {2, 0.35f, 0.9f}, {3.01f, 0.2f, 0.45f}, {5.4f, 0.08f, 0.12f}};
  for (size_t i = 0; i < static_cast<size_t>(3 * MelodyRate); ++i) {
    float seconds = static_cast<float>(i) / MelodyRate, value = 0;
    for (auto& tone : Tones) {
      value += tone.share * std::exp(-seconds / tone.lasts) * std::sin(2 * Pi * pitch * tone.times * seconds);
    }
    value *= std::min(1.0f, seconds * 200) * std::min(1.0f, (3 - seconds) * 4);
    // What would ring past the end rings into the beginning, so that it can go round.
    sound[(static_cast<size_t>(at * MelodyRate) + i) % sound.size()] += strength * value;
  }
}

}  // namespace

namespace {

// A bar of bass under each eight notes. Rests are -1.
std::vector<float> Tune(std::span<const int> notes, float beat, float base, float strength) {
  std::vector<float> sound(static_cast<size_t>(MelodyRate * beat * static_cast<float>(notes.size())));
  for (size_t i = 0; i < notes.size(); ++i) {
    float at = beat * static_cast<float>(i);
    float pitch = base * std::exp2(static_cast<float>(notes[i]) / 12);
    if (notes[i] != -1) Strike(sound, at, pitch, i % 4 ? strength : strength * 1.4f);
    if (i % 8 == 0) Strike(sound, at, base * (i % 16 ? 0.375f : 0.25f), 0.25f);
  }
  return sound;
}

}  // namespace

std::vector<float> Samples::Melody() {
  constexpr int Notes[] = {0,  4, 7, 9, 7, 4, 2, -1, 0,  4,  9, 12, 9, 7, 4, -1,
                           -3, 0, 4, 7, 4, 0, 2, -1, -5, -1, 2, 7,  4, 2, 0, -1};
  return Tune(Notes, 0.4f, 523.25f, 0.16f);
}

std::vector<float> Samples::Lullaby() {
  constexpr int Notes[] = {0, -1, 3,  -1, 7, -1, 10, -1, 8,  -1, 7,  -1, 3, -1, -1, -1, 5, -1, 8,  -1, 7, -1,
                           3, -1, -2, -1, 3, -1, 2,  -1, -1, -1, -4, -1, 0, -1, 3,  -1, 8, -1, 7,  -1, 5, -1,
                           3, -1, 0,  -1, 2, -1, 5,  -1, 3,  -1, -2, -1, 0, -1, -1, -1, 0, -1, -1, -1};
  return Tune(Notes, 0.34f, 392, 0.15f);
}

std::vector<float> Samples::Puzzle() {
  constexpr int Notes[] = {0, 7,  4, 7,  0, 7,  4, 7, 2, 9,  5, 9,  2,  9,  5, 9,  4,  11, 7,  11, 4, 11,
                           7, 11, 5, 12, 9, 12, 5, 9, 7, 5,  4, 7,  12, 7,  4, 7,  11, 7,  2,  5,  9, 5,
                           2, 5,  7, 5,  0, 4,  7, 4, 0, -1, 7, -1, 0,  -1, 0, -1, 12, -1, -1, -1};
  return Tune(Notes, 0.2f, 440, 0.11f);
}

// ---- short ones

std::vector<float> Samples::Right() {
  std::vector<float> sound(static_cast<size_t>(MelodyRate * 3.4f));
  Strike(sound, 0, 659.3f, 0.3f);
  Strike(sound, 0.13f, 987.8f, 0.35f);
  return sound;
}

std::vector<float> Samples::Wrong() {
  std::vector<float> sound(static_cast<size_t>(MelodyRate * 3.4f));
  Strike(sound, 0, 233.1f, 0.35f);
  Strike(sound, 0.2f, 174.6f, 0.4f);
  return sound;
}

std::vector<float> Samples::Bell() {
  std::vector<float> sound(static_cast<size_t>(MelodyRate * 4.5f));
  for (float at : {0.0f, 0.6f, 1.2f}) Strike(sound, at, 784, 0.45f);
  return sound;
}

// Noise that comes and goes, each wave a little different; it can go round.
std::vector<float> Samples::Waves() {
  constexpr float Seconds = 16;
  constexpr int Count = 3;
  std::vector<float> sound(static_cast<size_t>(MelodyRate * Seconds));
  uint32_t chance = 1;
  float slow = 0, slower = 0;
  for (int round = 0; round < 2; ++round) {  // the first one brings the filters to where they end
    for (size_t i = 0; i < sound.size(); ++i) {
      chance = chance * 1664525 + 1013904223;
      const float noise = static_cast<float>(chance >> 8) / static_cast<float>(1 << 23) - 1;
      const float at = static_cast<float>(i) / static_cast<float>(sound.size()) * Count,
                  swell = std::pow(0.5f - 0.5f * std::cos(2 * Pi * at), 2.0f);
      slow += (noise - slow) * (0.04f + 0.22f * swell);
      slower += (slow - slower) * 0.5f;
      sound[i] = slower * (0.25f + (0.75f + 0.2f * std::sin(2 * Pi * at / Count)) * swell);
    }
  }
  return sound;
}

std::string Samples::Sound(const std::vector<float>& sound) {
  std::string file = "RIFF....WAVEfmt ";
  auto add = [&file](uint32_t value, size_t bytes) { file.append(reinterpret_cast<const char*>(&value), bytes); };
  add(16, 4);
  add(1, 2);
  add(1, 2);
  add(MelodyRate, 4);
  add(MelodyRate * 2, 4);
  add(2, 2);
  add(16, 2);
  file += "data";
  add(static_cast<uint32_t>(sound.size() * 2), 4);
  for (float value : sound) {
    add(static_cast<uint16_t>(static_cast<int16_t>(std::clamp(value, -1.0f, 1.0f) * 32767)), 2);
  }
  uint32_t rest = static_cast<uint32_t>(file.size() - 8);
  std::memcpy(file.data() + 4, &rest, 4);
  return file;
}
