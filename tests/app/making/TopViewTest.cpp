// A creator arranges things on the map of a space.
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/topview/QueltTopView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Block.h"

using namespace Quelt::Editing;

namespace {

// Drives the map seen from above with mouse, fingers and keys, and reads the outcome from the
// camera, the things and the count of what can be undone. The stage comes first, since the members
// after it rely on the app it starts. Open brings up the map over the chair by selecting it
// beforehand, and lets go of it only afterwards. On gives the point on the screen for the camera
// as it stands, so it is asked after the map has opened, and again once the map has moved.
struct TopViewTest : testing::Test {
  Stage stage{StartQuelt};
  Node& eye = stage.Add("Eye");
  Camera& camera = eye.Add<Camera>();
  EditSession& session = QueltEditPresenter::Ensure().Session();
  Block& chair = Put("Chair", {2, 0.5f, 3}, One);
  Vector2 middle = Screen::Size() / 2;

  TopViewTest() {
    eye.tag = "MainCamera";
    eye.SetPosition({0, 1.6f, -4});
    // Turned by 50 degrees, which is nearer to 90 than to 0, so the map has +x at its top. The
    // first test relies on that.
    eye.SetRotation(Quaternion::Euler({10, 50, 0}));
    session.SetEditing(true);
    stage.Frame();
  }
  Block& Put(const char* name, Vector3 at, Vector3 size) { return Block::Put(stage, name, at, size); }
  void Open() {
    session.Select(&chair, Clock::RealTime());
    QueltTopView::Set(true);
    session.Deselect();
    stage.Run(0.5);
  }
  Vector2 On(Vector3 place) {
    const Vector3 at = camera.ToScreen(place);
    return {at.x, at.y};
  }
  void Drag(Vector2 from, Vector2 to) {
    stage.Drag(from, to);
    stage.Frame();
  }
  static size_t Undoable() { return QueltEditPresenter::Ensure().History().UndoCount(); }
};

TEST_F(TopViewTest, OpensOverWhatIsSelectedAndGivesTheCameraBackWhole) {
  const Vector3 place = eye.position();
  const Quaternion turned = eye.rotation();
  // Both are changed before the map opens, so that giving them back can be told from setting some
  // usual value.
  camera.near = 0.25f;
  camera.layers = 0x3ff;
  Open();
  ASSERT_TRUE(QueltTopView::Active());
  EXPECT_TRUE(camera.flat);
  EXPECT_NEAR(eye.position().x, 2, 0.01f);
  EXPECT_NEAR(eye.position().z, 3, 0.01f);
  // The nearest quarter turn: up on the screen is where one looked.
  EXPECT_NEAR(Distance(eye.rotation() * Up, Right), 0, 0.01f);
  session.SetEditing(false);
  EXPECT_FALSE(QueltTopView::Active());
  EXPECT_FALSE(camera.flat);
  EXPECT_EQ(camera.near, 0.25f);
  EXPECT_EQ(camera.layers, 0x3ffu);
  EXPECT_EQ(camera.clear, Camera::Clear::Sky);
  EXPECT_EQ(eye.position(), place);
  EXPECT_EQ(eye.rotation(), turned);
  QueltTopView::Set(true);
  EXPECT_FALSE(QueltTopView::Active()) << "nobody edits";
}

TEST_F(TopViewTest, NoticesLeaveItsBarFree) {
  Open();
  Quelt::UI::QueltToasts::Show("Saved");
  stage.Run(0.3);
  // Corners run from the lower left over the upper left to the upper right, so 0, 1 and 2 give all
  // four edges. Notices at the left of the bar are not accepted.
  const auto bar = stage.Find("QueltTopViewBar/Card").Get<Box>()->Corners();
  const auto notices = stage.Find("QueltToasts/Stack").Get<Box>()->Corners();
  EXPECT_TRUE(notices[1].y < bar[0].y || notices[0].x > bar[2].x || notices[0].y > bar[1].y)
      << "below it, beside it or above it";
}

TEST_F(TopViewTest, ItsBarMakesRoomForThePanelOfATool) {
  Open();
  const auto end = [&] { return stage.Find("topview.exit").Get<Box>()->Corners()[2].x; };
  const float before = end();
  Quelt::Creator::QueltEditRail::OpenTool("atmosphere");
  stage.Run(0.5);
  const Vector3 panel = stage.Shown("Quelt_atmosphere_panel/Card").Get<Box>()->Corners()[0];
  // Whichever lies further left counts, the old end or the panel's edge: the button must have
  // moved by more than 50 even if the panel would not have covered it.
  EXPECT_LT(end(), std::min(before, panel.x) - 50) << "one gets back also with a thing's panel at the left";
}

TEST_F(TopViewTest, ADragMovesAThingAlongTheGroundAndTheGroundMovesTheMap) {
  Open();
  Drag(On({2, 0.5f, 3}), On({3, 0.5f, 5}));
  EXPECT_LT(Distance(chair.node().position(), {3, 0.5f, 5}), 0.03f) << chair.node().position().x;
  EXPECT_EQ(session.Selection(), &chair);
  EXPECT_EQ(Undoable(), 1u);
  QueltEditPresenter::Ensure().UndoOnce();
  EXPECT_EQ(chair.node().position(), Vector3(2, 0.5f, 3));

  // What is too large for one's hands is the ground.
  Put("Hall", {0, -0.5f, 0}, {60, 0.2f, 60});
  session.Deselect();
  const Vector2 before = On({0, 0, 0});
  // Both ends are worked out before the map moves. Afterwards the origin must lie 100 and 50
  // further on the screen, less than 2 off.
  Drag(On({5, 0, 5}), On({5, 0, 5}) + Vector2{100, 50});
  stage.Run(0.5);
  EXPECT_LT((On({0, 0, 0}) - before - Vector2{100, 50}).Length(), 2);
  EXPECT_EQ(session.Selection(), nullptr);
  EXPECT_EQ(Undoable(), 0u);
}

TEST_F(TopViewTest, StepsCountForTheThingInHandAndTheOthersKeepTheirDistance) {
  Block& table = Put("Table", {4.2f, 0.5f, 3}, One);
  Open();
  session.Select(&table, Clock::RealTime());
  session.ToggleSelect(&chair, Clock::RealTime());
  session.SetTool(EditTool::Select);  // without handles
  QueltEditPresenter::Ensure().Input().Handles.PositionStep = 0.5f;
  // The table is in hand: 5.3 goes to the nearest half, 5.5, so it moves by 1.3. The chair gets
  // the same 1.3 and comes to 3.3; rounded for itself it would stand on a half, and the gap of 2.2
  // would be lost.
  Drag(On({4.2f, 0.5f, 3}), On({5.3f, 0.5f, 3}));
  EXPECT_NEAR(table.node().position().x, 5.5f, 0.001f);
  EXPECT_NEAR(chair.node().position().x, 3.3f, 0.001f);
  EXPECT_EQ(Undoable(), 1u);
}

TEST_F(TopViewTest, ASecondFingerPutsBackWhatTheFirstOneMoves) {
  Open();
  const Vector2 from = On({2, 0.5f, 3});
  stage.Touch(from);
  stage.Touch(from + Vector2{60, 0});
  stage.Touch(from + Vector2{120, 0});
  EXPECT_GT(Distance(chair.node().position(), {2, 0.5f, 3}), 0.5f);
  const float seen = camera.size;
  // This finger ends the move of the first. It then goes from 200 to 400 away from the middle
  // while the other rests, so the gap widens and the half height in camera.size must shrink.
  stage.Touch(middle + Vector2{0, -200}, 1);
  EXPECT_EQ(chair.node().position(), Vector3(2, 0.5f, 3));
  stage.Touch(middle + Vector2{0, -400}, 1);
  stage.LiftFinger(1);
  stage.LiftFinger(0);
  stage.Run(0.5);
  EXPECT_LT(camera.size, seen) << "the fingers went apart";
  EXPECT_EQ(chair.node().position(), Vector3(2, 0.5f, 3));
  EXPECT_EQ(Undoable(), 0u);
}

TEST_F(TopViewTest, KeysAreHeardUnlessSomebodyTypes) {
  stage.Press(Key::T);
  ASSERT_TRUE(QueltTopView::Active());
  stage.MoveMouse({5, 5});
  auto& canvas = stage.Add("Canvas").Add<Canvas>();
  auto& field = canvas.node().AddChild("Field").Add<TextField>();
  EventSystem::Current()->Select(&field.node());
  const Quaternion turned = eye.rotation();
  stage.Press(Key::T);
  stage.Press(Key::E);
  stage.Hold(Key::W);
  stage.Run(0.5);
  stage.Hold(Key::W, false);
  EXPECT_TRUE(QueltTopView::Active());
  EXPECT_EQ(eye.rotation(), turned);
  EventSystem::Current()->Select(nullptr);
  stage.Press(Key::LeftControl, Key::T);
  EXPECT_TRUE(QueltTopView::Active());
  stage.Press(Key::E);
  stage.Run(1);
  // Two directions at a right angle are 1.41 apart, those an eighth of a turn apart only 0.77, so
  // 1.3 tells a quarter.
  EXPECT_GT(Distance(eye.rotation() * Up, turned * Up), 1.3f) << "a quarter";
  stage.Press(Key::T);
  EXPECT_FALSE(QueltTopView::Active());
  QueltEditPresenter::covered->Add([] { return true; });
  stage.Press(Key::T);
  EXPECT_FALSE(QueltTopView::Active()) << "a window lies over the space";
}

TEST_F(TopViewTest, ZoomingKeepsThePlaceUnderThePointer) {
  Open();
  const Vector2 at = middle + Vector2{300, -150};
  // The rays of a flat camera run side by side, here straight down, so x and z of the origin
  // already name the place.
  const Vector3 under = camera.Through(at).origin;
  stage.MoveMouse(at);
  for (int i = 0; i < 40; ++i) stage.Scroll(1);
  stage.Run(1);
  EXPECT_NEAR(camera.size, QueltTopView::NearestHalf, 0.01f);
  const Vector3 now = camera.Through(at).origin;
  EXPECT_NEAR(now.x, under.x, 0.02f);
  EXPECT_NEAR(now.z, under.z, 0.02f);
}

// From 2.6 m: each step is seen on the display, which has one decimal.
TEST_F(TopViewTest, TheCutGoesByWholeSteps) {
  Open();
  for (float metres : {2.8f, 3.0f, 3.2f, 3.5f}) {
    stage.Click("QueltTopViewBar/Card/Cut/CutUp");
    EXPECT_NEAR(QueltTopView::Instance->Cut(), metres, 0.001f);
  }
  // A value below the lowest cut is raised to 0.3, not refused.
  QueltTopView::Instance->SetCut(0.1f);
  EXPECT_NEAR(QueltTopView::Instance->Cut(), 0.3f, 0.001f);
}

}  // namespace
