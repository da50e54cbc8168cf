/*
 * Opens windows over a space that has been entered and checks where the microphone button goes.
 * One test compares its place with the usual one and switches the voice on and off through it; the
 * other checks that a question has no such button while a studio page lies beneath.
 */
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/FitsContent.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/voice/PhotonRecorderManager.h"
#include "engine/sound/Microphone.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;

namespace {

TEST(MicInWindowTest, TheMicrophoneStaysAtHandWhileAWindowHidesTheBars) {
  OwnSpace space{TP()};
  Microphones::Play("", {}, 48000);
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  space.stage.Run(0.5);
  const auto cornerOf = [&](const char* name) { return space.stage.Shown(name).Get<Box>()->Corners()[2]; };
  // Taken before any window is open, as the place to compare with.
  const Vector3 usual = cornerOf("TopBar/MicUnmute");
  for (const bool covers : {false, true}) {
    // The small window leaves the bar's place free, so the button appears right there. The one of
    // 3000 by 3000 covers it, so the button moves inside the card's corner.
    const Own<CreatorModal> window = CreatorUI::MakeModal("Window", "", covers ? 3000 : 700, covers ? 3000 : 400);
    FitsContent::Not(*window);  // it is empty, and as high as it was made
    window->InPlay();
    window->Show(true);
    space.stage.Run(1);
    const Vector3 now = cornerOf("Microphone/MicUnmute"), card = window->card->Corners()[2];
    EXPECT_EQ(Distance(now, usual) < 2, !covers) << "in its place";
    EXPECT_EQ(now.x < card.x && now.y < card.y, covers) << "in the window's head";
    space.stage.Click("Microphone/MicUnmute");
    EXPECT_TRUE(PhotonRecorderManager::Instance->GetVoiceStatus());
    space.stage.Run(0.6);  // or it would count as a double click
    // Muted again, because the next round looks for MicUnmute.
    space.stage.Click("Microphone/MicMute");
    EXPECT_FALSE(PhotonRecorderManager::Instance->GetVoiceStatus());
  }
}

TEST(MicInWindowTest, OverAStudioItLiesOnNothing) {
  OwnSpace space{TP()};
  Microphones::Play("", {}, 48000);
  ASSERT_TRUE(space.Enter());
  const Own<CreatorModal> question = CreatorUI::MakeModal("Question", "", 400);
  // The third round shows that the button comes back once the studio page is gone. The page ends
  // with each round, while the question is used for all of them.
  for (const bool studio : {false, true, false}) {
    const Own<CreatorModal> page = CreatorUI::MakeWindow("Page", 28400);
    page->Show(studio);
    question->Show(true);
    space.stage.Run(0.5);
    EXPECT_EQ(question->canvas->node().Find("Microphone") != nullptr, !studio);
    question->Show(false);
    space.stage.Run(0.5);
  }
}

}  // namespace
