#pragma once
#include "app/interface/sound/QueltAudio.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

class QueltZone;

// Plays the sound of the zone in which one stands: one fades out before the next fades in. The background music gives
// way as the zone says.
class ZoneAmbience final : public Component {
 public:
  void Choose();  // which zone counts now

  void OnCreate() override;
  void OnFrame() override;

 private:
  static Task<> Load(Ref<ZoneAmbience> ambience, std::string link);
  Ref<SoundSource> source_;
  Ref<UI::QueltAudioSourceBus> bus_;
  std::string link_, music_ = "keep", said_;
  Own<SoundClip> wanted_;  // none: silence, or it is still on its way
  float volume_ = 0, level_ = 0, fade_ = 1.5f;
  double again_ = 0;  // when a sound that could not be loaded is asked for once more
};

}  // namespace Quelt::Creator
