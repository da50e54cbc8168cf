// A creator looks at a thing from all sides.
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/inspector/EnvEditor.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/OwnSpace.h"

namespace {

// Selects the first made object in a space of its own and measures twice whether a drag with the
// right button turns the camera: once after EnvEditor::Toggle, once after F was pressed. Each
// measure begins with the direction the camera has at that moment, so the second can't pass on
// what the first has turned.
TEST(Around, WhoFramesTheThingFliesOnFromThere) {
  OwnSpace space{OwnSpace::Texts(1)};
  ASSERT_TRUE(space.Enter());
  const auto wait = [&](double seconds) { space.Until([] { return false; }, seconds); };
  auto& session = QueltEditPresenter::Ensure().Session();
  session.SetEditing(true);
  session.Select(RuntimeMadeObject::All->front()->node().Get<QueltEditTarget>(), Clock::RealTime());
  const auto turns = [&] {
    const Vector3 before = Camera::Main()->node().forward();
    const Vector2 middle = Screen::Size() / 2;
    space.stage.MoveMouse(middle);
    space.stage.HoldMouse(true, Mouse::RightButton);
    // Five moves of 20 each: the drag ends 100 to the right of the middle.
    for (int step = 1; step <= 5; ++step) space.stage.MoveMouse(middle + Vector2{20.0f * static_cast<float>(step), 0});
    space.stage.HoldMouse(false, Mouse::RightButton);
    wait(0.3);
    return Distance(before, Camera::Main()->node().forward()) > 0.1f;
  };
  Quelt::Creator::EnvEditor::Toggle();
  wait(0.5);
  EXPECT_TRUE(turns());
  space.stage.Press(Key::F);
  wait(1);
  EXPECT_TRUE(turns());
}

}  // namespace
