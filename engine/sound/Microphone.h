#pragma once
#include <mutex>
#include <string>
#include <vector>

#include "base/Object.h"
#include "engine/sound/SoundData.h"

// What one listener of a microphone takes down. Several may record from the same device at once.
class Recording final : public Object {
 public:
  Recording(double seconds, int rate, bool loop);
  ~Recording() override;

  int rate() const { return rate_; }
  // The next sample to be written. 0 when a recording that does not loop is full: it has ended.
  size_t Position() const;
  bool Running() const;
  std::vector<float> Samples() const;  // all of its length, silence where nothing was recorded yet
  std::vector<float> Last(size_t count) const;
  void Stop();

 private:
  friend class Microphones;
  void Write(std::span<const float> samples, int rate);  // on the device's thread
  mutable std::mutex mutex_;
  std::vector<float> samples_;
  size_t position_ = 0;
  double share_ = 0;  // of a sample, left from the block before
  float before_ = 0;
  int rate_;
  bool loop_, running_ = true;
};

class Microphones {
 public:
  static std::vector<std::string> Names();
  // By exact name, or the system's own choice for an empty one. None, with a line in the log, when it can't be
  // opened.
  static Own<Recording> Record(const std::string& name, double seconds, int rate, bool loop = false);
  // What a microphone of that name would hear: for tests and demonstrations. It exists from then on.
  static void Play(const std::string& name, std::span<const float> samples, int rate);
};
