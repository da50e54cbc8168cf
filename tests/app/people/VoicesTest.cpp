/*
 * Checks the voices between the program's person and a guest who has a VoiceClient of her own. A
 * generated tone goes in at one side, at her recorder or at the program's microphone, and the
 * tests look at the other: the mixed sound at both ears, or the speaker she holds for the
 * program's person. EnterBoth sets lena, voice and recorder, which are null before, so Hold, which
 * pumps her client, may be used only after it.
 */
#include "app/interface/notices/QueltToasts.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/VoiceView.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/voice/PhotonRecorderManager.h"
#include "app/people/voice/PlayerAudioRangeChanger.h"
#include "engine/physics/Collider.h"
#include "tests/support/app/RoomsTest.h"

namespace {

constexpr int Rate = 48000;

// Sound in steps as long as real time, so that it reaches the others as speech does.
struct Tone {
  double began = NetLoop::Now();
  size_t at = 0;
  float loud = 0.4f;
  std::vector<float> Next() {
    // Samples due since the start, less those already given. After 0.1 s 4800 are due; if 4320
    // went out before, this call returns 480. If nothing is due yet, the result is empty.
    size_t due = static_cast<size_t>((NetLoop::Now() - began) * Rate);
    std::vector<float> samples(due > at ? due - at : 0);
    // At 500 Hz a whole number of waves fits into a second, so starting over at Rate makes no jump
    // in the tone and keeps the number given to sin small.
    for (float& sample : samples) sample = loud * std::sin(2 * Pi * 500 * static_cast<float>(at++ % Rate) / Rate);
    return samples;
  }
};

// The program's person in a room, and another one who speaks and listens without it.
struct VoicesTest : RoomsTest {
  Guest* lena = nullptr;
  Own<VoiceClient> voice;
  PhotonRecorderManager* recorder = nullptr;

