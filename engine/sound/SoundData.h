#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// Decoded sound: samples from -1 to 1, channels side by side. Never changed once it plays, so that the mixer's
// thread may read it.
struct SoundData {
  int channels = 1, rate = 48000;
  std::vector<float> samples;
  size_t Frames() const { return samples.size() / static_cast<size_t>(channels); }
  double Seconds() const { return static_cast<double>(Frames()) / rate; }

  // MP3, Ogg Vorbis, WAV, m4a and whatever else its content shows it to be; works on any thread. Answers what
  // is wrong with the file, or nothing.
  static std::string Decode(std::span<const uint8_t> file, SoundData& into);
};

// Sound that is made while it plays: a film's, or a voice from afar. Called on the mixer's thread.
class SoundFeed {
 public:
  virtual ~SoundFeed() = default;
  virtual int Rate() const { return 48000; }
  // Fills two channels side by side; where it has too little it fills the rest with silence.
  virtual void Read(std::span<float> stereo) = 0;
  virtual bool Ended() const { return false; }
};
