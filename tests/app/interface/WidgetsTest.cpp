/*
 * Builds real widgets on a test stage, moves a mouse, a finger or the keyboard over them, lets
 * time pass, and checks what a person would then see or have caused. The fixture gives each test a
 * fresh stage with one canvas, whose root is a column that stacks what is added, and a Hearer that
 * records what the widgets report. Most steps need time between them: a first run lays things out
 * so that they can be reached, and later runs let slides, fades and delays finish. The last two
 * tests do without the fixture, as they only turn text into numbers or plain text.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/FingerReach.h"
#include "app/interface/screen/VisualArea.h"
#include "app/interface/widgets/BarWord.h"
#include "app/interface/widgets/PlateTail.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltColourPicker.h"
#include "app/interface/widgets/QueltContextMenu.h"
#include "app/interface/widgets/QueltCounts.h"
#include "app/interface/widgets/QueltLanguageMenu.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/interface/widgets/QueltPasswordReveal.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "app/interface/widgets/QueltTagField.h"
#include "app/interface/widgets/lists/QueltLazyList.h"
#include "app/interface/widgets/lists/QueltReorder.h"
#include "app/interface/widgets/lists/QueltScroll.h"
#include "app/making/editing/handles/EditSurfaceSnap.h"
#include "app/making/editing/handles/QueltSnapSwitch.h"
#include "base/Text.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/controls/Slider.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// Takes the callbacks of the widgets. It sits on a node of its own outside the root, so it stays
// when a test destroys a list or a button.
struct Hearer : Component {
  int presses = 0;
  std::string order;
  Color colour;
  // Stands for the data behind a list. Move applies to it the same step that a dragged row
  // reports, so the test can compare the order of the data with what was done by hand.
  std::vector<int> rows{0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
  void Press() { ++presses; }
  void Move(int from, int to) { QueltReorder::Move(rows, from, to); }
  void Colour(Color value) { colour = value; }
};

// The stage is declared first because root and hearer are references to nodes on it, and members
// are built in the order in which they are declared.
struct WidgetsTest : testing::Test {
  Stage stage{StartQuelt};
  Node& root = stage.Add("Screen");
  Hearer& hearer = stage.Add("Hearer").Add<Hearer>();
  WidgetsTest() {
    root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
    root.Add<PointerTester>();
    Factory::Column(root, 12, {40, 40, 40, 40});
  }
  // The name has to lead to a node with a Label, since the result is used unchecked.
  Label& LabelOf(std::string_view name) { return *stage.Find(name).Get<Label>(); }
  // The size goes to the view, while the column goes to its content. The content may thus grow
  // beyond the view, which is what makes it scroll.
  static ScrollView& ScrollingColumn(Node& parent, std::string name, Vector2 size, float spacing = 0) {
    ScrollView& list = Factory::ScrollView(parent, std::move(name));
    Factory::Size(list.node(), size.x, size.y);
    Factory::Column(list.content()->node(), spacing);
    return list;
  }
};

TEST_F(WidgetsTest, AButtonShowsHowItStands) {
  QueltButton& button = Factory::Button(root, "Go", "common.confirm", ButtonVariant::Primary);
  button.clicked.Listen(&hearer, &Hearer::Press);
  stage.Run(0.3);
  // Read only after the first run, once the colour has settled, so that it is fair to compare
  // with.
  Color rest = button.background->color();
  stage.Hover("Go");
  stage.Run(0.3);
  EXPECT_NE(button.background->color(), rest);
  EXPECT_GT(button.node().localScale().x, 1.02f);
  stage.Click("Go");
  button.SetInteractable(false);
  stage.Run(0.3);
  // The pointer is still on the button here. Once the button can't be used, it has to go back to
  // its plain size all the same, and the click that follows must not count.
  EXPECT_EQ(button.node().localScale().x, 1);
  stage.Click("Go");
  EXPECT_EQ(hearer.presses, 1);
}

// Points the tail at a target in 72 directions around the plate and checks that both ends of its
// foot lie on a straight part of the edge.
TEST_F(WidgetsTest, TheTailOfAPlateStandsWholeOnItsEdge) {
  const PlateTail::Form form{.foot = 24, .length = 20, .corner = 16};
  const Rect plate{-100, -40, 200, 80};
  for (int degrees = 0; degrees < 360; degrees += 5) {
    const float angle = static_cast<float>(degrees) * ToRadians;
    const auto tail = PlateTail::Find(form, plate, Vector2{std::cos(angle), std::sin(angle)} * 150);
    ASSERT_TRUE(tail) << degrees;
    for (const Vector2 end : {tail->foot - tail->half, tail->foot + tail->half}) {
      // The plate reaches 100 to each side and 40 up and down. Its corners take 16 of that, so the
      // straight part ends at 40 - 16 = 24 on the sides and at 100 - 16 = 84 above and below.
      const bool isOnSide = std::abs(end.x) == 100 && std::abs(end.y) <= 24;
      const bool isOnTop = std::abs(end.y) == 40 && std::abs(end.x) <= 84;
      EXPECT_TRUE(isOnSide || isOnTop) << degrees << ": " << end.x << ", " << end.y;
    }
    EXPECT_FALSE(plate.Contains(tail->tip)) << degrees;
  }
  // With a longest length the tail reaches just as far as the target if it is near, and stops at
  // 30 if it is farther: 10 away gives 10, 400 away gives 30.
  const PlateTail::Form reaching{.foot = 24, .length = 20, .corner = 16, .longest = 30};
  const auto above = [&](float away) {
    return PlateTail::Find(reaching, plate, Vector2{plate.center().x, plate.top() + away});
  };
  ASSERT_TRUE(above(10));
  EXPECT_FLOAT_EQ(above(10)->tip.y - plate.top(), 10);
  EXPECT_FLOAT_EQ(above(400)->tip.y - plate.top(), 30);
  EXPECT_FALSE(PlateTail::Find(form, plate, {50, 10})) << "it covers them";
  // A side of 50 without two corners of 16 leaves 18, and the foot needs 24. The target above (50,
  // 10) lies within the plate. In both cases there is no tail rather than a broken one.
  EXPECT_FALSE(PlateTail::Find(form, {0, 0, 50, 50}, {25, 90})) << "too small for a whole one";
}

TEST_F(WidgetsTest, APressLockSwallowsTheSecondClick) {
  QueltButton& button = Factory::Button(root, "Go", "common.confirm");
  button.clicked.Listen(&hearer, &Hearer::Press);
  button.node().Add<QueltPressLock>();
  stage.Run(0.1);
  stage.Click("Go");
  stage.Click("Go");
  EXPECT_EQ(hearer.presses, 1);
  // The lock has to be open again after this time; the second click above came at once and was
  // swallowed.
  stage.Run(0.8);
  stage.Click("Go");
  EXPECT_EQ(hearer.presses, 2);
}

TEST_F(WidgetsTest, ASwitchSlidesWithItsToggle) {
  Toggle& toggle = Factory::Switch(root, "Sound", "common.yes");
  stage.Run(0.2);
  QueltSwitch& look = *toggle.node().Get<QueltSwitch>();
  float off = look.knob->box().anchoredPosition().x;
  stage.Click("Sound");
  stage.Run(0.5);
  EXPECT_TRUE(toggle.isOn());
  EXPECT_GT(look.knob->box().anchoredPosition().x, off + 10);
  toggle.SetQuietly(false);
  // No time passes between this and the next line, so the knob has to jump to its place instead of
  // sliding there. The quiet change before it reports nothing to listeners.
  look.Refresh(true);
  EXPECT_EQ(look.knob->box().anchoredPosition().x, off);
}

TEST_F(WidgetsTest, RowsAreDraggedIntoAnotherOrder) {
  ScrollView& list = Factory::ScrollView(root, "List");
  Factory::Size(list.node(), 400, 600);
  Factory::Column(list.content()->node(), 4);
  for (int i = 0; i < 4; ++i) {
    Image& row = Factory::Panel(list.content()->node(), "Row" + std::to_string(i), ColorRole::Surface, 8);
    Factory::Size(row.node(), 380, 40);
    QueltReorder::On(&row.box(), "rows", {&hearer, &Hearer::Move});
  }
  stage.Run(0.2);
  // Rows are 44 apart, 40 high with 4 between them. Screen coordinates grow upwards, so the way
  // down to Row2 is negative, and taking 12 away leads a little below it.
  Vector2 below = stage.Reach(stage.Find("Row2")) - stage.Reach(stage.Find("Row0"));
  stage.Drag("Row0", below - Vector2{0, 12});  // a drag begins late: the row lags behind the pointer
  stage.Run(0.4);
  // Row 0 was let go in the third place, so 1 and 2 move up and 3 stays. The next line checks that
  // the nodes have followed the data.
  EXPECT_EQ(std::vector(hearer.rows.begin(), hearer.rows.begin() + 4), (std::vector{1, 2, 0, 3}));
  EXPECT_EQ(list.content()->node().children()[2]->name, "Row0");
}

// In a list that can't scroll, a finger that drags a row can only mean to carry it.
TEST_F(WidgetsTest, AFingerCarriesARowUnlessTheListScrolls) {
  // Four rows take 172 of the 600 and can't scroll, while forty take 1756 and can.
  for (const int rows : {4, 40}) {
    ScrollView& list = Factory::ScrollView(root, "List");
    Factory::Size(list.node(), 400, 600);
    Factory::Column(list.content()->node(), 4);
    for (int i = 0; i < rows; ++i) {
      Image& row = Factory::Panel(list.content()->node(), "Row" + std::to_string(i), ColorRole::Surface, 8);
      Factory::Size(row.node(), 380, 40);
      QueltReorder::On(&row.box(), "rows", {&hearer, &Hearer::Move});
    }
    stage.Run(0.2);
    const Vector2 at = stage.Reach(stage.Find("Row0"));
    // The finger goes down in steps, since a single leap would be no drag with a beginning and a
    // way.
    for (const float down : {0.0f, 15.0f, 40.0f, 60.0f}) stage.Touch(at - Vector2{0, down});
    // The gap is the empty place that stands in the list while a row is carried, so it tells
    // whether the drag became a carry or a scroll.
    EXPECT_EQ(stage.Has("Gap"), rows == 4) << rows;
    stage.LiftFinger();
    // The next round uses the same names again, which would otherwise still lead to this list.
    DestroyNow(list.node());
  }
}

TEST_F(WidgetsTest, FingersTakeHoldBesideWhatIsSmall) {
  // Makes a dot 10 wide, at a distance from the middle of the screen. It has to be ignored by the
  // root's column, or the column would place it instead of its anchors.
  const auto dot = [&](float x) {
    Box& box = Factory::Rect(root, "Dot");
    Factory::Size(box).SetIgnored(true);
    box.SetAnchors({0.5f, 0.5f}).SetSize({10, 10}).SetAnchoredPosition({x, 0});
    box.node().Add<FingerReach>();
    return Ref<Node>(box.node());
  };
  // The dots end 25 from the middle on their inner sides. The point at -18 is thus 7 beside the
  // left one: a miss for the mouse, a hit for a finger. At -4 both are within reach, with 26 to
  // the centre of the left one and 34 to the right, so the nearer wins.
  const Ref<Node> left = dot(-30), right = dot(30);
  const auto at = [](float x) { return Hits::First({960 + x, 540}).node; };
  stage.Run(0.1);
  EXPECT_EQ(at(-30), left);
  EXPECT_FALSE(at(-18)) << "a mouse is exact";
  AsPhone(stage);
  EXPECT_EQ(at(-18), left);
  EXPECT_EQ(at(-4), left) << "the nearer one";
  EXPECT_EQ(at(4), right);
  EXPECT_FALSE(at(150));
}

TEST_F(WidgetsTest, AMenuClosesWithATapBesideIt) {
  AsPhone(stage);
  QueltButton& button = Factory::Button(root, "Language", "common.done");
  button.node().Add<QueltLanguageMenu>();
  stage.Run(0.2);
  stage.Tap("Language");
  stage.Run(0.7);
  ASSERT_TRUE(stage.Has("LanguageMenu"));
  // The corner of the screen, far from both the menu and its button. The menu is only hidden by
  // this, so it can still be found, but isn't shown.
  stage.Tap(Vector2{5, 5});
  EXPECT_FALSE(stage.Find("LanguageMenu").shown());
}

// Some phones unfold into a tablet.
TEST_F(WidgetsTest, BarsSayWhatTheirButtonsDoOnPhonesAndTablets) {
  AsPhone(stage);
  Screen::Set({1600, 720});
  Factory::Row(Factory::Rect(root, "Bar"), 6);
  QueltButton& button = Factory::IconButton(stage.Find("Bar"), "Home", 0xE9B2, "scene.home.tip");
  BarWord::AddToTop(button, "scene.home.word");
  // First the narrow screen, then the same device unfolded. The bar isn't built anew in between,
  // so it has to follow the change by itself.
  for (const Vector2 screen : {Vector2{1600, 720}, Vector2{1280, 960}}) {
    Screen::Set(screen);
    stage.Run(0.2);
    EXPECT_TRUE(button.label->node().shown()) << screen.x;
    // The word has to fit without being cut, so the button must be at least as wide as the word
    // would like to be.
    EXPECT_LE(button.label->Preferred().x, button.node().Get<Box>()->width()) << screen.x;
  }
}

TEST_F(WidgetsTest, AFingerThatRestsOnAButtonToReadWhatItDoesPressesNothing) {
  AsPhone(stage);
  QueltButton& button = Factory::IconButton(root, "Home", 0xE9B2, "scene.home.tip");
  int pressed = 0;
  button.clicked.Listen(Action<>([&] { ++pressed; }));
  const Vector2 at = stage.Reach(button.node());
  // After 0.6 seconds the finger has pressed and the count is 1. After 2 seconds it has only read,
  // so the count must still be 1. The limit lies somewhere between the two.
  for (const double seconds : {0.6, 2.0}) {  // the first only presses slowly
    stage.Touch(at);
    stage.Run(seconds);
    stage.LiftFinger();
    stage.Run(1);
    EXPECT_EQ(pressed, 1) << seconds;
  }
}

TEST_F(WidgetsTest, ANumberLeavesAButtonOfABarAsWideAsItsWord) {
  AsPhone(stage);
  Screen::Set({1600, 720});
  QueltLoc::SetLanguage("fr");
  Factory::Row(Factory::Rect(root, "Bar"), 6);
  QueltButton& button = Factory::IconButton(stage.Find("Bar"), "People", 0xE9B2);
  BarWord::AddToTop(button, "people.title");
  stage.Run(0.2);
  const float wide = button.node().Get<Box>()->width();
  // The width must come from the word and leave some space around it, which makes it a fair
  // measure for the next check.
  EXPECT_GT(wide, button.label->Preferred().x + 8);
  QueltCounts::Show(button, 1, 0);
  stage.Run(0.2);
  // Showing a count lays the button out again. It may grow by this, but must not fall back to the
  // width of the number or the icon.
  EXPECT_GE(button.node().Get<Box>()->width(), wide);
}

TEST_F(WidgetsTest, ARowIsCarriedOnWhenTheOthersVanish) {
  std::vector<Node*> rows;
  for (int i = 0; i < 2; ++i) {
    Image& row = Factory::Panel(root, "Row" + std::to_string(i), ColorRole::Surface, 8);
    Factory::Size(row.node(), 380, 40);
    QueltReorder::On(&row.box(), "rows", {&hearer, &Hearer::Move});
    rows.push_back(&row.node());
  }
  stage.Run(0.2);
  Vector2 at = stage.Reach(*rows[0]);
  stage.MoveMouse(at);
  stage.HoldMouse(true);
  // Enough to begin the carry; the gap proves that it has begun before the other row is taken
  // away.
  stage.MoveMouse(at - Vector2{0, 30});
  ASSERT_TRUE(stage.Has("Gap"));
  DestroyNow(*rows[1]);
  stage.MoveMouse(at - Vector2{0, 60});
  stage.HoldMouse(false);
  stage.Run(0.1);
  EXPECT_FALSE(stage.Has("Gap"));
  // With nobody left to change places with, letting go must neither leave a gap behind nor report
  // a move.
  EXPECT_EQ(hearer.rows[0], 0);
}

TEST_F(WidgetsTest, OneButtonAtATimeCarriesARow) {
  for (int i = 0; i < 3; ++i) {
    Image& row = Factory::Panel(root, "Row" + std::to_string(i), ColorRole::Surface, 8);
    Factory::Size(row.node(), 380, 40);
    QueltReorder::On(&row.box(), "rows", {&hearer, &Hearer::Move});
  }
  stage.Run(0.2);
  Vector2 at = stage.Reach(stage.Find("Row0")), other = stage.Reach(stage.Find("Row2"));
  stage.MoveMouse(at);
  // A drag with the right button must not lift a row.
  stage.HoldMouse(true, PointerEvent::Right);
  stage.MoveMouse(at - Vector2{0, 30});
  EXPECT_FALSE(stage.Has("Gap"));
  stage.HoldMouse(false, PointerEvent::Right);
  stage.MoveMouse(at);
  stage.HoldMouse(true);
  stage.MoveMouse(at - Vector2{0, 30});
  ASSERT_TRUE(stage.Has("Gap"));
  stage.MoveMouse(other);
  // The left button still holds the row while the right one is pressed and let go elsewhere. Only
  // letting go of the left one may end the carry.
  stage.HoldMouse(true, PointerEvent::Right);
  stage.MoveMouse(other - Vector2{0, 60});
  stage.HoldMouse(false, PointerEvent::Right);
  EXPECT_TRUE(stage.Has("Gap"));
  stage.HoldMouse(false);
  stage.Run(0.1);
  EXPECT_FALSE(stage.Has("Gap"));
  // Let go below the last row, so row 0 ends up behind 1 and 2.
  EXPECT_EQ(std::vector(hearer.rows.begin(), hearer.rows.begin() + 3), (std::vector{1, 2, 0}));
}

TEST_F(WidgetsTest, AButtonOfAWaitingPanelDoesNotAnswerToThePointer) {
  QueltButton& button = Factory::Button(root, "Go", "common.confirm");
  stage.Run(0.3);
  Color rest = button.background->color();
  stage.Hover("Go");
  stage.Run(0.3);
  EXPECT_NE(button.background->color(), rest);
  // The pointer hasn't moved and still lies on the button. The button has to notice by itself that
  // a group above it no longer takes part, and drop its hover colour and size.
  root.Add<Group>().SetInteractable(false);
  stage.Run(0.3);
  EXPECT_EQ(button.background->color(), rest);
  EXPECT_EQ(button.node().localScale().x, 1);
}

// The list is destroyed in the middle of a drag. The moves and the release that follow must cope
// with a row, a gap and a list that are gone, and the carried row must not be left behind on the
// screen.
TEST_F(WidgetsTest, AListMayGoWhileARowIsCarried) {
  Node& list = Factory::Rect(root, "List").node();
  Factory::Column(list, 0);
  for (int i = 0; i < 3; ++i) {
    Image& row = Factory::Panel(list, "Row" + std::to_string(i), ColorRole::Surface, 8);
    Factory::Size(row.node(), 380, 40);
    QueltReorder::On(&row.box(), "rows", {&hearer, &Hearer::Move});
  }
  stage.Run(0.2);
  Vector2 at = stage.Reach(stage.Find("Row0"));
  stage.MoveMouse(at);
  stage.HoldMouse(true);
  stage.MoveMouse(at - Vector2{0, 90});
  ASSERT_TRUE(stage.Has("Gap"));
  DestroyNow(list);
  stage.MoveMouse(at);
  stage.HoldMouse(false);
  stage.Run(0.1);
  EXPECT_FALSE(stage.Has("Row0"));
}

TEST_F(WidgetsTest, TagsAreCollectedAndCleaned) {
  QueltFieldRefs field = Factory::Field(root, "Tags", "common.confirm");
  // At most three tags are taken.
  QueltTagField& tags = *QueltTagField::On(&field.input, 3);
  stage.Run(0.2);
  stage.Click(field.input.node());
  stage.Type("Chemistry");
  stage.Press(Key::Enter);
  // Tells others that Enter was used up by the tag, so that the same key doesn't also confirm the
  // form around it.
  EXPECT_TRUE(QueltTagField::ClaimsEnter());
  stage.Run(0.1);
  // The same word in small letters is no new tag. A comma ends a tag just as Enter does, and one
  // piece of typing may hold several: with "lab" and "first aid" there are three.
  stage.Type("chemistry,");
  stage.Run(0.1);
  stage.Type("lab, first aid,");
  stage.Run(0.1);
  EXPECT_EQ(tags.Tags().size(), 3u);
  stage.Type("fire,");
  EXPECT_TRUE(stage.Shown("Tags/Error").Get<Label>()->text().find('3') != std::string::npos)
      << "it says why it stays in the field";
  // Removing one makes room, and "fire", which waited in the field, takes its place at once. That
  // is why there are still three.
  tags.Remove("lab");
  EXPECT_EQ(tags.Tags().size(), 3u);
  tags.Remove("fire");
  field.input.SetText("");
  // Narrow on purpose, and the column may not stretch it, so that the three long tags can't stand
  // in one row. The right edge of the last one has to stay within the field.
  Factory::Size(field.root, 300);
  root.Get<ColumnLayout>()->SetExpand(false, false);
  tags.Set({"Mathematics and more", "Physics for beginners", "Chemistry at home"});
  stage.Run(0.1);
  EXPECT_LE(stage.Find("Tags/Tags").children().back()->Get<Box>()->Corners()[2].x, field.root.Corners()[2].x + 0.1f);
}

TEST_F(WidgetsTest, APasswordIsShownOnlyOnRequest) {
  QueltFieldRefs field = Factory::Field(root, "Password", "common.confirm", "", true);
  field.input.SetText("secret");
  stage.Run(0.2);
  auto& reveal = *field.input.node().Get<QueltPasswordReveal>();
  // The label is what one sees, the field's text is what was entered. Only the label may change
  // when the password is hidden or shown.
  EXPECT_EQ(field.input.label()->text().find("secret"), std::string::npos);
  reveal.Toggle();
  EXPECT_NE(field.input.label()->text().find("secret"), std::string::npos);
  // Closing and opening the form hides the password again, so it doesn't lie open for the next one
  // to look. The text itself survives.
  field.root.node().SetActive(false);
  field.root.node().SetActive(true);
  EXPECT_FALSE(reveal.Shown());
  EXPECT_EQ(field.input.text(), "secret");
  stage.Run(0.1);
  // Typing adds to what is there. The click on the button must not take the typing away from the
  // field, so the "!" lands in it as well and the text ends as "secrets!".
  stage.TypeInto("Password/Box", "s");
  stage.Click("Reveal");  // and goes on typing
  stage.Type("!");
  EXPECT_TRUE(reveal.Shown());
  EXPECT_EQ(field.input.text(), "secrets!");
}

TEST_F(WidgetsTest, ASnapSwitchFollowsItsSetting) {
  using Quelt::Editing::EditSurfaceSnap;
  Toggle& chip = Factory::Switch(root, "Snap", "common.confirm");
  QueltSnapSwitch::Attach(&chip.node());
  stage.Run(0.1);
  stage.Click("Snap");
  EXPECT_TRUE(EditSurfaceSnap::Enabled());
  stage.Click("Snap", 1);
  EXPECT_TRUE(EditSurfaceSnap::Enabled() && chip.isOn());
  // The setting changes from elsewhere, without the chip being touched. The chip has to pick this
  // up within a moment.
  EditSurfaceSnap::SetEnabled(false);
  stage.Run(0.1);
  EXPECT_FALSE(chip.isOn());
}

TEST_F(WidgetsTest, TabGoesThroughTheFieldsThatCanBeUsed) {
  for (const char* name : {"A", "B", "C"}) Factory::Field(root, name, "common.confirm");
  // Tab has to pass over this one in both directions: from A forward to C, and from C back to A.
  stage.Find("B").AllBelow<TextField>()[0]->SetInteractable(false);
  stage.Run(0.2);
  stage.Click(stage.Find("A").AllBelow<TextField>()[0]->node());
  stage.Press(Key::Tab);
  stage.Run(0.05);
  EXPECT_TRUE(stage.Find("C").AllBelow<TextField>()[0]->typing());
  stage.Press(Key::LeftShift, Key::Tab);
  stage.Run(0.05);
  EXPECT_TRUE(stage.Find("A").AllBelow<TextField>()[0]->typing());
}

TEST_F(WidgetsTest, AFieldSaysBelowItselfWhatIsWrongAlsoInARow) {
  Box& row = Factory::Rect(root, "Row");
  Factory::Row(row, 12);
  // The row is only as high as the field, so the message has no room in it and has to hang below.
  Factory::Size(row, 900, 40);
  Factory::Size(Factory::Text(row, "Caption", TextRole::Body, "common.confirm"), 200);
  QueltFieldRefs built = Factory::Field(row, "Field", "");
  Factory::Size(built.root, 400);
  Label& next = Factory::Text(root, "Next", TextRole::Body, "common.confirm");
  stage.Run(0.1);
  QueltField::Refuse(built.input, "This name is taken.");
  stage.Run(0.1);
  // The areas are measured on the screen, where y grows upwards: y is the lower edge and top the
  // upper one.
  const auto area = [](const Box& box) { return PixelArea(box.node(), box.rect()); };
  const Rect field = area(*built.input.node().Get<Box>()), words = area(built.error.box());
  // The message begins below the field and ends above the next line, which means the row has made
  // room for it. Its words start where the field starts, once their margin is counted.
  EXPECT_LE(words.top(), field.y);
  EXPECT_GE(words.y, area(next.box()).top());
  EXPECT_NEAR(words.x + built.error.margins().left, field.x, 1);
  EXPECT_EQ(built.field.outline->color(), QueltThemes::Current()->palette.danger);
  // Typing something new takes the refusal back, as it was about the old text.
  stage.TypeInto("Row/Field/Box", "Ada");
  EXPECT_FALSE(built.field.HasError());
  EXPECT_FALSE(built.error.node().shown());
}

TEST_F(WidgetsTest, AMenuOpensItsSubMenuAndDoesOneThing) {
  using Item = QueltContextMenu::Item;
  Action<> press(&hearer, &Hearer::Press);
  // Both entries share one action, so a count of 1 at the end shows that the one that is off did
  // nothing.
  QueltContextMenu::Open({300, 500}, {Item::Literal("Rename", "", press).Off(), Item::Line(),
                                      Item::SubLiteral("Move", "", {Item::Literal("Here", "", press)})});
  stage.Run(0.1);
  auto rows = stage.Find("QueltContextMenu").AllBelow<QueltMenuRow>(false);
  // The line between the entries is no row, so there are two.
  ASSERT_EQ(rows.size(), 2u);
  stage.Click(rows[0]->node());
  EXPECT_TRUE(QueltContextMenu::IsOpen());
  // Resting on the entry is enough to open its sub menu; no click is needed.
  stage.MoveMouse(stage.Reach(rows[1]->node()));
  stage.Run(0.3);
  // The rows have to be gathered again, as the one in the sub menu didn't exist before. It comes
  // last.
  rows = stage.Find("QueltContextMenu").AllBelow<QueltMenuRow>(false);
  ASSERT_EQ(rows.size(), 3u);
  stage.Click(rows[2]->node());
  EXPECT_EQ(hearer.presses, 1);
  // Choosing in the sub menu closes the whole menu, not just that part of it.
  EXPECT_FALSE(QueltContextMenu::IsOpen());
}

TEST_F(WidgetsTest, AFingerScrollsALongMenuAndOpensWhatItTaps) {
  using Item = QueltContextMenu::Item;
  // All entries are alike, so it doesn't matter which of them lies under the finger after the list
  // has scrolled.
  std::vector<Item> folders(20, Item::SubLiteral("Folder", "", {Item::Literal("Here", "", {&hearer, &Hearer::Press})}));
  QueltContextMenu::Open({300, 600}, folders);
  stage.Run(0.3);
  Vector2 at = stage.Reach(stage.Find("Card0/View"));
  stage.Touch(at);
  for (float up : {15.0f, 40.0f, 80.0f}) stage.Touch(at + Vector2{0, up});
  stage.LiftFinger();
  stage.Run(1);
  EXPECT_GT(stage.Find("Card0/View/Content").Get<Box>()->anchoredPosition().y, 40);
  // The drag began on an entry that has a sub menu, and it must not have opened it.
  EXPECT_FALSE(stage.Has("Card1"));
  stage.Tap(at);
  stage.Run(0.3);
  stage.Tap(stage.Reach(stage.Find("Card1").Below<QueltMenuRow>()->node()));
  EXPECT_EQ(hearer.presses, 1);
}

TEST_F(WidgetsTest, AMenuShowsNamesAsTheyStand) {
  QueltContextMenu::Open({300, 500}, {QueltContextMenu::Item::Literal("<size=300>Mine", "", {}).WithHint("<b>")});
  // Names come from people and may look like markup. They have to appear letter by letter instead
  // of changing the size of the text.
  EXPECT_EQ(LabelOf("Word").layout().markup().text, "<size=300>Mine");
  EXPECT_EQ(LabelOf("Hint").layout().markup().text, "<b>");
  QueltContextMenu::Open({300, 500},
                         {QueltContextMenu::Item::Literal(std::string(90, 'W'), "", {}).WithHint("not available yet")});
  stage.Run(0.1);
  // A name of 90 wide letters has to end where the hint begins. The hint keeps its full width, so
  // it is the name that gives way.
  EXPECT_LE(LabelOf("Word").box().Corners()[2].x, LabelOf("Hint").box().Corners()[0].x);
  EXPECT_GE(LabelOf("Hint").box().width(), LabelOf("Hint").Preferred().x);
}

TEST_F(WidgetsTest, AButtonGetsAPictureWithOrWithoutAGlyph) {
  QueltButton& plain = root.AddChild("Plain").Add<QueltButton>();
  plain.node().Need<Box>();
  Image* picture = plain.ShowPicture("close");
  ASSERT_TRUE(picture);
  EXPECT_EQ(picture->box().size(), (Vector2{20, 20}));
  // A second picture replaces the first in the same image, so pictures don't pile up on the
  // button.
  EXPECT_EQ(plain.ShowPicture("check"), picture);
  QueltButton& glyph = Factory::IconButton(root, "Close", 0xE5CD, "common.close");
  ASSERT_TRUE(glyph.ShowPicture("close"));
  // Picture and glyph would stand on each other, so the glyph is switched off.
  EXPECT_FALSE(glyph.icon->node().active());
}

TEST_F(WidgetsTest, AColourCanBeTyped) {
  QueltColourPicker::Open(QueltTheme::Hex("#2E9E8F"), nullptr, {&hearer, &Hearer::Colour});
  stage.Run(0.2);
  TextField& hex = *stage.Find("QueltColourPicker").AllBelow<TextField>()[0];
  EXPECT_EQ(::Text::Upper(hex.text()), "#2E9E8F");
  hex.SetText("#ff0000");
  hex.Submit();
  stage.Run(0.1);
  EXPECT_EQ(hearer.colour, (Color{1, 0, 0, 1}));
  // An empty colour, so that any report would show up as a difference.
  hearer.colour = {};
  hex.StartTyping();
  // Nothing was changed, so nothing may be reported.
  hex.Submit();  // as it stands
  EXPECT_EQ(hearer.colour, Color{});
  hearer.colour = {1, 0, 0, 1};
  hex.SetText("#zz");
  hex.Submit();
  stage.Run(0.1);
  // Text that is no colour is refused, and the one that was there stays.
  EXPECT_EQ(hearer.colour, (Color{1, 0, 0, 1}));
  for (const char* area : {"Square", "Hue"}) {  // Escape puts a drag back, and the picker stays
    const Vector2 at = stage.Reach(std::string("QueltColourPicker/Card/Body/") + area);
    stage.MoveMouse(at);
    stage.HoldMouse(true);
    stage.MoveMouse(at + Vector2{0, 60});
    // The drag does report while it goes on. Without this check, a drag that missed the area would
    // let the test pass, because the colour would still be red at the end.
    EXPECT_NE(hearer.colour, (Color{1, 0, 0, 1})) << area;
    stage.Press(Key::Escape);
    stage.HoldMouse(false);
    ASSERT_TRUE(stage.Has("QueltColourPicker")) << area;
    EXPECT_EQ(hearer.colour, (Color{1, 0, 0, 1})) << area;
  }
  hex.StartTyping();
  hex.SetText("#0000ff");
  // Closing ends the typing, which must not call back into a picker that is already on its way
  // out.
  QueltColourPicker::Close();  // while it is typed
  stage.Run(0.1);
  EXPECT_FALSE(stage.Has("QueltColourPicker"));
}

TEST_F(WidgetsTest, ATooltipWaitsAndLeaves) {
  Factory::IconButton(root, "Close", 0xE5CD, "common.close");
  stage.Run(0.1);
  stage.Hover("Close");
  stage.Run(0.1);
  // After a tenth of a second it is still too early. Half a second later the bubble has to be
  // there.
  EXPECT_FALSE(stage.Has("Bubble") && stage.Find("Bubble").shown());
  stage.Run(0.5);
  EXPECT_EQ(stage.Find("Bubble").AllBelow<Label>()[0]->text(), QueltLoc::Get("common.close"));
  // Held across the whole test, since one bubble serves all targets and only fades.
  Group& bubble = *stage.Find("QueltTooltip").Below<Group>();
  stage.MoveMouse({5, 5});
  stage.Run(0.5);
  EXPECT_EQ(bubble.alpha(), 0);

  stage.Hover("Close");
  stage.Run(0.5);
  EXPECT_EQ(bubble.alpha(), 1);
  stage.Click("Close");
  stage.Run(1);
  EXPECT_EQ(bubble.alpha(), 0) << "it would cover what the press opened";
  // The same button is built anew under a pointer that hasn't moved. That is no new visit, so the
  // tooltip has to stay away until the pointer has left and come back.
  DestroyNow(stage.Find("Close"));
  Factory::IconButton(root, "Close", 0xE5CD, "common.close");
  stage.Run(1);
  EXPECT_EQ(bubble.alpha(), 0) << "the press filled the page anew";

  stage.MoveMouse({5, 5});
  stage.Run(0.1);
  stage.Hover("Close");
  stage.Run(0.5);
  EXPECT_EQ(bubble.alpha(), 1);
  // This time the target vanishes while its tooltip is up, and the bubble must not outlive it.
  DestroyNow(stage.Find("Close"));
  stage.Run(0.5);
  EXPECT_EQ(bubble.alpha(), 0);
}

TEST_F(WidgetsTest, ATooltipNeverShowsTheGapsOfItsText) {
  auto* target = QueltTooltipTarget::Explain(&Factory::Button(root, "Language", ""), "settings.language");
  // The text with a gap for a value is used only once there is a value to fill it. Until then the
  // plain text under the same key is shown.
  EXPECT_EQ(target->Say(), QueltLoc::Get("settings.language"));
  target->SetKey("settings.language", {"Français"});
  EXPECT_EQ(target->Say(), QueltLoc::Get("settings.language.tip", {"Français"}));
}

TEST_F(WidgetsTest, SkeletonsLeaveWithWhatTheyStandFor) {
  Node& list = Factory::Rect(root, "List");
  Factory::Column(list, 4);
  Factory::Size(list, 400, 300);
  QueltSkeleton::Show(&list, 3, QueltSkeleton::Shape::Row);
  stage.Run(0.2);
  EXPECT_EQ(list.children().size(), 3u);
  QueltSkeleton::Hide(&list);
  // Hiding takes a moment, as the skeletons leave before they are removed. After that the list has
  // to be empty again, ready for its real rows.
  stage.Run(0.5);
  EXPECT_EQ(list.children().size(), 0u);
  EXPECT_FALSE(QueltSkeleton::Showing(&list));
}

TEST_F(WidgetsTest, RowsAreUsedAgain) {
  Node& row = Factory::Rect(root, "Row");
  Node& list = Factory::Rect(root, "List");
  Node* first = QueltPool::Take(&list, &row);
  QueltPool::Take(&list, &row);
  QueltPool::ReleaseAll(&list);
  // A released row isn't destroyed: the pool keeps it as a spare.
  EXPECT_TRUE(QueltPool::Holding(first));
  EXPECT_EQ(list.Get<QueltPool>()->Spare(), 2u);
  QueltPool::Take(&list, &row);
  // The third Take uses one of the two spares instead of making a new row.
  EXPECT_EQ(list.Get<QueltPool>()->Spare(), 1u);
}

TEST_F(WidgetsTest, AListAsksForMoreAsItsEndComesNear) {
  ScrollView& list = Factory::ScrollView(root, "List");
  Factory::Size(list.node(), 400, 300);
  Factory::Column(list.content()->node(), 0);
  // The content is 900 high in a view of 300, so 600 can be scrolled, which is two views.
  LayoutSize& content = Factory::Size(Factory::Rect(list.content()->node(), "Rows"), 380, 900);
  stage.Frame();
  auto* lazy = QueltLazyList::Drive(&list, {&hearer, &Hearer::Press});
  // Driving the same list twice gives the same driver, so the end asks once and not twice.
  EXPECT_EQ(QueltLazyList::Drive(&list, {&hearer, &Hearer::Press}), lazy);
  stage.Run(0.5);
  EXPECT_EQ(hearer.presses, 0);  // two views are left below
  // A position of 1 is the top and 0 the end. At 0.45, 270 of the 600 are left below, less than
  // one view, and more has to be asked for.
  list.SetPosition({0, 0.45f});
  stage.Frame();
  stage.Frame();
  EXPECT_EQ(hearer.presses, 1);
  // From here on nothing more is to come, so the list may stand near its end without asking again.
  lazy->Finished();
  stage.Run(0.5);
  EXPECT_EQ(hearer.presses, 1);

  content.SetMinHeight(100).SetPreferredHeight(100);  // fits the view
  // Driving it anew lifts the end set by Finished. As the content fits the view, the end is always
  // in sight, and the list asks again and again: with the one from before about nine times after a
  // second.
  QueltLazyList::Drive(&list, {&hearer, &Hearer::Press});
  stage.Run(1);
  EXPECT_NEAR(hearer.presses, 9, 1);  // not in each frame
}

TEST_F(WidgetsTest, TheWheelGlidesToItsGoal) {
  ScrollView& list = Factory::ScrollView(root, "List");
  Factory::Size(list.node(), 400, 300);
  Factory::Column(list.content()->node(), 4);
  for (int i = 0; i < 40; ++i) Factory::Size(Factory::Rect(list.content()->node(), "Row"), 380, 40);
  stage.Run(0.3);
  EXPECT_GT(list.verticalBar()->handle()->width(), 3);
  stage.Scroll("List", -1);
  // Read right after the turn of the wheel, while the list has hardly moved. Most of the way has
  // to come afterwards, and then it has to rest.
  float soon = list.content()->anchoredPosition().y;
  stage.Run(0.6);
  float later = list.content()->anchoredPosition().y;
  EXPECT_GT(later, soon + 5);
  stage.Run(0.3);
  EXPECT_NEAR(list.content()->anchoredPosition().y, later, 1);
}

TEST_F(WidgetsTest, AtTheEndOfAListTheWheelTurnsTheOneAroundIt) {
  ScrollView& page = ScrollingColumn(root, "Page", {400, 300});
  Node& sheet = page.content()->node();
  ScrollView& list = ScrollingColumn(sheet, "List", {380, 120});
  Factory::Size(Factory::Rect(list.content()->node(), "Rows"), 380, 700);
  DropDown& choice = Factory::Dropdown(sheet, "Choice");
  Factory::Size(choice.node(), 380, 40);
  choice.SetOptions(std::vector<std::string>{"One", "Two"});
  Factory::Size(Factory::Rect(sheet, "More"), 380, 900);
  stage.Run(0.3);
  // Turns the wheel over something, waits until all has come to rest, and tells how far the page
  // has moved.
  auto turn = [&](std::string_view over) {
    stage.Scroll(over, -1);
    stage.Run(1);
    return page.content()->anchoredPosition().y;
  };
  // The inner list can still move, so it takes the wheel and the page stands still.
  EXPECT_NEAR(turn("List"), 0, 1);
  EXPECT_GT(list.content()->anchoredPosition().y, 40);
  // Now the list is at its end and has nothing left to give, so the same turn has to move the
  // page.
  list.SetPosition({0, 0});
  EXPECT_GT(turn("List"), 40);
  page.SetPosition({0, 1});
  stage.Click("Choice");
  stage.Run(0.3);
  // An open choice lies over the page and doesn't belong to its flow, so the page stays where it
  // is, even though two options leave nothing to scroll.
  EXPECT_NEAR(turn("Dropdown List"), 0, 1);
}

TEST_F(WidgetsTest, OfAPageAndItsListOnlyOneScrolls) {
  ScrollView& page = ScrollingColumn(root, "Page", {400, 300});
  Node& sheet = page.content()->node();
  Box& words = Factory::Rect(sheet, "Words");
  ScrollView& list = ScrollingColumn(sheet, "List", {380, 200});
  Factory::Size(Factory::Rect(list.content()->node(), "Rows"), 380, 400);
  // The page shows 300 and the list holds 400. Below words of 150 the list gets the other 150 and
  // scrolls its remaining 250. Below words of 250 only 50 would be left, too little for a list, so
  // it stands at its full height and the page scrolls 250 + 400 - 300 = 350. The cases come twice,
  // since the page has to find its way back too.
  const struct {
    float words, listScrolls, pageScrolls;
  } cases[]{{150, 250, 0}, {250, 0, 350}, {150, 250, 0}, {250, 0, 350}};
  for (const auto& each : cases) {
    Factory::Size(words, 380, each.words);
    stage.Run(0.5);
    EXPECT_NEAR(list.Overflow().y, each.listScrolls, 1);
    EXPECT_NEAR(page.Overflow().y, each.pageScrolls, 1);
  }
  // The words are 250 high, so this is 125 + 145 = 270 below the top of the page: 20 into the list
  // and still inside the view. A finger that starts on the list has to move the page now.
  const Vector2 at = stage.Reach(words.node()) - Vector2{0, 145};
  ASSERT_TRUE(Hits::First(at).node->IsBelow(list));
  for (const float up : {0.0f, 20.0f, 60.0f, 100.0f}) stage.Touch(at + Vector2{0, up});
  stage.LiftFinger();
  EXPECT_GT(page.content()->anchoredPosition().y, 60);
}

TEST_F(WidgetsTest, AFingerThatScrollsAListChangesNoSliderInIt) {
  ScrollView& list = ScrollingColumn(root, "List", {600, 300}, 40);
  for (int i = 0; i < 12; ++i) Factory::Slider(list.content()->node(), "Slider" + std::to_string(i), 0.5f);
  stage.Run(0.2);
  Slider& slider = *stage.Find("Slider3").Get<Slider>();
  auto swipe = [&](Vector2 by) {
    // Looked up for each swipe, because the list may have moved the slider since the last one. It
    // starts 100 to the right of the middle, where a touch would change the value.
    Vector2 from = stage.Reach(slider.node()) + Vector2{100, 0};
    stage.Touch(from);
    for (float share : {0.2f, 0.6f, 1.0f}) stage.Touch(from + by * share);
    stage.LiftFinger();
    stage.Run(0.1);
  };
  // Mostly upwards, so the list takes it, and the slider must not even jump to where the finger
  // came down.
  swipe({5, 60});
  EXPECT_EQ(slider.value(), 0.5f);
  EXPECT_GT(list.content()->anchoredPosition().y, 40);
  // The list would glide on after the swipe, and the place noted below has to hold until the end.
  list.Stop();
  float place = list.content()->anchoredPosition().y;
  swipe({60, 5});
  EXPECT_GT(slider.value(), 0.55f);
  float slid = slider.value();
  // The tap lands where the last swipe began, to the left of where it ended. The value has to
  // fall, but stay above the middle.
  swipe({});  // a tap
  EXPECT_LT(slider.value(), slid);
  EXPECT_GT(slider.value(), 0.52f);
  EXPECT_EQ(list.content()->anchoredPosition().y, place);
}

TEST_F(WidgetsTest, ASliderAnswersToAPressBesideItsLine) {
  Slider& slider = Factory::Slider(root, "Slider", 0.9f);
  stage.Run(0.1);
  const Vector2 middle = stage.Reach(slider.node());
  // Above and below the line by 11, where only the space around it is hit. The value still has to
  // follow the point along the line, which is the middle.
  for (const float beside : {11.0f, -11.0f}) {
    slider.SetValue(0.9f);
    stage.ClickAt(middle + Vector2{0, beside});
    EXPECT_NEAR(slider.value(), 0.5f, 0.01f) << beside;
  }
}

TEST_F(WidgetsTest, OfALongListOnlyTheRowsInSightAreDrawn) {
  ScrollView& list = Factory::ScrollView(root, "List");
  Factory::Size(list.node(), 400, 300);
  Factory::Column(list.content()->node(), 4);
  for (int i = 0; i < 300; ++i)
    Factory::Button(list.content()->node(), "Row " + std::to_string(i), "common.yes")
        .clicked.Listen(&hearer, &Hearer::Press);
  // Gives the content a canvas of its own, which the next line reads, so its parts can be counted
  // apart from the rest.
  QueltScrollCanvas::Isolate(&list);
  Canvas& canvas = *list.content()->node().Get<Canvas>();
  stage.Run(0.1);
  // Each button is counted with three parts, 900 for the whole list. A view of 300 needs only a
  // few rows, so fewer than 90 may be drawn.
  size_t all = 300 * 3, drawn = canvas.Parts().size();
  EXPECT_LT(drawn, all / 10);
  stage.Click("Row 1");
  list.SetPosition({0, 0});
  stage.Frame();
  EXPECT_LT(canvas.Parts().size(), all / 10);
  stage.Click("Row 299");
  EXPECT_EQ(hearer.presses, 2);
  // Moves to the end of the list, where the view stands now. Nothing scrolls, so the rows have to
  // be examined again when the order changes, not just when the list moves.
  stage.Find("Row 0").SetIndex(299);  // what comes into view without scrolling
  stage.Frame();
  EXPECT_FALSE(stage.Find("Row 0").Get<Box>()->offstage());
  // Without it all rows are drawn, which also shows that it was the one that left them out.
  list.node().Get<QueltRowsInView>()->SetEnabled(false);
  EXPECT_GE(canvas.Parts().size(), all);
}

// Three fit side by side, and one more than that would stand alone below them.
TEST_F(WidgetsTest, NoCellOfAGridIsLeftAloneInASecondRow) {
  // What the first row holds with one to seven cells. Three cells of 100 with gaps of 10 take
  // exactly the 320 there are. With four the row gives one up, so they stand two by two; five
  // stand as three and two.
  constexpr std::array InFirstRow{1, 2, 3, 2, 3, 3, 3};
  for (const Vector2 cell : {Vector2{100, 40}, Vector2{100, 120}}) {  // the first ones share the width
    Box& place = Factory::Rect(root, "Place");
    Factory::Column(place, 0);
    Quelt::Creator::CreatorUI::Loose(place);
    place.SetSize({320, 600});
    Box& grid = Quelt::Creator::CreatorUI::Grid(place, "Grid", cell, 10);
    for (const int expected : InFirstRow) {
      Factory::Rect(grid, "Cell");
      for (int i = 0; i < 3; ++i) stage.Frame();
      const auto& cells = grid.node().children();
      // Cells on the same height as the first one form the first row.
      const float top = cells.front()->position().y;
      EXPECT_EQ(std::ranges::count_if(cells, [top](const Node* one) { return one->position().y == top; }), expected)
          << cells.size() << " cells, " << cell.y << " high";
    }
    DestroyNow(place.node());
  }
}

TEST(Numbers, AreReadInBothNotations) {
  Stage stage(StartQuelt);
  struct Case {
    const char* text;
    float value;
  };
  // The 7 is the value to fall back on, and it comes back for empty text, for words, and for a
  // number with too many dots. Comma and dot both part the decimals, and spaces around the number
  // don't matter.
  for (const Case& it :
       {Case{"1.5", 1.5f}, {"1,5", 1.5f}, {" -0,25 ", -0.25f}, {"1e2", 100}, {"", 7}, {"wide", 7}, {"1.2.3", 7}}) {
    EXPECT_FLOAT_EQ(QueltNumbers::Parse(it.text, 7), it.value) << it.text;
  }
}

TEST(PlainText, LosesWhatWebPagesWrite) {
  EXPECT_EQ(QueltPlainText::Clean("<p>Hello&nbsp;&amp;<br>welcome</p>"), "Hello &\nwelcome");
  // A lone sign with nothing like a tag behind it is part of the text and has to stay.
  EXPECT_EQ(QueltPlainText::Clean("1 < 2"), "1 < 2");
}

}  // namespace
