/*
 * Times the mixing of one block of sound from 64 looping sources in space that share a clip of
 * noise, as the quickest of ten passes.
 */
#include "engine/sound/SoundSource.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

MEASURE("sound.mix", "ms") {
  Stage stage;
  stage.Add("Ear").Add<SoundListener>();
  SoundData noise{1, 44100, std::vector<float>(44100 * 2)};
  uint32_t random = 1;
  // The shift leaves 24 bits, so dividing by 2^25 gives 0 to just below 0.5. The fixed start makes
  // the noise the same each time.
  for (float& sample : noise.samples)
    sample = static_cast<float>((random = random * 1664525 + 1013904223) >> 8) / (1 << 25);
  auto clip = Make<SoundClip>("noise", noise);
  for (int i = 0; i < 64; ++i) {
    Node& node = stage.Add("Source");
    node.SetLocalPosition({static_cast<float>(i % 8) - 4, 0, static_cast<float>(i / 8) - 4});
    node.Add<SoundSource>([&](SoundSource& source) {
      source.clip = clip;
      source.spatial = 1;
      source.loop = source.playOnStart = true;
    });
  }
  stage.Frame();
  std::vector<float> second(Mixer::Rate * 2);
  return 1000 * Quickest(10, [&] { Sounds::mixer().Mix(second); });
}
