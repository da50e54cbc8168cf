#pragma once
#include <array>

#include "base/Event.h"
#include "engine/sound/SoundSource.h"

namespace Quelt::UI {

enum class QueltUICue : int32_t { Hover, Click, Toggle, Open, Close, Success, Warning, Error, Notify };

// Recorded cues that may take the place of the synthesised ones.
class QueltUISoundBank final : public Object {
 public:
  static constexpr std::string_view ResourcePath = "QUELT/Audio/QueltUISounds";
  std::array<Own<SoundClip>, 9> clips;  // by cue
  std::array<float, 9> volumes{0.22f, 0.5f, 0.42f, 0.4f, 0.35f, 0.55f, 0.55f, 0.6f, 0.5f};
  const SoundClip* Clip(QueltUICue cue) const;
  float Volume(QueltUICue cue) const;
};

// The sounds of the interface: nine cues, made here from a few tones unless a bank brings others.
class QueltUISound {
 public:
  static constexpr int SampleRate = 44100;

  static void Play(QueltUICue cue);
  static void PlayClip(const SoundClip* clip, float volume = 1);
  static void UseBank(const Own<QueltUISoundBank>& bank);
  static QueltUISoundBank* Bank();
  static float DefaultVolume(QueltUICue cue);
  static const SoundClip& Synthesised(QueltUICue cue);
};

// Lets the events of an object play cues.
class QueltSoundEmitter final : public Component {
 public:
  QueltUICue defaultCue = QueltUICue::Click;
  Own<SoundClip> customClip;
  float customVolume = 1;
  Event<> onPlayed;

  void Play(QueltUICue cue);
  void Play(int cue) { Play(static_cast<QueltUICue>(cue)); }
  void PlayDefault() { Play(defaultCue); }
  void PlayHover() { Play(QueltUICue::Hover); }
  void PlayClick() { Play(QueltUICue::Click); }
  void PlayToggle() { Play(QueltUICue::Toggle); }
  void PlayOpen() { Play(QueltUICue::Open); }
  void PlayClose() { Play(QueltUICue::Close); }
  void PlaySuccess() { Play(QueltUICue::Success); }
  void PlayWarning() { Play(QueltUICue::Warning); }
  void PlayError() { Play(QueltUICue::Error); }
  void PlayNotify() { Play(QueltUICue::Notify); }
  void PlayCustom();
};

}  // namespace Quelt::UI
