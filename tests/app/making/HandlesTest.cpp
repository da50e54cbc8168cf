// What pointer and keys do to things while somebody edits.
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/editing/EditCameraDriver.h"
#include "app/making/editing/EditGroupMove.h"
#include "app/making/editing/EditPicker.h"
#include "app/making/editing/EditShortcuts.h"
#include "app/making/editing/EditSnapPolicy.h"
#include "app/making/editing/EditWorldInput.h"
#include "app/making/editing/RestingPlace.h"
#include "app/making/editing/marks/EditSeeThrough.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/nodes/EditPivotAnchor.h"
#include "app/space/nodes/ElementText.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Block.h"

using namespace Quelt::Editing;

namespace {

// The bound of 0.01 is a centimetre for places. For directions of length one it allows a little
// over half a degree.
void ExpectNear(Vector3 a, Vector3 b, const std::string& what = "") {
  EXPECT_LT(Distance(a, b), 0.01f) << what << ": " << a.x << " " << a.y << " " << a.z << ", not " << b.x << " " << b.y
                                   << " " << b.z;
}

// A creator who looks along z, at blocks five metres ahead.
struct HandlesTest : testing::Test {
  // The order of these members matters: the stage starts the program before anything is added to
  // it, and the session takes references to the authority and the history, which must therefore be
  // built before it and outlive it.
  Stage stage{StartQuelt};
  Own<EditAuthority> authority = Make<EditAuthority>();
  Own<EditHistory> history = Make<EditHistory>();
  Own<EditSession> session = Make<EditSession>(*authority, *history);
  Node& eye = stage.Add("Eye");
  Camera& camera = eye.Add<Camera>();
  EditGizmoView& gizmo = EditGizmoView::Build(stage.Add("EditMode"));
  EditWorldInput& input = stage.Add("Input").Add<EditWorldInput>();
  Vector2 middle = Screen::Size() / 2;

