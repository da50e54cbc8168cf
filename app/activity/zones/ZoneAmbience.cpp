/*
 * Picks one zone among those the local person stands in and brings its sound and its hold on the
 * music into effect. Choose only sets goals: the link, the volume, the fade and the music. Load
 * fetches the clip in its own time, and OnFrame moves the heard level towards the goals, changing
 * clips only at silence.
 */
#include "app/activity/zones/ZoneAmbience.h"

#include "app/activity/zones/QueltZoneHud.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/files/pictures/CreatorSounds.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/sound/QueltMusic.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {
constexpr float MusicLowered = 0.25f, Shortest = 0.1f, Longest = 10, Quiet = 0.001f;
constexpr double TryAgain = 10;
}  // namespace

void ZoneAmbience::OnCreate() {
  source_ = node().Add<SoundSource>([](SoundSource& made) {
    made.loop = true;
    made.volume = 0;
  });
  bus_ = node().Add<UI::QueltAudioSourceBus>([this](UI::QueltAudioSourceBus& made) {
    made.source = source_;
    // The level is set through the bus alone, from zero, so a sound never starts before OnFrame
    // has raised it.
    made.takeAuthoredVolumeFromSource = false;
    made.authoredVolume = 0;
  });
}

void ZoneAmbience::Choose() {
  const QueltZone* best = nullptr;
  for (const QueltZone* zone : QueltZonePresence::Mine()) {
    const AmbientEffect& effect = zone->block().effects.ambient;
    if (ZoneState::EffectOn(zone, ZoneState::Ambient) && effect.sound && !effect.sound->empty() &&
        (!best || zone->Volume() < best->Volume()))
      best = zone;
  }
  const AmbientEffect effect = best ? best->block().effects.ambient : AmbientEffect();
  const std::string link = effect.sound.value_or(""), music = best ? effect.music : AmbientEffect::Keep;
  volume_ = best ? Clamp01(effect.volume) : 0;
  // The lower bound also keeps the division by the fade in OnFrame finite.
  if (best) fade_ = std::clamp(effect.fade, Shortest, Longest);  // who leaves goes as gently as they came
  // The same link is loaded again only after a failure, and only when Choose is called once the
  // waiting time is over.
  if (link != link_ || (again_ > 0 && Clock::RealTime() >= again_)) {
    link_ = link;
    again_ = 0;
    // Wanting nothing lets the old sound fade out while the new one is still loading.
    wanted_ = nullptr;
    if (best) Load(this, link).Forget();
  }
  std::string words = effect.soundName.value_or("");
  if (best && words.empty()) words = UI::QueltLoc::Get("zones.ambient.playing");
  if (words != said_) {
    said_ = std::move(words);
    QueltZoneHud::SetAmbient(said_);
  }
  // Without this, each call would start the same change of the music anew.
  if (music == music_) return;
  music_ = music;
  UI::QueltMusic::DuckTo(music == AmbientEffect::Pause ? 0 : music == AmbientEffect::Lower ? MusicLowered : 1, fade_);
}

Task<> ZoneAmbience::Load(Ref<ZoneAmbience> ambience, std::string link) {
  Own<SoundClip> clip = co_await CreatorSounds::Load(link);
  if (!clip) Log::Warning("[Zones] Could not load an ambient sound.");
  // While it loaded, the component may have gone or another sound may have been chosen; a late
  // clip must not replace the newer choice.
  if (!ambience || ambience->link_ != link) co_return;
  if (!clip) ambience->again_ = Clock::RealTime() + TryAgain;  // the line may have been down
  ambience->wanted_ = std::move(clip);
}

void ZoneAmbience::OnFrame() {
  if (source_->clip == wanted_ && level_ == volume_) return;
  const float step = Clock::RealDelta() / fade_;
  if (source_->clip != wanted_) {
    // Fading out runs on the full scale: with a fade of 2 seconds, a level of 0.5 is silent after
    // 1 second.
    level_ = source_->clip ? std::max(level_ - step, 0.0f) : 0;
    if (level_ <= Quiet) {
      source_->Stop();
      source_->clip = wanted_;
      level_ = 0;
      if (wanted_) source_->Play();
    }
  } else if (source_->clip) {
    // Fading in takes the whole fade whatever the volume: for 0.5 and 2 seconds it rises by 0.25 a
    // second. The floor of 0.05 keeps the level moving when the volume is 0.
    const float pace = step * std::max(volume_, 0.05f);
    level_ += std::clamp(volume_ - level_, -pace, pace);
  } else {
    // With no clip there is nothing to fade; the level just catches up, so that the next frame can
    // return early.
    level_ = volume_;
  }
  bus_->SetAuthoredVolume(level_);
}

}  // namespace Quelt::Creator
