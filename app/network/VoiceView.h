#pragma once
#include "app/network/NetView.h"
#include "engine/sound/SoundSource.h"
#include "rooms/voice/VoiceSpeaker.h"

// The voice of a person, heard from where they stand.
class VoiceView final : public Component, public SpawnHandler {
 public:
  Ref<SoundSource> source;
  bool IsRecording() const;  // their microphone is on: known of who plays here
  bool IsSpeaking() const;   // right now, or a breath ago

  void OnSpawned(NetView& view) override;
  void OnFrame() override;

 private:
  Live<std::shared_ptr<VoiceSpeaker>> speaker_;  // of somebody else
  bool mine_ = false;
  double spokeAt_ = -1;
};

// Shows on a person's badge whether their microphone is on, and whether they speak.
class HighlightVoice final : public Component {
 public:
  Ref<VoiceView> view;
  Ref<Node> microphone, speaker;
  void OnCreate() override { Show(false, false); }
  void OnFrame() override;

 private:
  void Show(bool records, bool speaks);
};
