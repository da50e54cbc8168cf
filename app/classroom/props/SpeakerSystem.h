#pragma once
#include "app/interface/panels/CreatorModal.h"
#include "app/space/media/AudioAndVideoPlayer.h"
#include "base/Task.h"

class Surroundings;
class Toggle;
class Slider;

// A speaker in a ready-made space. Whoever is near can play music to the room, and say how loud it is and how far one
// hears it. Everybody hears the same moment of it.
class SpeakerSystem final : public Component {
 public:
  static void AddSpeakers(const Surroundings& ground, Node& parent);  // where its plan has them
  void Open();                                                        // its panel
  void OnStart() override;
  void OnFrame() override;

 private:
  void Show();
  void Set(void (*change)(AudioAndVideoPlayer::Sound& sound, float value), float value);
  Ref<AudioAndVideoPlayer> player_;
  Own<Quelt::Creator::CreatorModal> panel_;
  Ref<Node> start_, stop_, pause_;
  Ref<Slider> volume_, distance_;
  Ref<Toggle> loop_;
};
