#pragma once
#include "engine/scene/Node.h"
#include "engine/sound/Mixer.h"
#include "engine/sound/SoundClip.h"

// A place in the scene from which something sounds. Loudness in space goes from the source's own volume, within
// `minDistance`, down to nothing (Linear) or ever less (Logarithmic) at `maxDistance`.
class SoundSource final : public Component {
 public:
  enum class RollOff { Logarithmic, Linear };

  Own<SoundClip> clip;
  float volume = 1, pitch = 1;
  float spatial = 0;  // 0: the same everywhere; 1: wholly in space
  float minDistance = 1, maxDistance = 500;
  RollOff rollOff = RollOff::Logarithmic;
  bool loop = false, mute = false, playOnStart = false;
  bool playWhilePaused = false;  // goes on while all sound is paused
  int priority = 128;            // 0 is kept longest when too much sounds at once

  // After a pause it goes on, after a stop it begins again. A clip that is still loading begins when it is there.
  void Play();
  void Pause();
  void Stop();
  bool playing() const;
  double time() const;  // in seconds, as it is heard
  void SetTime(double seconds);
  // Beside the clip, and beside other such sounds.
  void PlayOnce(const SoundClip& clip, float volume = 1);
  // Sound that is made while it plays, in place of a clip; none ends it.
  void SetFeed(std::shared_ptr<SoundFeed> feed);

  void OnEnable() override;
  void OnDisable() override { Stop(); }

 private:
  friend class Sounds;
  struct Once {
    Mixer::Id id;
    float volume;
  };
  struct Playing {
    Mixer::Id voice = 0;
    std::vector<Once> once;
    std::shared_ptr<SoundFeed> feed;
    double time = 0;  // where it goes on
    bool paused = false, waiting = false;
  };
  Mixer::Voice NewVoice() const;
  std::array<float, 2> Gain(float own) const;
  void Update();

  Live<Playing> now_;
};

// Hears the scene. Several may exist; the one enabled last that still is counts.
class SoundListener final : public Component {
 public:
  void OnEnable() override;
  void OnDisable() override;
};

// All sound of the run: its volume, its pause, its way out.
class Sounds {
 public:
  static void Begin();  // hooks into the frame
  // Plays through the device; without one, or when never called, sound runs silently with the frames.
  static void OpenDevice();
  static bool Heard();  // by people, through a device
  static void SetVolume(float volume);
  static float Volume();
  static void SetPaused(bool paused);
  static Mixer& mixer();
  static SoundListener* Listener();

 private:
  friend class SoundSource;
  friend class SoundListener;
  static void Frame();
};
