/*
 * Presses keys on a small screen of buttons, fields, lists and menus, and checks which node has
 * the focus afterwards. The fixture starts Quelt on a stage and lays out a column under a canvas.
 * A test fills it, lets the stage run for a moment, then sends keys through After, which gives
 * back the focused names as one string. Presses of the test's own buttons are gathered in told, so
 * that where the focus went and what it set off can be checked apart.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/files/FileDialog.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltContextMenu.h"
#include "app/interface/widgets/QueltFormNavigation.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

struct FocusTest : testing::Test {
  static constexpr Key Tab = Key::Tab, Left = Key::Left, Right = Key::Right, Up = Key::Up, Down = Key::Down,
                       Enter = Key::Enter;
  // Members are made in the order they stand here, so the stage must come before root, which is a
  // node on it.
  Stage stage{StartQuelt};
  Node& root = stage.Add("Screen");
  std::string told;

  FocusTest() {
    root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
    root.Add<PointerTester>();
    Factory::Column(root, 12, {40, 40, 40, 40});
  }
  QueltButton& Add(const std::string& name, Node* parent = nullptr) {
    QueltButton& button = Factory::Button(parent ? *parent : root, name, "common.confirm");
    // The name is copied into the action, because the reference may point to a temporary that is
    // gone when Add returns.
    button.clicked.Listen(Action<>([this, name] { told += name + " "; }));
    return button;
  }
  // What has the focus after each of these keys.
  std::string After(std::initializer_list<Key> keys) {
    // Each name is followed by a space, and "-" stands for no focus. Escape, then Tab to First,
    // thus reads "- First ".
    std::string names;
    for (Key key : keys) {
      stage.Press(key);
      stage.Frame();
      Node* selected = EventSystem::Selected();
      names += (selected ? selected->name : "-") + " ";
    }
    return names;
  }
};

// Off is passed over because it can't be pressed, and both Covered buttons because a panel lies on
// them. The password field takes two stops, Box and Reveal. Text is a stop without any button in
// it, as its content of 400 is higher than its 60. The seventh Tab is back at First.
TEST_F(FocusTest, TabGoesThroughAllThatCanBePressed) {
  Add("First");
  Factory::Switch(root, "Switch", "common.confirm");
  Add("Off").SetInteractable(false);
  Factory::Size(Factory::Slider(root, "Slider"), 300, 28);
  Factory::Field(root, "Field", "common.confirm", "", true);
  Node& cover = Factory::Rect(root, "Place");
  Factory::Size(cover, 200, 60);
  Add("Covered", &cover);
  ScrollView& list = Factory::ScrollView(cover, "List");
  Factory::Stretch(*list.node().Get<Box>());
  Add("Covered too", &list.content()->node());
  Factory::Stretch(Factory::Panel(cover, "Cover", ColorRole::Surface, 0).box());
  ScrollView& text = Factory::ScrollView(root, "Text");
  Factory::Size(text, 300, 60);
  Factory::Column(*text.content(), 0);
  Factory::Size(Factory::Rect(*text.content(), "Long"), 100, 400);
  stage.Run(0.2);
  EXPECT_EQ(After({Tab, Tab, Tab, Tab, Tab, Tab, Tab}), "First Switch Slider Box Reveal Text First ");
  stage.Press(Key::LeftShift, Tab);
  EXPECT_EQ(EventSystem::Selected()->name, "Text");
  // PageDown goes to the text that has the focus and scrolls it by more than 30.
  After({Key::PageDown});
  EXPECT_GT(text.content()->anchoredPosition().y, 30);
  // Escape drops the focus, Tab starts again at First, and Space presses it, which is the one
  // entry in told.
  EXPECT_EQ(After({Key::Escape, Tab, Key::Space}), "- First First ");
  EXPECT_EQ(told, "First ");
}

// With "4" in the field, typing "6" after Tab gives "46" for words, as the caret is at the end,
// and "6" for a decimal, as the old number is marked and replaced. The first field is still there
// in the second round, so Tab goes on from it to the new one.
TEST_F(FocusTest, TabGoesOnInWordsAndReplacesNumbers) {
  for (const bool number : {false, true}) {
    TextField& field = Factory::Field(root, "Field", "common.confirm").input;
    if (number) field.SetContent(TextField::Content::Decimal);
    field.SetText("4");
    stage.Run(0.2);
    stage.Press(Tab);
    stage.Type("6");
    EXPECT_EQ(field.text(), number ? "6" : "46");
  }
}

// A space would press the cross beside the line just written, and take it out.
TEST_F(FocusTest, TabGoesDownAListThatIsWritten) {
  for (const char* name : {"One", "Two"}) {
    Node& row = Factory::Rect(root, name);
    Factory::Size(row, 400, 44);
    Factory::Row(row, 6);
    Factory::Field(row, "Field", "common.confirm");
    Quelt::Creator::CreatorUI::IconButton(row, "Remove", "close", "common.close", [this] { told += "removed "; });
  }
  Add("More");
  stage.Run(0.2);
  After({Tab});
  for (const char* words : {"Leave by the stairs", "Call for help"}) {
    stage.Type(words);
    // From a field that was just written, Tab goes to the next row's field and passes the Remove
    // button. After the last row it reaches More.
    After({Tab});
  }
  EXPECT_EQ(EventSystem::Selected()->name, "More");
  EXPECT_EQ(stage.Find("Two").Below<TextField>()->text(), "Call for help");
  // Backwards nothing is passed over: the stop before More is the Remove button of the second row.
  stage.Press(Key::LeftShift, Tab);
  EXPECT_EQ(EventSystem::Selected()->name, "Remove");
  EXPECT_EQ(told, "");
}

// The grid has A B C above D E. Right goes from A to B, Down to E, Left to D; the second Left
// finds no neighbour and stays at D, and Up returns to A.
TEST_F(FocusTest, ArrowsChooseAndMoveAmongNeighbours) {
  Node& grid = Factory::Rect(root, "Grid");
  grid.Add<GridLayout>().SetCell({160, 60}).SetColumns(3);
  for (const char* name : {"A", "B", "C", "D", "E"}) Add(name, &grid);
  Slider& slider = Factory::Slider(root, "Slider", 0.5f);
  DropDown& choice = Factory::Dropdown(root, "Choice");
  Factory::Size(choice, 300, 44);
  choice.SetOptions(std::vector<std::string>{"one", "two", "three"});
  stage.Run(0.2);
  EXPECT_EQ(After({Tab, Right, Down, Left, Left, Up}), "A B E D D A ");
  // Four Tabs pass B, C, D and E and the fifth reaches the slider. There the arrows change the
  // value instead of moving the focus: two steps of 0.05 take 0.5 to 0.6.
  After({Tab, Tab, Tab, Tab, Tab, Right, Right});
  EXPECT_NEAR(slider.value(), 0.6f, 1e-4f);
  // Enter opens the list at "one", two steps down reach "three", and Enter takes it, which is
  // index 2.
  After({Tab, Enter, Down, Down, Enter});
  EXPECT_EQ(choice.value(), 2);
  // Escape closes the list without taking the item that Up went to, so the value stays 2 and the
  // focus returns to the drop-down. Just the start of the first name is compared.
  EXPECT_EQ(After({Enter, Up, Key::Escape}).substr(0, 5), "Item ");
  EXPECT_EQ(choice.value(), 2);
  EXPECT_FALSE(choice.isOpen());
  EXPECT_EQ(EventSystem::Selected(), &choice.node());
}

// Who comes back to a password types it anew, and corrects a name.
TEST_F(FocusTest, TabMarksWhatCannotBeSeen) {
  TextField* name = &Factory::Field(root, "Name", "common.confirm").input;
  TextField* password = &Factory::Field(root, "Password", "common.confirm", "", true).input;
  name->SetText("Len");
  password->SetText("wrong");
  stage.Run(0.2);
  // "a" is added to "Len", while "right" replaces the whole of "wrong".
  for (const char* typed : {"a", "right"}) {
    stage.Press(Tab);
    stage.Type(typed);
  }
  EXPECT_EQ(name->text() + " " + password->text(), "Lena right");
}

TEST_F(FocusTest, TabPassesAListThatSomethingCovers) {
  Node& frame = Factory::Rect(root, "Frame");
  Factory::Size(frame, 400, 200);
  ScrollView& list = Factory::ScrollView(frame, "List");
  Factory::Column(*list.content(), 8);
  Add("Covered", &list.content()->node());
  Factory::Stretch(list.node().Need<Box>());
  Factory::Stretch(Factory::Panel(frame, "Cover", ColorRole::Surface, 0).box());
  Add("Free");
  stage.Run(0.2);
  // Neither the covered list nor the button in it is a stop, so the second Tab comes round to Free
  // again.
  EXPECT_EQ(After({Tab, Tab}), "Free Free ");
}

TEST_F(FocusTest, PopupsKeepTheFocusAndGiveItBack) {
  Add("Delete").clicked.Listen(Action<>([] { QueltPopup::Ask("Delete?", "", "Delete", "Keep", {}, {}, true); }));
  Add("Other");
  stage.Run(0.2);
  // The safe answer is at hand, and Tab never leaves the question.
  EXPECT_EQ(After({Tab, Enter, Tab, Tab, Enter}), "Delete CancelButton ConfirmButton CancelButton Delete ");
  EXPECT_FALSE(QueltPopup::IsOpen());
  // Who uses the pointer is left alone.
  stage.Click("Delete");
  stage.Run(0.2);
  EXPECT_FALSE(EventSystem::Selected());
  EXPECT_EQ(After({Key::Escape}), "- ");
}

// One Escape closes one layer. The first shuts the file dialog and gives the focus back to Cancel
// in the prompt beneath; the second shuts the prompt and gives it back to Ask.
TEST_F(FocusTest, EscapeIsForWhatLiesOnTop) {
  Add("Ask").clicked.Listen(
      Action<>([] { QueltPrompt::Ask("Name", "", {{"common.confirm"}}, "common.confirm", {}, {}); }));
  stage.Run(0.2);
  EXPECT_EQ(After({Tab, Enter, Tab}), "Ask Box Cancel ");
  QueltFilePicker::ChooseFile({});
  EXPECT_EQ(After({Key::F1, Key::Escape}), "Files Cancel ");
  EXPECT_FALSE(FileDialog::IsOpen());
  EXPECT_EQ(After({Key::Escape}), "Ask ");
  EXPECT_FALSE(QueltPrompt::IsOpen());
}

TEST_F(FocusTest, ArrowsGoIntoSubMenusAndOut) {
  using Item = QueltContextMenu::Item;
  Add("Menu").clicked.Listen(Action<>([this] {
    QueltContextMenu::Open(
        {300, 500},
        {Item::Literal("Edit", "", {}),
         Item::SubLiteral("Move", "", {Item::Literal("Here", "", Action<>([this] { told += "moved "; }))})});
  }));
  stage.Run(0.2);
  After({Tab, Enter, Down, Right, Left});
  // Left has closed the sub-menu, so Edit and Move are left; with Here still open there would be
  // three rows.
  EXPECT_EQ(stage.Find("QueltContextMenu").AllBelow<QueltMenuRow>(false).size(), 2u);
  // The focus is still on Move: the first Enter opens its sub-menu, the second takes Here, closes
  // the menu and returns to the button.
  EXPECT_EQ(After({Enter, Enter}), "Row Menu ");
  EXPECT_EQ(told, "Menu moved ");
}

TEST_F(FocusTest, EnterIsForTheButtonThatHasTheFocusAndElseForTheForm) {
  Node& form = Factory::Rect(root, "Form");
  Factory::Column(form, 12);
  Factory::Field(form, "Name", "common.confirm");
  Add("Forgot", &form);
  QueltButton& send = Add("Send", &form);
  form.Add<QueltFormNavigation>([&](QueltFormNavigation& way) { way.submitButton = Ref<Button>(send); });
  stage.Run(0.2);
  stage.Type("Lena");
  // Name had the focus without a click or a Tab, so one Tab reaches Forgot. Enter presses that
  // button and doesn't send the form as well.
  After({Tab, Enter});
  EXPECT_EQ(told, "Forgot ");
  stage.Press(Key::LeftShift, Tab);
  After({Enter, Enter});  // a key that bounces sends nothing twice
  EXPECT_EQ(told, "Forgot Send ");
  // Without this pause the next Enter might be dropped as a bounce, and the check wouldn't show
  // that the disabled group stops it.
  stage.Run(1);
  form.Add<Group>().SetInteractable(false);  // it waits for an answer
  After({Enter});
  EXPECT_EQ(told, "Forgot Send ");
}

TEST_F(FocusTest, AToastCanBeAnsweredInItsTime) {
  QueltToasts::ShowAction("Deleted", "delete", "Undo", Action<>([this] { told += "undone "; }), 1);
  stage.Run(0.5);
  EXPECT_EQ(After({Tab}), "Toast ");
  // The toast is made for one second, but with the focus on it it's still there after three more,
  // and Enter can undo.
  stage.Run(3);
  After({Enter});
  EXPECT_EQ(told, "undone ");
}

}  // namespace
