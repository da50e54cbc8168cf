/*
 * Checks what the loading cover shows and when it goes away. Progress reported through static
 * calls lands on one screen, where the tests compare the bar's value, the drawn fill and the sweep
 * that stands for unknown progress. Time is simulated by running frames, which lets long waits
 * pass quickly. Other tests cover who may take the cover down, how older status texts are
 * translated and how the tips take turns.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/cover/QueltLoadingTips.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using Cover = QueltLoadingCover;

namespace {
// The value that was reported, as opposed to the fill below, which is what is drawn and may take
// some frames to follow.
float Bar() { return Cover::Screen()->progress->value(); }
float Fill() { return Cover::Screen()->fill->anchorMax().x; }
bool Sweeps() { return Cover::Screen()->sweep->enabled(); }
}  // namespace

TEST(LoadingCover, ShowsDownloadingAndAssemblingInBandsOfOneBar) {
  Stage stage(StartQuelt);
  Cover::Show("loading.connecting");
  EXPECT_TRUE(Cover::IsShowing && PersistentLoadingCamera::CoverUp() && Sweeps());
  // With no download before it, assembling fills the part from 0.35 to 1: 0.35 + 0.5 * 0.65 =
  // 0.675. A download reported afterwards gets the part below, 0.5 * 0.35 = 0.175.
  Cover::Assembling(0.5f);
  EXPECT_NEAR(Bar(), 0.675f, 1e-5f);  // nothing was fetched
  Cover::Downloading(0.5f);
  EXPECT_NEAR(Bar(), 0.175f, 1e-5f);  // too late to move the band

  Cover::Hide();
  Cover::Show("loading.downloading");
  // A download that comes first takes the larger part, up to 0.8: half of it is 0.4. Assembling
  // has the rest, 0.8 + 0.5 * 0.2 = 0.9, and anything above 1 counts as 1.
  Cover::Downloading(0.5f);
  EXPECT_NEAR(Bar(), 0.4f, 1e-5f);
  Cover::Assembling(0.5f);
  EXPECT_NEAR(Bar(), 0.9f, 1e-5f);
  Cover::Assembling(1.7f);
  EXPECT_NEAR(Bar(), 1, 1e-5f);
  EXPECT_FALSE(Sweeps());
  stage.Run(2);
  EXPECT_NEAR(Cover::Screen()->fill->anchorMax().x, 1, 1e-5f);
  // A negative share means that the progress is unknown, which brings the sweep back.
  Cover::Downloading(-1);
  EXPECT_TRUE(Sweeps());

  // The cover is already up, so its words have to follow a change of language without being shown
  // again.
  QueltLoc::SetLanguage("fr");
  EXPECT_EQ(Cover::Screen()->status->text(), QueltLoc::GetIn("fr", "loading.downloading"));
}

TEST(LoadingCover, NeverRunsBackFromTheWaitBefore) {
  Stage stage(StartQuelt);
  Cover::Show("loading.downloading");
  Cover::Progress(0.9f);
  stage.Run(2);
  Cover::Hide();
  Cover::Show("loading.downloading");
  stage.Run(1);
  Cover::SetCounting(true);
  Cover::Downloading(0.1f);
  stage.Frame();
  // A tenth of the download is 0.1 * 0.8 = 0.08. Anything above that would be left over from the
  // 0.9 of the wait before.
  EXPECT_LT(Fill(), 0.081f);

  // Nor when a step comes in between whose length nobody knows.
  Cover::Downloading(1);
  stage.Run(2);
  Cover::Show("boot.switching");
  stage.Run(0.2);
  EXPECT_NEAR(Cover::Screen()->trail->anchorMax().x, 0.8f, 1e-3f);
  // The download had reached 0.8. If the bands began afresh with the new words, the fill would
  // drop below that during these frames.
  Cover::Assembling(0.1f);
  for (int i = 0; i < 20; ++i) {
    EXPECT_GT(Fill(), 0.799f);
    stage.Frame();
  }
}

TEST(LoadingCover, SaysThatItGoesHomeWhoeverAsksForIt) {
  Stage stage(StartQuelt, "GeneralScene");
  Cover::Show("loading.downloading");
  Cover::Progress(1);
  Cover::Hide();
  // Nobody calls Show for this one; the words and the sweep have to come with the loading of the
  // home scene, even after a bar that was full.
  BundleLoader::Instance->LoadScene("HomeScene");
  EXPECT_EQ(Cover::Screen()->status->text(), QueltLoc::Get("loading.leaving"));
  EXPECT_TRUE(Sweeps());
}

TEST(LoadingCover, GivesTheScreenBackWhenNothingMoves) {
  Stage stage(StartQuelt);
  int asked = 0;
  Cover::giveUpEntry->Add([&] {
    ++asked;
    return false;
  });
  Cover::Show("loading.connecting");
  // These frames count for 70 * 0.5 = 35 seconds and not for 210, so a few long stalls do not use
  // up the patience.
  for (int i = 0; i < 70; ++i) stage.Frame(3);  // a frame counts for half a second at most
  EXPECT_TRUE(Cover::IsShowing.Get());
  Cover::Progress(0.3f);
  stage.Run(74);
  EXPECT_TRUE(Cover::IsShowing.Get());
  // The step of 0.0004 does not start the wait again, so 74 + 2 = 76 seconds have passed without
  // progress, and the cover gives up between the two checks.
  Cover::Progress(0.3004f);  // too little to count
  stage.Run(2);
  EXPECT_FALSE(Cover::IsShowing || PersistentLoadingCamera::CoverUp());
  EXPECT_EQ(asked, 1);

  // Who is asked something has all the time in the world.
  Cover::Show("loading.connecting");
  QueltPopup::Notify("Title", "Message", "OK");
  // Longer than the wait that ended the cover above. While the question is open the bar is hidden
  // and the time does not count.
  stage.Run(80);
  EXPECT_TRUE(Cover::IsShowing.Get());
  EXPECT_FALSE(Cover::Screen()->progress->node().active());
  QueltPopup::Close();
  stage.Run(1);
  EXPECT_TRUE(Cover::Screen()->progress->node().active());

  PersistentLoadingCamera::Instance->DeactivateLoadingCamera();
  stage.Frame();
  EXPECT_FALSE(Cover::IsShowing.Get());
}

TEST(LoadingCover, IsHeldAgainstThoseWhoTakeItDown) {
  Stage stage(StartQuelt);
  Cover::Hold("boot.preparing");
  // The call that takes down an ordinary cover has no effect on a held one, and neither have the
  // 80 seconds below. After Drop, Keep does not bring it back.
  PersistentLoadingCamera::Instance->DeactivateLoadingCamera();
  Cover::Keep();
  EXPECT_TRUE(PersistentLoadingCamera::CoverUp());
  stage.Run(80);
  EXPECT_TRUE(Cover::IsShowing.Get());
  Cover::Drop();
  Cover::Keep();
  EXPECT_FALSE(Cover::IsShowing || PersistentLoadingCamera::CoverUp());
}

TEST(LoadingCover, SaysOlderWordsInTheLanguageOfToday) {
  Stage stage(StartQuelt);
  QueltLoc::SetLanguage("fr");
  auto text = [](const char* key) { return QueltLoc::Get(key); };
  // The expected texts are looked up while this array is built, so the language has to be set
  // before. Capitals and trailing dots do not matter, a count in brackets is kept, another remark
  // is dropped, and words that do not begin with a known phrase stay as they are.
  const std::pair<const char*, std::string> cases[] = {
      {"Downloading files... (3/10)", text("loading.downloading") + " (3/10)"},
      {"Spawning models (please wait)", text("loading.spawning")},
      {"downloading FILES", text("loading.downloading")},
      {"Finishing…...", text("loading.finishing")},
      {"Now Downloading files", "Now Downloading files"},
      {"", ""}};
  for (const auto& [said, shown] : cases) EXPECT_EQ(QueltLoadingWords::Translate(said), shown) << said;
  QueltLoc::SetLanguage("en");  // where some words are still the same
  EXPECT_EQ(QueltLoadingWords::Translate("Looking for files... (3/10)"), text("loading.looking") + " (3/10)");
}

TEST(LoadingCover, GivesAdviceInTurn) {
  Stage stage(StartQuelt);
  Node& place = stage.Add("Tips");
  // The tips are set while the node is off, so that they are in place when it is switched on and
  // picks its first one.
  place.SetActive(false);
  auto& label = place.Add<Label>();
  auto& tips = place.Add<QueltLoadingTips>();
  tips.overrideTips = {"one", "two"};
  place.SetActive(true);
  std::string first = label.text();
  stage.Run(6.1);
  EXPECT_NE(label.text(), first);
  // Either may come first, so the test asks only that it is one of the two and that it has changed
  // after 6.1 seconds.
  EXPECT_TRUE(first == QueltLoc::Get("loading.tip", {"one"}) || first == QueltLoc::Get("loading.tip", {"two"}));
}