  void EnterBoth(Vector3 place) {
    Enter();
    stage.Add("Floor").Add<Collider>([](Collider& floor) { floor.SetBox({0, -0.5f, 0}, {50, 1, 50}); });
    stage.Add("Spawner of people").Add<SpawnManager>();
    recorder = &stage.Add("Voice").Add<PhotonRecorderManager>();
    lena = &Meet("lena");
    voice = Make<VoiceClient>(others.web, *lena->client);
    ASSERT_TRUE(Hold([&] {
      return PlayerNetworkSetup::Instance.Get() && PlayerNetworkSetup::Instance->avatarLoaded && lena->In();
    }));
    lena->client->Raise(BundleSpawner::ManualInstantiationCodePhoton,
                        RoomTable{{"prefabname", "PC/Player"},
                                  {"position", place},
                                  {"rotation", Quaternion{}},
                                  {"photonviewid", lena->client->AllocateViewId()},
                                  {"userPrefabExtension", false},
                                  {"customdata", RoomList{}}});
    ASSERT_TRUE(
        Hold([&] { return PlayerNetworkSetup::Live->size() == 2 && Joined(*voice) && Joined(Multiplayer::Voice()); }));
  }
  static bool Joined(const VoiceClient& client) { return client.state() == VoiceClient::State::Joined; }
  // Until it holds once, be it for a moment.
  bool Hold(const std::function<bool()>& holds, double seconds = 10) {
    // One success is kept in held, and holds is not asked again after it, so a state that lasts a
    // single check is enough.
    bool held = false;
    return Until(
        [&] {
          voice->Pump();
          return held = held || holds();
        },
        seconds);
  }
  // The loudness at the left and at the right ear.
  static std::array<float, 2> Ears() {
    std::vector<float> block(480 * 2);
    // The block holds 480 pairs, 10 ms of sound, with left at the even places and right at the odd
    // ones. What is kept is the peak of each side.
    Sounds::mixer().Mix(block);
    std::array<float, 2> loud{};
    for (size_t i = 0; i < block.size(); ++i) loud[i % 2] = std::max(loud[i % 2], std::abs(block[i]));
    return loud;
  }
};

TEST_F(VoicesTest, SomebodyIsHeardFromWhereTheyStand) {
  EnterBoth({3, 0, 0});
  PlayerNetworkSetup& copy = *PlayerNetworkSetup::Live.Get()[1];
  voice->recorder->SetRecording(true);
  Tone tone;
  auto speak = [&](const std::function<bool()>& holds) {
    return Hold([&] {
      voice->recorder->Feed(tone.Next());
      return holds();
    });
  };
  // She stands to the right, so that ear must get clearly more. The tone is fed before each check,
  // or she would fall silent while the test waits.
  EXPECT_TRUE(speak([&] {
    auto [left, right] = Ears();
    return right > 0.1f && right > 1.5f * left && copy.node().Get<VoiceView>()->IsSpeaking() &&
           copy.avatarUI->Find("Speaks")->shown();
  }));
  // A moderator lets her voice carry less far than she stands.
  stage.Add("Range").Add<PlayerAudioRangeChanger>().ChangeAudioSourceRange(2.5f, copy.node().Get<NetView>());
  // She must still count as speaking, so that the silence at the ear comes from the range and not
  // from a voice that stopped arriving.
  EXPECT_TRUE(speak([&] { return copy.node().Get<VoiceView>()->IsSpeaking() && Ears()[1] < 0.001f; }));
}

TEST_F(VoicesTest, TheMicrophoneIsOffUntilOneTurnsItOn) {
  EnterBoth({0, 0, 2});
  std::shared_ptr<VoiceSpeaker> ear = voice->Speaker(Multiplayer::Client().me().actor);
  Microphones::Play("", {}, Rate);
  // Each talk has a Tone of its own whose time begins with the call, and the lambda is mutable so
  // that the tone keeps its count from check to check.
  auto talk = [&](float loud, const std::function<bool()>& holds, double seconds = 10) {
    return Hold(
        [&, tone = Tone{.loud = loud}]() mutable {
          Microphones::Play("", tone.Next(), Rate);
          std::vector<float> samples(480);
          ear->Read(samples);
          return holds();
        },
        seconds);
  };
  auto heard = [&] { return ear->Peak() > 0.2f; };
  EXPECT_FALSE(talk(0.4f, heard, 0.5));
  recorder->SwitchSoundStatus();
  EXPECT_TRUE(talk(0.4f, [&] { return heard() && recorder->IsTransmitting() && recorder->VoiceLevel() == 1; }));
  EXPECT_TRUE(talk(0, [&] { return !recorder->IsTransmitting(); }));
  EXPECT_FALSE(talk(0, [&] { return recorder->IsTransmitting(); }, 0.8));  // silence costs nothing

  PlayerNetworkSetup::Instance->isMuted = true;  // by a moderator
  recorder->setStatus(false);
  EXPECT_TRUE(Multiplayer::Voice().recorder->recording());
  EXPECT_FALSE(recorder->GetVoiceStatus());
  // Cleared first, so that the next off status comes from the missing microphone and not from the
  // muting.
  PlayerNetworkSetup::Instance->isMuted = false;

  Microphones::PullOut("");
  stage.Run(0.2);
  EXPECT_FALSE(recorder->GetVoiceStatus());
  EXPECT_TRUE(stage.Has("Toast"));
}

TEST_F(VoicesTest, TheMicrophoneWorksThoughTheLineWasDownAtFirst) {
  Enter();
  Multiplayer::Client().line()->Break();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  // Added while the person is out of the room, and it must still work once the line is back.
  recorder = &stage.Add("Voice").Add<PhotonRecorderManager>();
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
  EXPECT_TRUE(recorder->node().active());
  Microphones::Play("", {}, Rate);
  recorder->SwitchSoundStatus();
  EXPECT_TRUE(Until([&] { return recorder->GetVoiceStatus(); }));
}

TEST_F(VoicesTest, WithoutVoicesTheRoomGoesOn) {
  EnterBoth({0, 0, 2});
  auto refuse = [&] {
    // Old toasts go first and get a second to vanish, so that a toast found afterwards belongs to
    // this refusal.
    Quelt::UI::QueltToasts::DismissAll();
    stage.Run(1);
    Multiplayer::Voice().Refused("No such ticket");
    stage.Run(0.1);
    return stage.Has("Toast");
  };
  EXPECT_TRUE(refuse());
  EXPECT_FALSE(refuse());  // said once
  // A connection in between makes the next refusal news again.
  Multiplayer::Voice().Connected();
  EXPECT_TRUE(refuse());
  EXPECT_TRUE(Multiplayer::InRoom());
}

}  // namespace
