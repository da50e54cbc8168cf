/*
 * Opens the studio window in several sizes and checks its keys, its details, its list of things to
 * do and the room in its bar. The fixture gives the studio deeds and listeners that append words
 * to one string, so a test can compare which deeds were done, how often and in what order.
 * Geometry is checked by comparing edges of named parts after a short run, since the layout needs
 * frames to settle. The last two tests turn the stage into a phone or tablet first and ask whether
 * everything can be read.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/panels/Studio.h"
#include "app/interface/panels/ZoomBoard.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

struct StudioTest : testing::Test {
  Stage stage{StartQuelt};
  // Declared after the stage, so that it is destroyed before the stage it lives on.
  Own<Studio> studio;
  std::string done;
  // The window gets its size before the studio is made. Tests that change the scale or the device
  // do so before calling this, so the studio is built for what they chose.
  void Open(Vector2 window) {
    Screen::Set(window);
    stage.Run(0.1);
    studio = Studio::Make("Studio", {.backKey = "library.title"});
    const auto let = [&](Studio::Deed deed, const char* word, bool usable = true) {
      // The word and the flag are copied into the actions, because these are called long after
      // this function and its helper have ended.
      studio->Let(deed, Action<>([this, word] { done += word; }), [usable] { return usable; });
    };
    let(Studio::Undo, "undo ");
    let(Studio::Remove, "remove ");
    let(Studio::Redo, "redo ", false);
    studio->Dropped.Listen(Action<>([this] { done += "dropped "; }));
    studio->Closing.Listen(Action<>([this] { done += "closing "; }));
    studio->Show(true);
    stage.Run(0.3);
  }
};

TEST_F(StudioTest, KeysDoWhatTheBarDoesAndBelongToTheTextWhileOneTypes) {
  Open({1920, 1080});
  stage.Press(Key::LeftControl, Key::Z);
  // Redo was given a condition that answers no, so the key must add no word.
  stage.Press(Key::LeftControl, Key::Y);  // there is nothing to do again
  stage.Press(Key::Delete);
  EXPECT_EQ(done, "undo remove ");
  done.clear();
  // With the caret in the search field, Delete belongs to the text. It stands behind the last
  // letter, so nothing is erased, and above all the chosen thing is not removed.
  stage.Click(studio->search().node());
  stage.Type("Mars");
  stage.Press(Key::Delete);
  EXPECT_EQ(done, "");
  EXPECT_EQ(studio->search().text(), "Mars");
}

TEST_F(StudioTest, InASmallWindowDetailsComeWithTheirThingAndEscapeClosesThemAlone) {
  // Larger scale in a small window leaves too little width for the details to stay open, so they
  // wait until something is chosen.
  Quelt::UI::QueltUiScale::Set(Quelt::UI::QueltUiScale::Size::Larger);
  Open({1280, 720});
  Node& details = stage.Find("Studio/Card/Details");
  EXPECT_FALSE(details.shown());
  studio->Choose("check_circle", "Question", {});
  EXPECT_TRUE(details.shown());
  stage.Run(0.1);
  // The right edge of the page must end where the details begin; the 1 allows for rounding.
  EXPECT_LE(studio->stage().Corners()[2].x, details.Get<Box>()->Corners()[0].x + 1) << "they cover nothing of the page";
  EXPECT_GT(studio->stage().width(), 300);
  // The first Escape goes to the details and drops the choice. It must not reach the window as
  // well, or "closing" would be told too.
  stage.Press(Key::Escape);
  EXPECT_FALSE(details.shown());
  EXPECT_EQ(done, "dropped ");
  EXPECT_TRUE(studio->IsShown());
  stage.Click("Studio/Card/Bar/Right/Close");
  EXPECT_EQ(done, "dropped closing ");
}

TEST_F(StudioTest, WhatWorksWithoutIsListedButNotCounted) {
  Open({1920, 1080});
  const auto says = [&] { return stage.Find("Left/ToDo").Below<Label>()->text(); };
  // The first entry is marked as one that works without, so it adds nothing. The second stands for
  // 2, and this is the number the line tells.
  studio->SetToDo({{"One line has no French", {}, true}, {"2 steps lead nowhere", {}, false, 2}});
  EXPECT_EQ(says(), Quelt::UI::QueltLoc::Get("studio.toDo", {2}));
  // With just the optional entry left the studio says it is ready, but the line stays so that the
  // entry can still be found. Only an empty list hides it.
  studio->SetToDo({{"One line has no French", {}, true}});
  EXPECT_EQ(says(), Quelt::UI::QueltLoc::Get("studio.ready"));
  EXPECT_TRUE(stage.Find("Left/ToDo").shown());
  studio->SetToDo({});
  EXPECT_FALSE(stage.Find("Left/ToDo").shown());
}

TEST_F(StudioTest, ASmallWindowKeepsTheWordsOfTheBarWhereThereIsRoom) {
  Quelt::UI::QueltUiScale::Set(Quelt::UI::QueltUiScale::Size::Larger);
  Open({1280, 720});
  studio->Let(Studio::Preview, Action<>([] {}));
  studio->SetSaved(Studio::Saved);
  stage.Run(0.2);
  const auto withWords = [&] {
    // Counts the parts that still show a label. Hidden labels are passed over, so a part reduced
    // to its icon does not count.
    return std::ranges::count_if(std::array{"Right/Preview", "Left/Saved", "Left/Back"},
                                 [&](const char* part) { return stage.Find(part).Below<Label>(false) != nullptr; });
  };
  EXPECT_EQ(withWords(), 3);
  // Twelve tabs take so much of the bar that at least one of the three parts has to give up its
  // words.
  for (int i = 0; i < 12; ++i) studio->AddTab("Tab" + std::to_string(i), "list", "studio.preview", {});
  stage.Run(0.2);
  EXPECT_LT(withWords(), 3);
  EXPECT_LE(stage.Find("Bar/Left").Get<Box>()->Corners()[2].x, stage.Find("Bar/Tabs").Get<Box>()->Corners()[0].x);
}

TEST_F(StudioTest, ALongNameLeavesTheBarToTheRest) {
  Open({1280, 720});
  for (const char* tab : {"List", "Map"}) studio->AddTab(tab, "list", "common.close", {});
  studio->SetLanguages({{"en", true}, {"fr", false}}, "en", {});
  // Corner 0 gives the left edge and corner 2 the right one.
  const auto edge = [&](const char* part, int corner) { return stage.Find(part).Get<Box>()->Corners()[corner].x; };
  // The long name comes first and the short one follows in the same bar, so room given up for the
  // first must be handed back properly.
  for (const char* name : {"What do you know about bees, and what do they know about you?", "Bees"}) {
    studio->SetName(name, Action<const std::string&>([](const std::string&) {}));
    stage.Run(0.2);
    EXPECT_LE(edge("Bar/Left", 2), edge("Bar/Tabs", 0)) << name;
    EXPECT_LE(edge("Bar/Tabs", 2), edge("Bar/Right", 0)) << name;
    EXPECT_TRUE(stage.Find("Bar/Tabs/Tab_Map/Label").shown()) << "nobody knows a tab by its icon";
  }
  // The name is "Bees" by now. It must have a usable width again and not stay squeezed to nothing.
  EXPECT_GT(edge("Bar/Left/Name", 2) - edge("Bar/Left/Name", 0), 30);
}

TEST_F(StudioTest, OnAPhoneAllOfItCanBeRead) {
  using Quelt::UI::QueltPhoneSize;
  AsPhone(stage);
  Open({1600, 720});
  studio->SetToDo({{"2 steps lead nowhere", {}, false, 2}});
  // Small kinds of text are put into the details on purpose, as they are the likeliest to fall
  // below the limit.
  CreatorUI::Hint(studio->details(), "studio.rename");
  CreatorUI::Dropdown(studio->details(), {"Mars"}, 0, {});
  CreatorUI::Button(studio->details(), "common.ok", ButtonVariant::Secondary, "", {}, Quelt::UI::ControlSize::Small);
  stage.Run(0.1);
  for (const Label* words : stage.Find("Studio").AllBelow<Label>(false)) {
    // The letter size is in the label's own units. Its upward direction in the world carries the
    // scale of all parents, so the product is the height in pixels.
    const float height = words->layout().size() * words->node().world().Direction({0, 1, 0}).y;
    // The least size is a share of the screen's height, here of 720. One hundredth is allowed for
    // rounding.
    EXPECT_GE(height, 0.99f * QueltPhoneSize::LeastLetters * Screen::Size().y) << words->text();
  }
}

// Of a large one, the end lies beyond the edge then.
TEST_F(StudioTest, OnATabletAMapOpensWhereItBeginsAndCanBeRead) {
  AsPhone(stage);
  Open({1280, 960});
  // The y axis points up: the area starts at -600 and its top lies at 0. The map therefore begins
  // at the left and at y = 0.
  const Rect all{0, -600, 1700, 600};
  ZoomBoard& board = ZoomBoard::Build(studio->stage(), "Map");
  board.bounds = [&] { return all; };
  // One card stands in the upper left corner and one in the lower right, so the content really
  // reaches across the whole area.
  board.cards = [&] { return ZoomBoard::Cards{.all = {{0, -100, 200, 100}, {1500, -600, 200, 100}}}; };
  stage.Run(0.1);
  // The zoom may not fall below the readable one, even if the map then does not fit. The left and
  // top edges must still be in view.
  board.Fit(ZoomBoard::Readable);
  const Rect seen = board.Seen();
  EXPECT_TRUE(seen.x <= all.x && seen.top() >= all.top());
  EXPECT_GE(board.zoom(), ZoomBoard::Readable);
}

}  // namespace
