/*
 * Checks where layouts and fitters put boxes and how large they make them. A test builds a small
 * tree under one canvas, runs the layout through Layout::Update or a whole frame of the stage, and
 * compares Area, a child's place counted from its parent's upper left corner. Later changes of a
 * size, an order or a child must show after the next pass without building the tree again. Words
 * plays a text whose height depends on the width it has been given, so widths must be settled
 * before heights are asked for.
 */
#include <gtest/gtest.h>

#include "engine/interface/canvas/BelongsTo.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/canvas/WrapLayout.h"
#include "tests/support/engine/Stage.h"

namespace {

// As wide as its text in one line, and as high as its lines are when it is narrower.
struct Words : Component, Sizer {
  float length = 0;
  // Counts the calls of Wants, by which OnlyWhatChangedIsMeasured sees who was measured.
  int asked = 0;
  void SetLength(float value) {
    length = value;
    Layout::Mark(node());
  }
  void OnEnable() override {
    // Wants reads the Box without checking for it, so it has to be there before the first pass.
    node().Need<Box>();
    Layout::Mark(node());
  }
  Sizes Wants(int axis) override {
    ++asked;
    if (axis == 0) return {0, length, -1};
    // A length of 200 in a width of 80 gives ceil(2.5) = 3 lines, so 30. The width counts as at
    // least 1, which avoids dividing by zero before it is set, and an empty text still has one
    // line. -1 means that no value is given.
    return {-1, 10 * std::max(1.0f, std::ceil(length / std::max(node().Get<Box>()->width(), 1.0f))), -1};
  }
};

struct SizeListener : Component, SizeHandler {
  // One entry for each call, so a size told twice or in between would show up.
  std::vector<Vector2> told;
  void OnResized() override { told.push_back(node().Get<Box>()->size()); }
};

struct LayoutTest : testing::Test {
  Stage stage;
  Node& canvas = stage.Add("Canvas").Add<Canvas>().node();

  static Words& AddWords(Node& parent, float length) {
    return parent.AddChild("Words").Add<Words>([&](Words& words) { words.length = length; });
  }
  // From the upper left corner of the parent: x, y, width, height.
  static Rect Area(Node& node) {
    // Heights count upwards in the engine and downwards here, hence the subtraction from the
    // parent's top. With pivots in the middle, a child 20 high at y = 30 in a parent 100 high
    // gives 50 - 30 - 10 = 10. Node and parent both need a Box.
    const Box &box = *node.Get<Box>(), &outer = *node.parent()->Get<Box>();
    Vector3 at = node.localPosition();
    return {at.x + box.rect().x - outer.rect().x, outer.rect().top() - at.y - box.rect().top(), box.width(),
            box.height()};
  }
};

TEST_F(LayoutTest, RowsShareTheirRoom) {
  struct Item {
    float min, preferred, flexible;
  };
  struct Case {
    const char* name;
    float width;
    Align align;
    bool expand;
    std::vector<Item> items;
    std::vector<std::pair<float, float>> expected;  // from, width
  };
  // Of 200, padding and spacing leave 185. The preferred 30 and 50 leave 105 over, shared 3 to 1
  // as 78.75 and 26.25, or evenly as 52.5 each. Of 75, 60 are left, halfway between the least
  // sizes, 30 together, and the preferred, 90; so each item stands halfway too: 30 and 30. At 20
  // the items keep their least sizes and run out of the row.
  const Case cases[] = {
      {"preferred sizes stay", 200, Align::UpperLeft, false, {{0, 30, -1}, {0, 50, -1}}, {{5, 30}, {40, 50}}},
      {"and are aligned", 200, Align::MiddleRight, false, {{0, 30, -1}, {0, 50, -1}}, {{110, 30}, {145, 50}}},
      {"the flexible one takes the rest",
       200,
       Align::UpperLeft,
       false,
       {{0, 30, 1}, {0, 50, -1}},
       {{5, 135}, {145, 50}}},
      {"flexible ones share it",
       200,
       Align::UpperLeft,
       false,
       {{0, 30, 3}, {0, 50, 1}},
       {{5, 108.75f}, {118.75f, 76.25f}}},
      {"expanded ones share it evenly",
       200,
       Align::UpperLeft,
       true,
       {{0, 30, -1}, {0, 50, -1}},
       {{5, 82.5f}, {92.5f, 102.5f}}},
      {"too little room shrinks to the least",
       75,
       Align::UpperLeft,
       false,
       {{20, 40, 1}, {10, 50, -1}},
       {{5, 30}, {40, 30}}},
      {"and no further", 20, Align::UpperLeft, false, {{20, 40, 1}, {10, 50, -1}}, {{5, 20}, {30, 10}}},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.name);
    Node& row = canvas.AddChild("Row");
    row.Add<Box>().SetSize({each.width, 40});
    row.Add<RowLayout>().SetSpacing(5).SetPadding({5, 5, 0, 0}).SetAlign(each.align).SetExpand(each.expand, false);
    for (const Item& item : each.items) {
      row.AddChild("Item")
          .Add<LayoutSize>()
          .SetMinWidth(item.min)
          .SetPreferredWidth(item.preferred)
          .SetFlexibleWidth(item.flexible);
    }
    Layout::Update();
    for (size_t i = 0; i < each.expected.size(); ++i) {
      Rect area = Area(*row.children()[i]);
      EXPECT_NEAR(area.x, each.expected[i].first, 0.001f) << i;
      EXPECT_NEAR(area.width, each.expected[i].second, 0.001f) << i;
    }
  }
}

