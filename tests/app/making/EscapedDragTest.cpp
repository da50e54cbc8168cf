// Escape while one drags takes back what the drag did, and leaves the panel where it is.
#include <gtest/gtest.h>

#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/controls/Slider.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Editing;

TEST(EscapedDrags, LeaveALampAsItWas) {
  Visitor mila;
  Stage& stage = mila.stage;
  ASSERT_TRUE(mila.EditStudio({1920, 1080}));
  const std::vector<QueltEditTarget*> all = QueltEditTarget::All();
  const auto lamp =
      std::ranges::find_if(all, [](const QueltEditTarget* one) { return one->element().myName == "Reading lamp"; });
  QueltEditPresenter::Ensure().Session().Select(*lamp, Clock::RealTime());
  mila.Run(1);
  stage.Click("Tab_look");
  mila.Run(0.6);
  const Ref<Slider> intensity(stage.Shown("look.intensity").Below<Slider>(false));
  const float before = intensity->value();
  const Vector2 at = stage.Reach(intensity->node());
  stage.MoveMouse(at);
  stage.HoldMouse(true);
  stage.MoveMouse(at + Vector2{20, 0});
  EXPECT_NE(intensity->value(), before);
  stage.Press(Key::Escape);
  mila.Run(0.5);
  stage.MoveMouse({1000, 600});
  stage.HoldMouse(false);
  mila.Run(0.5);
  ASSERT_TRUE(intensity && intensity->node().shown());
  EXPECT_EQ(intensity->value(), before);
}
