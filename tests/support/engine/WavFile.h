#pragma once
#include "engine/sound/SoundData.h"

// The bytes of a WAV file with this sound.
inline std::vector<uint8_t> WavFile(const SoundData& data) {
  std::vector<uint8_t> file;
  auto text = [&](const char* four) { file.insert(file.end(), four, four + 4); };
  auto number = [&](uint32_t value, int size) {
    for (int i = 0; i < size; ++i) file.push_back(static_cast<uint8_t>(value >> 8 * i));
  };
  auto rate = static_cast<uint32_t>(data.rate), size = static_cast<uint32_t>(data.samples.size() * 2);
  text("RIFF");
  number(36 + size, 4);
  text("WAVE");
  text("fmt ");
  number(16, 4);
  number(1, 2);
  number(1, 2);
  number(rate, 4);
  number(rate * 2, 4);
  number(2, 2);
  number(16, 2);
  text("data");
  number(size, 4);
  for (float sample : data.samples) number(static_cast<uint32_t>(static_cast<int>(sample * 32767)), 2);
  return file;
}