TEST_F(LayoutTest, WhatHugsItsContentStandsWhereItsColumnBegins) {
  Node& column = canvas.AddChild("Column");
  column.Add<Box>().SetSize({300, 100});
  auto& layout = column.Add<ColumnLayout>();
  layout.SetAlign(Align::UpperLeft).SetControl(true, true).SetExpand(true, false);
  Words& button = AddWords(column, 80);
  // Keeps the button at its own 80 although the column expands its children to 300. Centred, it
  // begins at (300 - 80) / 2 = 110.
  button.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred);
  Words& wide = AddWords(column, 80);
  stage.Frame();
  EXPECT_EQ(Area(button), (Rect{0, 0, 80, 10}));
  EXPECT_EQ(Area(wide).width, 300);
  layout.SetAlign(Align::UpperCenter);
  stage.Frame();
  EXPECT_EQ(Area(button).x, 110);
}

TEST_F(LayoutTest, HeightsFollowFromWidths) {
  Node& panel = canvas.AddChild("Panel");
  panel.Add<Box>().SetSize({100, 500});
  panel.Add<ColumnLayout>().SetSpacing(4).SetPadding({10, 10, 3, 3});
  panel.Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  auto& listener = panel.Add<SizeListener>();
  Node& row = panel.AddChild("Row");
  row.Add<RowLayout>();
  Words& words = AddWords(row, 200);
  Words& last = AddWords(panel, 20);
  // The padding leaves 80 of the panel's 100, so 200 of text takes three lines, 30 high. The last
  // one begins at 3 + 30 + 4 = 37, and the panel becomes 37 + 10 + 3 = 50 high.
  stage.Frame();
  EXPECT_EQ(Area(words), (Rect{0, 0, 80, 30}));
  EXPECT_EQ(Area(last), (Rect{10, 37, 20, 10}));
  EXPECT_EQ(panel.Get<Box>()->size(), (Vector2{100, 50}));

  words.SetLength(80);
  stage.Frame();
  EXPECT_EQ(Area(last).y, 17);
  // An inactive row takes neither room nor spacing: 3 + 10 + 3 = 16 is left for the panel.
  row.SetActive(false);
  stage.Frame();
  EXPECT_EQ(Area(last).y, 3);
  row.SetActive(true);
  last.node().SetIndex(0);
  stage.Frame();
  EXPECT_EQ(Area(last).y, 3);
  EXPECT_EQ(Area(row).y, 17);
  // One entry for each of the four frames, with the final size: the 500 set at first and steps on
  // the way are not told.
  EXPECT_EQ(listener.told, (std::vector<Vector2>{{100, 50}, {100, 30}, {100, 16}, {100, 30}}));
}

TEST_F(LayoutTest, OnlyWhatChangedIsMeasured) {
  Node& list = canvas.AddChild("List");
  list.Add<Box>().SetSize({300, 1000});
  list.Add<ColumnLayout>();
  std::vector<Words*> all;
  for (int i = 0; i < 20; ++i) {
    Node& row = list.AddChild("Row");
    row.Add<RowLayout>();
    all.push_back(&AddWords(row, 40));
    all.push_back(&AddWords(row, 50));
  }
  Layout::Update();
  // The first pass has measured everything; counting starts here. The next pass has nothing to do,
  // and after one change just that text may be asked, not even its neighbour in the same row.
  for (Words* words : all) words->asked = 0;
  Layout::Update();
  all[7]->SetLength(60);
  Layout::Update();
  int asked = 0;
  for (Words* words : all) asked += words->asked;
  EXPECT_GT(all[7]->asked, 0);
  EXPECT_EQ(asked, all[7]->asked);
}

