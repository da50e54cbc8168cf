// Two people edit the same space, in the whole program beside its service.
#include <gtest/gtest.h>

#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/handles/EditGizmoView.h"
#include "app/making/editing/together/AtWork.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/Colleague.h"
#include "tests/support/app/Meanwhile.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Editing;

namespace {

// The program under test runs as mila, while jonas is a second person who gets on when he is
// pumped. Waiting therefore goes through Until or Run, which pump him, and Begin has to come
// first, because globe is null before it.
struct EditingTogether : testing::Test {
  Visitor mila;
  Own<Colleague> jonas = Make<Colleague>("jonas", 12);
  QueltEditTarget* globe = nullptr;

  void Begin() {
    ASSERT_TRUE(mila.EnterStudio());
    jonas->Follow();
    ASSERT_TRUE(Until([&] { return jonas->person->In(); }));
    for (QueltEditTarget* target : QueltEditTarget::All()) {
      if (target->element().myName == "Globe") globe = target;
    }
    ASSERT_TRUE(globe);
    jonas->Watch(*globe->node().Get<NetView>(), globe->Pose());
    mila.stage.Click("ToolRail/Edit");
    session().Select(globe, Clock::RealTime());
    session().Focus();
    // Being selected is not enough to change the thing: the right to write it comes later, so the
    // tests wait for it here.
    ASSERT_TRUE(Until([&] { return globe->CanWrite(); }));
    Run(1);
  }
  bool Until(const std::function<bool()>& holds, double seconds = 20) {
    return Meanwhile(mila, [&] { jonas->Pump(); }, holds, seconds);
  }
  void Run(double seconds) {
    // A condition that never holds makes Until use up the whole time; its result is dropped
    // because running out is intended.
    Until([] { return false; }, seconds);
  }
  EditSession& session() { return QueltEditPresenter::Ensure().Session(); }
  bool HeSees(Vector3 place) {
    return Until([&] { return Distance(jonas->pose.Position, place) < 0.01f; });
  }
  // On the arm that points up, which may stand above the thing: 0 is where it begins, 1 its tip.
  Vector2 Arm(float share) {
    // From tells at which share of the way from the centre to the tip the arm begins. Were that
    // 0.2, a share of 0.5 would come to 0.6 of the whole way.
    const auto points = mila.stage.Find("EditGizmo").Need<EditGizmoView>().ReadPoints();
    return Lerp(points.Centre, points.Tips[1], Lerp(points.From[1], 1.0f, share));
  }
};

// She goes on while she is away, and lets go before she is back.
struct DragThroughALostLine : EditingTogether {
  void TestBody() override;
};
TEST(LostLine, EndsNoDrag) {
  // The temporary builds a fresh fixture and takes it down again, so a new mila and a new jonas
  // come for the second run. Calling the body directly skips SetUp and TearDown.
  DragThroughALostLine().TestBody();
  SCOPED_TRACE("among things that somebody placed who has left");
  DragThroughALostLine().TestBody();
}
void DragThroughALostLine::TestBody() {
  Begin();
  const Vector3 before = globe->Pose().Position;
  // Both points are read before the press, since the handles travel with the globe once it moves.
  const Vector2 from = Arm(0.5f), to = Arm(3);
  mila.stage.MoveMouse(from);
  mila.stage.HoldMouse(true);
  mila.stage.MoveMouse(Lerp(from, to, 0.3f));
  // Three tenths of the way are dragged in the room; the rest and the release fall into the time
  // without a line.
  Multiplayer::Client().line()->Break();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  mila.stage.MoveMouse(to);
  mila.stage.HoldMouse(false);
  Run(0.1);
  const Vector3 after = globe->Pose().Position;
  EXPECT_GT(after.y, before.y + 0.05f);
  EXPECT_LT(Distance({after.x, 0, after.z}, {before.x, 0, before.z}), 0.001f) << "it only goes up";
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }, 40));
  EXPECT_TRUE(HeSees(after)) << jonas->pose.Position.y << " instead of " << after.y;
  EXPECT_EQ(session().Selection(), globe);
  // One undo has to cover the way before the break and the way after it.
  QueltEditPresenter::Ensure().UndoOnce();
  EXPECT_TRUE(HeSees(before)) << jonas->pose.Position.y << " instead of " << before.y;
}

// What he has moved since is never undone by her.
TEST_F(EditingTogether, NobodyUndoesWhatTheOtherHasDone) {
  Begin();
  const Vector3 before = globe->Pose().Position;
  const Vector2 from = Arm(0.5f);
  mila.stage.MoveMouse(from);
  mila.stage.HoldMouse(true);
  mila.stage.MoveMouse(Arm(3));
  jonas->Take();
  Run(0.5);
  EXPECT_FALSE(jonas->Has()) << "it is in her hands";
  mila.stage.HoldMouse(false);
  Run(0.3);
  ASSERT_TRUE(HeSees(globe->Pose().Position));
  jonas->Take();
  ASSERT_TRUE(Until([&] { return jonas->Has() && !session().Selection(); }));
  // This is beside the start, while her drag went up: an undo that still acted would take the
  // globe visibly away from him.
  jonas->pose.Position = before + Right * 0.5f;
  ASSERT_TRUE(Until([&] { return Distance(globe->Pose().Position, jonas->pose.Position) < 0.01f; }));
  QueltEditPresenter::Ensure().UndoOnce();
  Run(0.5);
  EXPECT_LT(Distance(globe->Pose().Position, jonas->pose.Position), 0.01f);
  EXPECT_FALSE(QueltEditPresenter::Ensure().History().CanUndo());
}

// Whoever chooses a thing takes it, also to look at it alone.
TEST_F(EditingTogether, NobodyTakesWhatTheOtherWritesAbout) {
  Begin();
  bool writes = true;
  // The answer follows the variable, which is captured by reference, so clearing it below ends the
  // writing without removing the entry.
  AtWork::windows->Add([&](const Node& thing) { return writes && &thing == &globe->node(); });
  Run(0.3);
  jonas->Take();
  Run(0.5);
  EXPECT_FALSE(jonas->Has());
  EXPECT_EQ(session().Selection(), globe);
  writes = false;
  Run(0.3);
  jonas->Take();
  EXPECT_TRUE(Until([&] { return jonas->Has(); }));
}

}  // namespace
