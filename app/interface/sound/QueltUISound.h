/*
 * Names the cues of the interface and offers them in two ways: as static calls for code, and as a
 * component whose methods without arguments can be tied to an object's events.
 */
#pragma once
#include <array>

#include "base/Event.h"
#include "engine/sound/SoundSource.h"

namespace Quelt::UI {

// The values are indices into the tables of tones, chords and volumes, so a new cue needs an entry
// at the same place there.
enum class QueltUICue : int32_t { Hover, Click, Toggle, Open, Close, Success, Warning, Error, Notify };

// The sounds of the interface: nine cues, made here from a few tones.
class QueltUISound {
 public:
  static constexpr int SampleRate = 44100;

  static void Play(QueltUICue cue);
  static void PlayClip(const SoundClip* clip, float volume = 1);
  static float DefaultVolume(QueltUICue cue);
  // The clip belongs to the state of the run; callers only borrow it.
  static const SoundClip& Synthesised(QueltUICue cue);
};

// Lets the events of an object play cues.
class QueltSoundEmitter final : public Component {
 public:
  QueltUICue defaultCue = QueltUICue::Click;
  Own<SoundClip> customClip;
  // Multiplied by the volume of the Ui bus when it plays.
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