TEST_F(LayoutTest, TheHighestPriorityThatGivesAValueWins) {
  Node& node = canvas.AddChild("Node");
  Box& box = node.Add<Box>();
  node.Add<Words>().SetLength(70);
  auto& size = node.Add<LayoutSize>().SetMinWidth(20);
  // The least size comes from LayoutSize and the preferred one from Words; a flexible size that
  // nobody gives comes out as 0.
  EXPECT_EQ(Layout::Wants(box, 0), (Sizes{20, 70, 0}));
  size.SetPreferredWidth(30);
  EXPECT_EQ(Layout::Wants(box, 0).preferred, 30);
  auto& second = node.Add<LayoutSize>().SetPriority(2).SetPreferredWidth(10);
  // The second one outranks the first with its 10, but the least size of 20 still holds.
  EXPECT_EQ(Layout::Wants(box, 0).preferred, 20);  // never less than the least
  second.SetPriority(1);
  EXPECT_EQ(Layout::Wants(box, 0).preferred, 30);
  second.SetPriority(-1);
  size.SetPreferredWidth(-1);
  // The first gives no value any more, and at -1 the second ranks below Words, so its 10 loses to
  // the 70.
  EXPECT_EQ(Layout::Wants(box, 0).preferred, 70);
}

TEST_F(LayoutTest, ItemsThatKeepTheirSizeArePlacedByIt) {
  Node& row = canvas.AddChild("Row");
  row.Add<Box>().SetSize({200, 100});
  row.Add<RowLayout>().SetControl(false, false).SetAlign(Align::MiddleCenter);
  Box& first = row.AddChild("First").Add<Box>().SetSize({40, 20});
  Box& second = row.AddChild("Second").Add<Box>().SetSize({60, 50});
  Box& free = row.AddChild("Free").Add<Box>().SetAnchoredPosition({7, 7});
  free.node().Add<LayoutSize>().SetIgnored(true);
  stage.Frame();
  // 40 and 60 together are centred in 200, so they begin at 50; the ignored one takes no room and
  // stays at {7, 7}. With 80 and 60 the start moves to 30 and the second to 110.
  EXPECT_EQ(Area(first), (Rect{50, 40, 40, 20}));
  EXPECT_EQ(Area(second), (Rect{90, 25, 60, 50}));
  EXPECT_EQ(free.anchoredPosition(), (Vector2{7, 7}));
  first.SetSize({80, 20});
  stage.Frame();
  EXPECT_EQ(Area(second).x, 110);
}

TEST_F(LayoutTest, GridsWrap) {
  Node& grid = canvas.AddChild("Grid");
  grid.Add<Box>().SetSize({110, 10});
  grid.Add<GridLayout>().SetCell({30, 20}).SetSpacing({10, 5}).SetPadding({0, 0, 2, 0});
  grid.Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  for (int i = 0; i < 5; ++i) grid.AddChild("Cell").Add<Box>();
  // Three cells and two gaps are 3 * 30 + 2 * 10 = 110 and just fit. The fifth is second in the
  // second line: 40 across and 2 + 20 + 5 = 27 down.
  stage.Frame();
  EXPECT_EQ(Area(*grid.children()[2]), (Rect{80, 2, 30, 20}));
  EXPECT_EQ(Area(*grid.children()[4]), (Rect{40, 27, 30, 20}));
  EXPECT_EQ(grid.Get<Box>()->height(), 47);
  // The first argument is the axis, 0 for the width. At 70 two cells fit, which makes three lines
  // and a height of 2 + 3 * 20 + 2 * 5 = 72.
  grid.Get<Box>()->SetSize(0, 70);
  stage.Frame();
  EXPECT_EQ(Area(*grid.children()[4]), (Rect{0, 52, 30, 20}));
  EXPECT_EQ(grid.Get<Box>()->height(), 72);

  DestroyNow(*grid.children()[4]);
  // Four cells make two lines at both widths, 3 and 1 or 2 and 2, so the height stays the same.
  // The third cell must move all the same.
  for (float width : {110.0f, 70.0f}) {
    grid.Get<Box>()->SetSize(0, width);
    stage.Frame();
  }
  EXPECT_EQ(Area(*grid.children()[2]), (Rect{0, 27, 30, 20})) << "there are two lines as before, but it changes over";
}

