#pragma once
#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "engine/sound/SoundData.h"

// Adds up everything that sounds, at 48 kHz in stereo. The main thread says what each voice should do; the thread
// of the sound device, or a test, asks for the next samples.
class Mixer {
 public:
  static constexpr int Rate = 48000;

  struct Voice {
    std::shared_ptr<const SoundData> data;
    std::shared_ptr<SoundFeed> feed;  // in place of data
    double position = 0;              // in frames of the data
    float pitch = 1;
    bool loop = false, paused = false;
    std::array<float, 2> gain{1, 1};  // reached within a block, so that nothing clicks
    float spread = 1;                 // 0: both channels become one before they are placed
    bool heldByPause = true;          // stands still while everything is paused
  };
  using Id = uint64_t;

  Id Add(Voice voice);
  // Calls `change` on the voice; false when it has ended.
  template <class F>
  bool Change(Id id, F change) {
    std::lock_guard lock(mutex_);
    Playing* playing = Find(id);
    if (playing) change(playing->voice);
    return playing;
  }
  // Its position in seconds as it is heard now; below 0 when it has ended.
  double Time(Id id) const;
  void Remove(Id id);  // fades out within a block
  void SetVolume(float volume) { volume_ = volume; }
  void SetPaused(bool paused) { paused_ = paused; }
  size_t Count() const;

  void Mix(std::span<float> stereo);
  // A device asks in blocks and plays them a moment later: times are worked out between them.
  void SetLive(bool live) { live_ = live; }
  float Peak() const { return peak_; }  // of the last block

 private:
  struct Playing {
    Id id;
    Voice voice;
    std::array<float, 2> now{-1, -1};  // gains reached; below 0 before the first block
    bool leaving = false, ended = false;
  };
  Playing* Find(Id id);
  const Playing* Find(Id id) const { return const_cast<Mixer*>(this)->Find(id); }
  void AddTo(Playing& playing, std::span<float> stereo);
  static size_t Take(Playing& playing, std::span<float> stereo);

  mutable std::mutex mutex_;
  std::vector<Playing> playing_;
  std::vector<float> block_;
  Id last_ = 0;
  std::atomic<float> volume_ = 1, peak_ = 0;
  std::atomic<bool> paused_ = false, live_ = false;
  float limit_ = 1;
  std::atomic<int64_t> mixedAt_ = 0;  // when the last block was asked for, in nanoseconds
  std::atomic<int> blockFrames_ = 0;
};
