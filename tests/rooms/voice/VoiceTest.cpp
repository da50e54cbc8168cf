#include <gtest/gtest.h>
#include <opus.h>

#include <random>

#include "rooms/voice/VoiceClient.h"
#include "tests/rooms/House.h"

namespace {
constexpr size_t Frame = VoiceSpeaker::FrameSamples;

// A tone of this pitch, 20 ms at a time.
struct Tone {
  double pitch, at = 0;
  std::vector<float> Next() {
    std::vector<float> samples(Frame);
    for (float& sample : samples) sample = 0.4f * static_cast<float>(std::sin(2 * M_PI * pitch * at++ / 48000));
    return samples;
  }
};

// How much of a pitch is in there, as the amplitude of its wave.
double Amount(const std::vector<float>& samples, double pitch) {
  double sine = 0, cosine = 0;
  for (size_t i = 0; i < samples.size(); ++i) {
    double angle = 2 * M_PI * pitch * static_cast<double>(i) / 48000;
    sine += samples[i] * std::sin(angle);
    cosine += samples[i] * std::cos(angle);
  }
  return 2 * std::hypot(sine, cosine) / static_cast<double>(samples.size());
}

class VoiceTest : public HouseTest {
 protected:
  struct Talker {
    Guest* guest;
    Own<VoiceClient> voice;
    Tone tone;
    std::map<int32_t, std::vector<float>> heard;
  };
  void SetUp() override {
    HouseTest::SetUp();
    for (double pitch : {300.0, 500.0, 800.0}) {
      Guest& guest = guests_.Add("Guest");
      guest.Meet("scene:1", "one");
      guest.Connect(house_->url(), "for 1");
      talkers_.push_back({&guest, Make<VoiceClient>(guests_.web, *guest.client), {pitch}, {}});
      ASSERT_TRUE(Until([&] { return talkers_.back().voice->state() == VoiceClient::State::Joined; }));
    }
  }
  void TearDown() override {
    talkers_.clear();
    HouseTest::TearDown();
  }
  template <class F>
  bool Until(F holds) {
    return guests_.Until([&] {
      for (Talker& talker : talkers_) talker.voice->Pump();
      return holds();
    });
  }
  // All talk at once for a second; what each hears of the others is taken down.
  void Talk() {
    std::map<std::pair<size_t, int32_t>, std::shared_ptr<VoiceSpeaker>> speakers;
    for (size_t i = 0; i < 3; ++i) {
      talkers_[i].heard.clear();
      talkers_[i].voice->recorder->SetRecording(true);
      for (Talker& other : talkers_) {
        if (&other != &talkers_[i])
          speakers[{i, other.guest->actor()}] = talkers_[i].voice->Speaker(other.guest->actor());
      }
    }
    double start = NetLoop::Now();
    for (int frame = 0; frame < 60; ++frame) {
      for (Talker& talker : talkers_) talker.voice->recorder->Feed(talker.tone.Next());
      Until([&] { return NetLoop::Now() > start + 0.02 * frame; });
      for (auto& [key, speaker] : speakers) {
        std::vector<float> samples(Frame);
        speaker->Read(samples);
        if (frame < 30) continue;  // the first frames fill the buffer
        auto& all = talkers_[key.first].heard[key.second];
        all.insert(all.end(), samples.begin(), samples.end());
      }
    }
  }
  bool Hears(size_t listener, size_t speaker) {
    const std::vector<float>& samples = talkers_[listener].heard[talkers_[speaker].guest->actor()];
    double own = Amount(samples, talkers_[speaker].tone.pitch);
    for (Talker& other : talkers_) {
      if (&other != &talkers_[speaker]) EXPECT_LT(Amount(samples, other.tone.pitch), 0.05);
    }
    EXPECT_TRUE(own > 0.2 || own < 0.01) << own;
    return own > 0.2;
  }

  std::vector<Talker> talkers_;
};
}  // namespace

