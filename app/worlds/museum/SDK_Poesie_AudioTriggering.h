#pragma once
#include "engine/scene/Node.h"

class SDK_Poesie_SpeakerManager;
class SoundClip;

// An arch in the garden: who walks in here, and nobody else, hears its poem next.
class SDK_Poesie_AudioTriggering final : public Component {
 public:
  int poem = 1;
  Ref<SDK_Poesie_SpeakerManager> speakerManager;
  void OnCreate() override;
  static Own<SoundClip> Recording(int poem);  // in the language of who plays here

 private:
  void OnEnter();
};
