/*
 * Follows tweens over time on a stage: where they start, what ends them and who is told. A tween
 * belongs to a node and is held here through a Ref, which turns empty when the tween is over.
 * Linear slides make the expected place easy to work out.
 */
#include <gtest/gtest.h>

#include "engine/animation/Tween.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Group.h"
#include "engine/scene/Clock.h"
#include "tests/support/engine/Stage.h"

namespace {

struct TweenTest : testing::Test {
  Stage stage;
  Node& node = stage.Add("Card");
  float x() { return node.localPosition().x; }
  Tween& Slide(float seconds = 1) { return Tween::MoveLocalTo(node, {10, 0, 0}, seconds).SetEase(Ease::Linear); }
};

TEST_F(TweenTest, RunsFromWhereItFindsThingsToItsEnd) {
  int done = 0;
  Slide().SetDelay(0.5f).OnDone({&node, [&done] { ++done; }});
  stage.Run(0.25);
  // Moved during the delay, so the slide must start from 2 and not from 0. Half a second after its
  // start it is at 2 + 8 / 2 = 6.
  node.SetLocalPosition({2, 0, 0});
  stage.Run(0.25 + 1 / 60.0);
  EXPECT_NEAR(x(), 2, 0.2f);
  stage.Run(0.5);
  EXPECT_NEAR(x(), 6, 0.2f);
  EXPECT_EQ(done, 0);
  stage.Run(0.6);
  EXPECT_EQ(x(), 10);
  EXPECT_EQ(done, 1);
}

TEST_F(TweenTest, StoppedLeavesThingsAsTheyAreAndSaysNothing) {
  int done = 0;
  Ref<Tween> slide = Slide().OnDone({&node, [&done] { ++done; }});
  Ref<Tween> other = Tween::ScaleTo(node, 2, 1);
  Task<> task = slide->task();
  stage.Run(0.5);
  slide->Pause();
  float there = x();
  stage.Run(0.5);
  EXPECT_EQ(x(), there);
  slide->Resume();
  // Ends both tweens of the node at once. The task fails with Cancelled, while OnDone stays silent
  // because the end was never reached.
  Tween::StopAll(node);
  EXPECT_FALSE(slide);
  EXPECT_FALSE(other);
  EXPECT_TRUE(task.Failed());
  stage.Run(1);
  EXPECT_EQ(x(), there);
  EXPECT_EQ(done, 0);
  EXPECT_THROW(task.Result(), Cancelled);
}

TEST_F(TweenTest, EndsWithItsObject) {
  Node& other = stage.Add("Other");
  int steps = 0;
  Ref<Tween> change = Tween::Change(other, 0, 1, 5, [&](float) { ++steps; });
  stage.Run(0.2);
  DestroyNow(other);
  // About 12 frames have run by now; from here on the count must stand still.
  int before = steps;
  stage.Run(0.2);
  EXPECT_GT(before, 5);
  EXPECT_EQ(steps, before);
  EXPECT_FALSE(change);
}

TEST_F(TweenTest, InterfacesMoveWhileTheGameStandsStill) {
  Box& box = node.Add<Box>();
  Group& group = node.Add<Group>();
  group.SetAlpha(0);
  Clock::SetScale(0);
  float changed = 0;
  Tween::Change(node, 0, 1, 0.5f, [&](float value) { changed = value; });
  int done = 0;
  // The group is done when its longest part is: after 0.3 seconds the box has arrived, but the
  // fade needs 0.5. Real time keeps it going at clock scale 0, where the plain change above gets
  // nowhere.
  Tween::Together(node, {Tween::FadeTo(group, 1, 0.5f), Tween::MoveTo(box, {0, 24}, 0.25f)})
      .InRealTime()
      .OnDone({&node, [&] { ++done; }});
  stage.Run(0.3);
  EXPECT_EQ(box.anchoredPosition(), (Vector2{0, 24}));
  EXPECT_LT(group.alpha(), 1);
  EXPECT_EQ(done, 0);
  stage.Run(0.3);
  EXPECT_EQ(group.alpha(), 1);
  EXPECT_EQ(done, 1);
  EXPECT_EQ(changed, 0);
  // The scale belongs to the whole clock and would hold up later tests.
  Clock::SetScale(1);
}

TEST_F(TweenTest, SwingsComeBackToRest) {
  float most = 0, least = 0;
  Tween::PunchScale(node, {0.2f, 0.2f, 0.2f}, 0.5f, 6, 0.6f);
  Ref<Tween> breath =
      Tween::Change(node, 0, 1, 0.25f, [&](float value) { least = value; }).SetEase(Ease::InOutSine).Forever();
  // 35 frames are about 0.58 seconds, enough for the punch of 0.5 to end exactly at the size it
  // began with.
  for (int i = 0; i < 35; ++i) {
    stage.Frame();
    most = std::max(most, node.localScale().x);
  }
  EXPECT_GT(most, 1.1f);
  EXPECT_EQ(node.localScale(), One);
  stage.Run(3);
  EXPECT_TRUE(breath);  // for ever, back and forth
  EXPECT_TRUE(least >= 0 && least <= 1);
}

TEST(Easing, GoesFromStartToEnd) {
  // An ease added behind OutBack would not be reached by this loop.
  for (int ease = 0; ease <= static_cast<int>(Ease::OutBack); ++ease) {
    EXPECT_NEAR(Eased(static_cast<Ease>(ease), 0), 0, 1e-5f) << ease;
    EXPECT_NEAR(Eased(static_cast<Ease>(ease), 1), 1, 1e-5f) << ease;
  }
  EXPECT_GT(Eased(Ease::OutBack, 0.7f), 1);
  EXPECT_GT(Eased(Ease::OutCubic, 0.3f), Eased(Ease::InCubic, 0.3f));
}

}  // namespace