TEST_F(VoiceTest, EachIsHeardByThoseWhoListenToHisGroup) {
  Talk();
  for (size_t i = 0; i < 3; ++i) {
    for (size_t j = 0; j < 3; ++j) {
      if (i != j) EXPECT_TRUE(Hears(i, j)) << i << j;
    }
  }
  EXPECT_TRUE(talkers_[0].voice->recorder->Transmitting());
  EXPECT_NEAR(0.4, talkers_[0].voice->recorder->Peak(), 0.02);

  // The first stands in a zone of its own, the second listens in from outside, the third talks to all.
  talkers_[0].voice->SetGroups(7, {7});
  talkers_[1].voice->SetGroups(1, {1, 7});
  talkers_[2].voice->SetGroups(0, {1});
  Until([until = NetLoop::Now() + 0.6] { return NetLoop::Now() > until; });
  Talk();
  EXPECT_TRUE(Hears(1, 0) && Hears(0, 2) && Hears(1, 2) && Hears(2, 1));
  EXPECT_FALSE(Hears(0, 1) || Hears(2, 0));
}

TEST_F(VoiceTest, FollowsItsRoomAndIsSilentWithoutOne) {
  talkers_[0].guest->client->Leave();
  ASSERT_TRUE(Until([&] { return talkers_[0].voice->state() == VoiceClient::State::Idle; }));
  talkers_[0].guest->Meet("scene:2", "two");
  ASSERT_TRUE(Until([&] { return talkers_[0].voice->state() == VoiceClient::State::Joined; }));
  Talk();
  EXPECT_FALSE(Hears(1, 0) || Hears(0, 1));
  EXPECT_TRUE(Hears(1, 2));
}

namespace {
std::vector<std::string> Spoken(Tone tone, size_t count) {
  OpusEncoder* encoder = opus_encoder_create(48000, 1, OPUS_APPLICATION_VOIP, nullptr);
  std::vector<std::string> frames;
  for (size_t i = 0; i < count; ++i) {
    unsigned char bytes[1500];
    int size = opus_encode_float(encoder, tone.Next().data(), Frame, bytes, sizeof bytes);
    frames.emplace_back(reinterpret_cast<char*>(bytes), static_cast<size_t>(size));
  }
  opus_encoder_destroy(encoder);
  return frames;
}
}  // namespace

TEST(VoiceSpeaker, BridgesWhatIsLateOrLostAndComesBackAfterASilence) {
  VoiceSpeaker speaker;
  std::vector<std::string> frames = Spoken({500}, 200);
  std::vector<float> samples(Frame), all;
  uint32_t number = 0;
  for (int part = 0; part < 2; ++part) {
    all.clear();
    for (uint32_t i = 0; i < 100; ++i, ++number) {
      // They come two at a time, the later one first, and one in ten never.
      if (i % 2 == 0) speaker.Put(number + 1, frames[number + 1]);
      if (i % 2 == 0 && i % 10) speaker.Put(number, frames[number]);
      speaker.Read(samples);
      if (i >= 30) all.insert(all.end(), samples.begin(), samples.end());
    }
    EXPECT_GT(Amount(all, 500), 0.25) << part;
    for (int i = 0; i < 150; ++i) speaker.Read(samples);
    EXPECT_EQ(0, speaker.Peak());
  }
}

TEST(VoiceSpeaker, StandsFramesThatAreNone) {
  std::mt19937 random(3);
  std::vector<std::string> frames = Spoken({700}, 50);
  VoiceSpeaker speaker;
  std::vector<float> samples(Frame);
  for (uint32_t i = 0; i < 20000; ++i) {
    std::string frame = frames[random() % frames.size()];
    frame.resize(random() % (frame.size() + 1));
    for (char& byte : frame) {
      if (random() % 8 == 0) byte = static_cast<char>(random());
    }
    speaker.Put(i + random() % 5, frame);
    speaker.Read(samples);
  }
}