  HandlesTest() {
    eye.tag = "MainCamera";
    session->SetEditing(true);
    input.Initialize(*session, gizmo);
    input.Bind(&camera);
    // The gizmo doesn't watch the session by itself. These two listeners carry selection and tool
    // over to it, and a null target, meaning that nothing is selected, detaches it.
    session->SelectionChanged.Listen(
        session.Get(), [this](IEditTarget* one) { one ? gizmo.Attach(&camera, one->node()) : gizmo.Detach(); });
    session->ToolChanged.Listen(session.Get(), [this](EditTool tool) { gizmo.SetTool(tool); });
    stage.Frame();
  }
  Block& Add(const char* name, Vector3 place, Vector3 size = One) { return Block::Put(stage, name, place, size); }
  std::string Picked(Vector2 at) {
    IEditTarget* target = EditPicker::Pick(camera, at);
    return target ? target->Id() : "nothing";
  }
  // The third component of the result is dropped, so a place behind the camera isn't told apart
  // here.
  Vector2 PixelOf(Vector3 place) {
    const Vector3 at = camera.ToScreen(place);
    return {at.x, at.y};
  }
  void Drag(Vector2 from, Vector2 to) {
    stage.Drag(from, to);
    stage.Frame();
  }
};

TEST_F(HandlesTest, TheFrontMostThingIsPicked) {
  Add("far", {0, 0, 8}, {4, 4, 1});
  Add("near", {0.5f, 0, 5});
  Add("room", {0, 0, 20}, {100, 100, 1}).surrounds = true;
  // The near block spans x from 0 to 1, so its left edge is at the middle of the view. Thirty
  // pixels to the right hit it; thirty to the left pass it and meet the far one, which spans -2 to
  // 2.
  EXPECT_EQ(Picked(middle + Vector2{30, 0}), "near");
  EXPECT_EQ(Picked(middle - Vector2{30, 0}), "far");
  EXPECT_EQ(Picked({20, 20}), "room");
  // A wall that is no element hides what stands behind it; close to its edge, the thing beside it is meant.
  Node& wall = Add("wall", {-0.5f, 0, 3}, {1, 3, 0.1f}).node();
  // Without its Block the node is still in the way but is no longer a target, which is what makes
  // it a plain wall.
  DestroyNow(*wall.Get<Block>());
  EXPECT_EQ(Picked(middle - Vector2{30, 0}), "nothing");
  // Two pixels left of the middle the pointer is on the wall, which ends at x 0, but the edge of
  // the near block is close enough to be taken.
  EXPECT_EQ(Picked(middle - Vector2{2, 0}), "near");
}

// One taps a character that stands in an area, and the area beside them.
TEST_F(HandlesTest, WhatStandsBehindAVolumeIsPickedThroughIt) {
  Add("area", {0, 0, 3}, {3, 3, 1}).node().Add<EditSeeThrough>();
  Add("ada", {0.5f, 0, 5});
  Add("room", {0, 0, 20}, {100, 100, 1}).surrounds = true;
  EXPECT_EQ(Picked(middle + Vector2{30, 0}), "ada");
  // Here just the room is behind the area, and surroundings don't win against a volume in front of
  // them.
  EXPECT_EQ(Picked(middle - Vector2{30, 0}), "area");
  EXPECT_EQ(Picked({20, 20}), "room");
}

TEST_F(HandlesTest, WordsArePickedWhereTheyStand) {
  Node& sign = stage.Add("sign");
  sign.SetLocalPosition({0, 0, 5});
  // The Block is added by hand and not through Put, so that the words are what there is to hit.
  sign.Add<Block>();
  ElementText& words = ElementText::Build(sign);
  words.SetText("Hello");
  words.SetSize(5);
  Add("far", {0, 0, 8}, {10, 10, 1});
  stage.Frame();
  EXPECT_EQ(Picked(middle), "sign");
  EXPECT_EQ(Picked(middle + Vector2{0, 250}), "far");
  // The measured box fits the words themselves: lower than a metre, though wider than half of one.
  // A miss 250 pixels above them therefore reaches the far block.
  const auto box = EditPicker::TryMeasure(*sign.Get<Block>());
  ASSERT_TRUE(box);
  EXPECT_LT(box->size().y, 1);
  EXPECT_GT(box->size().x, 0.5f);
}

TEST_F(HandlesTest, TapsSelectAndOnlyTwoOfThemTheSurroundings) {
  Add("left", {-1, 0, 5});
  Add("right", {1, 0, 5});
  Add("room", {0, 0, 20}, {100, 100, 1}).surrounds = true;
  // The ids come in the order of selection, each followed by a space, so an empty text means that
  // nothing is selected.
  const auto selected = [&] {
    std::string all;
    for (const auto& one : session->Selections()) all += one->Id() + " ";
    return all;
  };
  const Vector2 left = PixelOf({-1, 0, 5}), right = PixelOf({1, 0, 5}), wall{20, 20};
  stage.ClickAt(left);
  EXPECT_EQ(selected(), "left ");
  stage.Hold(Key::LeftShift);
  stage.ClickAt(right);
  stage.Hold(Key::LeftShift, false);
  EXPECT_EQ(selected(), "left right ");
  // The pause keeps the next tap from counting as the second of a pair. The first tap on the wall
  // then clears the selection, and the one right after it selects the room.
  stage.Run(1);
  stage.ClickAt(wall);
  EXPECT_EQ(selected(), "");
  stage.ClickAt(wall);
  EXPECT_EQ(selected(), "room ");
  Drag(left, left + Vector2{17, 0});  // too far for a tap
  EXPECT_EQ(selected(), "room ");
}

// Each handle does what it looks like, with the pointer staying on it.
TEST_F(HandlesTest, HandlesMoveTurnAndStretch) {
  Block& block = Add("block", {0, 0, 5});
  // Seen from above and from the side, no axis points straight at the eye, so the arms have a
  // usable length on the screen.
  eye.SetLocalPose({2, 2, 0}, Quaternion::Looking(Vector3{-2, -2, 5}), One);
  session->Select(&block, 0);
  const EditPose before = block.Pose();

  session->SetTool(EditTool::Move);
  stage.Frame();
  const float arm = gizmo.node().localScale().x;
  // The scale of the gizmo's node is the length of an arm in metres, so a share of 1 is the tip
  // and larger shares lie beyond it.
  const auto along = [&](Vector3 axis, float share) { return PixelOf(gizmo.Origin() + axis * (arm * share)); };
  // The drag ends one metre farther along the axis than where the arm was taken, at 0.8 of its
  // length. The block has to move by that metre exactly, wherever on the arm one grabs it.
  Drag(along(Right, 0.8f), PixelOf(gizmo.Origin() + Right * (arm * 0.8f + 1)));
  ExpectNear(block.Pose().Position, {1, 0, 5}, "moved");
  EXPECT_EQ(history->UndoCount(), 1u);

  session->SetTool(EditTool::Scale);
  stage.Frame();
  // From 0.7 to 1.4 of the arm the distance to the origin doubles, and so does the height.
  Drag(along(Up, 0.7f), along(Up, 1.4f));
  ExpectNear(block.Pose().Scale, {1, 2, 1}, "stretched");
  // The pointer passes the origin and ends on the other side. The plain ratio of -3 to 0.7 would
  // be negative and mirror the block, so the height stops at 0.02.
  Drag(along(Up, 0.7f), along(Up, -3));
  ExpectNear(block.Pose().Scale, {1, 0.02f, 1}, "never turned inside out");

  // The pose is put back past the history, so the turn starts from the beginning and the count of
  // steps stays as it was.
  before.PutOn(block.node());
  session->SetTool(EditTool::Rotate);
  stage.Frame();
  // Zero degrees is the point of the ring towards smaller z, on the viewer's side. Going from 20
  // to -40 degrees makes a turn of -60.
  const auto ring = [&](float degrees) {  // around the upright axis
    return PixelOf(gizmo.Origin() + Quaternion::Around(Up, degrees) * Vector3{0, 0, -arm * EditGizmoView::RingRadius});
  };
  Drag(ring(20), ring(-40));
  ExpectNear(block.Pose().Rotation * Forward, Quaternion::Around(Up, -60) * Forward, "turned");
  // One step for the move, two for the stretching and one for the turn: a whole drag is a single
  // step however long it is.
  EXPECT_EQ(history->UndoCount(), 4u);
}

// Beside a large thing, arms stand further out.
TEST_F(HandlesTest, EveryArmOfSmallAndLargeThingsPullsItAlong) {
  eye.SetLocalPose({2, 2, 0}, Quaternion::Looking(Vector3{-2, -2, 5}), One);
  session->SetTool(EditTool::Move);
  for (const float size : {0.1f, 0.5f, 1.0f, 1.5f, 2.5f}) {
    Block& block = Add("block", {0, 0, 5}, One * size);
    session->Select(&block, 0);
    stage.Run(1);
    for (int axis = 0; axis < 3; ++axis) {
      const auto points = gizmo.ReadPoints();
      // The arm is grabbed halfway between its beginning and its tip, not halfway from the centre,
      // where another handle may lie.
      const Vector2 tip = points.Tips[axis], begin = Lerp(points.Centre, tip, points.From[axis]);
      const Vector3 before = block.Pose().Position;
      Drag(Lerp(begin, tip, 0.5f), tip + (tip - begin));
      Vector3 moved = block.Pose().Position - before;
      EXPECT_GT(moved[axis], 0.05f) << size << " along " << axis;
      // The part along the arm is cleared after its own check, so that what is left must be about
      // zero.
      moved[axis] = 0;
      ExpectNear(moved, {}, "only along its arm");
      // The undo brings the block back for the next axis, and the frame lets the handles follow
      // before their points are read again.
      history->Undo();
      stage.Frame();
    }
    // The selection is cleared before the block goes, so that the session doesn't keep a target
    // that no longer exists.
    session->Deselect();
    DestroyNow(block.node());
  }
}

// A table on the floor, a cup and a picture, as somebody sees them who stands before them.
struct FurnishingTest : HandlesTest {
  static constexpr float Top = 0.75f;
  // Places are centres: at a height of 0.2 the cup stands on the floor with its centre at 0.1.
  Block& cup = Add("cup", {0.9f, 0.1f, 4}, {0.1f, 0.2f, 0.1f});