TEST_F(LayoutTest, RowsOfAGridAreAsHighAsTheirHighest) {
  Node& grid = canvas.AddChild("Grid");
  grid.Add<Box>().SetSize({70, 10});
  grid.Add<GridLayout>().SetCell({30, 0}).SetSpacing({10, 5}).SetPadding({0, 0, 2, 3});
  grid.Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  for (float height : {10.0f, 40.0f, 20.0f}) grid.AddChild("Cell").Add<LayoutSize>().SetPreferredHeight(height);
  const auto& cells = grid.children();
  stage.Frame();
  // The first cell wants 10 but gets the 40 of its neighbour, so the next line begins at 2 + 40 +
  // 5 = 47. A cell height of 0 leaves the height to the contents.
  EXPECT_EQ(Area(*cells[0]), (Rect{0, 2, 30, 40}));
  EXPECT_EQ(Area(*cells[2]), (Rect{0, 47, 30, 20}));
  EXPECT_EQ(grid.Get<Box>()->height(), 70);
  cells[1]->Get<LayoutSize>()->SetPreferredHeight(15);
  stage.Frame();
  EXPECT_EQ(Area(*cells[2]), (Rect{0, 22, 30, 20}));
  grid.Get<Box>()->SetSize(0, 30);  // each has a row of its own
  stage.Frame();
  EXPECT_EQ(Area(*cells[2]), (Rect{0, 37, 30, 20}));
  EXPECT_EQ(grid.Get<Box>()->height(), 60);
}

TEST_F(LayoutTest, LinesAreFewAndEven) {
  struct Case {
    float width;
    std::vector<float> parts;
    std::vector<size_t> begin;  // the first part of each line
  };
  // Padding takes 10 of the width and each gap 10 more. At 170 three parts would fit, 150 of 160,
  // and leave the 20 alone, so the lines are two and two. At 130 three parts of 30 fit in a line;
  // seven need three lines, split 3, 2, 2 rather than 3, 3, 1.
  const Case cases[] = {{110, {40, 50}, {0}},  // they just fit
                        {110, {40, 50, 30, 20}, {0, 2}},
                        {170, {40, 50, 40, 20}, {0, 2}},  // the last one isn't alone
                        {130, {30, 30, 30, 30, 30, 30, 30}, {0, 3, 5}},
                        {50, {20, 90, 20}, {0, 1, 2}}};  // one is wider than the line
  for (const Case& given : cases) {
    Node& lines = canvas.AddChild("Lines");
    lines.Add<Box>().SetSize({given.width, 10});
    auto& wrap = lines.Add<WrapLayout>();
    wrap.SetSpacing({10, 5}).SetPadding({5, 5, 2, 2});
    lines.Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
    for (const float width : given.parts)
      lines.AddChild("Part").Add<LayoutSize>().SetPreferredWidth(width).SetPreferredHeight(20);
    stage.Frame();
    std::vector<size_t> begin;
    for (size_t i = 0; i < given.parts.size(); ++i) {
      // 5 is the left padding, so a part standing there begins a line.
      if (Area(*lines.children()[i]).x == 5) begin.push_back(i);
    }
    EXPECT_EQ(begin, given.begin) << given.parts.size() << " in " << given.width;
    // Lines of 20 with gaps of 5 and padding of 4: 20n + 5(n - 1) + 4 = 25n - 1.
    EXPECT_EQ(lines.Get<Box>()->height(), 25 * static_cast<float>(begin.size()) - 1);

    wrap.SetFills(true);
    stage.Frame();
    for (size_t i = 1; i <= given.parts.size(); ++i) {
      // Part i - 1 ends a line if part i begins one or there is none left. Filled lines end at the
      // right padding, even the one whose part wanted 90 in a box of 50. The line starts are those
      // found before filling.
      const bool last = i == given.parts.size() || std::ranges::find(begin, i) != begin.end();
      const Rect area = Area(*lines.children()[i - 1]);
      if (last) EXPECT_NEAR(area.right(), given.width - 5, 0.01f) << i;
    }
  }
}

