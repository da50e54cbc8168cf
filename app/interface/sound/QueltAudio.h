#pragma once
#include <array>
#include <string>

#include "base/Event.h"
#include "engine/sound/SoundSource.h"

namespace Quelt::UI {

enum class QueltAudioBus : int32_t { Master, Music, Sfx, Ui, Voice };

// The volumes that people set, kept on the device. Every sound follows the bus it is on.
class QueltAudio {
 public:
  static constexpr float MusicDefault = 0.35f, UiDefault = 0.15f;
  static constexpr std::string_view PrefPrefix = "QUELT.Audio.";
  static constexpr int Generation = 2;

  static float GetVolume(QueltAudioBus bus);
  static void SetVolume(QueltAudioBus bus, float value);
  static float Effective(QueltAudioBus bus);  // with the master volume in it
  static void ResetToDefaults();
  static Event<>& Changed();
  static void Raise();
  static void Store();
  static void Load();
  static void Bootstrap();

  // Saves all settings whenever the program is left, hidden or ended.
  class Keeper final : public Component {
   public:
    void OnCreate() override;
    void OnDestroy() override;

   private:
    void Save();
  };
};

// Puts the sound source beside it on a bus.
class QueltAudioSourceBus final : public Component {
 public:
  QueltAudioBus bus = QueltAudioBus::Sfx;
  float authoredVolume = 1;  // the source's own, before the bus
  bool takeAuthoredVolumeFromSource = true;
  float duck = 1;
  Ref<SoundSource> source;

  void Apply();
  void SetAuthoredVolume(float value);
  void OnEnable() override;
  void OnStart() override { Apply(); }
  void OnDisable() override;

 private:
  bool captured_ = false;
};

}  // namespace Quelt::UI
