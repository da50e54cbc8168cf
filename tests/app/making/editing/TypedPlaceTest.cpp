// Who has typed where a thing stands can take it back at once: the field has let go of the keys.
#include <gtest/gtest.h>

#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Editing;

TEST(TypedPlace, IsUndoneAtOnce) {
  Visitor mila;
  ASSERT_TRUE(mila.EditStudio({1920, 1080}));
  QueltEditTarget* globe = QueltEditTarget::Find("10000158");
  ASSERT_TRUE(globe);
  const float before = globe->Pose().Position.x;
  QueltEditPresenter::Ensure().Session().Select(globe, Clock::RealTime());
  mila.Run(1);
  mila.stage.Click("Tab_place");
  mila.Run(1);
  mila.stage.Click(mila.stage.Find("ObjectPanel").AllBelow<TextField>(false)[0]->node());
  mila.stage.Type("-1.5");
  mila.stage.Press(Key::Enter);
  mila.Run(0.5);
  EXPECT_NEAR(globe->Pose().Position.x, -1.5f, 0.001f);
  mila.stage.Press(Key::LeftControl, Key::Z);
  mila.Run(1);
  EXPECT_NEAR(globe->Pose().Position.x, before, 0.001f);
}