TEST_F(LayoutTest, WhatComesToAnotherLineLiesOnNothing) {
  Node& lines = canvas.AddChild("Lines");
  lines.Add<Box>().SetSize({100, 100});
  lines.Add<WrapLayout>().SetSpacing({10, 5});
  lines.Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  for (const float width : {40, 50, 30})
    lines.AddChild("Part").Add<LayoutSize>().SetPreferredWidth(width).SetPreferredHeight(20);
  const auto at = [&](size_t part) { return Area(*lines.children()[part]); };
  stage.Frame();
  EXPECT_EQ(at(1), (Rect{0, 25, 50, 20}));
  lines.children()[0]->Get<LayoutSize>()->SetPreferredWidth(20);
  stage.Frame();
  EXPECT_EQ(at(1), (Rect{30, 0, 50, 20}));
  EXPECT_EQ(at(2), (Rect{0, 25, 30, 20}));
  lines.children()[1]->Get<LayoutSize>()->SetPreferredWidth(80);
  stage.Frame();
  // 20 and 80 no longer fit together, nor do 80 and 30, so there are three lines: 3 * 20 + 2 * 5 =
  // 70.
  EXPECT_EQ(lines.Get<Box>()->height(), 70) << "three lines have the room of three";
}

TEST_F(LayoutTest, LinesWithinLinesBreakBeforeTheyWidenTheirCard) {
  Node& card = canvas.AddChild("Card");
  card.Add<Box>().SetSize({100, 100});
  card.Add<ColumnLayout>().SetControl(true, true).SetExpand(true, false);
  Node& lines = card.AddChild("Lines");
  lines.Add<Box>();
  lines.Add<WrapLayout>();
  Node& within = lines.AddChild("Within");
  within.Add<Box>();
  within.Add<WrapLayout>();
  for (int i = 0; i < 3; ++i) within.AddChild("Part").Add<LayoutSize>().SetPreferredWidth(45).SetPreferredHeight(20);
  stage.Frame();
  // Unbroken, the parts would want 135. Within the card's 100 two of them fit, so there are two
  // lines of 20, and the inner box stays at 100.
  EXPECT_EQ(Area(lines), (Rect{0, 0, 100, 40}));
  EXPECT_EQ(Area(within).width, 100);
}

TEST_F(LayoutTest, PicturesFitOrCoverTheirParent) {
  Node& frame = canvas.AddChild("Frame");
  frame.Add<Box>().SetSize({200, 100});
  Node& picture = frame.AddChild("Picture");
  auto& fitter = picture.Add<AspectFitter>().SetAspect(1);
  fitter.SetMode(AspectFitter::Inside);
  Layout::Update();
  // A square inside 200 by 100 is 100 wide with 50 free on either side. Covering, it is 200 and
  // sticks out by 50 above and below. Once the frame is 100 by 300, it is 300 and sticks out by
  // 100 left and right.
  EXPECT_EQ(Area(picture), (Rect{50, 0, 100, 100}));
  fitter.SetMode(AspectFitter::Cover);
  Layout::Update();
  EXPECT_EQ(Area(picture), (Rect{0, -50, 200, 200}));
  frame.Get<Box>()->SetSize({100, 300});
  Layout::Update();
  EXPECT_EQ(Area(picture), (Rect{-100, 0, 300, 300}));
}

// One that is never content: the frame goes on, and so does the layout in the next one.
struct Restless : Component, SizeHandler {
  int times = 0;
  void OnResized() override {
    ++times;
    Box& box = *node().Get<Box>();
    // Changes the height the fitter has just set, so marking the node again gives the layout new
    // work every time.
    box.SetSize(1, box.height() + 1);
    Layout::Mark(node());
  }
};

TEST_F(LayoutTest, RestlessOnesDoNotStopTheFrame) {
  Node& node = canvas.AddChild("Node");
  node.Add<Box>().SetSize({100, 10});
  node.Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  node.Add<LayoutSize>().SetPreferredHeight(30);
  auto& restless = node.Add<Restless>();
  stage.Frame();
  int after = restless.times;
  EXPECT_GT(after, 0);
  // The passes within a frame have to be limited, or this frame would not end. The next frame must
  // take up the work again instead of giving the node up.
  EXPECT_LT(after, 1000);
  stage.Frame();
  EXPECT_GT(restless.times, after);
}

