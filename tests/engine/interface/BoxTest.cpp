/*
 * Checks how a Box gets its place and size from its anchors, and how Canvas, Quiet and Group
 * settle what is shown, in which order and how strongly. The fixture makes a canvas whose own box,
 * `outer`, is as large as the screen, and Child hangs further boxes below it. The expected corners
 * are pixels on a stage screen of 1920 by 1080. Changes must show at once, as no test here runs a
 * frame; only a new screen size is followed by Canvas::FitAll.
 */
#include <gtest/gtest.h>

#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/canvas/Visual.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

namespace {

// Counts how often the box on its node says that its size has changed.
struct Listener : Component, SizeHandler {
  int times = 0;
  void OnResized() override { ++times; }
};

// Has nothing of its own; it is there so that a canvas has something to draw.
struct Shape : Visual {};

struct BoxTest : testing::Test {
  Stage stage;
  Canvas& canvas = stage.Add("Canvas").Add<Canvas>();
  // A canvas brings its own Box, and this is it. The members depend on one another in this order,
  // so it has to stay.
  Box& outer = *canvas.node().Get<Box>();
  Box& Child(const char* name, Box& parent) { return parent.node().AddChild(name).Add<Box>(); }
};

TEST_F(BoxTest, HangsOnItsAnchors) {
  struct Case {
    Box::Shape shape;
    Vector2 lower, upper;  // corners on the screen
  };
  // A plain box is 100 by 100 around the middle: 960 - 50 = 910 and 540 - 50 = 490. With anchors
  // apart, sizeDelta is added to the stretch between them: 1920 - 20 = 1900 wide, from 10 to 1910.
  // In the last row the pivot lies a quarter along the width, at 480 + 10 = 490, and a quarter of
  // 1920 to its left is 10.
  const Case cases[] = {
      {{}, {910, 490}, {1010, 590}},
      {{.anchorMin = {0, 0}, .anchorMax = {1, 1}, .sizeDelta = {-20, -40}}, {10, 20}, {1910, 1060}},
      {{.anchorMin = {1, 1}, .anchorMax = {1, 1}, .pivot = {1, 1}, .position = {-8, -4}, .sizeDelta = {50, 30}},
       {1862, 1046},
       {1912, 1076}},
      {{.anchorMin = {0, 1}, .anchorMax = {1, 1}, .pivot = {0.25f, 0}, .position = {10, -100}, .sizeDelta = {0, 40}},
       {10, 980},
       {1930, 1020}},
  };
  Box& box = Child("Box", outer);
  for (const Case& each : cases) {
    box.SetShape(each.shape);
    auto corners = box.Corners();
    EXPECT_EQ(corners[0], (Vector3{each.lower.x, each.lower.y, 0}));
    EXPECT_EQ(corners[2], (Vector3{each.upper.x, each.upper.y, 0}));
    // Both are read before either is set. Each offset must move its own corner and leave the
    // opposite one where it is.
    Vector2 min = box.offsetMin(), max = box.offsetMax();
    box.SetOffsetMin(min + Vector2{3, 5}).SetOffsetMax(max + Vector2{7, 9});
    EXPECT_EQ(box.Corners()[0], (Vector3{each.lower.x + 3, each.lower.y + 5, 0}));
    EXPECT_EQ(box.Corners()[2], (Vector3{each.upper.x + 7, each.upper.y + 9, 0}));
  }
}

TEST_F(BoxTest, GrowsWithItsParentAndSaysSoOnlyWhenItDoes) {
  Box& panel = Child("Panel", outer);
  // Five are left free on each side, so a panel of 300 by 200 makes it 290 by 190. The corner
  // hangs on a single point: it moves with the panel but keeps its size, and so hears nothing.
  Box& full = Child("Full", panel).Fill(5);
  Box& corner = Child("Corner", panel).SetAnchors({1, 0});
  auto& fullTold = full.node().Add<Listener>();
  auto& cornerTold = corner.node().Add<Listener>();
  panel.SetSize({300, 200});
  EXPECT_EQ(full.size(), (Vector2{290, 190}));
  EXPECT_EQ(fullTold.times, 1);
  // The same size once more, and then a mere move: neither may be told as a resize.
  panel.SetSize({300, 200});
  panel.SetAnchoredPosition({40, 0});
  EXPECT_EQ(fullTold.times, 1);
  EXPECT_EQ(cornerTold.times, 0);
  // Counted from the panel's middle, the lower right corner is half of 300 to the right and half
  // of 200 down.
  EXPECT_EQ(corner.node().localPosition(), (Vector3{150, -100, 0}));
}

TEST_F(BoxTest, FollowsItsNodeAndKeepsThePoseItIsAskedToKeep) {
  Box& small = Child("Small", outer).SetSize({100, 100}).SetAnchors({0, 0});
  Box& box = Child("Box", outer).SetAnchors({0, 0}).SetAnchoredPosition({30, 40});
  box.node().SetPosition({200, 100, 0});
  EXPECT_EQ(box.anchoredPosition(), (Vector2{200, 100}));
  // The small box is centred on the screen's lower left corner, so its own lower left is at (-50,
  // -50). To stay at (200, 100) on the screen, the box needs (250, 150) from there.
  box.node().SetParent(&small.node(), Keep::World);
  EXPECT_EQ(box.node().position(), (Vector3{200, 100, 0}));
  EXPECT_EQ(box.anchoredPosition(), (Vector2{250, 150}));
  // Now the anchored position is kept instead, and the box moves on the screen from (200, 100) to
  // (250, 150).
  box.node().SetParent(&outer.node(), Keep::Local);
  EXPECT_EQ(box.anchoredPosition(), (Vector2{250, 150}));
  EXPECT_EQ(box.node().position(), (Vector3{250, 150, 0}));
}

TEST_F(BoxTest, CopiesFitTheirNewParentEvenWhileHidden) {
  Box& box = Child("Box", outer).Fill();
  Child("Inner", box).Fill(10);
  Box& small = Child("Small", outer).SetSize({60, 60});
  small.node().SetActive(false);
  // The copied box filled the whole screen. Below its new parent it has to be 60 by 60, and the
  // inner one 60 - 2 * 10 = 40, although that parent is switched off.
  Node& copy = box.node().Copy(&small.node());
  EXPECT_EQ(copy.Get<Box>()->size(), (Vector2{60, 60}));
  EXPECT_EQ(copy.Child("Inner")->Get<Box>()->size(), (Vector2{40, 40}));
}

TEST_F(BoxTest, CanvasesFitTheScreen) {
  struct Case {
    Canvas::Scaler scaler;
    Vector2 screen, units;
  };
  // Match compares the screen with 1920 by 1080: half of that gives a scale of 0.5 and so twice
  // the units. A match of 0 looks at the width only. At 0.5 the scales of 1 and 4 meet at their
  // geometric mean, 2, hence 960 by 2160. Expand takes the smaller scale, here 1 of 1 and 2.
  // Physical has 72 units to the inch, so 144 dots make a scale of 2.
  const Case cases[] = {
      {{}, {800, 600}, {800, 600}},
      {{.scaling = Canvas::Scaling::Match}, {960, 540}, {1920, 1080}},
      {{.scaling = Canvas::Scaling::Match, .match = 0}, {960, 1080}, {1920, 2160}},
      {{.scaling = Canvas::Scaling::Match, .match = 0.5f}, {1920, 4320}, {960, 2160}},
      {{.scaling = Canvas::Scaling::Expand}, {1920, 2160}, {1920, 2160}},
      {{.scaling = Canvas::Scaling::Physical}, {1440, 720}, {720, 360}},
  };
  for (const Case& each : cases) {
    canvas.SetScaler(each.scaler);
    Screen::Set(each.screen, 144);
    Canvas::FitAll();
    EXPECT_NEAR(outer.width(), each.units.x, 0.01f);
    EXPECT_NEAR(outer.height(), each.units.y, 0.01f);
    // The units change with the scale, but the upper right corner must still lie on that of the
    // screen.
    EXPECT_NEAR(outer.Corners()[2].x, each.screen.x, 0.01f);
  }
}

TEST_F(BoxTest, CanvasesAreCountedAndSorted) {
  // A canvas counts only once it has something to draw.
  EXPECT_EQ(Canvas::Count(), 0);
  Node& first = canvas.node().AddChild("First");
  auto& back = first.Add<Shape>();
  EXPECT_EQ(Canvas::Count(), 1);
  Canvas& nested = canvas.node().AddChild("Nested").Add<Canvas>();
  auto& inner = nested.node().AddChild("Inner").Add<Shape>();
  auto& front = canvas.node().AddChild("Last").Add<Shape>();
  EXPECT_EQ(Canvas::Count(), 2);
  // The nested canvas is a single part of the outer one; the shape inside it isn't listed here.
  ASSERT_EQ(canvas.Parts().size(), 3u);
  EXPECT_EQ(canvas.Parts()[0].visual, &back);
  EXPECT_EQ(canvas.Parts()[1].canvas, &nested);
  EXPECT_EQ(canvas.Parts()[2].visual, &front);
  // Parts follow the order of the nodes, so moving the first node to the end puts its shape last.
  first.SetIndex(2);
  EXPECT_EQ(canvas.Parts()[2].visual, &back);

  Canvas& low = stage.Add("Low").Add<Canvas>([](Canvas& made) { made.SetOrder(-5); });
  Canvas& later = stage.Add("Later").Add<Canvas>();
  // With an order of its own the nested canvas is no longer a part of the outer one, and is sorted
  // among the others instead.
  nested.SetOwnOrder(true);
  nested.SetOrder(1);
  EXPECT_EQ(canvas.Parts().size(), 2u);
  // Lowest order first: -5, then the two with 0 as they were made, then 1.
  std::vector<Canvas*> expected{&low, &canvas, &later, &nested}, sorted;
  for (Canvas* each : Canvas::Sorted()) sorted.push_back(each);
  EXPECT_EQ(sorted, expected);

  // Only the canvas goes, not its node. The shape below it falls to the next canvas up, and since
  // the other two are empty the count is back at 1.
  DestroyNow(nested);
  EXPECT_EQ(inner.canvas(), &canvas);
  EXPECT_EQ(Canvas::Count(), 1);
}

TEST_F(BoxTest, AQuietScreenShowsOnlyWhatLiesAbove) {
  const auto add = [&](const char* name, int order, Canvas::Kind kind = Canvas::Kind::Overlay) -> Canvas& {
    return stage.Add(name).Add<Canvas>([&](Canvas& made) {
      made.SetKind(kind);
      made.SetOrder(order);
    });
  };
  Canvas &film = add("Film", 100), &sign = add("Sign", 0, Canvas::Kind::World), &host = add("Host", 5);
  Quiet::Spare(host);
  const auto shown = [](const Canvas& one) { return std::ranges::count(Canvas::Sorted(), &one) == 1; };
  // Of two at once the stricter holds: below 100 nothing is shown, not even the canvas with 99
  // that is added meanwhile. The film at 100 stays, and so do the one in the world and the spared
  // one, whatever their order.
  std::optional<Quiet> first(100), second(50);
  EXPECT_FALSE(shown(canvas));
  EXPECT_FALSE(shown(add("Opened later", 99)));
  EXPECT_TRUE(shown(film) && shown(sign) && shown(host));
  // The limit drops to 50, which lets the canvas with 99 appear but not the one with 0.
  first.reset();
  EXPECT_FALSE(shown(canvas));
  EXPECT_TRUE(shown(*stage.Find("Opened later").Get<Canvas>()));
  Quiet moved = std::move(*second);
  // What is left in the optional has been moved from, so its end must not end the quiet, which
  // `moved` now holds.
  second.reset();
  EXPECT_TRUE(Quiet::Now());
  { Quiet ends = std::move(moved); }
  EXPECT_TRUE(shown(canvas));
}

TEST_F(BoxTest, GroupsAddUp) {
  Node& outside = canvas.node().AddChild("Outer");
  Node& inside = outside.AddChild("Inner");
  auto& group = outside.Add<Group>();
  group.SetAlpha(0.5f);
  group.SetInteractable(false);
  auto& inner = inside.Add<Group>();
  inner.SetAlpha(0.5f);
  // Alphas multiply, 0.5 * 0.5 = 0.25, and a parent that can't be used makes what is inside it
  // unusable too. Once the inner group ignores its parents, only its own 0.5 counts.
  EXPECT_EQ(Group::Of(inside).alpha, 0.25f);
  EXPECT_FALSE(Group::Of(inside).interactable);
  inner.SetIgnoresParents(true);
  EXPECT_EQ(Group::Of(inside).alpha, 0.5f);
  EXPECT_TRUE(Group::Of(inside).interactable);
}

}  // namespace
