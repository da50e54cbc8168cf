// Escape while one drags takes back what the drag did, and leaves the panel where it is.
#include <gtest/gtest.h>

#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/controls/Slider.h"
#include "engine/render/Camera.h"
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

TEST(EscapedDrags, LeaveAThingWhereItStood) {
  Visitor mila;
  Stage& stage = mila.stage;
  ASSERT_TRUE(mila.EditStudio({1920, 1080}));
  const std::vector<QueltEditTarget*> all = QueltEditTarget::All();
  const auto globe =
      std::ranges::find_if(all, [](const QueltEditTarget* one) { return one->element().myName == "Globe"; });
  auto& presenter = QueltEditPresenter::Ensure();
  presenter.Session().Select(*globe, Clock::RealTime());
  ASSERT_TRUE(mila.Until([&] { return (*globe)->CanWrite(); }, 10));
  stage.Press(Key::F);  // comes close to it
  mila.Run(1);
  const Node& node = (*globe)->node();
  const Vector3 before = node.position();
  const Vector3 seen = QueltViewer::Camera()->ToScreen(QueltSight::DrawnArea(&node).center());
  const Vector2 at{seen.x, seen.y};
  stage.MoveMouse(at);
  stage.HoldMouse(true);
  for (float way : {30.0f, 60.0f, 90.0f}) stage.MoveMouse(at + Vector2{way, 0});
  EXPECT_GT(Distance(node.position(), before), 0.05f);
  stage.Press(Key::Escape);
  stage.MoveMouse(at + Vector2{120, 0});
  stage.HoldMouse(false);
  mila.Run(0.5);
  EXPECT_LT(Distance(node.position(), before), 0.01f);
  EXPECT_TRUE(presenter.Session().IsSelected(**globe));
}
