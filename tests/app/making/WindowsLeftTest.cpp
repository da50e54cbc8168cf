// Windows of the tools belong to the room in which they were opened.
#include <gtest/gtest.h>

#include "app/activity/ideas/ReadyScriptsWindow.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/making/templates/QueltRecipes.h"
#include "app/people/moving/PlayerMovement.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

// Opens windows of the tools in one place, goes to another and checks that they stay behind. After
// the link to the museum, walking is the proof: holding W has to move the player. The way home is
// tried with an idea already started.
TEST(WindowsOfTheTools, StayInTheRoomWhereTheyWereOpened) {
  Visitor mila;
  ASSERT_TRUE(mila.EditStudio({1920, 1080}));
  for (void (*open)() : {&QueltRecipes::Open, &QueltSceneCheck::Open, &ReadyScriptsWindow::Open}) open();
  mila.Run(0.6);
  DeepLinkRouter::Submit("quelt://openscene/QueltSpace/museum");
  ASSERT_TRUE(mila.Until([] { return Quelt::UI::QueltPopup::IsOpen() && !Quelt::UI::QueltPopup::IsBusy(); }, 10));
  ASSERT_TRUE(mila.Accept([&] { return mila.In("museum") && PlayerMovement::Instance(); }));
  mila.Run(2);
  const Vector3 before = PlayerMovement::Instance()->node().position();
  mila.stage.Hold(Key::W);
  mila.Run(1);
  mila.stage.Hold(Key::W, false);
  EXPECT_GT(Distance(before, PlayerMovement::Instance()->node().position()), 0.5f);
}

TEST(WindowsOfTheTools, AnIdeaUnderWayDoesNotReopenItsWindowAtHome) {
  Visitor mila;
  ASSERT_TRUE(mila.EditStudio({1920, 1080}));
  QueltRecipes::Open();
  mila.Run(0.6);
  mila.stage.Click("Idea_quizZone");
  ASSERT_TRUE(mila.GoHome());
  // The idea was started just before the room changed, so the test gives it time to go on before
  // looking whether its window has come back.
  mila.Run(3);
  EXPECT_FALSE(QueltRecipes::IsOpen());
}

}  // namespace
