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

namespace {

// The stage is a reference into mila, so mila has to be declared before it.
struct EscapedDrags : testing::Test {
  Visitor mila;
  Stage& stage = mila.stage;

  // In the studio, whose maker she is.
  QueltEditTarget* Select(std::string_view name) {
    // Null means that the studio didn't open or that nothing in it has this name, so callers check
    // the result first.
    if (!mila.EditStudio({1920, 1080})) return nullptr;
    for (QueltEditTarget* one : QueltEditTarget::All()) {
      if (one->element().myName != name) continue;
      QueltEditPresenter::Ensure().Session().Select(one, Clock::RealTime());
      return one;
    }
    return nullptr;
  }
};

TEST_F(EscapedDrags, LeaveALampAsItWas) {
  ASSERT_TRUE(Select("Reading lamp"));
  mila.Run(1);
  stage.Click("Tab_look");
  mila.Run(0.6);
  // Held as a Ref, since the end of the test asks whether this same slider still exists and shows;
  // a panel closed by Escape would fail there.
  const Ref<Slider> intensity(stage.Shown("look.intensity").Below<Slider>(false));
  const float before = intensity->value();
  const Vector2 at = stage.Reach(intensity->node());
  stage.MoveMouse(at);
  stage.HoldMouse(true);
  stage.MoveMouse(at + Vector2{20, 0});
  EXPECT_NE(intensity->value(), before);
  stage.Press(Key::Escape);
  mila.Run(0.5);
  // The button is still down: the rest of the gesture, far from the slider, must not set the value
  // again.
  stage.MoveMouse({1000, 600});
  stage.HoldMouse(false);
  mila.Run(0.5);
  ASSERT_TRUE(intensity && intensity->node().shown());
  EXPECT_EQ(intensity->value(), before);
}

TEST_F(EscapedDrags, LeaveAThingWhereItStood) {
  QueltEditTarget* globe = Select("Globe");
  ASSERT_TRUE(globe && mila.Until([&] { return globe->CanWrite(); }, 10));
  stage.Press(Key::F);  // comes close to it
  mila.Run(1);
  const Node& node = globe->node();
  const Vector3 before = node.position();
  // The centre of what is drawn is taken, because the node's own position need not lie on anything
  // one can grab.
  const Vector3 seen = QueltViewer::Camera()->ToScreen(QueltSight::DrawnArea(&node).center());
  const Vector2 at{seen.x, seen.y};
  stage.MoveMouse(at);
  stage.HoldMouse(true);
  for (float way : {30.0f, 60.0f, 90.0f}) stage.MoveMouse(at + Vector2{way, 0});
  EXPECT_GT(Distance(node.position(), before), 0.05f);
  stage.Press(Key::Escape);
  // Movement goes on after Escape with the button held, so a drag that was merely set back would
  // carry the globe off again.
  stage.MoveMouse(at + Vector2{120, 0});
  stage.HoldMouse(false);
  mila.Run(0.5);
  EXPECT_LT(Distance(node.position(), before), 0.01f);
  EXPECT_TRUE(QueltEditPresenter::Ensure().Session().IsSelected(*globe));
}

}  // namespace
