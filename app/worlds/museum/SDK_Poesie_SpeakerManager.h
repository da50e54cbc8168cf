#pragma once
#include <deque>

#include "engine/sound/SoundSource.h"

// The speaker in the garden. It plays one recording after the other, in the order in which they were asked for.
class SDK_Poesie_SpeakerManager final : public Component {
 public:
  std::deque<Own<SoundClip>> sources;
  SoundSource& Source() const { return *audioSource_; }
  void Hush();  // also what waits
  void OnCreate() override;
  void OnFrame() override;

 private:
  Ref<SoundSource> audioSource_;
};
