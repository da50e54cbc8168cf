/*
 * Lets three guests of one house talk at the same time, each with a tone of its own pitch, and
 * finds out who hears whom by measuring these pitches in what each listener's speakers give out.
 * The fixture connects the guests and joins their voices, Hear() feeds and reads them in step with
 * the real clock, and the tests change groups or rooms in between. The last two tests need no
 * house: they hand Opus frames straight to a VoiceSpeaker, late, missing or damaged.
 */
#include <gtest/gtest.h>
#include <opus.h>

#include <random>
#include <set>

#include "rooms/voice/VoiceClient.h"
#include "tests/rooms/House.h"

namespace {
constexpr size_t Frame = VoiceSpeaker::FrameSamples;

// A tone of this pitch, 20 ms at a time.
struct Tone {
  double pitch, at = 0;
  std::vector<float> Next() {
    std::vector<float> samples(Frame);
    // The count goes on from call to call, so the wave runs through from one frame to the next
    // without a jump.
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
  // A tone of amplitude 0.4 gives about 0.4 here, whatever its phase. Over the 0.6 s of Hear() the
  // pitches 300, 500 and 800 make 180, 300 and 480 whole waves, so none of them shows up in the
  // amount of another.
  return 2 * std::hypot(sine, cosine) / static_cast<double>(samples.size());
}

class VoiceTest : public HouseTest {
 protected:
  struct Talker {
    Guest* guest;
    Own<VoiceClient> voice;
    Tone tone;
  };
  void SetUp() override {
    HouseTest::SetUp();
    for (double pitch : {300.0, 500.0, 800.0}) {
      Guest& guest = guests_.Add("Guest");
      guest.Meet("scene:1", "one");
      guest.Connect(house_->url(), "for 1");
      talkers_.push_back({&guest, Make<VoiceClient>(guests_.web, *guest.client), {pitch}});
      ASSERT_TRUE(Until([&] { return talkers_.back().voice->state() == VoiceClient::State::Joined; }));
    }
  }
  void TearDown() override {
    // The voices were made with the web and the clients of the guests, so they go before the house
    // is taken down.
    talkers_.clear();
    HouseTest::TearDown();
  }
  template <class F>
  bool Until(F holds) {
    return guests_.Until([&] {
      // The voices move on only when pumped, so every wait in these tests has to go through here.
      for (Talker& talker : talkers_) talker.voice->Pump();
      return holds();
    });
  }
  // All talk at once, until exactly these pairs of a listener and a speaker have heard each other for 0.6 s. On a busy
  // machine some of it comes late, and later all is in time again.
  using Pairs = std::set<std::pair<size_t, size_t>>;
  bool Hear(const Pairs& pairs) {
    std::map<std::pair<size_t, size_t>, std::shared_ptr<VoiceSpeaker>> speakers;
    for (size_t i = 0; i < talkers_.size(); ++i) {
      talkers_[i].voice->recorder->SetRecording(true);
      for (size_t j = 0; j < talkers_.size(); ++j) {
        if (i != j) speakers[{i, j}] = talkers_[i].voice->Speaker(talkers_[j].guest->actor());
      }
    }
    // Up to 50 rounds of 30 frames, 30 s in all. Each round is judged by itself, so a bad one
    // spoils nothing after it.
    for (int part = 0; part < 50; ++part) {
      std::map<std::pair<size_t, size_t>, std::vector<float>> heard;
      const double start = NetLoop::Now();
      for (int frame = 1; frame <= 30; ++frame) {
        for (Talker& talker : talkers_) talker.voice->recorder->Feed(talker.tone.Next());
        // Measured from the start of the round, so that one late frame doesn't push back all that
        // follow.
        Until([&] { return NetLoop::Now() > start + 0.02 * frame; });
        for (auto& [pair, speaker] : speakers) {
          std::vector<float> samples(Frame);
          speaker->Read(samples);
          heard[pair].insert(heard[pair].end(), samples.begin(), samples.end());
        }
      }
      const auto isSo = [&](const auto& one) {
        const auto& [pair, samples] = one;
        const bool listens = pairs.contains(pair);
        for (size_t i = 0; i < talkers_.size(); ++i) {
          const double amount = Amount(samples, talkers_[i].tone.pitch);
          // A wanted tone must keep half of its 0.4. Beside it other pitches may reach 0.05, as
          // coding and gaps smear the sound, but a pair that should not hear each other must stay
          // below 0.01 in every pitch.
          if (i == pair.second && listens ? amount < 0.2 : amount > (listens ? 0.05 : 0.01)) return false;
        }
        return true;
      };
      if (std::ranges::all_of(heard, isSo)) return true;
    }
    return false;
  }

  std::vector<Talker> talkers_;
};
}  // namespace

TEST_F(VoiceTest, EachIsHeardByThoseWhoListenToHisGroup) {
  EXPECT_TRUE(Hear({{0, 1}, {0, 2}, {1, 0}, {1, 2}, {2, 0}, {2, 1}}));
  talkers_[0].voice->recorder->Feed(talkers_[0].tone.Next());
  EXPECT_TRUE(talkers_[0].voice->recorder->Transmitting());
  EXPECT_NEAR(0.4, talkers_[0].voice->recorder->Peak(), 0.02);

  // The first stands in a zone of its own, the second listens in from outside, the third talks to all.
  talkers_[0].voice->SetGroups(7, {7});
  talkers_[1].voice->SetGroups(1, {1, 7});
  talkers_[2].voice->SetGroups(0, {1});
  // The first hears the third, who talks in group 0, though it listens to 7 alone. It doesn't hear
  // the second, who talks in 1, and the third doesn't hear the first, as it has no 7.
  EXPECT_TRUE(Hear({{1, 0}, {0, 2}, {1, 2}, {2, 1}}));
}

TEST_F(VoiceTest, FollowsItsRoomAndIsSilentWithoutOne) {
  talkers_[0].guest->client->Leave();
  ASSERT_TRUE(Until([&] { return talkers_[0].voice->state() == VoiceClient::State::Idle; }));
  talkers_[0].guest->Meet("scene:2", "two");
  ASSERT_TRUE(Until([&] { return talkers_[0].voice->state() == VoiceClient::State::Joined; }));
  // The first is joined again by now, so what keeps it apart is its other room and not a missing
  // connection.
  EXPECT_TRUE(Hear({{1, 2}, {2, 1}}));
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
  // Runs on through both parts: after the silence the frames continue at 100, as if no time had
  // passed.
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
    // The first 30 frames are left out as a start. A slip by a whole frame doesn't weaken the sum,
    // because 20 ms hold exactly 10 waves of 500 Hz.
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
    // The numbers jump by up to 4, so some repeat and some go back. Nothing is compared: the test
    // passes if the speaker gets through all frames, empty ones included.
    speaker.Put(i + random() % 5, frame);
    speaker.Read(samples);
  }
}