  FurnishingTest() {
    eye.SetLocalPose({0, 1.6f, 0}, Quaternion::Euler({15, 0, 0}), One);
    // The top of the floor is at y 0, and the front of the wall is at z 7.5. The table spans x
    // from -1 to 0.2 and z from 3.6 to 4.4.
    PutWall("Floor", {0, -0.5f, 0}, {20, 1, 20});
    PutWall("Wall", {0, 2, 8}, {20, 6, 1});
    PutWall("Table", {-0.4f, Top / 2, 4}, {1.2f, Top, 0.8f});
    session->SetTool(EditTool::Move);
    stage.Frame();
  }
  // Destroying the Block component leaves a node that holds things up and stops them but can't be
  // picked or selected.
  void PutWall(const char* name, Vector3 place, Vector3 size) { DestroyNow(Add(name, place, size)); }
  void Slide(Block& thing, Vector3 foot) {
    session->Select(&thing, 0);
    stage.Frame();
    const Vector3 now = thing.Pose().Position;
    // The thing is grabbed at its centre, and the pointer goes as far on the screen as its foot
    // has to go. This relies on the position being the centre and on the local scale being the
    // height.
    Drag(PixelOf(now), PixelOf(now) + PixelOf(foot) - PixelOf(now - Up * (thing.node().localScale().y / 2)));
  }
};

TEST_F(FurnishingTest, WhatIsDraggedStandsOnWhatIsUnderThePointer) {
  Slide(cup, {-0.4f, Top, 4.1f});
  // The top of the table at 0.75 and half the cup's height give 0.85.
  ExpectNear(cup.Pose().Position, {-0.4f, Top + 0.1f, 4.1f}, "on the table");
  EXPECT_EQ(history->UndoCount(), 1u);
  Slide(cup, {1, 0, 3});
  ExpectNear(cup.Pose().Position, {1, 0.1f, 3}, "on the floor");
  Slide(cup, {1, 1.2f, 7.5f});
  // The front of the wall at 7.5, less half the cup's depth of 0.05, leaves 7.45; about a
  // centimetre more keeps the two from touching. Its height stays that of the floor, though the
  // pointer is 1.2 up the wall.
  ExpectNear(cup.Pose().Position, {1, 0.1f, 7.44f}, "before the wall, and not in it");
  history->Undo();
  // Just the last slide is taken back, so the cup is on the floor where the second one left it.
  ExpectNear(cup.Pose().Position, {1, 0.1f, 3});
}

TEST_F(FurnishingTest, AFingerMovesItAsAMouseDoes) {
  session->Select(&cup, 0);
  stage.Frame();
  const Vector3 now = cup.Pose().Position;
  const Vector2 by = PixelOf({-0.4f, Top, 4.1f}) - PixelOf(now - Up * 0.1f);
  // A share of 0 puts the finger down on the cup, and the later ones pull it along the way that
  // Slide takes with the mouse.
  for (const float share : {0.0f, 0.3f, 0.7f, 1.0f}) stage.Touch(PixelOf(now) + by * share);
  stage.LiftFinger();
  stage.Frame();
  ExpectNear(cup.Pose().Position, {-0.4f, Top + 0.1f, 4.1f});
}

// Its feet are behind the table, where one doesn't see them.
TEST_F(FurnishingTest, FurnitureGoesBehindTablesAndNotOntoThem) {
  Block& chair = Add("chair", {1.5f, 0.5f, 3}, {0.5f, 1, 0.5f});
  stage.Frame();
  // The line from the eye to that foot meets the front of the table at a height of about 0.45,
  // since 1.6 times (1 - 3.6 / 5) is 0.448. The chair still goes to the floor beyond.
  Slide(chair, {-0.4f, 0, 5});
  ExpectNear(chair.Pose().Position, {-0.4f, 0.5f, 5});
}

// The pointer is over the middle of the table.
TEST_F(FurnishingTest, FurnitureStopsBeforeWhatStandsThere) {
  PutWall("Desk", {2.2f, Top - 0.02f, 4}, {1.2f, 0.04f, 0.8f});  // with room for legs below
  Block& chair = Add("chair", {1, 0.5f, 2.5f}, {0.5f, 1, 0.5f});
  stage.Frame();
  Slide(chair, {2.2f, 0, 4});
  EXPECT_NEAR(chair.Pose().Position.y, 0.5f, 0.01f);
  // The desk begins at z 3.6 and the chair reaches 0.25 forward, so at 3.55 its front is at 3.8,
  // about 0.2 in under the top.
  EXPECT_NEAR(chair.Pose().Position.z, 3.55f, 0.1f) << "a little below its rim";
}

TEST_F(FurnishingTest, ANewChairIsTurnedToTheTable) {
  // The box starts at y 0, so the pose lies at the foot itself. The chair ends at x 0.3, a tenth
  // of a metre from the table's edge at 0.2, and has to face it.
  const auto found = RestingPlace::On(
      {0.55f, 0, 4}, {.pose = {{}, {}, One}, .box = {{-0.25f, 0, -0.25f}, {0.25f, 0.8f, 0.25f}}, .isNew = true});
  ASSERT_TRUE(found);
  ExpectNear(found->pose.Position, {0.55f, 0, 4});
  ExpectNear(found->pose.Rotation * Forward, -Right);
}

// A lamp that hangs beside it is none, though it is met at the height at which walls are looked for.
TEST_F(FurnishingTest, ANewBoardTurnsItsBackToWallsAlone) {
  // The lamp spans y from 1.8 to 2.6, above the board, which is 0.9 high.
  PutWall("Lamp", {3, 2.2f, 2}, {0.5f, 0.8f, 0.5f});
  const RestingPlace::Thing board{
      .pose = {{}, {}, One}, .box = {{-0.4f, 0, -0.05f}, {0.4f, 0.9f, 0.05f}}, .isNew = true};
  // Beside the lamp the board keeps its direction. At z 7.2 it is 0.3 from the wall and turns to
  // look back into the room.
  for (const auto& [foot, ahead] : {std::pair{Vector3{2.4f, 0, 2}, Forward}, {{3, 0, 7.2f}, -Forward}}) {
    const auto found = RestingPlace::On(foot, board);
    ASSERT_TRUE(found);
    ExpectNear(found->pose.Rotation * Forward, ahead);
  }
}

// A click first isn't needed, as in a room planner.
TEST_F(FurnishingTest, WhatOneDragsIsSelected) {
  const Vector3 now = cup.Pose().Position;
  // Nothing is selected yet: the same press both selects the cup and begins to drag it.
  Drag(PixelOf(now), PixelOf(now) + PixelOf({-0.4f, Top, 4.1f}) - PixelOf(now - Up * 0.1f));
  ExpectNear(cup.Pose().Position, {-0.4f, Top + 0.1f, 4.1f});
  EXPECT_EQ(session->Selection(), &cup);
  history->Undo();
  ExpectNear(cup.Pose().Position, now);

  // One stands in the house: nobody moves that by sweeping over its floor.
  Block& house = Add("house", {0, 3, 3}, {10, 6, 10});
  stage.Frame();
  session->Deselect();
  // The house spans x from -5 to 5 and z from -2 to 8, so the eye at z 0 is inside it. The sweep
  // crosses its floor and must neither move nor select it.
  Drag(PixelOf({1, 0, 3}), PixelOf({1.5f, 0, 3}));
  ExpectNear(house.Pose().Position, {0, 3, 3});
  EXPECT_FALSE(session->Selection());
}

TEST_F(FurnishingTest, WhatHangsOnAWallStaysThere) {
  // Half the depth of 0.2 puts the back of the box at 7.5, right on the wall.
  Block& box = Add("first aid", {0.5f, 1.8f, 7.4f}, {0.4f, 0.4f, 0.2f});
  stage.Frame();
  session->Select(&box, 0);
  stage.Frame();
  const Vector2 from = PixelOf({0.5f, 1.8f, 7.3f});
  // The way is measured between two points in the plane of the wall, one metre to the right and
  // 0.4 up, so the box should shift by just that and keep its z.
  Drag(from, from + PixelOf({1.5f, 2.2f, 7.5f}) - PixelOf({0.5f, 1.8f, 7.5f}));
  ExpectNear(box.Pose().Position, {1.5f, 2.2f, 7.4f});
}

TEST_F(FurnishingTest, WhatFloatsKeepsItsHeight) {
  // The underside is at 2.25 with nothing beneath it, so the planet doesn't count as standing on
  // the floor below.
  Block& planet = Add("planet", {0, 2.4f, 5}, One * 0.3f);
  Slide(planet, {1, 2.25f, 4});
  EXPECT_NEAR(planet.Pose().Position.y, 2.4f, 0.01f);
  EXPECT_NEAR(planet.Pose().Position.x, 1, 0.1f);
}

// An arrow pushes it there; nobody would find it.
TEST_F(FurnishingTest, NothingEndsUpInsideOfSomethingOrBelowTheFloor) {
  // The first place is inside the table, the second below the floor.
  for (const Vector3& hidden : {Vector3{-0.4f, 0.3f, 4}, Vector3{1, -0.6f, 3}}) {
    session->Select(&cup, 0);
    EditGroupMove group;
    const EditPose before = cup.Pose();
    group.Begin(*session);
    // Follow is given the hidden place directly, without a pointer that would look for a surface.
    // The check comes after Finish and Push: x and z are as asked, and the height is that of the
    // surface above plus half the cup.
    EXPECT_TRUE(group.Follow(cup, before, {hidden, {}, before.Scale}));
    history->Push(group.Finish());
    const float floor = hidden.y > 0 ? Top : 0;
    ExpectNear(cup.Pose().Position, {hidden.x, floor + 0.1f, hidden.z});
  }
}

// The arrows lie over it, and still one can choose it.
TEST_F(FurnishingTest, NeighboursOfWhatIsSelectedCanBeClicked) {
  // It stands 0.3 to the right of the cup, where the arm along x runs.
  Block& other = Add("other", {1.2f, 0.1f, 4}, {0.1f, 0.2f, 0.1f});
  stage.Frame();
  session->Select(&cup, 0);
  stage.Frame();
  stage.ClickAt(PixelOf(other.Pose().Position));
  EXPECT_EQ(session->Selection(), &other);
  // The click went to the neighbour and wasn't taken for a pull at the arrow, so the cup hasn't
  // moved.
  ExpectNear(cup.Pose().Position, {0.9f, 0.1f, 4});
}

TEST(GizmoDrag, StepsAndWholeTurnsAddUp) {
  const Vector3 eye{0, 10, 0};
  const auto ray = [&](Vector3 at) { return Ray{eye, (at - eye).Unit()}; };
  EditGizmoDrag drag;
  drag.PositionStep = 0.5f;
  const EditPose pose{{0.2f, 0, 0.3f}, {}, One};
  ASSERT_TRUE(drag.Begin(EditTool::Move, GizmoAxis::X, {ray({1, 0, 0.3f}), {}, {}, pose, {}, Up}));
  // The place is rounded and not the way: the pull of 1 brings x from 0.2 to 1.2, which becomes 1.
  // The z of 0.3 becomes 0.5, although the pull went along x.
  ExpectNear(drag.Update(ray({2, 0, 0.3f}), {})->Position, {1, 0, 0.5f});

  // Round and round: the pointer goes once and a quarter about the middle, to the right.
  const auto around = [](float degrees) { return Quaternion::Around(Up, degrees) * Forward; };
  // The screen is drawn as if seen from above, with a hundred pixels to the metre.
  const auto pixel = [](Vector3 at) { return Vector2{at.x, at.z} * 100; };
  for (bool onScreen : {false, true}) {  // seen from above, or from the side, where only the screen tells
    // This ray lies within the plane of the turn and meets it in no single point, so the angle can
    // come from the pixels alone.
    const Ray level{{0, 0, -10}, Forward};
    ASSERT_TRUE(drag.Begin(EditTool::Rotate, GizmoAxis::Y,
                           {onScreen ? level : ray(around(0)), pixel(around(0)), {}, {}, {}, Up}));
    drag.AngleStep = 30;
    std::optional<EditPose> turned;
    // A move of 10 degrees is less than half the step of 30, so rounding it by itself would turn
    // nothing; the sum has to be rounded. The end at 450 degrees is one whole turn and a quarter.
    for (float degrees = 10; degrees <= 450; degrees += 10)
      turned = drag.Update(onScreen ? level : ray(around(degrees)), pixel(around(degrees)));
    ExpectNear(turned->Rotation * Forward, Right, onScreen ? "on the screen" : "in the plane");
  }
}

TEST(GizmoDrag, TheMiddleResizesAlikeWhereverItIsTaken) {
  // The ray stays the same throughout, so the size can follow from the pixels alone.
  const Ray down{{0, 10, 0}, -Up};
  EditGizmoDrag drag;
  for (Vector2 grabbed : {Vector2{-4, 0}, Vector2{0, 0}, Vector2{3, 5}}) {
    ASSERT_TRUE(drag.Begin(EditTool::Scale, GizmoAxis::Screen, {down, grabbed, {}, {{}, {}, One}, {}, Up, 100}));
    // The factor is 2 to the power of the way divided by 100: a hundred pixels to the right double
    // the size, a hundred down halve it. A ratio of distances from the middle would fail for a
    // grab at exactly {0, 0}.
    ExpectNear(drag.Update(down, grabbed + Vector2{100, 0})->Scale, One * 2, "to the right");
    ExpectNear(drag.Update(down, grabbed - Vector2{0, 100})->Scale, One * 0.5f, "down");
  }
}

TEST(GizmoHits, TheNearestHandleWithinReachIsTaken) {
  GizmoHitPolicy::Points points;
  points.Centre = {500, 500};
  points.Tips[0] = {700, 500};
  points.Tips[1] = {500, 700};
  // An arm without a usable place on the screen carries NaN, and it must not be hit or disturb the
  // others.
  points.Tips[2] = {std::nanf(""), 0};
  for (size_t i = 0; i < points.Rings.size(); ++i) {
    // One ring takes 24 points, 15 degrees apart, and the rings follow one another in the array.
    const float angle = static_cast<float>(i) / 12 * Pi;  // the x ring; the others are far away
    points.Rings[i] = i < 24 ? Vector2{500 + 150 * std::cos(angle), 500 + 150 * std::sin(angle)} : Vector2{5000, 5000};
  }
  // The middle is taken up to 34 pixels away and an arm up to 44. At {540, 540} both arms are 40
  // away. At {690, 500} the ring is 40 away and within reach too, but the pointer is right on the
  // arm.
  const struct {
    EditTool tool;
    Vector2 at;
    GizmoGrab grab;
    GizmoAxis axis;
  } cases[] = {{EditTool::Move, {534, 500}, GizmoGrab::Centre, GizmoAxis::Screen},
               {EditTool::Move, {535, 500}, GizmoGrab::Arm, GizmoAxis::X},
               {EditTool::Move, {600, 544}, GizmoGrab::Arm, GizmoAxis::X},
               {EditTool::Move, {600, 545}, GizmoGrab::None, GizmoAxis::None},
               {EditTool::Move, {540, 540}, GizmoGrab::Arm, GizmoAxis::Y},  // of two the later
               {EditTool::Rotate, {500, 500}, GizmoGrab::None, GizmoAxis::None},
               {EditTool::Rotate, {350, 500}, GizmoGrab::Ring, GizmoAxis::X},
               {EditTool::All, {650, 500}, GizmoGrab::Ring, GizmoAxis::X},  // where both lie
               {EditTool::All, {690, 500}, GizmoGrab::Arm, GizmoAxis::X}};
  for (const auto& one : cases) {
    const auto found = GizmoHitPolicy::Grab(one.tool, one.at, points);
    EXPECT_TRUE(found.Grab == one.grab && found.Axis == one.axis) << one.at.x << " " << one.at.y;
  }
}

TEST_F(HandlesTest, ThingsComeToRestOnSurfaces) {
  // The switch is shared by the whole program, so the end of the test turns it off again for the
  // tests that follow.
  EditSurfaceSnap::SetEnabled(true);
  Node& floor = stage.Add("Floor");
  // The top lies at 0.013, off the grid of 0.25, so that a height taken from the floor can be told
  // from one taken from the grid.
  floor.Add<Collider>().SetBox({0, -0.5f + 0.013f, 0}, {20, 1, 20});
  Node& wall = stage.Add("Wall");
  wall.Add<Collider>().SetBox({0, 0, 5.5f}, {20, 10, 1});
  stage.Frame();
  const Bounds cube{One * -0.5f, One * 0.5f}, picture{{-0.5f, -0.4f, -0.05f}, {0.5f, 0.4f, 0.05f}};
  const Quaternion leaning = Quaternion::Euler({20, 30, 0});

  // On the grid of 0.25, x goes from 0.12 to 0 and z from 0.4 to 0.5. The height is left out of
  // that: 0.013 and half the cube make 0.513.
  auto placed = EditSnapPolicy::Settle({0.12f, 0.9f, 0.4f}, leaning, cube, nullptr, 0.25f, {});
  EXPECT_TRUE(placed.Snapped);
  ExpectNear(placed.Position, {0, 0.513f, 0.5f}, "on the floor and on the grid");
  ExpectNear(placed.Rotation * Up, Up, "upright");
  EXPECT_FALSE(EditSnapPolicy::Settle({0, 1.2f, 0}, {}, cube, nullptr, 0, {}).Snapped);  // too high
  auto& tray = floor.Add<QueltNetworkTransform>();
  // Somebody holds the floor now, so it may move at any moment and doesn't serve as a place to
  // rest.
  tray.SetHeld(true);
  EXPECT_FALSE(EditSnapPolicy::Settle({0, 0.9f, 0}, {}, cube, nullptr, 0, {}).Snapped) << "it is carried along";
  tray.SetHeld(false);

  // The wall begins at z 5, and half the picture's thickness of 0.1 leaves its centre at 4.95.
  placed = EditSnapPolicy::Settle({0, 3, 4.8f}, leaning, picture, nullptr, 0, Forward);
  EXPECT_TRUE(placed.Snapped);
  ExpectNear(placed.Position, {0, 3, 4.95f}, "on the wall");
  ExpectNear(placed.Rotation * Up, Up, "hanging straight");
  // The absolute value lets either side of the picture face the wall; what counts is that it lies
  // flat.
  EXPECT_GT(std::abs((placed.Rotation * Forward).z), 0.999f);
  placed = EditSnapPolicy::Settle({0, 3, 4.4f}, leaning, cube, nullptr, 0, Forward);
  ExpectNear(placed.Rotation * Forward, leaning * Forward, "a cube stays as it is");
  EditSurfaceSnap::SetEnabled(false);
}

TEST_F(HandlesTest, APivotMovesNothingThatIsSeen) {
  Block& block = Add("block", {1, 0, 5}, {2, 2, 2});
  Node& seen = block.node().AddChild("Seen");
  seen.SetLocalPosition({0, 0.5f, 0});
  seen.Add<MeshRenderer>([](MeshRenderer& shown) { shown.SetMesh(Mesh::Box()); });
  // The block's own mesh goes, so that the child is what the anchor measures.
  DestroyNow(*block.node().Get<MeshRenderer>());
  auto& anchor = block.node().Add<EditPivotAnchor>();
  const Vector3 before = seen.position();
  // Apply shifts the model and returns where the node now has to stand. If that place weren't set,
  // the model would be seen to jump.
  block.node().SetPosition(anchor.Apply({0, -0.5f, 0}));
  ExpectNear(seen.position(), before);
  ExpectNear(block.node().position(), {1, 0, 5}, "its foot");
  // The pivot is counted in shares of the model from its middle, -0.5 to 0.5. The model is 2 wide
  // about {1, 1, 5}, so {2, 2, 5} is its upper right edge.
  ExpectNear(anchor.FromWorldPoint({2, 2, 5}), {0.5f, 0.5f, 0});
  block.node().SetPosition(anchor.Apply({0.5f, 0.5f, 0}));
  ExpectNear(seen.position(), before);
  ExpectNear(block.node().position(), {2, 2, 5});

  // Another model with other measures stands by the same pivot.
  DestroyNow(seen);
  Node& other = block.node().AddChild("Other");
  other.Add<MeshRenderer>([](MeshRenderer& shown) { shown.SetMesh(Mesh::Box()); });
  other.SetLocalScale({0.5f, 0.5f, 0.5f});
  // The pivot stays at the upper right while the measures are taken anew. Scales of 2 and 0.5 make
  // the new box one metre wide, so its middle is half a metre left of the node and below it.
  anchor.Renew();
  ExpectNear(other.position(), Vector3{2, 2, 5} - Vector3{0.5f, 0.5f, 0});

  // What comes late is shifted when it comes, and not the thing that hangs there already.
  Node &late = stage.Add("late"), &hanging = late.AddChild("Hanging");
  // The NetView makes this a thing of its own and not a part of the model around it, so the pivot
  // must leave it alone.
  hanging.Add<NetView>();
  hanging.Add<MeshRenderer>([](MeshRenderer& shown) { shown.SetMesh(Mesh::Box()); });
  hanging.SetLocalPosition({0, 3, 0});
  auto& waiting = late.Add<EditPivotAnchor>();
  // There is no model to measure yet, so the node's place comes back unchanged.
  ExpectNear(waiting.Apply({0, -0.5f, 0}), {});
  // Being switched off for a while must not end the wait for a model.
  late.SetActive(false);
  stage.Run(0.5);
  late.SetActive(true);
  Node& part = late.AddChild("Part");
  part.Add<MeshRenderer>([](MeshRenderer& shown) { shown.SetMesh(Mesh::Box()); });
  stage.Run(0.5);
  // The pivot is at the foot, so the box of one metre is lifted by half of that.
  ExpectNear(part.position(), {0, 0.5f, 0});
  ExpectNear(hanging.position(), {0, 3, 0});
}

TEST_F(HandlesTest, SeveralThingsMoveAsOneAndAreUndoneAsOne) {
  Block &left = Add("left", {0, 0, 5}), &right = Add("right", {2, 0, 5}), &lid = Add("lid", {2, 1, 5});
  lid.node().SetParent(&right.node());
  // The leading thing is selected last: Follow is told which one leads, whatever the order of
  // selection.
  for (Block* one : {&right, &lid, &left}) session->ToggleSelect(one, 0);
  EditGroupMove group;
  const EditPose before = left.Pose(), now{{0, 0, 5}, Quaternion::Around(Up, 90), One * 2};
  group.Begin(*session);
  EXPECT_TRUE(group.Follow(left, before, now));
  // The offset of 2 along x turns by 90 degrees to -2 along z, giving 3. It isn't doubled,
  // although the leading thing grows to twice its size.
  ExpectNear(right.Pose().Position, {0, 0, 3}, "about the leading one");
  ExpectNear(right.Pose().Rotation * Forward, Right);
  // The lid is selected and also a child of the right block. Moved once by its parent and once for
  // itself, it would go too far.
  ExpectNear(lid.Pose().Position, {0, 1, 3}, "no farther, though it hangs under another");
  const auto command = group.Finish();
  ASSERT_TRUE(command);
  history->Push(command);
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  ExpectNear(right.Pose().Position, {2, 0, 5});
  ExpectNear(lid.Pose().Position, {2, 1, 5});
  // The first Finish has closed the move, so there is nothing left to make a command of.
  EXPECT_FALSE(group.Finish());
}

TEST_F(HandlesTest, KeysActOnlyWhileEditingAndNudgeInSteps) {
  Block& block = Add("block", {0, 0, 5});
  session->Select(&block, 0);
  auto& keys = stage.Add("Keys").Add<EditShortcutInput>();
  auto& pad = keys.node().Add<EditNudgeInput>();
  keys.Session = pad.Session = session;
  std::vector<EditShortcut> fired;
  keys.Fired.Listen(&keys, [&](EditShortcut one) { fired.push_back(one); });
  stage.Press(Key::LeftControl, Key::Z);
  stage.Press(Key::Digit3);
  stage.Press(Key::X);
  stage.Press(Key::LeftControl, Key::X);
  // Four presses give three shortcuts: X alone changes the space, but together with Control it
  // does nothing here.
  EXPECT_EQ(fired, (std::vector{EditShortcut::Undo, EditShortcut::Rotate, EditShortcut::ToggleSpace}));

  std::vector<double> steps;
  pad.Stepped.Listen(&pad, [&] { steps.push_back(Clock::RealTime()); });
  session->SetTool(EditTool::Move);
  session->SetSpace(EditSpace::Global);
  // Looking along x, the viewer's right is towards smaller z.
  eye.SetLocalRotation(Quaternion::Looking(Right));  // from its left side
  pad.Pointer = input;
  stage.Hold(Key::Pad6);
  stage.Run(0.55);
  stage.Hold(Key::Pad6, false);
  stage.Frame();
  // The first step comes with the press, the second after 0.35 s, then one every twelfth of a
  // second: about 0, 0.35, 0.43 and 0.52. The next would come at 0.6, after the key is released.
  ASSERT_EQ(steps.size(), 4u);
  EXPECT_NEAR(steps[1] - steps[0], 0.35, 0.02);
  EXPECT_NEAR(steps[3] - steps[2], 1 / 12.0, 0.02);
  // Holding the key down makes one step of the history out of four nudges of 0.1.
  EXPECT_EQ(history->UndoCount(), 1u);
  ExpectNear(block.Pose().Position, {0, 0, 4.6f}, "to the viewer's right");

  // The editor of blocks lies over the space: its Delete and its undo are not for the things behind it.
  stage.Add("World").Add<PageManager>();
  CommandsManager& blocks = stage.Add("Blocks").Add<CommandsManager>();
  stage.Frame();
  blocks.SetEditModeVisible(true);
  stage.Press(Key::Delete);
  stage.Press(Key::LeftControl, Key::Z);
  EXPECT_EQ(fired.size(), 3u);
  blocks.Close();
  stage.Press(Key::Delete);
  // After the editor of blocks has closed, the same key reaches the things in the space again.
  EXPECT_EQ(fired.size(), 4u);
  session->SetEditing(false);
  stage.Press(Key::Digit2);
  EXPECT_EQ(fired.size(), 4u);
}

TEST_F(HandlesTest, TheCameraFliesAndFrames) {
  auto& driver = stage.Add("Driver").Add<EditCameraDriver>();
  driver.Bind(&camera);
  stage.Hold(Key::W);
  stage.Run(0.5);
  ExpectNear(eye.position(), {}, "while it walks others move it");
  // W is still held down from before, so the change of mode alone sets the camera going.
  driver.SetMode(EditCameraMode::Fly);
  const float from = eye.position().z;
  stage.Run(0.5);
  stage.Hold(Key::W, false);
  // Three metres in half a second, which is six metres a second.
  EXPECT_NEAR(eye.position().z - from, 3, 0.3);

  // Letters pressed in a window that lies over the space are meant for it, also where no field has them.
  auto window = Quelt::Creator::CreatorUI::MakeWindow("Map");
  window->Show(true);
  stage.Frame();
  const Vector3 before = eye.position();
  stage.Hold(Key::E);
  stage.Run(0.3);
  ExpectNear(eye.position(), before);
  // Letting go of the window takes it away while E is still down, and the camera rises without a
  // new press.
  window = {};
  stage.Run(0.1);
  EXPECT_GT(eye.position().y, before.y);
  stage.Hold(Key::E, false);

  // The box has its middle at x 10. The camera keeps its direction along z and stops at the
  // distance that fits the box into the view.
  driver.Focus(Bounds{{9, -1, -1}, {11, 1, 1}}, nullptr);
  stage.Run(0.6);
  ExpectNear(eye.position(), {10, 0, -EditCameraDriver::DistanceFor({{9, -1, -1}, {11, 1, 1}}, camera.fieldOfView)});
  // A tiny thing would ask for almost no distance, so there is a least one of 1.2 m.
  EXPECT_NEAR(EditCameraDriver::DistanceFor({{}, One * 0.001f}, 60), 1.2f, 0.001f);
  stage.Scroll(0.5f);
  const Vector3 half = eye.position();
  stage.Scroll(0.5f);
  // Half a notch counts as a part of the way, here 0.6 m, and not as a whole notch or none.
  EXPECT_NEAR(eye.position().z - half.z, 0.6f, 0.01f);
}

TEST_F(HandlesTest, ArmsBeginBeyondTheHandlesOfOtherTools) {
  session->Select(&Add("block", {0, 0, 5}), 0);
  session->SetTool(EditTool::Move);
  stage.Frame();
  const auto start = [&] {
    const auto points = gizmo.ReadPoints();
    return Lerp(points.Centre, points.Tips[0], points.From[0]);
  };
  const Vector2 before = start();
  // The rectangle reaches from 10 pixels left of the arm's beginning to 20 pixels right of it, so
  // the arm has to begin elsewhere.
  const Rect other{before.x - 10, before.y - 10, 30, 20};
  // Others report the places of their handles through this event by adding to the list; the
  // rectangle is copied into the listener.
  Quelt::UI::WordsInRoom::HandlesAsked->Listen(
      Action<std::vector<Rect>&>([other](std::vector<Rect>& places) { places.push_back(other); }));
  stage.Frame();
  EXPECT_FALSE(other.Contains(start()));
  EXPECT_LT(start().x - other.right(), 30) << "but not far away";
}

// In the middle of the screen, half of a wide thing would lie behind its own panel.
TEST_F(HandlesTest, WhatIsFramedStandsBesideThePanels) {
  using namespace Quelt::UI;
  Image& panel = QueltUIFactory::Panel(Quelt::Creator::CreatorUI::Canvas("Panel"), "Left", ColorRole::Surface, 0);
  panel.box().SetAnchors({0, 0}, {0.45f, 1}).SetOffsetMin({}).SetOffsetMax({});
  auto& driver = stage.Add("Driver").Add<EditCameraDriver>();
  driver.Bind(&camera);
  stage.Frame();
  // The box is four metres wide. Its left end has to clear the panel, which covers 45 hundredths
  // of the screen, while its right end stays on the screen.
  driver.Focus(Bounds{{-2, -0.1f, 5}, {2, 0.1f, 5.1f}}, nullptr);
  stage.Run(0.6);
  EXPECT_GT(PixelOf({-2, 0, 5}).x, Screen::Size().x * 0.45f);
  EXPECT_LT(PixelOf({2, 0, 5}).x, Screen::Size().x);
}

TEST_F(HandlesTest, FingersFlyTheCameraUnlessTheyHoldSomething) {
  auto& driver = stage.Add("Driver").Add<EditCameraDriver>();
  driver.Bind(&camera);
  driver.Pointer = input;
  driver.SetMode(EditCameraMode::Fly);
  const Vector2 at = middle + Vector2{200, 100};
  stage.Touch(at);
  // Five pixels are too few to tell a drag from a tap, so the view must not turn yet.
  stage.Touch(at + Vector2{5, 0});
  EXPECT_EQ(eye.forward(), Forward) << "it may still be a tap";
  stage.Touch(at + Vector2{60, 0});
  stage.Touch(at + Vector2{160, 0});
  EXPECT_GT(eye.forward().x, 0.1f);
  stage.LiftFinger();
  // The view is set straight again, so that coming closer below shows in z alone.
  eye.SetRotation({});

  stage.Touch(middle - Vector2{50, 0}, 0);
  stage.Touch(middle + Vector2{50, 0}, 1);
  // The fingers move one after the other, so their middle shifts in between. That is why x may be
  // off by up to half a metre below.
  stage.Touch(middle - Vector2{150, 0}, 0);
  stage.Touch(middle + Vector2{150, 0}, 1);
  // The distance between the fingers grows from 100 to 300 pixels.
  EXPECT_GT(eye.position().z, 0.5f) << "apart: closer";
  EXPECT_NEAR(eye.position().x, 0, 0.5f);
  stage.LiftFinger(1);
  stage.LiftFinger(0);
  EXPECT_FALSE(session->Selection()) << "that was no tap";
}

}  // namespace
