#pragma once
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "base/Object.h"
#include "engine/sound/SoundData.h"

// Hears a microphone for as long as it lives, on the device's thread. Several may hear the same one at once; it is
// open only while somebody does.
class Listening final : public Object {
 public:
  using Heard = std::function<void(std::span<const float> samples, int rate)>;
  Listening(std::string name, Heard heard) : name_(std::move(name)), heard_(std::move(heard)) {}
  ~Listening();
  bool Lost() const;  // the microphone was pulled out

 private:
  friend class Microphones;
  const std::string name_;
  const Heard heard_;
};

// The recording of one listener of a microphone.
class Recording final : public Object {
 public:
  Recording(double seconds, int rate, bool loop);
  ~Recording() override { Stop(); }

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
  Own<Listening> listening_;
};

class Microphones {
 public:
  static std::vector<std::string> Names();
  // Opens a microphone by its exact name, or the system's own choice for an empty one. None, with a line in the log,
  // when it can't be opened.
  static Own<Listening> Listen(const std::string& name, Listening::Heard heard);
  static Own<Recording> Record(const std::string& name, double seconds, int rate, bool loop = false);
  // Plays sound into a microphone of that name, for tests and demonstrations. It exists from then on, until it is
  // pulled out.
  static void Play(const std::string& name, std::span<const float> samples, int rate);
  static void PullOut(const std::string& name);
};
