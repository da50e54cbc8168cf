/*
 * Plays computed sine tones through sources, clips and microphones and compares the outcome with
 * numbers worked out beforehand. The fixture puts a source and a listener on one stage. Tests of
 * time move the clock with Run and read the source's own time; tests of loudness pull blocks from
 * the shared mixer by hand, after a Frame where settings were changed. Clips load on workers, so
 * their final state is read after Workers::Finish.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "base/Workers.h"
#include "engine/sound/Microphone.h"
#include "engine/sound/SoundSource.h"
#include "tests/support/engine/Stage.h"
#include "tests/support/engine/WavFile.h"

namespace {

SoundData Tone(double seconds, int rate = 48000, float level = 0.5f) {
  SoundData data{1, rate, std::vector<float>(static_cast<size_t>(seconds * rate))};
  for (size_t i = 0; i < data.samples.size(); ++i) {
    data.samples[i] = level * std::sin(static_cast<float>(i) * 2 * Pi * 440 / static_cast<float>(rate));
  }
  return data;
}

struct SoundTest : testing::Test {
  Stage stage;
  SoundSource& source = stage.Add("Radio").Add<SoundSource>();
  Node& ear = stage.Add("Ear");
  SoundTest() { ear.Add<SoundListener>(); }

  // Mixes 4800 stereo frames, left at even places and right at odd, and gives the peak of either
  // side. The first half is skipped, so a fade at the start of the block doesn't count.
  std::array<float, 2> Loudness() {
    std::vector<float> block(9600);
    Sounds::mixer().Mix(block);
    std::array<float, 2> loudest{};
    for (size_t i = 4800; i < block.size(); ++i) loudest[i % 2] = std::max(loudest[i % 2], std::abs(block[i]));
    return loudest;
  }
};

TEST_F(SoundTest, PlaysPausesAndEndsWithTheClock) {
  source.clip = Make<SoundClip>("tone", Tone(1));
  source.Play();
  stage.Run(0.5);
  EXPECT_TRUE(source.playing());
  EXPECT_NEAR(source.time(), 0.5, 0.02);
  source.Pause();
  stage.Run(1);
  EXPECT_FALSE(source.playing());
  EXPECT_NEAR(source.time(), 0.5, 0.02);
  source.Play();
  stage.Run(0.25);
  EXPECT_NEAR(source.time(), 0.75, 0.02);
  source.Stop();
  source.Play();
  stage.Run(0.1);
  EXPECT_NEAR(source.time(), 0.1, 0.02);
  // From 0.9, another 0.2 seconds run past the clip's one second, so the source ends by itself.
  // The looping Play below starts from 0 again, and 2.5 seconds leave it at 0.5.
  source.SetTime(0.9);
  stage.Run(0.2);
  EXPECT_FALSE(source.playing());
  source.loop = true;
  source.Play();
  stage.Run(2.5);
  EXPECT_NEAR(source.time(), 0.5, 0.03);
  Sounds::SetPaused(true);
  stage.Run(0.3);
  EXPECT_NEAR(source.time(), 0.5, 0.03);
  source.node().SetActive(false);
  EXPECT_FALSE(source.playing());
}

TEST_F(SoundTest, StandsInSpace) {
  source.clip = Make<SoundClip>("tone", Tone(10));
  source.loop = true;
  source.spatial = 1;
  source.rollOff = SoundSource::RollOff::Linear;
  source.maxDistance = 10;
  source.Play();
  struct Case {
    Vector3 place;
    float least, most;  // of the louder side
    int louder;         // -1 left, 1 right, 0 neither
  };
  // Full level is the tone's 0.5, and 11 lies past maxDistance. A side counts as louder from a
  // ratio of 1.2, so 0.4 against 0.35 is still neither.
  for (const Case& wanted : {Case{{0, 0, 1}, 0.45f, 0.55f, 0}, Case{{5, 0, 0}, 0.3f, 0.4f, 1},
                             Case{{-5, 0, 0}, 0.3f, 0.4f, -1}, Case{{0, 0, 11}, 0, 0.001f, 0}}) {
    source.node().SetPosition(wanted.place);
    stage.Frame();
    auto [left, right] = Loudness();
    EXPECT_GE(std::max(left, right), wanted.least) << wanted.place.x;
    EXPECT_LE(std::max(left, right), wanted.most) << wanted.place.x;
    EXPECT_EQ(right > left * 1.2f ? 1 : left > right * 1.2f ? -1 : 0, wanted.louder) << wanted.place.x;
  }
  source.node().SetPosition({5, 0, 0});
  ear.SetLocalRotation(Quaternion::Euler({0, 180, 0}));
  stage.Frame();
  auto [left, right] = Loudness();
  EXPECT_GT(left, right);
  source.spatial = 0;
  stage.Frame();
  EXPECT_NEAR(Loudness()[0], 0.5f, 0.01f);
}

TEST_F(SoundTest, NeverClipsAndNeverClicks) {
  auto clip = Make<SoundClip>("tone", Tone(1, 48000, 0.9f));
  for (int i = 0; i < 8; ++i) source.PlayOnce(*clip);
  std::vector<float> block(9600);
  Sounds::mixer().Mix(block);
  EXPECT_LE(*std::max_element(block.begin(), block.end()), 1);
  source.Stop();
  std::vector<float> after(2000);
  Sounds::mixer().Mix(after);
  // Steps of two stay on the left side, and the first spans the seam between the blocks. A 440 Hz
  // sine of level 1 moves by at most 2 * Pi * 440 / 48000, about 0.058, per frame, so 0.15 lets
  // the tone through but not a cut near its peak.
  float jump = std::abs(after[0] - block[block.size() - 2]);
  for (size_t i = 2; i < after.size(); i += 2) jump = std::max(jump, std::abs(after[i] - after[i - 2]));
  EXPECT_LT(jump, 0.15f);
  EXPECT_EQ(after.back(), 0);
}

TEST_F(SoundTest, LoadsFilesAndSaysWhatItCannotPlay) {
  auto good = SoundClip::Load("good.wav", WavFile(Tone(0.5, 22050)));
  std::vector<uint8_t> cut = WavFile(Tone(0.5)), noise(1000, 7);
  cut.resize(30);
  auto bad = SoundClip::Load("cut.wav", cut), none = SoundClip::Load("noise", noise),
       empty = SoundClip::Load("empty", {});
  source.clip = good;
  // Play comes before the wait, when the clip may still be loading: the source must count as
  // playing already, and its time must move once the samples are there.
  source.Play();
  EXPECT_TRUE(source.playing());
  Workers::Finish();
  EXPECT_EQ(good->state(), SoundClip::State::Loaded);
  EXPECT_NEAR(good->Seconds(), 0.5, 0.001);
  for (const auto& broken : {bad, none, empty}) EXPECT_EQ(broken->state(), SoundClip::State::Failed);
  stage.Run(0.1);
  EXPECT_GT(source.time(), 0.05);
}

TEST_F(SoundTest, SeveralRecordFromOneMicrophone) {
  std::vector<float> second = Tone(1).samples;
  Microphones::Play("Desk", {}, 48000);
  EXPECT_EQ(Microphones::Record("Nowhere", 1, 22050).Get(), nullptr);
  auto full = Microphones::Record("Desk", 0.5, 22050), loop = Microphones::Record("Desk", 0.75, 48000, true);
  // One second fills the half-second recording, which stops with its position at 0. The looping
  // one holds 0.75 * 48000 = 36000 samples, so 48000 wrap round to 12000.
  Microphones::Play("Desk", second, 48000);
  EXPECT_FALSE(full->Running());
  EXPECT_EQ(full->Position(), 0u);
  EXPECT_TRUE(loop->Running());
  EXPECT_EQ(loop->Position(), 12000u);
  std::vector<float> heard = full->Samples();
  EXPECT_NEAR(*std::max_element(heard.begin(), heard.end()), 0.5f, 0.02f);
  // A sine rises through zero once a period, so half a second of 440 Hz gives 220 at whatever rate
  // it was recorded.
  int crossings = 0;
  for (size_t i = 1; i < heard.size(); ++i) crossings += heard[i - 1] < 0 && heard[i] >= 0;
  EXPECT_NEAR(crossings, 220, 1);
}

}  // namespace
