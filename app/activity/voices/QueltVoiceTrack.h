#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace Quelt::Creator {

// How a mouth moves with a recorded voice: worked out once, when the voice is stored, and kept beside it as text.
class QueltVoiceTrack {
 public:
  static constexpr int Hz = 30, Values = 4;  // frames a second, bytes a frame

  // Each from 0 to 1, against the strongest moment of the voice.
  struct Moment {
    float loud = 0;
    float low = 0, middle = 0, high = 0;  // up to 500, 2000 and 6000 Hz
  };

  std::vector<uint8_t> frames;

  static QueltVoiceTrack Read(std::string_view text);  // empty where the text is none of ours
  std::string Write() const;
  static QueltVoiceTrack FromSamples(std::span<const float> samples, int rate);  // of one channel

  Moment At(double seconds) const;
  int Count() const { return static_cast<int>(frames.size()) / Values; }
  float Length() const { return static_cast<float>(Count()) / Hz; }  // in seconds
};

}  // namespace Quelt::Creator
