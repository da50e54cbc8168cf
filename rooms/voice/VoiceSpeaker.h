#pragma once
#include <atomic>
#include <mutex>
#include <span>
#include <string_view>
#include <vector>

struct OpusDecoder;
struct JitterBuffer_;

// Plays the voice of one player. Frames arrive when the line brings them; a mixer takes samples when it needs them, on
// a thread of its own.
class VoiceSpeaker {
 public:
  static constexpr int Rate = 48000, FrameSamples = 960;  // 20 ms

  VoiceSpeaker();
  VoiceSpeaker(const VoiceSpeaker&) = delete;
  ~VoiceSpeaker();

  void Put(uint32_t number, std::string_view frame);
  void Read(std::span<float> mono);     // silence where nothing is said
  float Peak() const { return peak_; }  // 0 to 1, of the last frame

 private:
  void Next();

  mutable std::mutex lock_;
  OpusDecoder* decoder_;
  JitterBuffer_* buffer_;
  std::vector<float> frame_;
  size_t taken_ = FrameSamples;
  int missing_ = 1000;  // frames in a row
  std::atomic<float> peak_ = 0;
};
