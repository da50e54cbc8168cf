#pragma once
#include <atomic>
#include <functional>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "base/Event.h"

struct OpusEncoder;

// Turns what a microphone hears into frames for the others. The microphone's thread feeds it; the rest is said and
// asked on the main thread.
class VoiceRecorder final : public Object {
 public:
  VoiceRecorder();
  ~VoiceRecorder() override;

  // The owner of the microphone listens: it opens it, closes it, or opens it again with another device.
  Event<> Changed;
  void SetRecording(bool on);
  bool recording() const { return recording_; }
  bool recordWhenJoined = false;  // begins by itself once the voice client is in its room
  void SetDevice(std::string name);
  const std::string& device() const { return device_; }  // empty: the system's choice
  void Restart() { Changed(); }

  bool Transmitting() const;                                    // right now, so that others hear it
  float Peak() const { return recording_ ? peak_.load() : 0; }  // 0 to 1, of the last frame

  void Feed(std::span<const float> mono);  // 48 kHz; from any thread

 private:
  friend class VoiceClient;
  using Sink = std::function<void(uint32_t number, std::string_view frame)>;
  void SetSink(Sink sink);
  void Encode();

  std::string device_;
  std::atomic<bool> recording_ = false;
  std::atomic<float> peak_ = 0;
  std::atomic<double> spokeAt_ = -1;
  std::mutex lock_;
  OpusEncoder* encoder_;      // under the lock, as is the rest
  std::vector<float> frame_;  // not yet full
  uint32_t number_ = 0;
  Sink sink_;
};
