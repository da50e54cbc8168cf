#pragma once
#include "app/network/NetView.h"
#include "app/space/media/InStep.h"
#include "base/PerRun.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/graphics/SpriteRenderer.h"

// A sound in one language, with a picture that belongs to it.
struct AudioLanguage {
  enum audioLanguage : uint8_t { en, fr, ar, ama };
  static constexpr std::string_view Names[] = {"en", "fr", "ar", "ama"};
  audioLanguage language = en;
  Own<SoundClip> audioClip;
  Own<Sprite> img;
};

// Plays one film or one sound for everybody in the room. The room keeps where it is, and each device follows that: who
// comes later, or was away, sees the same moment. Until somebody plays it, a film shows a picture of itself. For
// elements it only does the latter, as they share what they play in their own way.
class AudioAndVideoPlayer final : public Component {
 public:
  enum playerType : uint8_t { video, audio };
  static inline PerRun<std::vector<Ref<AudioAndVideoPlayer>>> All;

  Event<> onPlay, onStop, onPause;
  playerType player = video;
  Ref<Button> startBtn, stopBtn, pauseBtn;
  Ref<SoundSource> audioSource;
  Ref<FilmPlayer> videoPlayer;
  float videoThumbnailTime = 0;  // seconds into the film; 0: after the first one
  bool isNetworked = true;
  Ref<SpriteRenderer> image;  // shows the picture of the chosen language
  AudioLanguage::audioLanguage selectedLanguage = AudioLanguage::fr;
  std::vector<AudioLanguage> languagesClips;  // none: there is one sound only
  Ref<DropDown> selectLanguageObject;

  bool IsVideo() const { return player != audio; }
  bool IsPlaying() const { return Media().Running(); }
  void Play();
  void Pause();
  void Stop();
  void Seek(double seconds);
  // How it sounds, also for who comes later.
  struct Sound {
    float volume = 1, distance = 12;  // metres: beyond, nobody hears it
    bool loop = false;
  };
  Sound HowItSounds() const;
  void SetSound(const Sound& sound);
  void SetVolume(float volume);
  Event<> soundChanged;
  void OnChangeLanguage(int option);  // here only
  void CancelPriming();               // it is played

  std::string PlaceKey() const;
  std::string SoundKey() const;  // of the room's values: where it is, and with ".sound" how it sounds
  NetView* View() const { return pv_.Get(); }
  void UsePhotonView(NetView& view);  // if it has none yet

  void OnCreate() override;
  void OnEnable() override;
  void OnStart() override;
  void OnFrame() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  bool Shared() const { return isNetworked && pv_ && pv_->id(); }
  double Current() const;
  void Say(std::optional<MediaPlace> place);
  void Hear(const RoomTable& changes);
  void Take(std::optional<MediaPlace> place);
  void Begin();
  void Rewind();
  void Follow();
  void ShowButtons();
  void HandleLanguage();
  void TakeSound(const RoomValue& value);
  SoundSource* Source() const;
  PlayedMedia Media() const;
  Routine WaitForLink();

  Ref<NetView> pv_;
  std::optional<MediaPlace> place_;  // none: it is stopped
  std::optional<RoomValue> away_;    // what was said here while the line was down
  InStep step_;
  bool settled_ = false;  // paused where it is for everybody
  bool wantsStill_ = false;
  double nextLook_ = 0;
  Live<Ref<RunningRoutine>> priming_;
};
