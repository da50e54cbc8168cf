/*
 * A queue of clips feeds one spatial source: in a frame where the source is silent and something
 * waits, the front clip moves into the source and starts.
 */
#include "app/worlds/museum/SDK_Poesie_SpeakerManager.h"

void SDK_Poesie_SpeakerManager::OnCreate() {
  audioSource_ = node().Add<SoundSource>([](SoundSource& made) {
    made.spatial = 1;
    made.rollOff = SoundSource::RollOff::Linear;
    made.minDistance = 7;  // metres: heard well under all arches
    made.maxDistance = 16;
  });
}

void SDK_Poesie_SpeakerManager::Hush() {
  sources.clear();
  audioSource_->Stop();
}

void SDK_Poesie_SpeakerManager::OnFrame() {
  if (sources.empty() || audioSource_->playing()) return;
  audioSource_->clip = sources.front();
  sources.pop_front();
  audioSource_->Play();
}
