#pragma once
#include "app/activity/characters/QueltCharacterBody.h"
#include "app/activity/voices/QueltVoiceTrack.h"
#include "engine/sound/SoundSource.h"

namespace Quelt::Creator {

// Moves the lips of a body, or its jaw, with a recorded voice.
//
//   QueltMouth::Of(body).Speak(QueltVoiceTrack::Read(line.lipsync), source);
class QueltMouth final : public Component {
 public:
  static QueltMouth& Of(Node& body) { return body.Need<QueltMouth>(); }
  bool CanMove() const { return !open_.empty() || jaw_; }
  // Moves the lips by the time of the source. Without a source, the game's time counts, beginning at `from` seconds.
  void Speak(QueltVoiceTrack track, SoundSource* source, float from = 0);
  void Hush() { track_->frames.clear(); }

  void OnCreate() override;
  void OnLateFrame() override;

 private:
  using Shapes = std::vector<QueltCharacterBody::Shape>;
  Shapes Pick(std::initializer_list<std::string_view> names) const;
  static void Set(const Shapes& shapes, float share);
  Shapes open_, round_, wide_;
  Ref<Node> jaw_;
  Quaternion jawRest_;
  Live<QueltVoiceTrack> track_;
  Ref<SoundSource> source_;
  double started_ = 0;
  float weight_ = 0, openMost_ = 0.55f, shapeMost_ = 0.3f;
};

}  // namespace Quelt::Creator
