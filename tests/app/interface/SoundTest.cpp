/*
 * Checks the volumes, the music, the short cues and the lobby track by reading settings, the music
 * source, the mixer and raw samples, so nobody has to listen. Volume changes enter through
 * QueltAudio and are then looked for in the settings, on sliders, in readouts and at the source.
 * The music tests move between empty scenes and let time pass, since fades depend on the current
 * scene and on whether a cover is still up.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/sound/LobbyTrack.h"
#include "app/interface/sound/QueltMusic.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/interface/sound/QueltVolumeFollow.h"
#include "app/interface/widgets/QueltQuickMusic.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "base/data/Settings.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/controls/Slider.h"
#include "engine/scene/Application.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

struct InterfaceSoundTest : testing::Test {
  // The scenes are empty and matter by their names. They are added before the application starts,
  // because the stage opens "HomeScene" right away.
  static void AddScenes(Start& start) {
    for (const char* name : {"HomeScene", "LoadingScene", "World"}) Scenes::Add(name, [](Scene&) {});
    StartQuelt(start);
  }
  Stage stage{AddScenes, "HomeScene"};
  void Go(const std::string& scene) {
    Scenes::Load(scene);
    stage.Frame();
  }
};

TEST_F(InterfaceSoundTest, VolumesAreKeptAndClamped) {
  EXPECT_EQ(Settings::Int("QUELT.Audio.Generation"), 2);
  // A volume ends at 1, and the clamped value is what gets saved, not 1.7.
  QueltAudio::SetVolume(QueltAudioBus::Music, 1.7f);
  EXPECT_EQ(Settings::Float("QUELT.Audio.Music"), 1);
  QueltAudio::SetVolume(QueltAudioBus::Master, 0.5f);
  // Just the master was moved here, yet the Ui bus comes out lower, as its effective volume is
  // scaled by the master. The music, at 1, comes to 0.5 at its source in the same way.
  EXPECT_FLOAT_EQ(QueltAudio::Effective(QueltAudioBus::Ui), 0.075f);
  EXPECT_FLOAT_EQ(Sounds::Volume(), 0.5f);
  EXPECT_FLOAT_EQ(QueltMusic::Source()->volume, 0.5f);
}

TEST_F(InterfaceSoundTest, ASliderStandsWhereTheVolumeIs) {
  Node& screen = stage.Add("Screen");
  screen.Add<Canvas>();
  Slider& slider = QueltUIFactory::Slider(screen, "Volume");
  Label& figure = QueltUIFactory::Text(screen, "Figure", TextRole::Body);
  auto& follow = screen.Add<QueltVolumeFollow>();
  follow.Bind(QueltAudioBus::Voice, &slider, &figure);
  QueltAudio::SetVolume(QueltAudioBus::Voice, 0.425f);
  EXPECT_FLOAT_EQ(slider.value(), 0.425f);
  // 42.5 lies midway between two whole numbers and goes to the even one. The test of the bar below
  // shows the rule from both sides: 12.5 becomes 12 and 13.5 becomes 14.
  EXPECT_EQ(figure.text(), "42%");
  // Once disabled, the follower no longer hears of changes, so the figure keeps its old words at
  // full volume.
  follow.SetEnabled(false);
  QueltAudio::SetVolume(QueltAudioBus::Voice, 1);
  EXPECT_EQ(figure.text(), "42%");
}

TEST_F(InterfaceSoundTest, ATrayOfTheBarTurnsTheMusicDown) {
  Node& bar = stage.Add("Bar");
  bar.Add<Canvas>();
  QueltUIFactory::Row(bar, 8);
  QueltQuickMusic& music = QueltQuickMusic::Build(bar);
  // Two low volumes share one icon, half volume has another, and silence has its own icon and a
  // word instead of a number.
  for (auto [volume, words, glyph] :
       {std::tuple{0.125f, "12%", 0xE04D}, {0.135f, "14%", 0xE04D}, {0.5f, "50%", 0xE050}, {0.0f, "Muted", 0xE04F}}) {
    QueltAudio::SetVolume(QueltAudioBus::Music, volume);
    EXPECT_EQ(music.readout->text(), words);
    EXPECT_EQ(*Text::Characters(music.button->icon->text()).begin(), static_cast<char32_t>(glyph)) << words;
  }
  QueltAudio::SetVolume(QueltAudioBus::Music, 0.5f);
  QueltLoc::SetLanguage("fr");
  // The volume has not changed since the language did, so the readout has to refresh by itself.
  // French puts a space that does not break before the percent sign.
  EXPECT_EQ(music.readout->text(), "50\u00A0%");
  // A closed tray must not leave a slider that keys could still reach.
  EXPECT_FALSE(music.slider->interactable());
  music.button->Press();
  // Halfway through the glide the tray is about half open; the tolerance of 25 allows for easing
  // and whole frames.
  stage.Run(QueltQuickMusic::Glide / 2);
  const float half = music.tray->Get<Box>()->width();
  EXPECT_NEAR(half, QueltQuickMusic::Width / 2, 25);
  music.button->Press();  // turns back from where it is
  stage.Frame();
  EXPECT_LT(music.tray->Get<Box>()->width(), half);
  music.button->Press();
  stage.Run(0.3);
  EXPECT_EQ(music.tray->Get<Box>()->width(), QueltQuickMusic::Width);
  music.slider->SetValue(0.8f);
  EXPECT_FLOAT_EQ(QueltAudio::GetVolume(QueltAudioBus::Music), 0.8f);
  // Hiding the bar closes the tray, so it does not reappear open along with the bar.
  bar.SetActive(false);
  bar.SetActive(true);
  EXPECT_FALSE(music.IsOpen() || music.tray->active());
}

TEST_F(InterfaceSoundTest, MusicLeavesWhenTheWorldIsSeen) {
  // Background work is finished first, as the checks below need the music to be playing already.
  Workers::Finish();
  stage.Run(0.5);
  // Static, because the condition added to the shared list may be asked again after this function
  // has returned.
  static bool covered = true;
  QueltMusic::coverUp->Add([] { return covered; });
  EXPECT_TRUE(QueltMusic::Source()->playing());
  Go("LoadingScene");
  Go("World");
  // The world is loaded but still covered, so even after 3 s the music has not started to fade.
  stage.Run(3);
  EXPECT_FLOAT_EQ(QueltMusic::Source()->volume, QueltAudio::MusicDefault);
  covered = false;
  // About half of the fade has passed here. After 0.6 s more it is over, and the source has
  // stopped instead of playing on silently.
  stage.Run(0.55);
  EXPECT_NEAR(QueltMusic::Source()->volume, QueltAudio::MusicDefault / 2, 0.02f);
  stage.Run(0.6);
  EXPECT_FALSE(QueltMusic::Source()->playing());
  Go("HomeScene");
  stage.Run(0.2);
  EXPECT_TRUE(QueltMusic::Source()->playing());
  // Only 0.2 s have passed since the return, so a time below 0.3 proves that the track began anew.
  EXPECT_LT(QueltMusic::Source()->time(), 0.3);
  QueltMusic::Duck(true);
  stage.Run(0.1);
  QueltMusic::Duck(false);
  stage.Run(0.9);
  EXPECT_FLOAT_EQ(QueltMusic::Source()->volume, QueltAudio::MusicDefault);
}

TEST_F(InterfaceSoundTest, CuesAreShortSoftAndDoNotClick) {
  // Both lengths are fixed exactly, so that a change to how the cues are made does not pass
  // unnoticed.
  EXPECT_EQ(QueltUISound::Synthesised(QueltUICue::Hover).data()->samples.size(), 1544u);
  EXPECT_EQ(QueltUISound::Synthesised(QueltUICue::Notify).data()->samples.size(), 17640u);
  for (int cue = 0; cue < 9; ++cue) {
    const auto& samples = QueltUISound::Synthesised(static_cast<QueltUICue>(cue)).data()->samples;
    // A cue that starts or ends away from zero makes the loudspeaker jump, which is heard as a
    // click.
    EXPECT_LT(std::abs(samples.front()), 0.01f) << cue;
    EXPECT_LT(std::abs(samples.back()), 0.01f) << cue;
    EXPECT_LE(*std::max_element(samples.begin(), samples.end()), 1) << cue;
  }
  QueltUISound::Play(QueltUICue::Error);
  // The mixer has nothing to measure until a frame has gone by after the call.
  stage.Frame();
  EXPECT_GT(Sounds::mixer().Peak(), 0);
}

TEST(LobbyTrack, LoopsWithoutASeam) {
  SoundData track = LobbyTrack::Compose();
  // Left and right alternate in the samples, so the neighbour of a sample in its own channel lies
  // two places back. The steepest step within the track becomes the measure for the seam.
  float loudest = 0, steepest = 0;
  for (size_t i = 2; i < track.samples.size(); ++i) {
    loudest = std::max(loudest, std::abs(track.samples[i]));
    steepest = std::max(steepest, std::abs(track.samples[i] - track.samples[i - 2]));
  }
  EXPECT_GT(loudest, 0.3f);
  EXPECT_LT(loudest, 0.95f);
  // The left channel's step from the last sample back to the first may be no larger than one that
  // occurs within the track anyway.
  EXPECT_LE(std::abs(track.samples[0] - track.samples[track.samples.size() - 2]), steepest);
}

}  // namespace
