/*
 * Follows a player through the question that guards the way home. The Home button opens it and
 * takes the move lock; cancelling gives the lock back and stays in the room, while confirming
 * loads the home scene. A notice that replaces the question must free the lock too.
 */
#include "app/backend/session/SceneData.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/room/MainSceneUI.h"
#include "tests/support/app/RoomsTest.h"

namespace {

TEST_F(RoomsTest, OnesWayOutOfARoomIsAsked) {
  SceneData::instance.Get()->sceneName = "Fire drill";
  SceneData::instance.Get()->modeName = "Trainning Mode";
  Enter();
  MainSceneUI::Build(stage.Add("Interface"));
  stage.Run(0.2);
  EXPECT_EQ(MainSceneUI::Instance->sceneName->text(), "Fire drill");
  // The stored mode name, in its odd spelling, is a key: what the player reads is a different
  // text.
  EXPECT_EQ(MainSceneUI::Instance->modeName->text(), "For training");
  stage.Click("UpperMenu/Home");
  stage.Run(0.5);
  EXPECT_TRUE(QueltMoveLock::Held());
  stage.Click("CancelButton");
  // Checked before another frame runs: the click itself must release the lock.
  EXPECT_FALSE(QueltMoveLock::Held());
  stage.Run(0.5);
  EXPECT_EQ(Scenes::Active().name, "GeneralScene");

  // News that take the place of the question leave nobody standing still.
  stage.Click("UpperMenu/Home");
  stage.Run(0.5);
  Quelt::UI::QueltPopup::Notify("News", "The trainer is here.");
  stage.Run(0.5);
  stage.Click("ConfirmButton");
  stage.Run(0.1);
  EXPECT_FALSE(QueltMoveLock::Held());

  stage.Click("UpperMenu/Home");
  stage.Run(0.5);
  stage.Click("ConfirmButton");
  EXPECT_TRUE(Until([] { return Scenes::Active().name == "HomeScene"; }));
}

}  // namespace
