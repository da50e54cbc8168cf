// Recorded voices: what is heard of them, how mouths move with them, and where they are kept.
#include <numbers>

#include "app/activity/voices/QueltVoices.h"
#include "app/backend/client/ApiConnection.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/pictures/CreatorSounds.h"
#include "app/people/voice/QueltMicrophone.h"
#include "engine/sound/Microphone.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Creator;

namespace {

std::vector<float> Tone(float frequency, float loudness, float seconds, int rate = QueltVoices::Frequency) {
  std::vector<float> samples(static_cast<size_t>(seconds * static_cast<float>(rate)));
  for (size_t i = 0; i < samples.size(); ++i)
    samples[i] =
        loudness * static_cast<float>(std::sin(2 * std::numbers::pi * frequency * static_cast<double>(i) / rate));
  return samples;
}

void Append(std::vector<float>& to, const std::vector<float>& more) { to.insert(to.end(), more.begin(), more.end()); }

TEST(VoiceTrack, HearsWhatIsLoudAndHowItSounds) {
  std::vector<float> voice = Tone(250, 1, 1);
  Append(voice, Tone(1000, 0.5f, 1));
  Append(voice, Tone(4000, 0.25f, 1));
  const QueltVoiceTrack track =
      QueltVoiceTrack::Read(QueltVoiceTrack::FromSamples(voice, QueltVoices::Frequency).Write());
  ASSERT_EQ(track.Count(), 90);
  const QueltVoiceTrack::Moment low = track.At(0.5), middle = track.At(1.5), high = track.At(2.5);
  EXPECT_NEAR(low.loud, 1, 0.05);
  EXPECT_NEAR(middle.loud, 0.5, 0.05);
  EXPECT_NEAR(high.loud, 0.25, 0.05);
  EXPECT_GT(low.low, 0.9f);
  EXPECT_GT(middle.middle, 0.9f);
  EXPECT_GT(high.high, 0.9f);
  EXPECT_LT(std::max({low.middle, low.high, middle.low, middle.high, high.low, high.middle}), 0.1f);
  EXPECT_GT(track.At(3).loud, 0.1f) << "the last moment holds to the end";
  for (const double beside : {-0.1, 3.1, std::nan("")}) EXPECT_EQ(track.At(beside).loud, 0);
}

TEST(VoiceTrack, IsEmptyWhereThereIsNone) {
  for (const char* text : {"", "{no track}", "AAA="}) EXPECT_EQ(QueltVoiceTrack::Read(text).At(0).loud, 0) << text;
  EXPECT_EQ(QueltVoiceTrack::FromSamples({}, 22050).Count(), 0);
  EXPECT_EQ(QueltVoiceTrack::FromSamples(Tone(200, 1, 0.1f), 0).Count(), 0);
  EXPECT_EQ(QueltVoiceTrack::FromSamples(Tone(200, 1, 0.01f), 22050).Count(), 1) << "shorter than what is looked at";
}

TEST(VoiceFiles, KeepWhatWasSaid) {
  const std::vector<float> said = Tone(300, 0.8f, 0.5f);
  const QueltWav::Sound read = QueltWav::Read(QueltWav::Write(said, 22050));
  EXPECT_EQ(read.rate, 22050);
  ASSERT_EQ(read.samples.size(), said.size());
  for (size_t i = 0; i < said.size(); ++i) ASSERT_NEAR(read.samples[i], said[i], 0.0001f);
  const float stereo[]{1, 0, 0.5f, -0.5f};
  const QueltWav::Sound both = QueltWav::Read(QueltWav::Write(stereo, 44100, 2));
  ASSERT_EQ(both.samples.size(), 2u);
  EXPECT_NEAR(both.samples[0], 0.5f, 0.001f);
  EXPECT_NEAR(both.samples[1], 0, 0.001f);
  EXPECT_TRUE(QueltWav::Read("RIFF and nothing else").samples.empty());
}

TEST(VoiceFiles, LoseTheSilenceAroundThem) {
  std::vector<float> recorded(22050);
  Append(recorded, Tone(300, 0.5f, 0.5f));
  recorded.resize(recorded.size() + 22050);
  EXPECT_NEAR(static_cast<double>(QueltVoices::Trim(recorded).size()) / 22050, 0.5 + 2.0 / 6, 0.01);
  EXPECT_EQ(QueltVoices::Trim(Tone(300, 0.5f, 0.5f)).size(), 11025u);
  EXPECT_TRUE(QueltVoices::Trim(Tone(300, 0.005f, 1)).empty());
}

struct RecordedVoices : SignedIn {};

TEST_F(RecordedVoices, ARecordingIsHeardByWhoeverHasItsLink) {
  EXPECT_FALSE(QueltVoices::StartRecording()) << "without a microphone";
  Microphones::Play("Desk", std::vector<float>(10), 48000);
  Quelt::UI::QueltMicrophone::Select("Desk", "Desk");
  ASSERT_TRUE(QueltVoices::StartRecording());
  EXPECT_FALSE(QueltVoices::StartRecording());
  Microphones::Play("Desk", Tone(300, 0.3f, 1, 48000), 48000);
  EXPECT_NEAR(QueltVoices::Level(), 0.75, 0.02);
  std::vector<float> samples = QueltVoices::StopRecording();
  EXPECT_FALSE(QueltVoices::Recording());
  EXPECT_NEAR(static_cast<double>(samples.size()) / 22050, 1, 0.02);

  const QueltVoiceTrack track = QueltVoiceTrack::FromSamples(samples, 22050);
  const auto stored = Wait(QueltVoices::Store("hello.wav", QueltWav::Write(samples, 22050), "audio/wav", 1, track));
  ASSERT_TRUE(stored) << stored.why;
  const std::string link = ApiConnection::Instance->Link(TextOf(*stored, "fichier"));
  const Own<SoundClip> heard = Wait(QueltVoices::Load(link));
  ASSERT_TRUE(heard);
  EXPECT_NEAR(heard->Seconds(), 1, 0.02);
  EXPECT_EQ(Wait(QueltVoices::Load(link)), heard);
  EXPECT_FALSE(Wait(QueltVoices::Load(link + "x")));
}

TEST_F(RecordedVoices, MemoryKeepsWhatIsUsedAndALittleMore) {
  const auto name = [](int number) { return "https://example.org/" + std::to_string(number) + ".wav"; };
  const Own<SoundClip> used = QueltVoices::Clip(std::vector<float>(4 << 20), 22050);  // 16 MB
  CreatorSounds::Keep(name(0), used);
  std::vector<Ref<SoundClip>> others;
  for (int i = 1; i <= 6; ++i) {
    CreatorSounds::Keep(name(i), QueltVoices::Clip(std::vector<float>(4 << 20), 22050));
    others.emplace_back(Wait(QueltVoices::Load(name(i))));
  }
  Wait(QueltVoices::Load(name(0)));
  EXPECT_FALSE(others[0]);
  EXPECT_FALSE(others[1]);
  EXPECT_TRUE(others[2]);
  EXPECT_TRUE(others[5]);
  EXPECT_EQ(Wait(QueltVoices::Load(name(0))), used);
}

}  // namespace
