// What creators show things to do: everybody sees it, it is saved with the thing, and scripts can start it.
#include "app/activity/animations/AnimationFiles.h"
#include "app/activity/animations/AnimationSystem.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/data/Files.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;

namespace {

// Checks keyframe animations from their arithmetic and files up to a shared room. At and Door
// build a small animation of two steps; the fixture gives it to element 12, whose AnimationSystem
// then plays it. The tests with a space enter it first, then call Give, and only then use the
// system. Positions, a second device, the saved scene and script variables show what came of it.
AnimationTransform At(float x, float yaw = 0, float size = 1) {
  return {Vector3{x, 1, 0}, Vector3{0, yaw, 0}, One * size};
}

CustomAnimation Door(bool loop = false) {
  CustomAnimation door;
  door.animationName = "Open";
  door.isLoop = loop;
  // The second step begins where the first ends, so nothing jumps between them. A looping door
  // does jump, from x 4 back to 0, at the end of a round.
  door.steps = {{"Step 1", At(0), At(2, 90)}, {"Step 2", At(2, 90), At(4, 90, 2)}};
  return door;
}

TEST(Keyframes, RestBeforeEachStepAndSlowDownAfter) {
  const struct {
    bool loop;
    // Double, because the last case lies a million rounds of 2.6 s later: near 2.6 million a float
    // moves in steps of 0.25 s and would miss the pose at 0.8 s.
    double seconds;
    float x, yaw, size;
  } cases[]{{false, 0.2, 0, 0, 1},
            {false, 0.8, 1.5f, 67.5f, 1},
            {false, 1.3, 2, 90, 1},
            {false, 1.5, 2, 90, 1},
            {false, 99, 4, 90, 2},
            {true, 2.6 + 0.8, 1.5f, 67.5f, 1},
            {true, 2.6e6 + 0.8, 1.5f, 67.5f, 1}};
  for (const auto& [loop, seconds, x, yaw, size] : cases) {
    // At 0.2 s the door still rests. At 0.8 s three quarters of the first step are done, x 1.5 of
    // 2 and yaw 67.5 of 90, and at 1.5 s it rests again before the second. Long after the end, a
    // door that doesn't loop stays at its last pose.
    const AnimationTransform pose = Door(loop).At(seconds);
    EXPECT_NEAR(pose.localPosition.x, x, 0.01f) << seconds;
    EXPECT_NEAR(pose.localEulerAngles.y, yaw, 0.5f) << seconds;
    EXPECT_NEAR(pose.localScale.x, size, 0.01f) << seconds;
  }
  // Moving the start shifts each pose by the same amount: x 2 + 10 = 12 and 4 + 10 = 14, yaw 90 +
  // 45 = 135. Size multiplies instead, 1 * 3 = 3 and 2 * 3 = 6.
  const CustomAnimation moved = Door().From(At(10, 45, 3));
  EXPECT_EQ(moved.steps[0].endTransform.localPosition.x, 12);
  EXPECT_EQ(moved.steps[0].endTransform.localEulerAngles.y, 135);
  EXPECT_EQ(moved.steps[0].endTransform.localScale.x, 3);
  EXPECT_EQ(moved.steps[1].endTransform.localPosition.x, 14) << "all of it goes along";
  EXPECT_EQ(moved.steps[1].endTransform.localScale.x, 6);
}

TEST(AnimationFiles, StayInTheirFolder) {
  // Slashes become underscores, so the dots no longer lead to another folder. A name of nothing
  // but dots comes out empty.
  EXPECT_EQ(AnimationFiles::FileName("../../a/b"), ".._.._a_b");
  EXPECT_EQ(AnimationFiles::FileName("..."), "");
  CustomAnimation door = Door(true);
  door.animationName = "Tür/auf";
  ASSERT_TRUE(AnimationFiles::Keep(door));
  EXPECT_EQ(AnimationFiles::List(), std::vector<std::string>{"Tür_auf"});
  const auto read = AnimationFiles::Read("Tür_auf");
  ASSERT_TRUE(read);
  // Only the name of the file was changed: the record read back still has the slash in its
  // animationName.
  EXPECT_EQ(Record::Write(*read), Record::Write(door));
  AnimationFiles::Delete("Tür_auf");
  EXPECT_FALSE(AnimationFiles::Read("Tür_auf"));
}

TEST(AnimationFiles, OfTheSameNameStayBesideEachOther) {
  // Two calls make two animations that share a name. Keeping one again must replace its own file,
  // so after the change there are still two: "Open" with one step left and "Open (2)" with both.
  CustomAnimation door = Door();
  const CustomAnimation other = Door();
  ASSERT_TRUE(AnimationFiles::Keep(door) && AnimationFiles::Keep(other));
  door.steps.pop_back();
  ASSERT_TRUE(AnimationFiles::Keep(door) && AnimationFiles::Keep(other)) << "again, after a change";
  EXPECT_EQ(AnimationFiles::List().size(), 2u);
  EXPECT_EQ(AnimationFiles::Read("Open")->steps.size(), 1u);
  EXPECT_EQ(AnimationFiles::Read("Open (2)")->steps.size(), 2u);
  EXPECT_EQ(AnimationFiles::Read("Open (2)")->animationName, "Open (2)") << "one thing may have both";
  // The folder is shared by these tests, and this one counts its files, so nothing may stay
  // behind.
  for (const std::string& kept : AnimationFiles::List()) AnimationFiles::Delete(kept);
}

struct Animations : testing::Test {
  OwnSpace space{ElementsTest::Level()};
  // Looks the element up on each call, so no reference outlives a deletion. The element must
  // exist.
  static Node& Lamp() { return RuntimeMadeObject::WithId("12")->node(); }
  static void Give(const CustomAnimation& animation) {
    QueltRecords::Write(*RuntimeMadeObject::WithId("12"), Keyframes::Kind,
                        Record::ToTree(KeyframesBlock{{animation}}, Record::Blocks));
  }
};

TEST_F(Animations, AreInStepForWhoComesLaterAndKeptWithTheThing) {
  OtherDevice other(space.service.address(), space.scene);
  const auto there = [&](const std::string& command) { return other.Ask(command, space); };
  ASSERT_TRUE(space.Enter());
  Give(Door(true));
  auto& system = *Lamp().Get<AnimationSystem>();
  system.Play("Open");
  ASSERT_EQ(there("enter"), "there");
  // It jumps back at the end of a round, and rests before each step.
  const auto inStep = [&] { return std::abs(std::stof(there("at 12")) - Lamp().position().x) < 0.2f; };
  int together = 0;
  // Counts instead of asking for each sample: where one device has begun the next round and the
  // other hasn't, they are up to 4 apart. At least 25 of 30 must lie within 0.2.
  for (int i = 0; i < 30; ++i) together += inStep();
  EXPECT_GT(together, 24);
  system.Pause();
  ASSERT_TRUE(space.Until(inStep, 5));
  const float rests = Lamp().position().x;
  // A condition that is never true simply lets half a second pass.
  space.Until([] { return false; }, 0.5);
  EXPECT_EQ(Lamp().position().x, rests);
  system.Stop();
  ASSERT_TRUE(space.KeepAll());
  const TP saved = space.Saved();
  EXPECT_NE(saved.Lumieres[0].properties.find("\"Open\""), std::string::npos);
  EXPECT_EQ(saved.Lumieres[0].PositionX, "3") << "where its makers have put it";
}

TEST_F(Animations, GoOnWhenAThingIsBroughtBack) {
  ASSERT_TRUE(space.Enter());
  Give(Door(true));
  Lamp().Get<AnimationSystem>()->Play("Open");
  space.stage.Run(1);
  RuntimeMadeObject::WithId("12")->OnClickDelete();
  // Waits until the thing is really gone before undoing, or the check below could find the old one
  // still playing.
  ASSERT_TRUE(space.Until([] { return !RuntimeMadeObject::WithId("12"); }));
  space.stage.Run(2);
  QueltEditPresenter::Ensure().UndoOnce();
  EXPECT_TRUE(space.Until(
      [] {
        // Looked up anew each time, since the thing is missing until the undo has gone through.
        // Nobody calls Play again: the running state must come back by itself.
        RuntimeMadeObject* lamp = RuntimeMadeObject::WithId("12");
        auto* system = lamp ? lamp->node().Get<AnimationSystem>() : nullptr;
        return system && system->IsPlaying("Open");
      },
      10));
}

// What everybody sees follows what one has seen alone: from then on it is in step again.
TEST_F(Animations, AreEverybodysAgainAfterOneSawThemAlone) {
  ASSERT_TRUE(space.Enter());
  Give(Door(true));
  auto& system = *Lamp().Get<AnimationSystem>();
  const auto& pose = *Lamp().Get<QueltNetworkTransform>();
  // Show plays it for this one person: the pose becomes personal and is no longer driven for the
  // room, until Play turns both round.
  ASSERT_TRUE(system.Show("start", "Open", 0));
  space.Until([] { return false; }, 0.2);
  EXPECT_TRUE(pose.PersonalPose && !pose.Driven());
  system.Play("Open");
  space.Until([] { return false; }, 0.2);
  EXPECT_TRUE(!pose.PersonalPose && pose.Driven());
}

TEST_F(Animations, ScriptsWaitForTheirEndAndHearOfIt) {
  ASSERT_TRUE(space.Enter());
  // Without a loop, as the waiting script needs an end to go on after.
  Give(Door());
  TestPage page;
  Variable& after = page.Add("after", VariableType::Int);
  // Builds a script that adds 1 to a variable named after the event it listens for, so heard can
  // tell how often each one came.
  const auto count = [&](const char* did) {
    page.Add(did, VariableType::Int);
    return Script("trigger_animation_on_animation", {{"action", did}, {"target", "12"}, {"animation", "Open"}},
                  {Block("variables_change_variable", {{"variable", did}, {"amount", 1}})});
  };
  const auto heard = [&](const char* did) { return page.context->PageVariables->GetVariableByKey(did)->Int(); };
  page.Run({count("start"), count("pause"), count("resume"), count("stop"), count("finish"),
            AtStart({Block("action_animation_control_animation",
                           {{"action", "Start"}, {"target", "12"}, {"animation", "Open"}, {"wait", "Wait"}}),
                     Block("variables_change_variable", {{"variable", "after"}, {"amount", 1}})})});
  ASSERT_TRUE(space.Until([&] { return Lamp().Get<AnimationSystem>()->IsPlaying(); }, 5));
  // Still 0 while it plays: the block after "Wait" must not have run yet.
  EXPECT_EQ(after.Int(), 0);
  Lamp().Get<AnimationSystem>()->Pause();
  space.Until([] { return false; }, 0.2);
  Lamp().Get<AnimationSystem>()->Resume();
  ASSERT_TRUE(space.Until([&] { return after.Int() == 1; }, 8));
  EXPECT_NEAR(Lamp().position().x, 4, 0.01f);
  EXPECT_FALSE(Lamp().Get<AnimationSystem>()->IsPlaying());
  space.Until([] { return false; }, 0.3);  // what the room repeats is no news
  for (const char* did : {"start", "pause", "resume", "finish"}) EXPECT_EQ(heard(did), 1) << did;
  // Coming to its end by itself counts as finish, not as stop.
  EXPECT_EQ(heard("stop"), 0);
}

}  // namespace
