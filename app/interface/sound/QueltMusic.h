#pragma once
#include "app/interface/sound/QueltAudio.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

class QueltMusicDirector;

// The one background track: it accompanies the way from the start to a world, and leaves when the world is seen.
class QueltMusic {
 public:
  static constexpr std::string_view ClipPath = "QUELT/Music/Lobby";
  static constexpr std::array<std::string_view, 3> LobbyScenes{"StartScene", "LoginScene", "HomeScene"};
  static constexpr std::array<std::string_view, 2> LoadingScenes{"LoadingScene", "LoadingScene2"};
  static constexpr float FadeSeconds = 1.1f, CoverTimeout = 12, DuckLevel = 0.2f;

  static SoundSource* Source();  // none when there is no music
  static void Bootstrap();
  static void Duck(bool down);  // makes room for a voice
  static void DuckTo(float level, float seconds);
  static void FadeOutAndPause();
  static void PlayFromStart();
  static void Stop();
  static bool IsLobby(std::string_view scene);
  static bool IsLoading(std::string_view scene);

  // Whether the loading cover is up, which hides the world: set by the cover.
  static inline PerRun<AnyOf<>> coverUp;
};

class QueltMusicDirector final : public Component {
 public:
  void Consider(std::string_view scene);
  void FadeOutAndPause();
  void PlayFromStart();
  void DuckTo(float level, float seconds);
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Hear(Scene& scene, SceneMode mode) { Consider(scene.name); }
  Routine FadeWhenTheWorldIsVisible();
  Routine MoveDuck(float level, float seconds);
  SoundSource& source() const { return *node().Get<SoundSource>(); }
  QueltAudioSourceBus& bus() const { return *node().Get<QueltAudioSourceBus>(); }
  Ref<RunningRoutine> running_, ducking_;
  bool quieted_ = false;
};

}  // namespace Quelt::UI
