// Who works on the space itself sees it: bars and panels fold away, and come back.
#include "app/activity/paths/QueltPathDrawer.h"
#include "app/interface/focus/EditPointer.h"
#include "app/making/toolbox/QueltSpawnGhost.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Visitor.h"

namespace {

float ShareCovered() {
  constexpr int Steps = 40;
  int covered = 0;
  for (int y = 0; y < Steps; ++y) {
    for (int x = 0; x < Steps; ++x) {
      const Vector2 at = Screen::Size() * Vector2{(x + 0.5f) / Steps, (y + 0.5f) / Steps};
      covered += Quelt::Editing::EditPointerOverUi::Chrome(at);
    }
  }
  return static_cast<float>(covered) / (Steps * Steps);
}

TEST(RoomForWork, OnlyTheBarOfAToolStaysWhileItIsInUse) {
  Visitor mila;
  Screen::Set({1600, 900});
  ASSERT_TRUE(mila.EnterStudio());
  mila.Run(1);
  mila.PressPencil();
  const float before = ShareCovered();
  EXPECT_GT(before, 0.2f);

  const Vector2 tile = mila.stage.Reach(mila.stage.Shown("ToolBox/Card/Shelf/Viewport/Content/Cube"));
  mila.stage.MoveMouse(tile);
  mila.stage.HoldMouse(true);
  for (float share : {0.2f, 0.5f, 1.0f}) mila.stage.MoveMouse(Lerp(tile, {800, 400}, share));
  mila.Run(0.5);
  EXPECT_TRUE(QueltSpawnGhost::Instance);
  EXPECT_LT(ShareCovered(), 0.01f) << "a thing on its way may be put anywhere";
  mila.stage.Press(Key::Escape);
  mila.stage.HoldMouse(false);
  mila.Run(0.5);
  EXPECT_NEAR(ShareCovered(), before, 0.01f);

  mila.stage.Click("ToolRail/Creator_tools");
  mila.Run(0.5);
  mila.stage.Click("Tool_points");
  mila.Run(0.5);
  mila.stage.Click("Add/paths.panel.addPath");
  ASSERT_TRUE(mila.Until([] { return Quelt::Creator::QueltPathDrawer::Active(); }, 10));
  mila.Run(1);
  EXPECT_LT(ShareCovered(), 0.06f);
  mila.stage.Press(Key::Escape);
  mila.Run(0.5);
  EXPECT_GT(ShareCovered(), 0.2f);
}

}  // namespace
