/*
 * Writes samples as a 16-bit WAV file, and reads sound files into a single channel.
 */
#include "app/activity/voices/QueltWav.h"

#include <cmath>

#include "engine/sound/SoundData.h"

namespace Quelt::Creator {

std::string QueltWav::Write(std::span<const float> samples, int rate, int channels) {
  std::string file;
  file.reserve(44 + samples.size() * 2);
  auto number = [&](size_t value, int bytes) {
    // Lowest byte first, as WAV wants it: 22050, or 0x5622, is written as 22 56 00 00.
    for (int i = 0; i < bytes; ++i) file += static_cast<char>(value >> 8 * i);
  };
  const auto rateOf = static_cast<size_t>(rate), block = static_cast<size_t>(channels) * 2;
  const size_t size = samples.size() * 2;
  file += "RIFF";
  // The size counts what follows this field: 36 more bytes of header, then the samples.
  number(36 + size, 4);
  file += "WAVEfmt ";
  number(16, 4);
  number(1, 2);  // plain samples
  number(block / 2, 2);
  number(rateOf, 4);
  number(rateOf * block, 4);
  number(block, 2);
  number(16, 2);
  file += "data";
  number(size, 4);
  // Clamped first, since a louder sample would wrap round in two bytes. -1 becomes -32767, whose
  // low bytes are 01 80.
  for (const float sample : samples)
    number(static_cast<size_t>(static_cast<int>(std::nearbyint(std::clamp(sample, -1.0f, 1.0f) * 32767))), 2);
  return file;
}

QueltWav::Sound QueltWav::Read(std::string_view file) {
  SoundData data;
  if (!SoundData::Decode({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, data).empty()) return {};
  Sound sound{std::vector<float>(data.Frames()), data.rate};
  const auto channels = static_cast<size_t>(data.channels);
  // Channels are interleaved, so i / channels is the frame. In stereo, 0.6 and 0.2 average to 0.4.
  for (size_t i = 0; i < data.samples.size(); ++i)
    sound.samples[i / channels] += data.samples[i] / static_cast<float>(channels);
  return sound;
}

}  // namespace Quelt::Creator
