/*
 * Drives the settings panel the way a person would, with clicks and keys on a stage, and then asks
 * the modules behind it what they hold. A row is reached by its name, which the fixture turns into
 * a path under the panel's scrolling content, so a renamed row or node fails here first. The tests
 * open the panel and let the stage run for half a second before they touch a control, and let it
 * run again after typing or choosing.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/QueltGraphicsTier.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/sound/QueltAudio.h"
#include "app/people/voice/QueltMicrophone.h"
#include "app/settings/QueltSettingsPanel.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/Slider.h"
#include "engine/scene/Screen.h"
#include "engine/sound/Microphone.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

struct SettingsTest : testing::Test {
  Stage stage{StartQuelt};
  std::string Body(const std::string& row) { return "QueltSettings/Card/Body/Viewport/Content/" + row; }
  // The number is part of the node's name: 1 on settings.cursor clicks
  // settings.cursor/Choice/Choice1.
  void Choose(const std::string& row, int which) {
    stage.Click(Body(row + "/Choice/Choice" + std::to_string(which)));
    stage.Run(1);
  }
  std::string Figure(const std::string& row) { return stage.Find(Body(row + "/Words")).Get<Label>()->text(); }
  void Type(const std::string& row, const char* text) {
    stage.Click(Body(row + "/Words"));
    // Selects the old figure, so that the new text replaces it instead of joining it. Enter then
    // hands it in.
    stage.Press(Key::LeftControl, Key::A);
    stage.Type(text);
    stage.Press(Key::Enter);
    stage.Run(0.1);
  }
};

}  // namespace

TEST_F(SettingsTest, EachChoiceCountsAtOnceWhereItIsKept) {
  QueltSettingsPanel::Open();
  stage.Run(0.5);
  Type("settings.volume.voice", "40");
  EXPECT_FLOAT_EQ(QueltAudio::GetVolume(QueltAudioBus::Voice), 0.4f);
  Type("settings.mouseSpeed", "150");
  EXPECT_FLOAT_EQ(QueltPointerMode::MouseSpeed(), 1.5f);
  EXPECT_EQ(Figure("settings.mouseSpeed"), "150%");
  Choose("settings.cursor", 1);
  EXPECT_FALSE(QueltPointerMode::FreeCursor());
  Choose("settings.graphics", 1);
  EXPECT_EQ(QueltGraphicsTier::Chosen(), QueltGraphicsTier::Low);
  Choose("settings.uiSize", 1);
  EXPECT_EQ(QueltUiScale::Current(), QueltUiScale::Size::Large);
  Choose("settings.language", 1);
  EXPECT_EQ(QueltLoc::Language(), "fr");
  // The reset has to reach both sides: the voice bus goes from 0.4 back to 1, and the open row
  // shows the new figure without being opened again.
  stage.Click("QueltSettings/Card/Footer/settings.resetAudio");
  stage.Run(0.1);
  EXPECT_FLOAT_EQ(QueltAudio::GetVolume(QueltAudioBus::Voice), 1);
  EXPECT_EQ(Figure("settings.volume.voice"), QueltNumbers::Percent(1));
  stage.Press(Key::Escape);
  EXPECT_FALSE(QueltSettingsPanel::IsOpen());
}

TEST_F(SettingsTest, LargerWordsAreLargerHereToo) {
  Screen::Set({1280, 720});
  QueltUiScale::Set(QueltUiScale::Size::Larger);
  QueltSettingsPanel::Open();
  stage.Run(0.5);
  EXPECT_NEAR(stage.Find("QueltSettings/Card").localScale().x, 1, 0.01f) << "the list scrolls instead of shrinking";
}

TEST_F(SettingsTest, MicrophonesAreListedAsTheyComeAndGo) {
  QueltSettingsPanel::Open();
  stage.Run(0.5);
  auto& list = *stage.Find(Body("settings.microphone/Dropdown")).Get<DropDown>();
  // The machine that runs the test may have microphones or none, so the expectation follows from
  // what it has.
  const bool none = Microphones::Names().empty();
  EXPECT_EQ(list.interactable(), !none);
  for (const char* name : {"Headset", "Webcam"}) Microphones::Play(name, std::vector<float>(480), 48000);
  stage.Click(Body("settings.microphone/Refresh"));
  EXPECT_TRUE(list.interactable());
  const std::vector<std::string> names = Microphones::Names();
  list.SetValue(0);
  EXPECT_EQ(QueltMicrophone::Selected(), names.front()) << "the system may have used another one";
  const std::string chosen = names.back();
  list.SetValue(static_cast<int>(names.size()) - 1);
  EXPECT_EQ(QueltMicrophone::Selected(), chosen);
  Microphones::PullOut(chosen);
  stage.Click(Body("settings.microphone/Refresh"));
  // The list falls back to its first entry, while the choice keeps the name of the device that was
  // pulled out.
  EXPECT_EQ(list.value(), 0);
  EXPECT_EQ(QueltMicrophone::Selected(), chosen) << "it may come back";
}
