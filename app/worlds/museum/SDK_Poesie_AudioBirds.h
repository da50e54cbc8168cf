#pragma once
#include "engine/sound/SoundSource.h"

// Birds in a birdhouse: one song after the other, by chance.
class SDK_Poesie_AudioBirds final : public Component {
 public:
  static constexpr int Songs = 4;
  void OnCreate() override;
  void OnFrame() override;

 private:
  Ref<SoundSource> source_;
  std::vector<Own<SoundClip>> clips_;
};
