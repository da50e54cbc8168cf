/*
 * Drives small interface widgets on a simulated stage. A test builds nodes through the factory,
 * lets time or single frames pass, and then reads what the widgets did to activity, sizes, texts
 * or scroll positions. Most tests share a fixture whose root carries a canvas and a pointer
 * tester, so that clicks travel the same way as a user's. The running times are part of the
 * checks: many lie just before and just after a widget's own delay, so a changed delay or a
 * reordered step can turn a result around.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltContextMenu.h"
#include "app/interface/widgets/QueltFlatFace.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "app/interface/widgets/QueltPasswordReveal.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/interface/widgets/lists/QueltScroll.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Messages.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// Stands for the component that a widget calls by a method name. It appends instead of assigning,
// so two calls would read "ClosedClosed" and fail a comparison with "Closed".
struct MessageOwner : Component, CallableByName {
  std::string told;
  bool OnMessage(std::string_view name) override {
    told += name;
    return true;
  }
};

struct SmallWidgets : testing::Test {
  // The stage has to be declared before the root, since members are initialised in this order and
  // the root is made from the stage.
  Stage stage{StartQuelt};
  Node& root = stage.Add("Screen");
  SmallWidgets() {
    root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
    root.Add<PointerTester>();
  }
  Box& Place(std::string name, Vector2 size, Vector2 at = {}) {
    return Factory::Rect(root, std::move(name)).SetSize(size).SetAnchoredPosition(at);
  }
};

TEST_F(SmallWidgets, AWaitingPanelIsCoveredAndGivenBack) {
  Node& panel = Place("Panel", {600, 400}).node();
  Node& question = Place("Question", {10, 10}).node();
  // While the question is inactive nothing explains the locked panel, so the cover is due. Once
  // the question is active, the user has something to answer and the cover must go.
  question.SetActive(false);
  Group& group = panel.Add<Group>();
  auto& busy = panel.Add<QueltBusyOverlay>();
  busy.asking = {Ref<Node>(question)};
  busy.giveUpAfter = 2;
  auto covered = [&] { return panel.Child("Busy") && panel.Child("Busy")->active(); };
  group.SetInteractable(false);
  stage.Run(0.2);
  EXPECT_FALSE(covered());  // a short wait goes by unseen
  // Together 0.3 s have passed since the group was locked, which is enough for the cover; 0.2 s
  // were not.
  stage.Run(0.1);
  EXPECT_TRUE(covered());
  question.SetActive(true);
  stage.Run(0.1);
  EXPECT_FALSE(covered());
  question.SetActive(false);
  // The time until giving up starts again when the question is gone. Had it run on from the first
  // wait of 0.3 s, 1.9 s more would already exceed the 2 s, and the panel would be uncovered here.
  stage.Run(1.9);
  EXPECT_TRUE(covered());
  stage.Run(0.2);
  EXPECT_FALSE(covered());
  // Nobody in the test unlocks the group. The overlay itself gives it back after giving up, at 2.1
  // s against a limit of 2.
  EXPECT_TRUE(group.interactable());
}

TEST_F(SmallWidgets, ALineStandsInTheMiddleOfWhatOneSeesAndNotBeforeAFilledButton) {
  Box& row = Place("Row", {900, 50});
  Factory::Row(row, 8);
  const QueltButton& back = Factory::Button(row, "Back", "common.back", ButtonVariant::Ghost);
  Box& line = Factory::Divider(row, "Line", true).box();
  const Label& title = Factory::Text(row, "Title", TextRole::Subheading, "", "Colours");
  Box& last = Factory::Divider(row, "Last", true).box();
  Factory::Button(row, "Done", "common.done", ButtonVariant::Primary);
  stage.Run(0.5);
  // Corner 0 holds the left and lower edge, corner 2 the right and upper one. The words of the
  // ghost button are measured, not its box, because its padding is not seen.
  const float at = line.Corners()[0].x, words = back.label->box().Corners()[2].x;
  // The line may move into the padding of the button, but by less than the 8 of the row's spacing.
  EXPECT_GT(at, back.node().Get<Box>()->Corners()[2].x - 8);
  // The gap from the words to the line equals the gap from the line to the title, within 1.
  EXPECT_NEAR(at - words, title.box().Corners()[0].x - line.Corners()[2].x, 1);
  EXPECT_FALSE(line.offstage());
  // A filled button has a visible edge of its own, so the line before it steps off the stage while
  // the one after the ghost button stays.
  EXPECT_TRUE(last.offstage());
}

TEST_F(SmallWidgets, ListsSayHowManyAndThatTheyAreEmpty) {
  Node& list = Place("List", {300, 300}).node();
  Node& message = Place("Nothing", {300, 30}).node();
  Node& idle = Place("Idle", {300, 30}).node();
  Label& count = Factory::Text(root, "Count", TextRole::Body);
  auto& state = root.Add<QueltEmptyState>([&](QueltEmptyState& made) {
    made.content = list;
    made.message = message;
  });
  count.node().Add<QueltCountLabel>([&](QueltCountLabel& made) { made.content = list; });
  idle.Add<QueltEmptyWhenIdle>([&](QueltEmptyWhenIdle& made) { made.list = list; });
  // The grace is 1.2 s: after 1 s the message still holds back, after 1.3 s it is there. The idle
  // node has no such grace and shows at once.
  stage.Run(1);
  EXPECT_FALSE(message.active()) << "the first items may still come";
  EXPECT_TRUE(idle.active());
  stage.Run(0.3);
  EXPECT_TRUE(message.active());
  // An empty list gets no figure at all, rather than a zero beside the message.
  EXPECT_EQ(count.text(), "");
  Node& item = Factory::Rect(list, "Item").node();
  stage.Run(0.3);
  EXPECT_FALSE(message.active());
  EXPECT_FALSE(idle.active());
  EXPECT_EQ(count.text(), "1 entry");
  Destroy(item);
  // Far less than the grace passes here. A list that has already had an item is known to be
  // filled, so its message need not wait again.
  stage.Run(0.05);
  EXPECT_TRUE(message.active()) << "nothing more is to be waited for";
  EXPECT_TRUE(idle.active());
  // The quick return of the message must not come from a changed setting, so the grace has to be
  // what it was.
  EXPECT_EQ(state.grace, 1.2f);
}

TEST_F(SmallWidgets, ASheetClosesByAPressBesideIt) {
  Node& sheet = Place("Sheet", {400, 400}).node();
  // Its left edge lies 550 from the middle and its right edge 450, well outside the sheet, which
  // reaches 200 to each side. A press on it would therefore close the sheet if it were no friend.
  Box& friendly = Place("Friend", {100, 100}, {-500, 0});
  sheet.SetActive(false);
  auto& owner = root.Add<MessageOwner>();
  sheet.Add<QueltSheetDismiss>([&](QueltSheetDismiss& made) {
    made.friends = {Ref<Box>(friendly)};
    made.owner = Ref<Component>(owner);
    made.method = "Closed";
  });
  Node& mirror = Place("Mirror", {10, 10}).node();
  Node& instead = Factory::Rect(mirror, "Instead").node();
  // The mirror shows its child "Instead" while the sheet is inactive, which gives a second way to
  // see whether the sheet is open.
  mirror.Add<QueltMirrorActive>([&](QueltMirrorActive& made) { made.target = sheet; });
  Vector2 middle = stage.Reach(Factory::Panel(root, "Middle", ColorRole::Surface, 0).node());
  // The mouse goes down beside the sheet before the sheet exists on screen. Neither holding nor
  // releasing that press may count as a press beside it.
  stage.MoveMouse(middle + Vector2{300, 0});
  stage.HoldMouse(true);
  sheet.SetActive(true);  // by this very press
  stage.Run(0.2);
  EXPECT_FALSE(instead.active());
  stage.HoldMouse(false);
  stage.Run(0.1);
  stage.ClickAt(middle);
  // Anchored positions are in canvas units and the mouse is in pixels, hence the factor of the
  // canvas scale.
  stage.ClickAt(middle + friendly.anchoredPosition() * root.Get<Canvas>()->Scale());
  EXPECT_TRUE(sheet.active());
  DropDown& list = Factory::Dropdown(sheet, "Choice");  // what it opens reaches beyond the sheet
  // At 170 below the middle of a sheet that ends at 200, the opened choices reach past its lower
  // edge. Picking the third one is a press outside the sheet's box that still belongs to it.
  list.node().Get<Box>()->SetSize({200, 44}).SetAnchoredPosition({0, -170});
  list.SetOptions({"One", "Two", "Three"});
  stage.Click("Choice");
  stage.Run(0.1);
  stage.Click(stage.Find("Item 2: Three"));
  EXPECT_EQ(list.value(), 2);
  std::string chosen;
  // The menu opens at the very spot that is clicked at the end. It is the open menu that spares
  // the sheet here, not the place.
  QueltContextMenu::Open(middle + Vector2{300, 0},
                         {QueltContextMenu::Item::Literal("Rename", "", {&owner, [&] { chosen = "Rename"; }})});
  stage.Run(0.1);
  stage.Click(stage.Find("Card0").Below<QueltMenuRow>()->node());
  EXPECT_EQ(chosen, "Rename");
  EXPECT_TRUE(sheet.active());
  stage.ClickAt(middle + Vector2{300, 0});
  stage.Run(0.1);
  EXPECT_FALSE(sheet.active());
  EXPECT_TRUE(instead.active());
  EXPECT_EQ(owner.told, "Closed");
}

TEST_F(SmallWidgets, AValueCanBeTypedForASlider) {
  Slider& bar = Factory::Slider(root, "Bar", 0.45f);
  Label& figure = Factory::Text(root, "Figure", TextRole::Body, "", "45 %");
  figure.box().SetSize({80, 30}).SetAnchoredPosition({0, 100});
  QueltSliderTyping::Attach(&bar, &figure);
  stage.Run(0.1);
  stage.Click("Figure");
  stage.Run(0.1);
  auto& field = *figure.node().Below<TextField>();
  // The field takes over the bare number, without the space and the percent sign of the figure.
  // What is typed counts in hundredths, so 60 becomes 0.6 on the slider.
  EXPECT_EQ(field.text(), "45");
  field.SetText("60");
  stage.Press(Key::Enter);
  stage.Run(0.1);
  EXPECT_NEAR(bar.value(), 0.6f, 1e-4f);
  EXPECT_FALSE(figure.node().Child("Type"));
  // The figure has to be fully visible again after the field in front of it is gone.
  EXPECT_EQ(figure.color().a, 1);
  EXPECT_EQ(EventSystem::Selected(), &figure.node());  // the keys go on from there
  stage.Click("Figure");
  stage.Run(0.1);
  figure.node().Below<TextField>()->SetText("10");
  // Escape drops what was typed: the slider stays at 0.6 and does not go to 0.1.
  stage.Press(Key::Escape);
  stage.Run(0.1);
  EXPECT_NEAR(bar.value(), 0.6f, 1e-4f);
  EXPECT_FALSE(figure.node().Child("Type"));
}

TEST_F(SmallWidgets, SizesFollowTheirContent) {
  // A width of 400 gives 225, which is 16 to 9. A width of 150 would give only about 84, so the
  // least height of 120 holds instead. The box starts 10 high to show that the height comes from
  // the widget.
  for (auto [width, height] : {std::pair{400.0f, 225.0f}, {150.0f, 120.0f}}) {
    Node& box = Place("Aspect", {width, 10}).node();
    auto& size = Factory::Size(box);
    box.Add<QueltAspectBox>();
    stage.Run(0.05);
    EXPECT_EQ(size.height().preferred, height);
  }
  for (auto [count, height] : {std::pair{3, 130.0f}, {12, 340.0f}}) {
    DropDown& choice = Factory::Dropdown(root);
    choice.SetOptions(std::vector<std::string>(static_cast<size_t>(count), "One"));
    stage.Run(0.05);
    // Measured on the pattern that the drop-down copies from, so the list need not be opened.
    EXPECT_EQ(choice.pattern->Get<Box>()->height(), height);
  }
}

TEST_F(SmallWidgets, AButtonIsAsWideAsItsWordsWithinLimits) {
  Node& button = Place("Button", {100, 40}).node();
  LayoutSize& size = Factory::Size(button);
  Label& label = Factory::Text(button, "Words", TextRole::Body);
  button.Add<QueltFitLabel>();
  const char* wordy = "Whoever comes first places all that stands here, and everybody else waits";
  // A width of 0 marks the case between the limits, where the button takes the width of its words
  // plus 52. The words must then measure between 98 and 368, or the least width of 150 or the
  // greatest of 420 would apply.
  for (auto [words, width] : {std::pair{"No", 150.0f}, {wordy, 420.0f}, {"A middling answer", 0.0f}}) {
    label.SetText(words);
    stage.Frame();
    EXPECT_EQ(size.width().preferred, width ? width : label.Preferred().x + 52) << words;
  }
}

TEST_F(SmallWidgets, ACardShrinksToItsScreenAndNeverGrows) {
  EXPECT_FALSE(QueltFitOnScreen::On(nullptr));
  // A card of some size, the margin to keep on each side, and the scale that must come out.
  struct Case {
    Vector2 size;
    float margin, scale;
  };
  Vector2 screen = root.Get<Box>()->size();
  // A card as high as the screen loses 16 above and 16 below, so its scale is (h - 32) / h, about
  // 0.97 at a height of 1080. A card of twice the screen without a margin gets one half. The card
  // without a size must not lead to a division by zero.
  for (const Case& one : {Case{{1000, screen.y}, 16, 1 - 32 / screen.y}, Case{{1000, 500}, 16, 1},
                          Case{screen * 2, 0, 0.5f}, Case{{}, 16, 1}}) {
    Box& card = Factory::Rect(root, "Card").SetSize(one.size);
    QueltFitOnScreen* fit = QueltFitOnScreen::On(&card, one.margin);
    // Asking twice for the same box returns the component already there, so two of them never
    // fight over one scale.
    EXPECT_EQ(QueltFitOnScreen::On(&card, one.margin), fit);
    stage.Frame();
    EXPECT_NEAR(card.node().localScale().x, one.scale, 1e-4f);
    // A quarter of each size fits the screen, so the scale must return to exactly 1 and not go
    // beyond it to fill the room.
    card.SetSize(one.size / 4);
    stage.Frame();
    EXPECT_EQ(card.node().localScale(), One);
  }
}

TEST_F(SmallWidgets, AnEmptyLabelSaysSomethingInTheRightLanguage) {
  Label& label = Factory::Text(root, "Name", TextRole::Body);
  label.node().Add<QueltFallbackText>([](QueltFallbackText& made) { made.key = "common.working"; });
  // Blanks and line breaks alone count as empty, since nobody would see them.
  label.SetText(" \n");
  stage.Frame();
  EXPECT_EQ(label.text(), "Working…");
  QueltLoc::SetLanguage("fr");
  // By now the label holds the fallback, not an empty text. The widget has to know its own words
  // again to translate them, yet leave a name such as the one below alone.
  stage.Frame();
  EXPECT_EQ(label.text(), "En cours");
  label.SetText("Mila");
  stage.Frame();
  EXPECT_EQ(label.text(), "Mila");
}

TEST(QueltFlatFace, LooksAtWhoPutsItDown) {
  Stage stage;
  Node& board = stage.Add("Board");
  Quaternion turned = Quaternion::Around(Up, 30);
  // Without a canvas below the board there is no face to turn, and the rotation comes back
  // unchanged.
  EXPECT_EQ(QueltFlatFace::Readable(board, turned, -Forward), turned);  // it has none
  Node& plate = board.AddChild("Plate");
  plate.Add<Canvas>([](Canvas& canvas) { canvas.SetKind(Canvas::Kind::World); });
  // The present turn of the board must not matter, only how its face stands within it.
  board.SetRotation(Quaternion::Around(Up, 77));
  struct Case {
    float faceTurn;
    Vector3 away;
    bool turns;
  };
  // The target looks 30 degrees off the z axis, so its forward and (0, 0, 1) agree by about 0.87
  // and the face stays. Against (0, -9, -1) only the level part counts, which is opposite, so it
  // turns. A face built in at 180 degrees reverses both answers, and looking straight down decides
  // nothing, so it stays.
  for (const Case& one : {Case{0, {0, 0, 1}, false}, Case{0, {0, -9, -1}, true}, Case{180, {0, 0, 1}, true},
                          Case{180, {0, 0, -1}, false}, Case{0, {0, -1, 0}, false}}) {
    plate.SetLocalRotation(Quaternion::Around(Up, one.faceTurn));
    Quaternion put = QueltFlatFace::Readable(board, turned, one.away);
    // The forward directions give 1 when the rotation was kept and -1 after a half turn.
    EXPECT_NEAR(Dot(put * Forward, turned * Forward), one.turns ? -1 : 1, 1e-5f) << one.faceTurn;
  }
}

TEST_F(SmallWidgets, MoreIsBelowUntilTheEnd) {
  ScrollView& list = Factory::ScrollView(root, "List");
  list.node().Need<Box>().SetSize({400, 300});
  Factory::Column(list.content()->node(), 0);
  Factory::Size(Factory::Rect(list.content()->node(), "Long").node(), 380, 700);
  stage.Hover("List");
  stage.Run(0.5);
  Group& hint = *list.node().Child("MoreBelow")->Get<Group>();
  EXPECT_EQ(hint.alpha(), 1);
  const ClipBox& edge = *list.viewport()->node().Get<ClipBox>();
  // The soft band is seen only if it lies inside the viewport. With a softness of 20, a padding of
  // 0 is above -19 and fades, while a padding of -20 pushes the band out and does not.
  const auto fades = [&](float side) { return edge.softness() > 0 && side > 1 - edge.softness(); };
  EXPECT_TRUE(fades(edge.padding().bottom) && !fades(edge.padding().top)) << "where it goes on";
  stage.Click("MoreBelow");
  stage.Run(1);
  // One press goes on by 0.8 of the visible height, so that some lines stay in view. With 300
  // visible of 700 that is 240, and the second press ends at 400, where nothing more lies below.
  EXPECT_NEAR(list.content()->anchoredPosition().y, 0.8f * list.viewport()->height(), 1);
  stage.Click("MoreBelow");
  stage.Run(1);
  EXPECT_EQ(hint.alpha(), 0);
  // A hint that is merely transparent would still catch presses meant for the list.
  EXPECT_FALSE(hint.blocksHits());
  EXPECT_TRUE(!fades(edge.padding().bottom) && fades(edge.padding().top));
  list.SetPosition({0, 1});
  stage.Run(0.5);
  stage.Click("MoreBelow");
  // The wheel turns back while the list still glides down from the press. The user's own movement
  // wins, or the list would end near the 0.8 again.
  stage.Scroll("List", 3);  // on second thoughts
  stage.Run(1);
  EXPECT_NEAR(list.content()->anchoredPosition().y, 0, 1);
}

TEST_F(SmallWidgets, LongChoicesFadeWhereTheyGoOn) {
  DropDown& choice = Factory::Dropdown(root, "Choice");
  choice.node().Need<Box>().SetSize({300, 44});
  // Three choices fit into the opened list and must have no soft edge; thirty go on below it and
  // must.
  for (const int options : {3, 30}) {
    choice.SetOptions(std::vector<std::string>(static_cast<size_t>(options), "One of many"));
    stage.Run(0.2);
    stage.Click("Choice");
    stage.Run(0.5);
    const ClipBox& edge = *choice.node().Child("Dropdown List")->Get<ScrollView>()->viewport()->node().Get<ClipBox>();
    EXPECT_EQ(edge.softness() > 0 && edge.padding().bottom == 0, options == 30) << options;
    choice.Close();
    stage.Run(0.7);  // it comes up again where the mouse rests
  }
}

TEST_F(SmallWidgets, HeavyBuildingTakesTurnsWhileARoomLoads) {
  // Braces evaluate from left to right, so the first of the pair is what the first caller in a
  // frame was told.
  auto turns = [] { return std::pair{QueltBuildTurns::Take(), QueltBuildTurns::Take()}; };
  EXPECT_EQ(turns(), (std::pair{true, true}));
  // With the cover showing, one caller a frame gets a turn and the next must wait for a later
  // frame. Without it, as above, both may build in the same frame.
  QueltLoadingCover::IsShowing = true;
  stage.Frame();
  EXPECT_EQ(turns(), (std::pair{true, false}));
  stage.Frame();
  EXPECT_EQ(turns(), (std::pair{true, false}));
}

}  // namespace
