/*
 * Runs the interface's animations on a single panel and checks where they are midway and where
 * they end. The tests let a little time pass, look at scale, alpha or position, and then
 * interrupt, repeat or finish the movement. What they guard is that a panel ends at its own place
 * and size whatever was started before.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "engine/scene/Clock.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

struct MotionTest : testing::Test {
  Stage stage{StartQuelt};
  Node& root = stage.Add("Screen");
  // Panel uses root, so box has to be declared after it.
  Box& box = Panel();
  Box& Panel() {
    root.Add<Canvas>();
    return QueltUIFactory::Rect(root, "Panel");
  }
};

TEST_F(MotionTest, RunsInRealTimeAndTheLastOneCounts) {
  // The game clock stands still from here on, and the motion must go on regardless.
  Clock::SetScale(0);
  QueltMotion::ScaleTo(&box.node(), 2, 0.4f);
  stage.Run(0.2);
  float half = box.node().localScale().x;
  EXPECT_GT(half, 1.2f);
  QueltMotion::ScaleTo(&box.node(), 1, 0.2f);
  stage.Run(0.1);
  EXPECT_LT(box.node().localScale().x, half);
  // Longer than the 0.2 s that the first motion had left, so it would show if that one were still
  // pulling towards 2.
  stage.Run(0.5);
  EXPECT_FLOAT_EQ(box.node().localScale().x, 1);
}

TEST_F(MotionTest, AListSettlesBeforeItsRowRises) {
  Node& list = box.node();
  box.SetSize({200, 400});
  QueltUIFactory::Column(list, 10);
  QueltUIFactory::Size(QueltUIFactory::Rect(list, "First").node(), -1, 50);
  Box& row = QueltUIFactory::Rect(list, "Second");
  QueltUIFactory::Size(row.node(), -1, 50);
  QueltMotion::Rise(&row, 24);
  stage.Run(0.05);
  EXPECT_LT(row.node().Get<Group>()->alpha(), 1);
  stage.Run(0.5);
  EXPECT_FLOAT_EQ(row.node().Get<Group>()->alpha(), 1);
  // The list's top is at 200, the first row and the gap take 50 + 10, and the row's middle is 25
  // lower: 115. A rise that began before the layout would end elsewhere.
  EXPECT_NEAR(row.node().localPosition().y, 200 - 60 - 25, 0.01f);
}

// Opened, shaken or shown again before it has come to rest, a panel must not wander off.
TEST_F(MotionTest, PanelsFindBackToTheirPlaceHoweverOftenTheyMove) {
  box.SetAnchoredPosition({5, 7});
  // The plus turns each lambda into a function pointer, so that both have one type and can stand
  // in a list.
  for (auto move :
       {+[](Box& panel) { QueltMotion::Rise(&panel, 24); }, +[](Box& panel) { QueltMotion::Nudge(&panel); }}) {
    for (int i = 0; i < 4; ++i) {
      move(box);
      stage.Run(0.06);
    }
    stage.Run(0.5);
    EXPECT_EQ(box.anchoredPosition(), (Vector2{5, 7}));
  }
  QueltMotion::Rise(&box, 24);
  stage.Run(0.06);
  box.SetAnchoredPosition({200, 7});  // somebody puts it elsewhere
  // The rise must take the new place as its goal, although the one before was still under way with
  // {5, 7}.
  QueltMotion::Rise(&box, 24);
  stage.Run(0.5);
  EXPECT_EQ(box.anchoredPosition(), (Vector2{200, 7}));
}

TEST_F(MotionTest, ReducedMotionShowsOnlyTheEnds) {
  QueltMotion::SetReduced(true);
  Group& group = box.node().Add<Group>();
  // Nothing is returned because nothing runs. No time passes in this test, so the ends must be
  // reached within the calls, switching off the faded node included.
  EXPECT_FALSE(QueltMotion::FadeIn(&group));
  EXPECT_EQ(group.alpha(), 1);
  EXPECT_FALSE(QueltMotion::Pop(&box.node()));
  QueltMotion::FadeOut(&group, true);
  EXPECT_FALSE(box.node().active());
}

TEST_F(MotionTest, PanelsSlideInFromTheirEdgeEachTime) {
  box.SetAnchoredPosition({5, 7});
  box.node().Add<QueltSlideIn>([](QueltSlideIn& slide) { slide.from = QueltSlideIn::Edge::Top; });
  // The panel starts 48 above its place, 7 + 48 = 55, and does so again each time it's switched
  // on.
  EXPECT_EQ(box.anchoredPosition(), (Vector2{5, 55}));
  stage.Run(0.3);
  EXPECT_EQ(box.anchoredPosition(), (Vector2{5, 7}));
  box.node().SetActive(false);
  box.node().SetActive(true);
  EXPECT_EQ(box.anchoredPosition(), (Vector2{5, 55}));
}

}  // namespace