// A row of small buttons with a fixed height, and something below it.
TEST_F(LayoutTest, UnderFingersButtonsKeepApartAndTheirRowGrows) {
  // Does nothing when clicked; having a click handler is what makes a node count as a button here.
  struct Pressed : Component, ClickHandler {
    void OnPointerClick(PointerEvent&) override {}
  };
  Node& column = canvas.AddChild("Column");
  column.Need<Box>().SetSize({400, 400});
  column.Add<ColumnLayout>();
  Node& row = column.AddChild("Row");
  row.Add<RowLayout>().SetSpacing(8);
  // Keeps the row at 30 at first, so that the larger buttons have to make it outgrow its fixed
  // height.
  row.Add<LayoutSize>().SetMinHeight(30).SetPreferredHeight(30);
  Node *first = &row.AddChild("First"), *second = &row.AddChild("Second"), *below = &column.AddChild("Below");
  for (Node* button : {first, second}) {
    button->Add<LayoutSize>().SetPreferredWidth(20).SetPreferredHeight(20);
    button->Add<Pressed>();
  }
  Node &field = row.AddChild("Field"), &box = field.AddChild("Box");
  field.Add<ColumnLayout>().SetSpacing(6);
  field.AddChild("Name").Add<LayoutSize>().SetPreferredHeight(0);
  box.Add<LayoutSize>().SetPreferredWidth(20).SetPreferredHeight(20);
  box.Add<Pressed>();
  below->Add<LayoutSize>().SetPreferredWidth(20).SetPreferredHeight(20);
  stage.Frame();
  EXPECT_EQ(Area(*second).x, 28);
  EXPECT_EQ(Area(*below).y, 30);

  // Before this, the second button began at 20 + 8 = 28. Now the buttons begin 60 apart, whatever
  // the spacing says.
  canvas.Get<Canvas>()->SetFinger(60);
  stage.Frame();
  EXPECT_EQ(Area(*second).x - Area(*first).x, 60);
  EXPECT_GE(Area(*first).height, 50);
  EXPECT_EQ(Area(box).height, Area(*first).height) << "below its name, nothing else is pressed";
  EXPECT_GE(Area(*below).y, Area(*first).height) << "the row has grown with them";
  EXPECT_EQ(Area(*below).height, 20) << "nobody presses it";

  // With true, height and step are both exactly the number given.
  canvas.Get<Canvas>()->SetFinger(50, true);
  stage.Frame();
  EXPECT_EQ(Area(*first).height, 50);
  EXPECT_EQ(Area(*second).x - Area(*first).x, 50);

  // The old 28 comes back, so the room for fingers must not have been written into the sizes and
  // spacing set above.
  canvas.Get<Canvas>()->SetFinger(0);
  stage.Frame();
  EXPECT_EQ(Area(*second).x, 28);
}

// Forms keep one beat, whatever their columns are set to.
TEST_F(LayoutTest, WhatBelongsTogetherStandsNearer) {
  constexpr float Spacing = 10, High = 20;
  Node& column = canvas.AddChild("Column");
  column.Add<ColumnLayout>().SetSpacing(Spacing);
  column.Get<Box>()->SetSize({100, 400});
  // The return type is spelled out, because without it the lambda would return a Node by value
  // instead of the one in the tree.
  const auto add = [&](Node& parent, std::optional<BelongsTo::Side> side) -> Node& {
    Node& item = parent.AddChild("Item");
    item.Add<LayoutSize>().SetPreferredHeight(High);
    if (side) item.Add<BelongsTo>().side = *side;
    return item;
  };
  Node &plain = add(column, {}), &row = add(column, BelongsTo::Itself), &hint = add(column, BelongsTo::Above);
  Node& empty = column.AddChild("Empty");
  empty.Add<ColumnLayout>();
  Node &next = add(column, BelongsTo::Itself), &group = column.AddChild("Group");
  group.Add<ColumnLayout>();
  add(group, BelongsTo::Part);
  Node &last = add(column, {}), &end = add(column, {});
  stage.Frame();
  // From the lower edge of one to the upper edge of the other, so their own heights don't count.
  const auto gap = [](Node& upper, Node& lower) { return Area(lower).y - Area(upper).y - Area(upper).height; };
  EXPECT_EQ(gap(plain, row), BelongsTo::Rows);
  EXPECT_EQ(gap(row, hint), BelongsTo::Near);
  EXPECT_EQ(gap(hint, next), BelongsTo::Words) << "what is empty takes no room";
  // The group has no BelongsTo of its own; the side of its first child decides the gap above it.
  EXPECT_EQ(gap(next, group), BelongsTo::Parts) << "it begins with a heading";
  EXPECT_EQ(gap(last, end), Spacing);

  add(empty, {});
  stage.Frame();
  // The filled column brings its own height of 20 and a second gap: Words from the hint to it, and
  // Rows from it to the next row.
  EXPECT_EQ(gap(hint, next), BelongsTo::Words + High + BelongsTo::Rows) << "now it is there";
}

}  // namespace
