#pragma once
#include <optional>
#include <vector>

#include "engine/sound/SoundSource.h"

class SDK_Poesie_SpeakerManager;

enum class AudioState : uint8_t { Playing, Pausing, Stopped };

// Recordings that somebody listens to on purpose, one at a time. As an exercise, a world can say how often in all: then
// none can be stopped, and once the last is heard the program may be closed.
class SDK_Poesie_AudioPlayerManager final : public Component {
 public:
  bool isLimitedPlayCount = false;
  int limitNumber = 3;
  Ref<SDK_Poesie_SpeakerManager> speakerManager;  // is silent meanwhile
  Event<> Changed;

  void Play(int poem);  // or pauses it, or goes on after a pause: only a new beginning counts
  void Stop();
  void SetLimit(std::optional<int> times);  // an exercise begins, or is over
  AudioState State(int poem) const { return poem == poem_ ? state_ : AudioState::Stopped; }
  bool MayPlay(int poem) const;
  bool MayStop(int poem) const { return !isLimitedPlayCount && State(poem) != AudioState::Stopped; }
  bool MayQuit() const;
  int Remaining() const { return limitNumber - playCounter_; }
  float Heard(int poem) const;  // the share of it; all where it is stopped

  void OnCreate() override;
  void OnFrame() override;

 private:
  void Set(AudioState state);
  Ref<SoundSource> source_;
  int poem_ = 0, playCounter_ = 0;
  AudioState state_ = AudioState::Stopped;
};
