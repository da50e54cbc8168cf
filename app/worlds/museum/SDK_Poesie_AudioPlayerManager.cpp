/*
 * Plays one poem's recording at a time through a single source and counts the plays, which may be
 * limited. Play starts, pauses or resumes, Stop ends, and both pass through Set, which tells the
 * listeners of Changed. OnFrame notices when a recording has run out.
 */
#include "app/worlds/museum/SDK_Poesie_AudioPlayerManager.h"

#include "app/worlds/museum/SDK_Poesie_AudioTriggering.h"
#include "app/worlds/museum/SDK_Poesie_SpeakerManager.h"

void SDK_Poesie_AudioPlayerManager::OnCreate() { source_ = node().Add<SoundSource>(); }

void SDK_Poesie_AudioPlayerManager::Set(AudioState state) {
  state_ = state;
  Changed();
}

bool SDK_Poesie_AudioPlayerManager::MayPlay(int poem) const {
  if (state_ != AudioState::Stopped) return poem == poem_;
  return !isLimitedPlayCount || Remaining() > 0;
}

bool SDK_Poesie_AudioPlayerManager::MayQuit() const {
  return isLimitedPlayCount && Remaining() <= 0 && state_ == AudioState::Stopped;
}

void SDK_Poesie_AudioPlayerManager::Play(int poem) {
  if (!MayPlay(poem)) return;
  if (state_ == AudioState::Playing) {
    source_->Pause();
    return Set(AudioState::Pausing);
  }
  if (state_ == AudioState::Stopped) {
    // Nothing is counted or stopped before the clip is there; resuming after a pause skips this
    // block and costs no play.
    Own<SoundClip> clip = SDK_Poesie_AudioTriggering::Recording(poem);
    if (!clip) return;
    if (speakerManager) speakerManager->Hush();
    source_->Stop();
    source_->clip = clip;
    poem_ = poem;
    ++playCounter_;
  }
  source_->Play();
  Set(AudioState::Playing);
}

void SDK_Poesie_AudioPlayerManager::Stop() {
  if (state_ == AudioState::Stopped) return;
  source_->Stop();
  Set(AudioState::Stopped);
}

void SDK_Poesie_AudioPlayerManager::SetLimit(std::optional<int> times) {
  // A limit set while one already holds is ignored, so the count isn't cleared halfway.
  if (times.has_value() == isLimitedPlayCount) return;
  isLimitedPlayCount = times.has_value();
  limitNumber = times.value_or(limitNumber);
  playCounter_ = 0;
  Changed();
}

float SDK_Poesie_AudioPlayerManager::Heard(int poem) const {
  if (State(poem) == AudioState::Stopped || source_->clip->Seconds() <= 0) return 1;
  return Clamp01(static_cast<float>(source_->time() / source_->clip->Seconds()));
}

void SDK_Poesie_AudioPlayerManager::OnFrame() {
  // A pause has its own state, so a silent source means here that the clip has ended.
  if (state_ == AudioState::Playing && !source_->playing()) Stop();
  if (state_ == AudioState::Playing && speakerManager) speakerManager->Hush();  // who walks on hears one at a time
}
