/*
 * Drives buttons, toggles, sliders, scrolled lists and drop-downs as a user would, through a
 * simulated mouse, finger and keyboard, and compares their state and the events they send. The
 * fixture puts the controls into a column on one panel. Changes are noted as text in a shared
 * component, and reading the notes empties them, so an expectation covers what was heard since the
 * previous reading. The list tests add ten rows and let a frame pass before they begin.
 */
#include <gtest/gtest.h>

#include "engine/input/Keyboard.h"
#include "engine/interface/controls/FineStart.h"
#include "engine/interface/graphics/Masks.h"
#include "tests/support/engine/Plain.h"
#include "tests/support/engine/Stage.h"

namespace {

// Serves as owner of the listening actions and as their log. Notes are joined with ", ", so both a
// missing event and a surplus one change the string.
struct Ears : Component {
  std::string heard;
  void Note(std::string what) { heard += (heard.empty() ? "" : ", ") + what; }
  std::string Take() { return std::exchange(heard, {}); }
};

struct ControlsTest : testing::Test {
  // The order of these members matters: ears are made from the stage and the panel from the
  // canvas, so those must come first.
  Stage stage;
  Plain plain;
  Canvas& canvas = Plain::AddCanvas();
  Ears& ears = stage.Add("Ears").Add<Ears>();
  Node& panel = canvas.node().AddChild("Panel");

