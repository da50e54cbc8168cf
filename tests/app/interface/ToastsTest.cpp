/*
 * Follows toasts from the call that asks for them to the place where they appear. Tests queue
 * notices, let the stage run and then look at the items below the "QueltToasts" node: how many are
 * seen or still waiting, what the first one says and where the stack lies. One half deals with
 * order, merging, colours and waiting behind windows, the other compares the corners of the stack
 * with panels, bars, buttons and words it must not cover. The short runs in between give old
 * toasts time to leave and the stack time to find its place.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/BehindWindows.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/RoomNotice.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/FitsContent.h"
#include "app/interface/screen/VisualArea.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

struct ToastsTest : testing::Test {
  Stage stage{StartQuelt};
  // With waiting, items that are not on screen yet count too. If there is no node for toasts at
  // all, the answer is 0.
  size_t Count(bool waiting = false) {
    return stage.Has("QueltToasts") ? stage.Find("QueltToasts").AllBelow<QueltToastItem>(waiting).size() : 0;
  }
  std::string Text() {
    // Hidden items are left out, so the text is that of the first toast one can see, or empty if
    // there is none.
    const std::vector<QueltToastItem*> seen = stage.Find("QueltToasts").AllBelow<QueltToastItem>(false);
    return seen.empty() ? "" : seen[0]->node().Child("Message")->Get<Label>()->text();
  }
};

TEST_F(ToastsTest, ComeOneAtATimeAndFourAtMost) {
  // An empty message makes no toast, not even an empty plate.
  QueltToasts::Show("");
  EXPECT_EQ(Count(), 0u);
  // The last toast asks for 0 seconds and must still be seen like the others.
  for (int i = 0; i < 20; ++i) QueltToasts::Show("Toast " + std::to_string(i), ToastKind::Info, i < 19 ? 3.5f : 0);
  std::vector<std::string> told;
  // 840 frames at 60 a second are 14 s, enough for four toasts in turn. Of twenty, the four latest
  // remain and the newest comes first; the other sixteen are dropped.
  for (int frame = 0; frame < 60 * 14; ++frame) {
    stage.Frame();
    EXPECT_LE(Count(), 1u);
    // A text is noted only when it differs from the last one, so a toast that stays for many
    // frames appears once in the list.
    if (Count() && (told.empty() || told.back() != Text())) told.push_back(Text());
  }
  EXPECT_EQ(told, (std::vector<std::string>{"Toast 19", "Toast 18", "Toast 17", "Toast 16"}));
  QueltToasts::Show("Before");
  // Dismissing reaches what was asked for before it, even if not yet shown, and leaves alone what
  // comes after.
  QueltToasts::DismissAll();
  QueltToasts::Show("After");
  stage.Run(0.4);
  EXPECT_EQ(Count(true), 1u);
}

TEST_F(ToastsTest, StayUnderThePointerAndDoWhatTheyOffer) {
  struct Undo : Component {
    int done = 0;
    void Do() { ++done; }
  };
  Undo& undo = stage.Add("Editor").Add<Undo>();
  QueltToasts::ShowAction("Deleted <b>Lab</b>", "delete", "Undo", {&undo, &Undo::Do}, 1);
  stage.Run(0.3);
  stage.Hover("Toast");
  // The toast would last 1 s, but the pointer on it holds it for these 3 s, so that one can reach
  // its button.
  stage.Run(3);
  EXPECT_EQ(Count(), 1u);
  EXPECT_EQ(stage.Find("Toast/Action").Get<Label>()->text(), "UNDO  ›");
  EXPECT_EQ(stage.Find("Toast/Message").Get<Label>()->layout().text(), "Deleted <b>Lab</b>");  // word for word
  // A click anywhere on the toast does the deed, once, and then sends the toast away.
  stage.Click("Toast");
  EXPECT_EQ(undo.done, 1);
  stage.Run(0.3);
  EXPECT_EQ(Count(), 0u);
}

// What the activity tells is on paper, as its cards are. The program's own notices stay dark, also right after it.
TEST_F(ToastsTest, OfTheActivityAreOnPaper) {
  const auto isPaper = [&](const char* plate, const char* words) {
    // Red, green and blue add up to 3 for white, so more than 1.5 counts as light. Plate and words
    // must fall on different sides of this.
    const auto light = [](Color colour) { return colour.r + colour.g + colour.b > 1.5f; };
    const bool ground = light(stage.Find(plate).Get<Image>()->color());
    EXPECT_NE(ground, light(stage.Find(words).Get<Label>()->color())) << "nobody can read it";
    return ground;
  };
  PlayNotice::Show("Mars is back");
  stage.Run(0.3);
  EXPECT_TRUE(isPaper("Toast/Plate", "Toast/Message"));
  QueltToasts::DismissAll();
  stage.Run(0.5);
  QueltToasts::Show("Saved");
  stage.Run(0.3);
  EXPECT_FALSE(isPaper("Toast/Plate", "Toast/Message"));
  bool edits = false;
  // From here on the program counts as being in a room, where ordinary toasts are on paper as
  // well, unless somebody edits.
  BehindWindows::IsRoom->Add([] { return true; });
  EditMode::editors->Add([&edits] { return edits; });
  for (const bool on : {false, true}) {
    QueltToasts::DismissAll();
    stage.Run(0.5);
    edits = on;
    QueltToasts::Show("Added");
    stage.Run(0.3);
    EXPECT_EQ(isPaper("Toast/Plate", "Toast/Message"), !on) << "as all that stands over the room then";
  }

  // The flag for editing is still set from the loop's last round, so this also shows that signs of
  // the activity keep their paper while one edits.
  PlayNotice::Raise("ada", 0xE536, [] { return QueltStandingNotice::Words{"Ada waits for you", ""}; });
  EXPECT_TRUE(isPaper("Signs/Sign/Plate", "Signs/Sign/Words/Title"));
  // Taken down by the key it was raised with, so that the next search for a sign finds the muted
  // one.
  QueltStandingNotice::Lower("ada");
  stage.Run(0.1);
  QueltStandingNotice::Raise(QueltStandingNotice::Muted, 0xE02B, "Muted");
  EXPECT_FALSE(isPaper("Signs/Sign/Plate", "Signs/Sign/Words/Title"));
}

TEST_F(ToastsTest, GiveWayToPanelsAndToTheMap) {
  QueltToasts::Show("Saved");
  stage.Run(0.3);
  const auto right = [&] { return stage.Find("Stack").Get<Box>()->Corners()[2].x; };
  const float alone = right();
  for (const float width : {176.0f, 460.0f}) {  // a map, then the card of a lab thing
    Box& panel = QueltUIFactory::Rect(Quelt::Creator::CreatorUI::Canvas("Room", 0, false), "Panel");
    // Fixed to the upper right corner, 22 from the edge, so the panel stands exactly where the
    // toasts would be.
    panel.SetAnchors({1, 1}).SetPivot({1, 1}).SetSize({width, 900}).SetAnchoredPosition({-22, -20});
    ScreenPieces::Add(panel);
    stage.Run(0.1);
    // The stack ends 16 to the left of the panel. In the second round both panels are there, and
    // the wider one decides.
    EXPECT_NEAR(right(), panel.Corners()[0].x - 16, 1);
  }
  EXPECT_GT(alone, right());
}

TEST_F(ToastsTest, SayOnceWhatIsTheSame) {
  for (int i = 0; i < 3; ++i) QueltToasts::Show("New clue");
  QueltToasts::Show("Saved");
  stage.Frame();
  // Three equal messages make one toast, and "Saved" is the second.
  EXPECT_EQ(Count(true), 2u);
  for (const char* clue : {"Red ball", "Ticket", "Ticket"})
    QueltToasts::ShowKeyWith("kit.toast.clue", ToastKind::Success, {clue});
  stage.Frame();
  // The three clues become one toast with a count, next to the two from before. "Ticket" counts
  // twice, because each call is a find of its own even if the name is the same.
  EXPECT_EQ(Count(true), 3u);
  EXPECT_EQ(Text(), "3 new clues");
  QueltToasts::DismissAll();
  // Different names under one key are summed up in a sentence with their number, instead of three
  // toasts in a row.
  for (const char* name : {"Ann", "Ben", "Zoé"}) RoomNotice::Tell("world.joined", name, "person_add");
  stage.Run(0.5);
  EXPECT_EQ(Count(true), 1u);
  EXPECT_EQ(Text(), "3 people have joined the scene.");
}

TEST_F(ToastsTest, HaveOnePlaceInARoomAndWithAWindowOpen) {
  const auto corner = [&] { return stage.Find("QueltToasts/Stack").Get<Box>()->Corners()[2]; };
  constexpr int Above = 30200;  // all others, such as the settings
  auto window = Quelt::Creator::CreatorUI::MakeModal("Window", "common.done", 700, 400, true, Above);
  window->Show(true);
  for (const char* text : {"One", "Two"}) QueltToasts::Show(text);
  stage.Run(0.8);
  EXPECT_EQ(Count(), 1u);
  EXPECT_EQ(Text(), "Two");
  // The window has a very high order, so the toasts must look at what is open and go above it.
  EXPECT_GT(stage.Find("QueltToasts").Get<Canvas>()->order(), Above) << "they hide behind it";
  const Vector3 withWindow = corner();
  window->Show(false);
  stage.Run(0.5);
  // Without a window they still have to lie above the loading cover.
  EXPECT_GT(stage.Find("QueltToasts").Get<Canvas>()->order(), PersistentLoadingCamera::CoverSortingOrder);
  EXPECT_LT(Distance(corner(), withWindow), 1);
  // The upper right corner of the stack lies 28 from both edges of the screen, with the window
  // open and after it has closed.
  EXPECT_LT(Distance(withWindow, {Screen::Size().x - 28, Screen::Size().y - 28, 0}), 1);
}

TEST_F(ToastsTest, StandBesideTheButtonsOfALargeWindow) {
  using Quelt::Creator::CreatorUI;
  auto window = CreatorUI::MakeModal("Window", "common.done", 1800, 1000, true);
  // The window is to keep its 1800 by 1000 although it has hardly any content, so that little room
  // is left around it.
  Quelt::Creator::FitsContent::Not(*window);
  auto& done = CreatorUI::Button(*window->footer, "common.done", ButtonVariant::Primary, "", {});
  window->Show(true);
  const auto toast = [&] {
    QueltToasts::Show("Saved");
    stage.Run(0.8);
    return stage.Find("QueltToasts/Stack").Get<Box>()->Corners();
  };
  const auto inRow = [&](const std::array<Vector3, 4>& notice, const Box& row, const Node& last) {
    const auto around = row.Corners();
    // Adding the lower and the upper edge gives twice the middle, so a difference of 2 means the
    // middles are at most 1 apart.
    EXPECT_NEAR(notice[0].y + notice[2].y, around[0].y + around[2].y, 2);
    EXPECT_LT(notice[2].x, last.Get<Box>()->Corners()[0].x);
    // The toast must begin in the right half of the row, close to the button, and end before it.
    EXPECT_GT(notice[0].x, (around[0].x + around[2].x) / 2) << "far from them";
  };
  inRow(toast(), *window->footer, done.node());
  // With 1700 of 1800 taken by the button, the footer has no room, so the next toast goes to the
  // head beside the button for closing.
  done.node().Need<LayoutSize>().SetMinWidth(1700);  // no room is left there
  inRow(toast(), *window->head, window->close->node());
}

TEST_F(ToastsTest, WaitBehindAWindowThatTheyDoNotConcern) {
  auto window = Quelt::Creator::CreatorUI::MakeModal("Window", "common.done", 700, 400, true);
  QueltToasts::Success("The zone is there");
  stage.Run(1);
  QueltToasts::Error("Not saved");
  stage.Run(1);
  // The window opens a second after the error, and the error still has to be seen in front of it.
  window->Show(true);
  stage.Run(0.3);
  ASSERT_EQ(Count(), 1u);
  EXPECT_EQ(Text(), "Not saved") << "later, nobody would know what it speaks of";
  QueltToasts::DismissAll();
  stage.Run(0.5);

  // While the window is open neither notice is seen. After 4 s the news is still fresh and comes
  // when the window closes; after 30 s it is out of date and stays away. The window is opened
  // again at the end for the next round.
  for (const bool isNews : {true, false}) {
    RoomNotice::Tell("world.joined", "Ann", "person_add");
    QueltToasts::Show("Copied", ToastKind::Info, 1);
    stage.Run(isNews ? 4 : 30);
    EXPECT_EQ(Count(), 0u);
    window->Show(false);
    stage.Run(0.3);
    EXPECT_EQ(Count(), isNews ? 1u : 0u);
    QueltToasts::DismissAll();
    stage.Run(0.5);
    window->Show(true);
  }
}

TEST_F(ToastsTest, BelongToTheWindowThatTheSameDeedOpens) {
  auto window = Quelt::Creator::CreatorUI::MakeModal("Window", "common.done", 700, 400, true);
  QueltToasts::Success("Made. Give it a name.");
  // Only 0.1 s lies between the toast and the window, so both count as the result of one deed and
  // the toast stays in view.
  stage.Run(0.1);
  window->Show(true);
  stage.Run(1);
  EXPECT_EQ(Count(), 1u);
}

TEST_F(ToastsTest, LieOnNoWordsOfAWindow) {
  auto window = Quelt::Creator::CreatorUI::MakeModal("Window", "common.done", 1200, 1060, true);
  Box& words = QueltUIFactory::Rect(window->canvas->node(), "Words");
  // The words stand in the upper right corner of the screen, the usual place of the toasts, and
  // reach further left in the second round.
  words.SetAnchors({1, 1}).SetPivot({1, 1}).SetSize(500, 80).SetAnchoredPosition({0, -10});
  words.node().Add<Label>().SetText("Everybody here has the changes at once.");
  window->Show(true);
  const auto card = window->card->Corners();
  for (const float width : {500.0f, 1100.0f}) {
    words.SetSize(width, 80);
    QueltToasts::Show("Saved");
    stage.Run(0.8);
    const auto toast = stage.Find("QueltToasts/Stack").Get<Box>()->Corners();
    // The area of the drawn letters is used, not the label's box, which is far wider than a short
    // line.
    const auto seen = PixelArea(words.node(), VisualArea(*words.node().Get<Label>()));
    EXPECT_TRUE(toast[2].x < seen.x || toast[0].x > seen.right() || toast[2].y < seen.y);
    // The toast lies beside the card or between its two sides, never across its edge.
    EXPECT_TRUE(toast[0].x > card[2].x || (toast[0].x > card[0].x && toast[2].x < card[2].x)) << "half on the window";
  }
}

// With something that one reads or presses, between two corners in shares of the screen.
Box& Fill(Node& screen, Vector2 from, Vector2 to) {
  Box& words = QueltUIFactory::Rect(screen, "Words");
  // With zero offsets the box covers exactly the share of the screen between the two anchors.
  words.SetAnchors(from, to).SetOffsetMin({0, 0}).SetOffsetMax({0, 0});
  words.node().Add<Button>();
  return words;
}

TEST_F(ToastsTest, FindTheOnlyGapOfAFullWindow) {
  auto window = Quelt::Creator::CreatorUI::MakeModal("Window", "common.done", 1200, 1060, true);
  Node& screen = window->canvas->node();
  // Free is only the strip from 0.45 to 0.6 of the height, at 1080 from 486 to 648. The toast must
  // lie between both boxes.
  const Box &below = Fill(screen, {0, 0}, {1, 0.45f}), &above = Fill(screen, {0, 0.6f}, {1, 1});
  window->Show(true);
  QueltToasts::Show("Saved");
  stage.Run(0.8);
  const auto toast = stage.Find("QueltToasts/Stack").Get<Box>()->Corners();
  EXPECT_GE(toast[0].y, below.Corners()[2].y);
  EXPECT_LE(toast[2].y, above.Corners()[0].y);
}

TEST_F(ToastsTest, LeaveTheBarOfAStudioAlone) {
  Node& page = Quelt::Creator::CreatorUI::Canvas("Page", 100).node();
  // The page holds the focus as a full window does, but it is no modal, so its bar has to be
  // respected without a card to go by.
  page.Add<QueltHoldsFocus>();
  Box& bar = QueltUIFactory::Panel(page, "Bar", ColorRole::Surface, 0).box();
  bar.SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetSizeDelta({0, 64}).SetAnchoredPosition({});
  bar.node().Add<Label>().SetText("Welcome");
  QueltToasts::Show("Saved");
  stage.Run(0.8);
  EXPECT_LE(stage.Find("QueltToasts/Stack").Get<Box>()->Corners()[2].y, bar.Corners()[0].y);
}

TEST_F(ToastsTest, StandOnMoreLinesInANarrowGap) {
  auto window = Quelt::Creator::CreatorUI::MakeModal("Window", "common.done", 1900, 1060, true);
  Node& screen = window->canvas->node();
  // The gap goes from 0.4 to 0.58 of the width, about 346 at 1920. The long sentence does not fit
  // there on one line and has to break.
  const Box &left = Fill(screen, {0, 0}, {0.4f, 1}), &right = Fill(screen, {0.58f, 0}, {1, 1});
  window->Show(true);
  QueltToasts::Show("Somebody else has just taken this object, and brings it back soon");
  stage.Run(0.8);
  const auto toast = stage.Find("QueltToasts/Stack").Get<Box>()->Corners();
  EXPECT_GE(toast[0].x, left.Corners()[2].x);
  EXPECT_LE(toast[2].x, right.Corners()[0].x);
  // Breaking is allowed, losing words is not, so no visible label may be cut.
  for (const Label* words : stage.Find("QueltToasts").AllBelow<Label>(false)) EXPECT_FALSE(words->layout().cut());
}

TEST_F(ToastsTest, DoNotLieOnNoticesThatStay) {
  // It lasts 60 s, so the same toast is measured before and after the notices come.
  QueltToasts::Show("Saved", ToastKind::Info, 60);
  stage.Run(0.5);
  const auto top = [&] { return stage.Find("QueltToasts/Stack").Get<Box>()->Corners()[2].y; };
  const float alone = top();
  QueltStandingNotice::Raise("short", 0xE536, "Muted");
  stage.Run(0.5);
  // The place must be exactly the same, since the toast should move only when it has to.
  EXPECT_EQ(top(), alone) << "that leaves room beside it";
  // 120 wide letters make a sign that reaches into the toast's part of the screen, so now one must
  // lie wholly above the other.
  QueltStandingNotice::Raise("long", 0xE536, std::string(120, 'm'));
  stage.Run(0.5);
  const auto notice = stage.Find("QueltStandingNotice/Signs").Get<Box>()->Corners(),
             toast = stage.Find("QueltToasts/Stack").Get<Box>()->Corners();
  EXPECT_TRUE(toast[2].y < notice[0].y || toast[0].y > notice[2].y);
}

}  // namespace
