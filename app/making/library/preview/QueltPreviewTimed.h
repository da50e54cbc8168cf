#pragma once
#include "app/making/library/preview/QueltPreviewStage.h"
#include "engine/film/FilmPlayer.h"
#include "engine/sound/SoundSource.h"

class AspectFitter;

// A preview that plays: a film or a sound.
class QueltPreviewTimedStage : public QueltPreviewStage {
 public:
  std::string_view HintKey() final { return "preview.hintPlay"; }
  bool Plays() final { return true; }
};

// A film. However fast one scrubs through it, it seeks one place at a time, and the latest in the end.
class QueltPreviewVideoStage final : public QueltPreviewTimedStage {
 public:
  static constexpr double SeekPatience = 1.5;  // seconds
  std::string Facts() override;
  void Build(Box& panel, const Quelt::UI::QueltTheme& theme) override;
  void Tick() override;
  void Dispose() override;

  bool Playing() override { return player_ && player_->playing(); }
  void Play() override;
  void Pause() override;
  float Progress() override;
  void Seek(float share) override;
  double Length() override { return player_ ? player_->length() : 0; }
  double At() override;

 private:
  void OnPrepared();
  void OnSeeked();
  void Send();

  Ref<FilmPlayer> player_;
  Ref<TextureImage> screen_;
  Ref<AspectFitter> shape_;
  bool ready_ = false, seeking_ = false;
  double sentAt_ = 0;
  std::optional<double> wanted_, shown_, last_;  // places in the film: to be sent, to be said, sent last
};

// A sound, with a sign that moves as it plays.
class QueltPreviewAudioStage final : public QueltPreviewTimedStage {
 public:
  std::string Facts() override;
  void Build(Box& panel, const Quelt::UI::QueltTheme& theme) override;
  void Tick() override;
  void Dispose() override;

  bool Playing() override { return source_ && source_->playing(); }
  void Play() override;
  void Pause() override;
  float Progress() override;
  void Seek(float share) override;
  double Length() override { return Ready() ? source_->clip->Seconds() : 0; }
  double At() override { return source_ ? source_->time() : 0; }

 private:
  bool Ready() const { return source_ && source_->clip && source_->clip->state() == SoundClip::State::Loaded; }
  Task<> Load();
  void OnPictured();

  Ref<SoundSource> source_;
  Ref<Image> mark_, picture_;
  Color tint_;
  bool wanted_ = false;  // to play as soon as it is here
};
