/*
 * Runs the background music from one kept node that carries a source, its bus and a director. The
 * director hears each loaded scene and decides in Consider whether the track goes on, starts again
 * or fades out. Fades move the authored volume and ducking moves the duck factor, so both can run
 * at once without disturbing each other.
 */
#include "app/interface/sound/QueltMusic.h"

#include <algorithm>

#include "app/interface/sound/LobbyTrack.h"
#include "base/Only.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI {

namespace {
Only<QueltMusicDirector> director;

template <size_t Count>
bool Among(const std::array<std::string_view, Count>& names, std::string_view name) {
  return std::find(names.begin(), names.end(), name) != names.end();
}
}  // namespace

bool QueltMusic::IsLobby(std::string_view scene) { return Among(LobbyScenes, scene); }
bool QueltMusic::IsLoading(std::string_view scene) { return Among(LoadingScenes, scene); }

SoundSource* QueltMusic::Source() { return director.Get() ? director.Get()->node().Get<SoundSource>() : nullptr; }

void QueltMusic::Bootstrap() {
  if (director.Get()) return;
  Own<SoundClip> track = LobbyTrack::Find(ClipPath);
  if (!track) {
    Log::Warning("[QueltMusic] No track at Resources/" + std::string(ClipPath) +
                 "; the application will run without background music.");
    return;
  }
  Node& music = Scenes::Kept().Add("QueltMusic");
  SoundSource& source = music.Add<SoundSource>([&](SoundSource& made) {
    made.clip = track;
    made.loop = made.playWhilePaused = true;
    made.priority = 200;
  });
  // The director reaches for the source and the bus without checking, so both must be on the node
  // before it is used.
  music.Add<QueltAudioSourceBus>([](QueltAudioSourceBus& bus) { bus.bus = QueltAudioBus::Music; });
  director = music.Add<QueltMusicDirector>();
  source.Play();
  // The director hears only scenes that are loaded from now on, so the one already active is
  // considered by hand.
  director.Get()->Consider(Scenes::Active().name);
}

void QueltMusic::Duck(bool down) { DuckTo(down ? DuckLevel : 1, down ? 0.2f : 0.8f); }
void QueltMusic::DuckTo(float level, float seconds) {
  // The lower bound on the time makes sure that MoveDuck's loop runs at least once; at zero
  // seconds the level would never change.
  if (director.Get()) director.Get()->DuckTo(std::clamp(level, 0.0f, 1.0f), std::max(seconds, 0.05f));
}
void QueltMusic::FadeOutAndPause() {
  if (director.Get()) director.Get()->FadeOutAndPause();
}
void QueltMusic::PlayFromStart() {
  if (director.Get()) director.Get()->PlayFromStart();
}
void QueltMusic::Stop() {
  if (director.Get()) DestroyNow(director.Get()->node());
}

void QueltMusicDirector::OnEnable() { Scenes::loaded().Listen(this, &QueltMusicDirector::Hear); }
void QueltMusicDirector::OnDisable() { Scenes::loaded().Stop(this); }

void QueltMusicDirector::Consider(std::string_view scene) {
  if (QueltMusic::IsLoading(scene)) return;
  if (QueltMusic::IsLobby(scene)) {
    // From one lobby scene to the next the track plays on; it starts again only after it was
    // quieted.
    if (quieted_) PlayFromStart();
  } else if (!quieted_) {
    FadeOutAndPause();
  }
}

void QueltMusicDirector::PlayFromStart() {
  quieted_ = false;
  // A fade still under way would pull the volume down again. A finished one has left it at zero,
  // hence the reset to 1.
  if (running_) running_->Stop();
  bus().SetAuthoredVolume(1);
  source().Stop();
  source().Play();
}

void QueltMusicDirector::FadeOutAndPause() {
  // Set before the fade begins, so that a second world scene does not start another.
  quieted_ = true;
  if (running_) running_->Stop();
  running_ = Run(FadeWhenTheWorldIsVisible());
}

Routine QueltMusicDirector::FadeWhenTheWorldIsVisible() {
  auto covered = [] { return (*QueltMusic::coverUp)(); };
  // Counts real time, and gives up after 12 seconds so that a cover that stays up can't keep the
  // music playing.
  for (float waited = 0; covered() && waited < QueltMusic::CoverTimeout; waited += Clock::RealDelta())
    co_await NextFrame();
  float from = bus().authoredVolume;
  for (float elapsed = 0; elapsed < QueltMusic::FadeSeconds;) {
    co_await NextFrame();
    elapsed += Clock::RealDelta();
    // The share is capped at 1, so the last step lands on exactly zero, however long the frame
    // was.
    bus().SetAuthoredVolume(from * (1 - std::min(elapsed / QueltMusic::FadeSeconds, 1.0f)));
  }
  source().Pause();
}

void QueltMusicDirector::DuckTo(float level, float seconds) {
  if (ducking_) ducking_->Stop();
  ducking_ = Run(MoveDuck(level, seconds));
}

Routine QueltMusicDirector::MoveDuck(float level, float seconds) {
  // Starts from where the last move stopped, so an interrupted one does not jump. From 1 to 0.2 in
  // 0.2 seconds, it is at 0.6 after 0.1.
  float from = bus().duck;
  for (float elapsed = 0; elapsed < seconds;) {
    co_await NextFrame();
    elapsed += Clock::RealDelta();
    bus().duck = Lerp(from, level, std::min(elapsed / seconds, 1.0f));
    bus().Apply();
  }
}

}  // namespace Quelt::UI