  ControlsTest() {
    panel.Add<Box>().SetSize({400, 600});
    panel.Add<ColumnLayout>().SetSpacing(20);
  }
};

TEST_F(ControlsTest, ButtonsHearClicksUnlessSwitchedOff) {
  Button& button = plain.AddButton(panel, "Save", "Save");
  int presses = 0;
  button.clicked.Listen(Action<>(&ears, [&presses] { ++presses; }));
  stage.Click("Save");
  EXPECT_EQ(presses, 1);
  EXPECT_EQ(button.state(), Control::State::Hovered);
  stage.HoldMouse(true);
  EXPECT_EQ(button.state(), Control::State::Pressed);
  stage.Run(0.2);
  EXPECT_EQ(button.target->tint(), button.tints.pressed);
  // Letting go away from the button is no click, so the count stays at 1.
  stage.MoveMouse({10, 10});
  stage.HoldMouse(false);
  EXPECT_EQ(presses, 1);
  EXPECT_EQ(button.state(), Control::State::Normal);

  auto& group = panel.Add<Group>();
  group.SetInteractable(false);
  EXPECT_EQ(button.state(), Control::State::Disabled);
  stage.Click("Save");
  // A direct submit is refused as well as the mouse while the group above is switched off.
  button.OnSubmit();
  EXPECT_EQ(presses, 1);
  group.SetInteractable(true);
  button.SetInteractable(false);
  stage.Click("Save");
  EXPECT_EQ(presses, 1);
  button.SetInteractable(true);
  EventSystem::Current()->Select(&button.node());
  stage.Press(Key::Enter);
  EXPECT_EQ(presses, 2);
}

TEST_F(ControlsTest, TogglesShowTheirMark) {
  Toggle& toggle = plain.AddToggle(panel, "Sound", "Sound");
  toggle.changed.Listen(Action<bool>(&ears, [this](bool on) { ears.Note(on ? "on" : "off"); }));
  EXPECT_EQ(toggle.mark()->tint().a, 0);
  stage.Click("Sound/Label");
  EXPECT_EQ(toggle.mark()->tint().a, 1);
  toggle.SetQuietly(false);
  EXPECT_EQ(toggle.mark()->tint().a, 0);
  // After the quiet change the toggle is off already, so this sends nothing. The two notes come
  // from the click and from the next line.
  toggle.SetOn(false);
  toggle.SetOn(true);
  EXPECT_EQ(ears.Take(), "on, on");
}

TEST_F(ControlsTest, SlidersFollowThePointer) {
  Slider& slider = plain.AddSlider(panel, "Volume", 0);
  slider.SetRange(0, 10, true);
  slider.changed.Listen(
      Action<float>(&ears, [this](float value) { ears.Note(std::to_string(static_cast<int>(value))); }));
  stage.Click("Volume");
  EXPECT_EQ(slider.value(), 5);
  // Taken beside its middle it doesn't jump.
  Vector2 middle = stage.Reach(stage.Find("Handle"));
  stage.MoveMouse(middle + Vector2{6, 0});
  stage.HoldMouse(true);
  EXPECT_EQ(slider.value(), 5);
  // The handle was taken 6 beside its middle, and that offset is kept. The 76 moved are a fifth of
  // the 380 wide track, or 2 of 10, which leads from 5 to 7.
  stage.MoveMouse(middle + Vector2{6 + 76, 0});
  EXPECT_EQ(slider.value(), 7);
  stage.MoveMouse({1900, 0});
  stage.HoldMouse(false);
  slider.SetQuietly(3);
  // Rounded to a whole number this is the 3 it already has, and the NaN after it is ignored, so
  // neither is heard. Far outside the track the drag had stopped at 10.
  slider.SetValue(3.2f);
  slider.SetValue(std::nanf(""));
  EXPECT_EQ(ears.Take(), "5, 7, 10");
  EXPECT_NEAR(slider.fill()->width(), 380 * 0.3f, 0.1f);
  slider.SetAlong(Along::RightToLeft);
  EXPECT_EQ(slider.handle()->anchorMin().x, 0.7f);
}

TEST_F(ControlsTest, SmallValuesMayHaveMoreOfTheTrack) {
  Slider& slider = plain.AddSlider(panel, "Distance", 0);
  slider.node().Add<FineStart>();
  slider.SetRange(0, 40);
  stage.Click("Distance");
  // Half of the track gives an eighth of the range, 5 of 40, instead of 20. The arrow key then
  // moves the handle by a twentieth of the track, not the value by a twentieth of the range.
  EXPECT_NEAR(slider.value(), 5, 0.1f);
  EXPECT_NEAR(slider.handle()->anchorMin().x, 0.5f, 0.01f);
  EventSystem::Current()->Select(&slider.node());
  stage.Press(Key::Right);
  EXPECT_NEAR(slider.handle()->anchorMin().x, 0.55f, 0.01f);
  stage.Press(Key::End);
  EXPECT_EQ(slider.value(), 40);
}

struct ListTest : ControlsTest {
  ScrollView& list = plain.AddList(panel, "List");
  // Ten rows of 50 make 500 in a view of 200, so the content can move by 300; the limits expected
  // below follow from this. Filling again adds to the rows that are there.
  void Fill(int rows) {
    for (int i = 0; i < rows; ++i) {
      Node& row = list.content()->node().AddChild("Row " + std::to_string(i));
      row.Add<Image>();
      row.Add<LayoutSize>().SetMinHeight(50);
    }
  }
  void SetUp() override {
    list.node().Add<LayoutSize>().SetMinHeight(200).SetFlexibleWidth(1);
    Fill(10);
    stage.Frame();
  }
  float Top() { return list.content()->anchoredPosition().y; }
};

TEST_F(ListTest, ScrollsWithinItsLimits) {
  // Vertically 1 is the top and 0 the end, while the content's offset grows from 0 to 300.
  EXPECT_EQ(list.position(), (Vector2{0, 1}));
  stage.Scroll("List", -2);
  EXPECT_EQ(Top(), 56);
  stage.Scroll("List", -100);
  EXPECT_EQ(Top(), 300);
  EXPECT_EQ(list.position().y, 0);
  EXPECT_EQ(list.verticalBar()->value(), 0);
  list.SetPosition({0, 0.5f});
  EXPECT_EQ(Top(), 150);
  // Rows go: it never shows more emptiness than it must.
  for (int i = 0; i < 7; ++i) Destroy(*stage.Find("Content").children()[static_cast<size_t>(i)]);
  // Three rows are left, 150 in a view of 200: the offset returns to 0, the bar hides and the view
  // gets back its 10 of width. Seven more restore the 500.
  stage.Run(0.1);
  EXPECT_EQ(Top(), 0);
  EXPECT_FALSE(list.verticalBar()->node().active());
  EXPECT_EQ(list.viewport()->width(), 400);
  Fill(7);
  stage.Run(0.1);
  EXPECT_TRUE(list.verticalBar()->node().active());
  EXPECT_EQ(list.viewport()->width(), 390);
}

TEST_F(ListTest, WhatIsScrolledAwayIsNotClicked) {
  // Rows 0 to 3 fill the view, so 50 further down lies Row 4, which is cut off there and must not
  // be hit.
  Vector2 below = stage.Reach(stage.Find("Row 3")) - Vector2{0, 50};
  EXPECT_FALSE(Hits::First(below) && Hits::First(below).node->IsBelow(list));
  stage.Scroll("List", -100);
  EXPECT_THROW(stage.Click("Row 0"), std::exception);
}

TEST_F(ListTest, FollowsAFingerAndGlidesOn) {
  Button& button = stage.Find("Row 2").Add<Button>();
  int presses = 0;
  button.clicked.Listen(Action<>(&ears, [&presses] { ++presses; }));
  Vector2 at = stage.Reach(stage.Find("Row 2"));
  stage.Touch(at);
  for (int i = 1; i <= 5; ++i) stage.Touch(at + Vector2{0, 12.0f * static_cast<float>(i)});
  // The finger went 60, of which 12 are used up before the drag begins. From then on the row's
  // button has lost its click.
  EXPECT_EQ(Top(), 48);  // the threshold is left out
  stage.LiftFinger();
  EXPECT_EQ(presses, 0);
  stage.Run(0.3);
  EXPECT_GT(Top(), 60);
  stage.Run(3);
  float rest = Top();
  stage.Run(0.5);
  EXPECT_EQ(Top(), rest);

  list.movement = ScrollView::Movement::Elastic;
  list.SetPosition({0, 1});
  stage.Touch(at);
  for (int i = 1; i <= 10; ++i) stage.Touch(at - Vector2{0, 12.0f * static_cast<float>(i)});
  // The finger pulls 120 past the top, but the content gives way by less than 100 and springs back
  // to 0 once released.
  EXPECT_LT(Top(), -30);
  EXPECT_GT(Top(), -100);
  stage.LiftFinger();
  stage.Run(1);
  EXPECT_NEAR(Top(), 0, 0.01f);
}

TEST_F(ListTest, ItsBarIsAHandleToo) {
  stage.Drag("List/Scrollbar/Sliding Area/Handle", Vector2{0, -39.2f});
  // A third of the 300 the content can move, so 39.2 has to be a third of the handle's way.
  EXPECT_NEAR(Top(), 100, 0.5f);
  list.changed.Listen(Action<Vector2>(&ears, [this](Vector2) { ears.Note("changed"); }));
  list.content()->SetAnchoredPosition({0, 150});  // others may move it
  stage.Frame();
  EXPECT_EQ(ears.Take(), "changed");
  EXPECT_NEAR(list.verticalBar()->value(), 0.5f, 0.001f);
  list.Show(*stage.Find("Row 9").Get<Box>());
  EXPECT_EQ(Top(), 300);
}

TEST_F(ControlsTest, DropDownsOpenOverEverything) {
  canvas.SetOrder(500);
  DropDown& drop = plain.AddDropDown(panel, "Language", {"English", "Français", "Deutsch"});
  drop.changed.Listen(Action<int>(&ears, [this](int value) { ears.Note(std::to_string(value)); }));
  EXPECT_EQ(drop.caption->text(), "English");
  stage.Click("Language");
  // The list lies ten above the canvas's own order and the blocker directly beneath it, where it
  // catches clicks beside the list. With a fixed order, a canvas at 500 could cover them.
  EXPECT_EQ(stage.Shown("Dropdown List").Get<Canvas>()->order(), 510);
  EXPECT_EQ(stage.Shown("Blocker").Get<Canvas>()->order(), 509);
  EXPECT_EQ(stage.Shown("Dropdown List").Get<Box>()->height(), 3 * 36 + 8);
  stage.Click("Item 1: Français");
  EXPECT_EQ(drop.caption->text(), "Français");
  EXPECT_FALSE(stage.Has("Dropdown List"));
  EXPECT_FALSE(stage.Has("Blocker"));

  stage.Click("Language");
  stage.ClickAt({5, 5});  // beside it
  EXPECT_FALSE(drop.isOpen());
  drop.SetQuietly(2);
  EXPECT_EQ(ears.Take(), "1");

  // The list has to stay clickable outside this clipping box, although it belongs to the
  // drop-down.
  drop.node().Add<ClipBox>();  // the page it stands on ends there
  stage.Click("Language");
  stage.Click("Item 0: English");
  EXPECT_EQ(ears.Take(), "0");

  stage.Click("Language");  // and on with the keys
  // The keys start at the present value: from 0, one step down and Enter choose 1.
  stage.Press(Key::Down);
  stage.Press(Key::Enter);
  EXPECT_EQ(ears.Take(), "1");

  // No room below: the list opens upwards.
  panel.Get<Box>()->SetAnchors({0.5f, 0}).SetAnchoredPosition({0, -240});
  stage.Click("Language");
  EXPECT_GT(stage.Shown("Dropdown List").position().y, drop.node().position().y);
}

TEST_F(ControlsTest, ACopiedFormWorksByItself) {
  Toggle& toggle = plain.AddToggle(panel, "Sound", "Sound");
  plain.AddDropDown(panel, "Language", {"English", "Français"});
  Node& copy = panel.Copy(&canvas.node());
  // Both forms have the same names, so the original must be hidden for the clicks to reach the
  // copy. If the copy still referred to the original's parts, its mark and caption would not
  // follow.
  panel.SetActive(false);
  stage.Click("Sound");
  EXPECT_FALSE(toggle.isOn());
  EXPECT_TRUE(copy.Below<Toggle>()->isOn());
  EXPECT_EQ(copy.Below<Toggle>()->mark()->tint().a, 1);
  stage.Click("Language");
  stage.Click("Item 1: Français");
  EXPECT_EQ(copy.Below<DropDown>()->caption->text(), "Français");
}

}  // namespace
