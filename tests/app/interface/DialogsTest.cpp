/*
 * Opens popups, prompts and windows on a simulated stage, then clicks, types or measures as a user
 * would meet them. Answers arrive at an Owner component, whose counters and string show which
 * callback ran and how often. The window tests build a modal with CreatorUI, fill its body or
 * footer, show it and compare positions on screens of different shape. Running the stage between
 * opening and measuring lets layout and movement come to rest.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/Halves.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/screen/VisualArea.h"
#include "base/Text.h"
#include "engine/interface/canvas/Seen.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

// Takes the answers of popups and prompts. It is a component on its own node, so a test can
// destroy it while a question is still open.
struct Owner : Component {
  int confirmed = 0, cancelled = 0;
  std::string said;
  void Confirm() { ++confirmed; }
  void Cancel() { ++cancelled; }
  void AskAgain() { QueltPopup::Notify("And", "one more"); }
  // The bar keeps fields apart, so one string shows both their number and their order, as in
  // "abcd|xyz".
  void Take(const QueltPrompt::Values& values) { said = ::Text::Join(values, "|"); }
};

struct DialogsTest : testing::Test {
  Stage stage{StartQuelt};
  Owner& owner = stage.Add("Owner").Add<Owner>();
  // The last argument marks the question as harmful, which means that Enter doesn't confirm it.
  void Ask() {
    QueltPopup::Ask("Delete?", "It goes.", "Delete", "Cancel", {&owner, &Owner::Confirm}, {&owner, &Owner::Cancel},
                    true);
  }
};

TEST_F(DialogsTest, APopupIsAnsweredOnce) {
  Ask();
  stage.Run(0.5);
  EXPECT_TRUE(QueltPopup::IsOpen());
  stage.Click("ConfirmButton");
  stage.Run(0.5);
  EXPECT_FALSE(QueltPopup::IsOpen());
  Ask();
  stage.Run(0.5);
  stage.Press(Key::Escape);
  // One confirmation from the click and one cancel from Escape: neither question reported twice,
  // nor to both callbacks.
  EXPECT_EQ(owner.confirmed, 1);
  EXPECT_EQ(owner.cancelled, 1);
}

TEST_F(DialogsTest, TheLastOfTwoPopupsStands) {
  Ask();
  // Takes the place of the open question without answering it, so neither of that question's
  // callbacks may run.
  QueltPopup::Notify("Saved", "All is well.", "Fine", {&owner, &Owner::AskAgain});
  stage.Run(0.5);
  EXPECT_EQ(stage.Shown("QueltPopup/Blocker/Panel/Title").Get<Label>()->text(), "Saved");
  stage.Click("ConfirmButton");
  stage.Run(0.5);
  EXPECT_EQ(stage.Shown("QueltPopup/Blocker/Panel/Title").Get<Label>()->text(), "And");  // an answer may ask again
  EXPECT_EQ(owner.confirmed + owner.cancelled, 0);
}

TEST_F(DialogsTest, WordsThatComeLaterMoveNoAnswer) {
  Ask();
  stage.Run(0.5);
  const Vector2 before = stage.Reach("ConfirmButton");
  // The message grows by two lines, yet the button may shift by less than one unit, or a click
  // already on its way would miss it.
  QueltPopup::Reword("It goes.\n\nThree people are in there.");
  stage.Run(0.5);
  EXPECT_LT((stage.Reach("ConfirmButton") - before).Length(), 1);
}

TEST_F(DialogsTest, AnAnswerToSomebodyGoneIsNoAnswer) {
  Ask();
  stage.Run(0.3);
  // The popup outlives the one who asked. The click below must still close it, though nobody is
  // left to be told.
  Destroy(owner.node());
  stage.Run(0.3);
  stage.Click("ConfirmButton");
  stage.Run(0.5);
  EXPECT_FALSE(QueltPopup::IsOpen());
}

TEST_F(DialogsTest, AClickBesideThrowsNothingAwayThatIsTyped) {
  // The first prompt is still open when the second is asked, so the round with nothing typed also
  // needs the new prompt to replace the old one.
  for (const char* typed : {"Lab", ""}) {
    QueltPrompt::Ask("Name", "", {{"common.confirm", ""}}, "common.confirm", {}, {&owner, &Owner::Take});
    stage.Run(0.5);
    stage.Type(typed);
    stage.ClickAt({5, 5});
    stage.Run(0.5);
    EXPECT_EQ(stage.Has("QueltPrompt"), *typed != 0) << typed;
  }
}

TEST_F(DialogsTest, ACardThatGrowsMovesOnlyWhereItsButtonsWouldLeaveTheScreen) {
  using Quelt::Creator::CreatorUI;
  const Own<Quelt::Creator::CreatorModal> modal = CreatorUI::MakeModal("Growing", "common.confirm", 400);
  Box& list = CreatorUI::Column(*modal->body, "List", 0);
  Box& button = *CreatorUI::Button(*modal->footer, "common.close", ButtonVariant::Primary, "", {}).node().Get<Box>();
  modal->HangInMiddle();
  modal->Show(true);
  // Gives the list a height, waits until the card has settled and returns the lower edge of the
  // box; 0 is the bottom of the screen.
  const auto reaches = [&](const Box& box, float height) {
    QueltUIFactory::Size(list, -1, height);
    stage.Run(0.6);
    return box.Corners()[0].y;
  };
  const float before = reaches(modal->title->box(), 0);
  // A growth of 100 still has room below, so the title stays where it was, to within one unit.
  EXPECT_NEAR(reaches(modal->title->box(), 100), before, 1);
  // With a list of 0.7 of the canvas height the button would fall off the screen unless the card
  // moved up.
  EXPECT_GT(reaches(button, 0.7f * modal->canvas->node().Get<Box>()->height()), 0);
}

// Under fingers, a window that has room is larger than what lies around; on a phone more than on a tablet.
TEST_F(DialogsTest, WindowsAreLargerUnderFingersWhereTheyHaveRoom) {
  using Quelt::Creator::CreatorUI;
  DeviceManager& device = stage.Add("Device").Add<DeviceManager>();
  struct Case {
    DeviceManager::device device;
    Vector2 screen;
    float width, larger;
  };
  // The long phone screen gives 1.3, the squarer one 1.15. A width of 2100 leaves no room to grow
  // and a PC asks for no growth, so both stay at 1.
  for (const Case& one :
       {Case{DeviceManager::MOBILE, {1600, 720}, 600, 1.3f}, Case{DeviceManager::MOBILE, {1280, 960}, 600, 1.15f},
        Case{DeviceManager::MOBILE, {1600, 720}, 1560, 1.29f},  // its lists give up some of their width
        Case{DeviceManager::MOBILE, {1600, 720}, 2100, 1}, Case{DeviceManager::PC, {1600, 720}, 600, 1}}) {
    device.myDevice = one.device;
    Screen::Set(one.screen);
    const Own<Quelt::Creator::CreatorModal> modal = CreatorUI::MakeModal("Window", "common.confirm", one.width, 400);
    // An ordinary canvas on the same screen serves as the measure: the ratio of the two scales is
    // the enlargement alone, whatever the screen does to both.
    const Canvas& around = CreatorUI::Canvas("Around");
    modal->Show(true);
    stage.Run(0.5);
    EXPECT_NEAR(modal->canvas->Scale() / around.Scale(), one.larger, 0.01f) << one.screen.x << " " << one.width;
    const std::array<Vector3, 4> corners = QueltScreen::ScreenCorners(*modal->card);
    // Corner 0 is the lower left and corner 2 the upper right, so these two tell whether the whole
    // card is on the screen.
    EXPECT_TRUE(corners[0].x >= 0 && corners[2].x <= one.screen.x && corners[0].y >= 0 && corners[2].y <= one.screen.y);
    DestroyNow(around.node());
  }
}

// It is higher than a phone: one needn't scroll for what has room there.
TEST_F(DialogsTest, OnATabletAWindowShowsAllItHolds) {
  AsPhone(stage);
  for (const auto& [screen, whole] : {std::pair{Vector2{1600, 720}, false}, {Vector2{1280, 960}, true}}) {
    Screen::Set(screen);
    const auto modal = Quelt::Creator::CreatorUI::MakeModal("Window", "common.confirm", 600, 320);
    QueltUIFactory::Size(QueltUIFactory::Rect(*modal->body, "Rows"), -1, 600);
    modal->Show(true);
    stage.Run(0.5);
    // The window asks for a height of 320 but holds a row of 600. On the tablet it must grow until
    // the row is in view; 599 allows for rounding.
    EXPECT_EQ(modal->body->node().Above<ScrollView>()->viewport()->height() >= 599, whole) << screen.x;
  }
}

TEST_F(DialogsTest, OnATabletAllWindowsHaveLettersOfOneSizeAndFitTheScreen) {
  using Quelt::Creator::CreatorUI;
  AsPhone(stage);
  Screen::Set({1440, 1080});
  float usual = 0;
  // A negative height marks a window that is also told to fill the screen: -700 is made with 700
  // and then FillWindow.
  for (const Vector2 size : {Vector2{460, 0}, {1160, 0}, {1240, 860}, {1240, -700}}) {
    const auto modal = CreatorUI::MakeModal("Window", "common.confirm", size.x, std::abs(size.y));
    if (size.y < 0) modal->FillWindow();
    modal->Show(true);
    stage.Run(0.5);
    const Node& cross = modal->close->node();
    // The height of the cross in pixels stands for the size of the letters. The first window sets
    // the usual value, and the later ones may differ from it by half a pixel.
    const float high = PixelArea(cross, cross.Get<Box>()->rect()).height;
    if (usual == 0) usual = high;
    EXPECT_NEAR(high, usual, 0.5f) << size.x;
    const auto corners = modal->card->Corners();
    EXPECT_TRUE(corners[0].x >= 0 && corners[2].x <= 1440 && corners[0].y >= 0 && corners[2].y <= 1080) << size.x;
  }
}

TEST_F(DialogsTest, OnPhonesAWindowTakesTheWholeWidthAndItsPartsStandBesideEachOther) {
  using Quelt::Creator::CreatorUI, Quelt::Creator::Halves;
  AsPhone(stage);
  struct Case {
    Vector2 screen;
    float height;
    bool plays, whole;
  };
  // On the long phone screen the card takes more than 0.9 of the canvas width, with or without a
  // height of its own. During play and on the tablet it stays narrower, and its halves don't stand
  // side by side.
  for (const Case& one : {Case{{1600, 720}, 0, false, true}, Case{{1600, 720}, 700, false, true},
                          Case{{1600, 720}, 700, true, false},  // one still sees the task beside it
                          Case{{1280, 960}, 0, false, false}}) {
    Screen::Set(one.screen);
    const auto modal = CreatorUI::MakeModal("Window", "common.confirm", 500, one.height);
    if (one.plays) modal->InPlay();
    const auto [first, second] = Halves::In(*modal->body);
    const Box& above = QueltUIFactory::Rect(first, "Above");
    const Box& below = QueltUIFactory::Rect(second, "Below");
    for (const Box* part : {&above, &below}) QueltUIFactory::Size(*part, -1, 150, 1);
    modal->Show(true);
    stage.Run(0.5);
    const float width = modal->canvas->node().Get<Box>()->width();
    EXPECT_EQ(modal->card->width() > 0.9f * width, one.whole) << one.screen.x << " " << one.height;
    // Beside each other means that the right edge of the first half ends before the left edge of
    // the second begins.
    EXPECT_EQ(above.Corners()[2].x < below.Corners()[0].x, one.whole) << one.screen.x << " " << one.height;
  }
}

// What they hold has the height to itself, and a keyboard hides no button.
// Slivers of what lies behind it would show, and a touch there would close it.
TEST_F(DialogsTest, OnPhonesAWindowAsWideAsTheScreenTakesAllOfIt) {
  using Quelt::Creator::CreatorUI;
  AsPhone(stage);
  struct Case {
    Vector2 screen;
    float height, rows;
    bool whole;
  };
  // With a height of 700 the window covers the phone whether its rows need 100 or 900. Without a
  // height, or on the tablet, it leaves screen around it.
  for (const Case& one : {Case{{1600, 720}, 700, 100, true}, Case{{1600, 720}, 700, 900, true},
                          Case{{1600, 720}, 0, 100, false}, Case{{1280, 960}, 700, 100, false}}) {
    Screen::Set(one.screen);
    int closing = 0;
    const auto modal = CreatorUI::MakeModal("Window", "common.confirm", 600, one.height);
    // The listener counts but doesn't hide the window, so the second click meets the same window
    // as the first.
    modal->Closing.Listen(Action<>(modal.Get(), [&] { ++closing; }));
    QueltUIFactory::Size(QueltUIFactory::Rect(*modal->body, "Rows"), -1, one.rows);
    modal->Show(true);
    stage.Run(0.5);
    // Both clicks land 3 pixels from an edge of the screen, where even a thin sliver beside the
    // window would take them and ask it to close.
    stage.ClickAt({one.screen.x / 2, 3});
    stage.ClickAt({3, one.screen.y - 3});
    EXPECT_EQ(closing == 0, one.whole) << one.screen.x << " " << one.height << " " << one.rows;
    // The gap at the top may be up to 4 percent of the screen, which is 28.8 pixels of 720.
    const float above = one.screen.y - modal->card->Corners()[2].y;
    if (one.whole) EXPECT_LT(above, 0.04f * one.screen.y) << one.rows;
  }
}

TEST_F(DialogsTest, WhatUnfoldsBelowTheEdgeOfAWindowComesIntoSight) {
  using Quelt::Creator::CreatorUI;
  AsPhone(stage);
  Screen::Set({1600, 720});
  for (const float height : {0.0f, 700.0f}) {
    const auto modal = CreatorUI::MakeModal("Window", "common.confirm", 600, height);
    QueltUIFactory::Size(QueltUIFactory::Rect(*modal->body, "Above"), -1, 400);
    // The height goes into the name, so the second round doesn't reuse the name of the first.
    Box& fold = CreatorUI::Foldout(*modal->body, "more" + std::to_string(height), "common.confirm");
    Box& inside = QueltUIFactory::Rect(fold, "Inside");
    QueltUIFactory::Size(inside, -1, 200);
    modal->Show(true);
    stage.Run(0.5);
    // Foldout returns the part that folds. What opens it is the sibling directly before, hence the
    // index less one.
    stage.Click(*fold.node().parent()->children()[static_cast<size_t>(fold.node().index()) - 1]);
    stage.Run(0.5);
    // The unfolded part has to end above the bottom of the screen, both in a window that sizes
    // itself and in one with a given height.
    EXPECT_GT(inside.Corners()[0].y, 0) << height;
  }
}

TEST_F(DialogsTest, OnPhonesWindowsWithoutRoomHaveTheirButtonsInTheHead) {
  using Quelt::Creator::CreatorUI;
  AsPhone(stage);
  Screen::Set({1600, 720});
  struct Case {
    float rows, height, note;
    bool wide, inHead;
  };
  // Rows of 60 leave room, so the button stays in the footer and the window narrow. Rows of 900
  // move it to the head and widen the window; a note 1000 wide keeps it out of the head again.
  for (const Case& one : {Case{60, 0, 10, false, false}, Case{900, 0, 10, true, true}, Case{900, 700, 10, true, true},
                          Case{900, 700, 1000, true, false}}) {  // the title stays whole
    const auto modal = CreatorUI::MakeModal("Window", "common.confirm", 600, one.height);
    QueltUIFactory::Size(QueltUIFactory::Rect(*modal->body, "Rows"), -1, one.rows);
    QueltUIFactory::Size(QueltUIFactory::Rect(*modal->footer, "Note"), one.note);
    const Node& done = CreatorUI::Button(*modal->footer, "common.done", ButtonVariant::Primary, "", {}).node();
    modal->Show(true);
    stage.Run(0.5);
    const auto middle = [](const Node& node) { return PixelArea(node, node.Get<Box>()->rect()).center().y; };
    // The button counts as being in the head when its middle is less than 10 pixels above or below
    // the middle of the cross.
    EXPECT_EQ(std::abs(middle(done) - middle(modal->close->node())) < 10, one.inHead) << one.rows << " " << one.note;
    EXPECT_EQ(modal->card->width() > 0.9f * modal->canvas->node().Get<Box>()->width(), one.wide) << one.rows;
  }
}

TEST_F(DialogsTest, NoPageOfAWindowMovesItsTabsFromThePointer) {
  const auto window = Quelt::Creator::CreatorUI::MakeModal("Window", "common.close", 600, 600);
  Box& page = QueltUIFactory::Rect(*window->body, "Page");
  // The first tab needs 100 and the other 450, a difference that would shift the tabs if the card
  // followed its page.
  const auto show = [&](int tab) { QueltUIFactory::Size(page, -1, tab == 0 ? 100 : 450); };
  Quelt::Creator::CreatorUI::Choice(*window->card, "Tabs", {"common.done", "common.confirm"}, 0, {&page, show});
  show(0);
  window->Show(true);
  stage.Run(1);
  const Box& tabs = *window->card->node().Child("Tabs")->Get<Box>();
  const Vector3 before = tabs.Corners()[0];
  stage.Click(*tabs.node().Child("Choice1"));
  stage.Run(1);
  // Proves that the click did change the page; without that, tabs that stand still would show
  // nothing.
  EXPECT_EQ(page.height(), 450);
  EXPECT_EQ(tabs.Corners()[0], before);
}

TEST_F(DialogsTest, AllInAWindowEndsAtOneEdge) {
  using Quelt::Creator::CreatorUI;
  // Twenty rows of 60 make 1200, more than the window's 500 or the list's 300, so both have to
  // scroll. One row is enough to return, as the test needs just its right edge.
  const auto fill = [](Node& list) -> Node& {
    for (int i = 0; i < 20; ++i) QueltUIFactory::Size(QueltUIFactory::Panel(list, "Row", ColorRole::Accent, 8), -1, 60);
    return *list.Child("Row");
  };
  const Own<CreatorUI::Modal> window = CreatorUI::MakeModal("Window", "common.close", 600, 500);
  const CreatorUI::List list = CreatorUI::Scroll(*window->body, "List");
  QueltUIFactory::Size(list.view, -1, 300, 1);
  const Node &inner = fill(list.content), &outer = fill(*window->body);
  const QueltButton& done = CreatorUI::Button(*window->footer, "common.done", ButtonVariant::Primary, "", {});
  window->Show(true);
  stage.Run(0.6);
  const auto end = [](const Node& node) { return PixelArea(node, node.Get<Box>()->rect()).right(); };
  EXPECT_NEAR(end(outer), end(done.node()), 1);
  EXPECT_NEAR(end(inner), end(done.node()), 1) << "a list beside the bar of another one";
  // The icon is measured rather than the button around it, so the air inside the picture needs a
  // wider tolerance than the rows do.
  EXPECT_NEAR(end(window->close->iconImage->node()), end(done.node()), 5) << "the cross has air around it";
}

TEST_F(DialogsTest, AllInAWindowBeginsAtOneEdge) {
  using Quelt::Creator::CreatorUI;
  const Own<CreatorUI::Modal> window = CreatorUI::MakeModal("Window", "common.close", 600, 500);
  const auto tabs = CreatorUI::Tabs(*window->body, "Tabs", {"common.save", "common.close"}, 0, {});
  const Label& line = CreatorUI::Hint(*window->body, "common.save");
  window->Show(true);
  // Added after the window is shown, so the arrow has to find its place in a head that is already
  // laid out.
  Quelt::Creator::WayBack::ToPage(*window, "common.back", {&owner, &Owner::Confirm});
  stage.Run(0.6);
  const auto begin = [](const Node& node) { return PixelArea(node, node.Get<Box>()->rect()).x; };
  const auto& back = *window->head->node().Child("Back")->Get<QueltButton>();
  // Text is compared with text: the label inside the tab must line up with the hint, not the box
  // of the tab around it.
  EXPECT_NEAR(begin(tabs[0]->label->node()), begin(line.node()), 1);
  EXPECT_NEAR(begin(back.iconImage->node()), begin(line.node()), 4) << "the arrow has air around it";
}

TEST_F(DialogsTest, WordsStandNearWhatTheyBelongTo) {
  using Quelt::Creator::CreatorUI;
  const Own<CreatorUI::Modal> window = CreatorUI::MakeModal("Window", "common.close", 600);
  Node& page = *window->body;
  const Node& row = CreatorUI::LabelledRow(page, "common.save");
  const Node& about = CreatorUI::Hint(page, "common.save");
  const Node& name = Quelt::Creator::FieldName(page, "common.close");
  const Node& field = CreatorUI::FieldBoxOf(CreatorUI::Field(page, "", "", {}));
  const Node& next = CreatorUI::LabelledRow(page, "common.save");
  window->Show(true);
  stage.Run(0.6);
  // The free space between two parts: the lower edge of the upper one less the top of the lower
  // one, positive when there is air between them.
  const auto between = [](const Node& upper, const Node& lower) {
    return PixelArea(upper, upper.Get<Box>()->rect()).y - PixelArea(lower, lower.Get<Box>()->rect()).top();
  };
  const float apart = between(about, name);
  EXPECT_GT(between(row, about), 0);
  // What belongs together stands at less than half the distance between groups: if the groups are
  // 20 apart, the hint has to be nearer than 10 to its row.
  EXPECT_LT(2 * between(row, about), apart);
  EXPECT_LT(2 * between(name, field), apart);
  EXPECT_GT(between(field, next), between(name, field));
  // The last row may not reach more than one pixel below the page that holds it.
  EXPECT_LE(PixelArea(page, page.Get<Box>()->rect()).y, PixelArea(next, next.Get<Box>()->rect()).y + 1) << "all fits";
}

TEST_F(DialogsTest, AWindowThatOpensFromAnotherTakesItsPlaceAndLeadsBack) {
  using Quelt::Creator::CreatorUI;
  // The window announces that it wants to close and this listener hides it. The pointer is
  // captured from the Own, which itself is handed back to the caller.
  const auto make = [](const char* name) {
    Own<CreatorUI::Modal> window = CreatorUI::MakeModal(name, "common.confirm", 400);
    window->Closing.Listen(window.Get(), [one = window.Get()] { one->Show(false); });
    return window;
  };
  // The arrow may be missing from the head or be there but inactive; both count as no way back.
  const auto beginsWithArrow = [](const CreatorUI::Modal& window) {
    const Node* back = window.head->node().Child("Back");
    return back && back->active();
  };
  const Own<CreatorUI::Modal> first = make("First"), second = make("Second");
  // The arrow hides the second window and brings the first one back into its place. The cross
  // hides both, which is what the check after the loop starts from.
  for (const char* button : {"Back", "Close"}) {
    first->Show(true);
    second->Show(true);
    stage.Run(0.6);
    EXPECT_TRUE(IsSeen(*second->title) && beginsWithArrow(*second));
    EXPECT_FALSE(IsSeen(*first->title));
    stage.Click(std::string("Second/Card/Head/") + button);
    stage.Run(0.6);
    EXPECT_FALSE(second->IsShown());
    EXPECT_EQ(first->IsShown(), button == std::string("Back")) << "the cross leaves them all";
    EXPECT_FALSE(beginsWithArrow(*first));
  }
  second->Show(true);
  stage.Run(0.6);
  EXPECT_TRUE(IsSeen(*second->title) && !beginsWithArrow(*second)) << "nothing lies behind it";
}

TEST_F(DialogsTest, TheScreenDoesNotFlashUpBetweenDialogs) {
  const Own<Quelt::Creator::CreatorModal> modal = Quelt::Creator::CreatorUI::MakeModal("Window", "common.confirm", 400);
  modal->Show(true);
  stage.Run(0.5);
  // A veil apart from the dialog's own, looked up while it is inactive and watched through the
  // rest of the test.
  const Node& left = stage.Find("FadingVeil/Veil");
  EXPECT_FALSE(left.active()) << "the dialog has its own";
  modal->Show(false);
  stage.Frame();
  stage.Frame();
  EXPECT_TRUE(left.active());
  // Two frames after the dialog has gone this veil is still almost fully there, so a dialog that
  // follows at once opens on a dark screen.
  EXPECT_GT(Group::Of(left).alpha, 0.9f) << "the next one may be about to open";
  modal->Show(true);
  // Checked without running a frame: the veil must leave in the same step in which the dialog
  // comes back, or both would darken the screen together.
  EXPECT_FALSE(left.active());
  modal->Show(false);
  // Nothing follows this time, so the veil has to be gone within half a second.
  stage.Run(0.5);
  EXPECT_FALSE(left.active());
}

TEST_F(DialogsTest, DialogsOverEachOtherDarkenTheScreenOnce) {
  const auto darkness = [&](const char* veil) { return stage.Find(veil).Get<Image>()->color().a; };
  QueltPrompt::Ask("Name", "", {{"common.confirm", ""}}, "common.confirm", {}, {&owner, &Owner::Take});
  stage.Run(0.5);
  const float alone = darkness("QueltPrompt/Dim");
  EXPECT_GT(alone, 0);
  // The popup lies over the prompt and takes over its darkness. If both veils stayed at 0.5, for
  // example, just a quarter of the light would come through.
  Ask();
  stage.Run(0.5);
  EXPECT_EQ(darkness("QueltPrompt/Dim"), 0);
  EXPECT_EQ(darkness("QueltPopup/Blocker"), alone);
  QueltPopup::Close();
  stage.Run(0.5);
  // Closing the popup gives the darkness back to the prompt, at the strength it had alone.
  EXPECT_EQ(darkness("QueltPrompt/Dim"), alone);
}

// Who came by pointer still answers by key, but never deletes by it, nor with the press that brought the question.
TEST_F(DialogsTest, KeysAnswerAPopup) {
  auto ask = [&](bool harmful) {
    QueltPopup::Ask("Go on?", "", "Yes", "No", {&owner, &Owner::Confirm}, {&owner, &Owner::Cancel}, harmful);
  };
  ask(true);
  stage.Run(0.5);
  stage.Press(Key::Enter);
  EXPECT_TRUE(QueltPopup::IsOpen());
  // Replaces the harmful question, which Enter left open. That is no cancel, so the count below
  // stays at 0.
  ask(false);
  stage.Run(0.5);
  stage.Press(Key::Enter);
  stage.Run(0.5);
  EXPECT_FALSE(QueltPopup::IsOpen());
  EXPECT_EQ(owner.confirmed, 1);
  EXPECT_EQ(owner.cancelled, 0);
  // A notice has a single callback, and Enter and Escape both lead to it.
  for (Key key : {Key::Enter, Key::Escape}) {
    QueltPopup::Notify("Saved", "All is well.", "", {&owner, &Owner::Confirm});
    stage.Run(0.5);
    stage.Press(key);
    EXPECT_FALSE(QueltPopup::IsOpen());
  }
  // One from the harmless question and two from the notices.
  EXPECT_EQ(owner.confirmed, 3);
}

TEST_F(DialogsTest, TheEnterThatBringsAPopupIsNoAnswer) {
  QueltPrompt::Ask("Name", "", {{"common.confirm", "ab"}}, "common.confirm", {},
                   Action<const QueltPrompt::Values&>(
                       &owner, [](const QueltPrompt::Values&) { QueltPopup::Notify("Saved", "All is well."); }));
  stage.Run(0.5);
  // A single press confirms the prompt, whose callback opens the popup. The popup has to be still
  // there afterwards, so that same press may not count as its answer.
  stage.Press(Key::Enter);
  stage.Run(0.5);
  EXPECT_FALSE(QueltPrompt::IsOpen());
  EXPECT_TRUE(QueltPopup::IsOpen());
}

TEST_F(DialogsTest, NothingDismissesAPopupThatIsBusy) {
  QueltPopup::Busy("Sending", "Please wait");
  stage.Run(0.5);
  stage.Press(Key::Escape);
  stage.Press(Key::Enter);
  EXPECT_TRUE(QueltPopup::IsBusy());
  // Keys can't end a busy popup, so the code that opened it has to close it.
  QueltPopup::Close();
  stage.Run(0.5);
  EXPECT_FALSE(QueltPopup::IsOpen());
}

TEST_F(DialogsTest, APromptChecksWhatWasTyped) {
  // An empty answer means that the values are accepted. Just the first field is checked, so the
  // "x" in the second passes although it is short.
  auto check = [](const QueltPrompt::Values& values) { return values[0].size() < 3 ? "Too short" : ""; };
  QueltPrompt::Ask("Name", "", {{"common.confirm", "ab"}, {"common.delete", "x"}}, "common.confirm", check,
                   {&owner, &Owner::Take});
  stage.Run(0.5);
  stage.Press(Key::Enter);
  EXPECT_TRUE(QueltPrompt::IsOpen());
  auto fields = stage.Find("QueltPrompt").AllBelow<QueltField>();
  ASSERT_EQ(fields.size(), 2u);
  // The refused Enter leaves the prompt open, marks the field at fault and keeps the caret in it,
  // so one can type on at once.
  EXPECT_TRUE(fields[0]->HasError());
  EXPECT_TRUE(fields[0]->input->typing());
  // Brings the caret behind the "ab" that is already there, so that typing adds to it and gives
  // "abcd".
  stage.Press(Key::End);
  stage.Type("cd");
  // The mark goes as soon as something is typed, without waiting for the next Enter.
  EXPECT_FALSE(fields[0]->HasError());
  stage.Press(Key::Tab);
  stage.Press(Key::End);
  stage.Type("yz");
  stage.Press(Key::Enter);
  stage.Run(0.5);
  EXPECT_EQ(owner.said, "abcd|xyz");
  EXPECT_FALSE(QueltPrompt::IsOpen());
}

// Names that people gave may stand in a question, and must not change how it looks.
TEST_F(DialogsTest, WordsStandAsTheyWereGiven) {
  QueltPopup::Ask("Delete <size=200>Lab?", "By <b>Anna</b>.", "Delete", "Cancel", {});
  for (auto [name, words] : {std::pair{"Title", "Delete <size=200>Lab?"}, {"Message", "By <b>Anna</b>."}}) {
    // The laid-out text is what remains once tags have been read, so a tag taken for markup would
    // be missing from it.
    EXPECT_EQ(stage.Shown("QueltPopup/Blocker/Panel/" + std::string(name)).Get<Label>()->layout().text(), words);
  }

  using Quelt::Creator::CreatorUI;
  const std::string name = "What <b>bold</b> does";
  const auto window = CreatorUI::MakeModal("Window", "", 400);
  window->Kicker(name);
  window->title->SetText(name);
  // Here the name is put into a translated sentence, so its tags must survive that step as well.
  const Label& hint = CreatorUI::Hint(*window->body, "zones.voice.label", {name});
  QueltButton& button = CreatorUI::Button(*window->footer, "", Quelt::UI::ButtonVariant::Secondary, "", {});
  button.label->SetText(name);
  window->Show(true);
  stage.Run(0.1);
  EXPECT_EQ(window->kicker->layout().text(), Text::Upper(name));
  // Writes to the same label as Kicker, but leaves the case as given; Kicker had turned it into
  // capitals.
  window->About(name);
  EXPECT_EQ(window->kicker->layout().text(), name);
  EXPECT_EQ(window->title->layout().text(), name);
  EXPECT_EQ(button.label->layout().text(), name);
  EXPECT_EQ(hint.layout().text(), QueltLoc::Get("zones.voice.label", {name}));
}

TEST_F(DialogsTest, EnterIsForTheQuestionOnTop) {
  QueltPrompt::Ask("Name", "", {{"common.confirm", "ab"}}, "common.confirm", {}, {&owner, &Owner::Take});
  stage.Run(0.5);
  // Takes the selection from the prompt, so that the order of the questions decides about Enter
  // and not a field that is still being typed in.
  EventSystem::Current()->Select(nullptr);
  Ask();
  stage.Run(0.5);
  stage.Press(Key::Enter);
  // The popup is harmful and ignores Enter. The press may not fall through to the prompt below,
  // which would close and hand over "ab".
  EXPECT_TRUE(QueltPrompt::IsOpen());
  EXPECT_EQ(owner.said, "");
}

}  // namespace
