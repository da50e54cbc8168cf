// Whoever has opened a stop of a path drags that one in the space, and nothing else.
#include "app/activity/paths/PathTab.h"
#include "app/activity/paths/QueltPathDrawer.h"
#include "app/interface/notices/WordsInRoom.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Visitor.h"

namespace {

using namespace Quelt::Creator;

TEST(StopHandle, OnlyTheOpenStopGoesWithThePointer) {
  Visitor mila;
  ASSERT_TRUE(mila.EditStudio({1600, 900}));
  mila.PressInTool("Tool_points", "Add/paths.panel.addPath");
  ASSERT_TRUE(mila.Until([] { return QueltPathDrawer::Active(); }, 10));
  mila.Run(1);
  // Two clicks on the floor set two stops, and Escape then ends the drawing.
  for (const Vector2 floor : {Vector2{700, 250}, Vector2{900, 250}}) {
    mila.stage.ClickAt(floor);
    mila.Run(0.5);
  }
  mila.stage.Press(Key::Escape);
  mila.Run(0.5);
  ASSERT_EQ(QueltPath::Present().size(), 1u);
  QueltPath& path = *QueltPath::Present().front();
  const std::vector<Vector3> before = path.StopPositions();
  ASSERT_GE(before.size(), 2u);
  // Drags are given in pixels, so a place in the room is sent through the camera and its depth
  // left out.
  const auto pixel = [](Vector3 place) {
    const Vector3 at = Camera::Main()->ToScreen(place);
    return Vector2{at.x, at.y};
  };
  // The path's own arrows are there as long as no stop is open. This shows that their absence
  // below means something.
  EXPECT_FALSE(Quelt::UI::WordsInRoom::Handles().empty());

  const size_t last = before.size() - 1;
  PathTab::OpenStop(path, static_cast<int>(last));
  mila.Run(1);
  EXPECT_TRUE(Quelt::UI::WordsInRoom::Handles().empty()) << "arrows would move the whole path";
  // It begins exactly on the open stop's pixel and goes 60 to each side.
  mila.stage.Drag(pixel(before[last]), pixel(before[last]) + Vector2{60, -60});
  mila.Run(1);
  const std::vector<Vector3> after = path.StopPositions();
  ASSERT_EQ(after.size(), before.size());
  EXPECT_GT(Distance(after[last], before[last]), 0.1f);
  // The stops before it may not move by even a centimetre, where the dragged one must go at least
  // ten.
  for (size_t i = 0; i < last; ++i) EXPECT_LT(Distance(after[i], before[i]), 0.01f) << i;

  // No stop has the index -1: this closes the open one, and the arrows come back.
  PathTab::OpenStop(path, -1);
  mila.Run(1);
  EXPECT_FALSE(Quelt::UI::WordsInRoom::Handles().empty());
}

}  // namespace
