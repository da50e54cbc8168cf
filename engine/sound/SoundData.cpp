/*
 * Decodes the sound of a media file into samples in memory, with one or two channels at the file's
 * own rate.
 */
#include "engine/sound/SoundData.h"

#include <algorithm>
#include <cmath>

#include "engine/files/MediaFile.h"

std::string SoundData::Decode(std::span<const uint8_t> file, SoundData& into) {
  constexpr size_t MostSamples = size_t{256} << 20;  // about 45 minutes of stereo
  into = {};
  MediaFile media;
  if (std::string problem = media.OpenBytes(file); !problem.empty()) return problem;
  if (!media.HasSound()) return "it holds no sound";
  into.channels = std::min(media.SoundChannels(), 2);
  into.rate = media.SoundRate();
  media.WantSound(into.rate, into.channels);
  while (media.ReadPacket()) {
    while (media.NextSound()) {
      auto samples = media.SoundSamples();
      if (into.samples.size() + samples.size() > MostSamples) {
        // Gives back no half-decoded sound along with the problem.
        into = {};
        return "it is too long";
      }
      into.samples.insert(into.samples.end(), samples.begin(), samples.end());
    }
  }
  for (float& sample : into.samples) {
    // One NaN would spread through the mixer's sum to everything that plays with it.
    if (!std::isfinite(sample)) sample = 0;
  }
  return into.samples.empty() ? "nothing in it can be played" : "";
}
