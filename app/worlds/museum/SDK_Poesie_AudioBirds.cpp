/*
 * Makes a few birdsongs by calculation and plays them one after another, picked by chance.
 * OnCreate makes the clips and a source that fades with distance; OnFrame starts another song once
 * the last has ended, so the pauses between songs lie within the clips themselves.
 */
#include "app/worlds/museum/SDK_Poesie_AudioBirds.h"

#include "base/Random.h"

namespace {

// A phrase of whistles, each gliding from its pitch, and the silence after it.
std::shared_ptr<const SoundData> Song(int number) {
  constexpr int Rate = 22050;
  constexpr float Note = 0.11f, Loud = 0.25f;  // seconds
  // The seed depends on the number alone, so a song sounds the same in each run.
  Random chance(static_cast<uint64_t>(number) + 40);
  const float pitch = chance.Between(2400, 3900), gap = chance.Between(0.03f, 0.12f);
  const int notes = chance.Whole(3, 9);
  // Five notes with gaps of 0.05 s take 0.8 s, and 1.5 to 4 s of silence follow.
  const float length = static_cast<float>(notes) * (Note + gap) + chance.Between(1.5f, 4);
  auto sound = std::make_shared<SoundData>(SoundData{1, Rate, std::vector<float>(static_cast<size_t>(length * Rate))});
  for (int note = 0; note < notes; ++note) {
    const auto first = static_cast<size_t>(static_cast<float>(note) * (Note + gap) * Rate);
    const float from = pitch * chance.Between(0.85f, 1.15f), glide = chance.Between(-900, 1300);
    float turns = 0;
    for (size_t i = 0; i < static_cast<size_t>(Note * Rate); ++i) {
      const float share = static_cast<float>(i) / (Note * Rate);
      // Adding up the turns sample by sample keeps the wave unbroken while the pitch glides.
      turns += (from + glide * share * share) / Rate;
      sound->samples[first + i] = Loud * std::sin(Pi * share) * std::sin(2 * Pi * turns);
    }
  }
  return sound;
}

}  // namespace

void SDK_Poesie_AudioBirds::OnCreate() {
  for (int i = 0; i < Songs; ++i)
    clips_.push_back(SoundClip::Made("Birdsong " + std::to_string(i + 1), [i] { return Song(i); }));
  source_ = node().Add<SoundSource>([](SoundSource& made) {
    made.spatial = 1;
    made.volume = 0.35f;
    made.rollOff = SoundSource::RollOff::Linear;
    made.minDistance = 2;
    made.maxDistance = 14;
  });
}

void SDK_Poesie_AudioBirds::OnFrame() {
  if (source_->playing()) return;
  source_->clip = clips_[static_cast<size_t>(Random::Shared().Below(Songs))];
  source_->Play();
}
