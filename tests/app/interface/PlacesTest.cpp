/*
 * Puts cards, bars and panels on the screen, lets time pass and checks where the cards stand,
 * whether they are folded or left out, and how far the view turns to make room. What lies in the
 * room behind them comes from listeners: the layout asks, and a test answers with areas in pixels.
 * Most listeners refer to a local variable, so a test changes the room by changing that variable
 * and running the stage again. Much depends on how long something has lasted, so the steps within
 * a test can't be reordered, and their durations are part of what is checked.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/BehindWindows.h"
#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/notices/RoomBesideCards.h"
#include "app/interface/notices/RoomForWords.h"
#include "app/interface/notices/RoomNotice.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltUiScale.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;
using Quelt::Creator::CreatorUI;

namespace {

// Areas are counted from the lower left corner and grow upwards, so 1080 - 100 is 100 pixels below
// the upper edge. AddPiece is the exception and counts downwards from the upper left corner.
struct PlacesTest : testing::Test {
  Stage stage{StartQuelt};

  // The card takes its size from this content, and cards of one place are ordered by rank, the
  // lowest first.
  ScreenCard& Add(ScreenPlace place, const char* name, int rank = 0, Vector2 size = {120, 60}) {
    ScreenCard& card = ScreenPlaces::Add(place, name, rank);
    Factory::Size(Factory::Rect(card.body(), "Content"), size.x, size.y);
    return card;
  }
  // Corner 0 is the lower left one and corner 2 the upper right one.
  Rect AreaOf(const Component& on) {
    const auto corners = on.node().Get<Box>()->Corners();
    return {corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
  }
  // On a phone, a task that is about what one sees there.
  ScreenCard& AddTaskAbout(const std::vector<Rect>& about) {
    AsPhone(stage);
    MeantInRoom::Asked->Listen(Action<MeantInRoom&>([&about](MeantInRoom& now) { now.task = about; }));
    ScreenCard& task = Add(ScreenPlace::Left, "Task", 0, {300, 200});
    task.SetShort("flag", "2 / 5", "Stand on the lie");
    return task;
  }
  // A bar, map or panel of the room, counted from the upper left corner of the screen.
  Box& AddPiece(Rect area) {
    Node& screen = CreatorUI::Canvas("Room", 0, false).node();
    // The piece hangs from the upper left corner, hence the minus: an area with y = 100 and a
    // height of 222 reaches from 980 down to 758 in the terms of AreaOf.
    Box& piece = Factory::Rect(screen, "Piece").node().Need<Box>();
    piece.SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({area.x, -area.y}).SetSize(area.size());
    ScreenPieces::Add(piece);
    return piece;
  }
};

TEST_F(PlacesTest, CardsOfAPlaceStandInTheirOrderWhoeverCameFirst) {
  // The zones are added first, but rank 0 puts the task above them. Once the task is inactive it
  // takes no room, and the zones move up to where it stood.
  ScreenCard &zones = Add(ScreenPlace::Left, "Zones", 10), &task = Add(ScreenPlace::Left, "Task", 0);
  stage.Run(0.1);
  EXPECT_NEAR(AreaOf(task).x, 96, 0.5f);
  EXPECT_NEAR(AreaOf(task).top(), 1080 - 100, 0.5f);
  EXPECT_NEAR(AreaOf(zones).top(), AreaOf(task).y - 12, 0.5f);
  task.node().SetActive(false);
  stage.Run(0.1);
  EXPECT_NEAR(AreaOf(zones).top(), 1080 - 100, 0.5f);
}

TEST_F(PlacesTest, NothingLiesOnTheMapOrOnAPanel) {
  Box &map = AddPiece({1722, 100, 176, 222}), &panel = AddPiece({92, 156, 300, 400});
  ScreenCard &hunt = Add(ScreenPlace::Right, "Hunt"), &task = Add(ScreenPlace::Left, "Task");
  task.SetShort("flag", "2 / 5");
  stage.Run(0.1);
  // The map ends 100 + 222 = 322 pixels below the upper edge, and 16 more are kept free. The panel
  // has the same gap at its side: 392 + 16 = 408.
  EXPECT_NEAR(AreaOf(hunt).top(), 1080 - 338, 0.5f);
  EXPECT_NEAR(AreaOf(task).x, 92 + 300 + 16, 0.5f);
  QueltUiScale::Set(QueltUiScale::Size::Larger);  // no room for both: the task becomes a pill above the panel
  stage.Run(0.2);
  EXPECT_TRUE(task.IsShort());
  map.node().SetActive(false);
  panel.node().SetActive(false);
  stage.Run(0.1);
  EXPECT_FALSE(task.IsShort());
  // The two cards react at different speeds. The task opens within 0.1 s of the panel's going,
  // while the hunt keeps its distance from the map for a while and moves up during the second that
  // follows.
  EXPECT_LT(AreaOf(hunt).top(), 1080 - 340) << "the map may come back at once";
  stage.Run(1);
  EXPECT_NEAR(AreaOf(hunt).top(), 1080 - 150, 0.5f);
}

TEST_F(PlacesTest, WhatComesForAWhileStandsBesideWhatOneReadsInTheRoom) {
  // The board covers x from 700 to 1200 and reaches the upper edge, so it lies where news would
  // otherwise stand.
  const Rect board{700, 800, 500, 280};  // below the upper edge, in the middle
  bool reads = true;
  WordsInRoom::Asked->Listen(Action<std::vector<Rect>&>([&](std::vector<Rect>& areas) {
    if (reads) areas.push_back(board);
  }));
  const ScreenCard& news = Add(ScreenPlace::News, "News");
  stage.Run(0.2);
  EXPECT_FALSE(Overlap(AreaOf(news), board));
  const Vector2 there = AreaOf(news).center();
  EXPECT_NEAR(there.x, 960, 1) << "below it, not aside";
  reads = false;  // one looks elsewhere
  stage.Run(3);
  EXPECT_NEAR(AreaOf(news).center().x, there.x, 1) << "it doesn't follow each turn of the head";
  // A new card is needed here, since the first one holds on to the place it moved to. The new one
  // starts at the upper edge and shows how long a sign has to be seen: 0.3 s don't move it, 1.3 s
  // do.
  DestroyNow(news.node());
  stage.Run(0.1);
  const ScreenCard& later = Add(ScreenPlace::News, "News");
  stage.Run(0.5);
  reads = true;
  stage.Run(0.3);
  EXPECT_TRUE(Overlap(AreaOf(later), board)) << "one may only look around";
  stage.Run(1);
  EXPECT_FALSE(Overlap(AreaOf(later), board));
}

TEST_F(PlacesTest, TheTaskFoldsWhileOneReadsASignBehindIt) {
  ScreenCard& task = Add(ScreenPlace::Left, "Task", 0, {300, 200});
  task.SetShort("flag", "2 / 5", "Choose a side");
  bool reads = true;
  WordsInRoom::Asked->Listen(Action<std::vector<Rect>&>([&](std::vector<Rect>& areas) {
    if (reads) areas.push_back({300, 1080 - 250, 400, 80});
  }));
  // Each call lets time pass before it answers, so the expectations below form one timeline.
  // Swapping two of them changes what they measure.
  const auto isFoldedAfter = [&](double seconds) {
    stage.Run(seconds);
    return task.IsShort();
  };
  EXPECT_FALSE(isFoldedAfter(0.5)) << "a sign may only pass as one looks around";
  const Rect open = AreaOf(task);
  EXPECT_TRUE(isFoldedAfter(1.5));
  EXPECT_NEAR(AreaOf(task).x, open.x, 1);
  EXPECT_NEAR(AreaOf(task).top(), open.top(), 1) << "it folds in place";
  stage.Click(task.node());
  // The click outweighs the sign for as long as that stays. When the sign has been gone for 4 s
  // the click is used up, and the next sign folds the task again.
  EXPECT_FALSE(isFoldedAfter(3)) << "one wants to read it all the same";
  reads = false;
  EXPECT_FALSE(isFoldedAfter(4));
  reads = true;
  EXPECT_TRUE(isFoldedAfter(2));
  reads = false;
  // Folding and opening both take their time. After 2 s without a sign the task is still folded,
  // after 4 s it is open.
  EXPECT_TRUE(isFoldedAfter(2)) << "the next sign may come at once";
  EXPECT_FALSE(isFoldedAfter(2));
}

TEST_F(PlacesTest, ThePillOfATaskStandsBesideWhatOneReads) {
  // A width of 0 stands for no sign. The listener is added once, before the loop, and serves both
  // rounds.
  Rect words;
  WordsInRoom::Asked->Listen(Action<std::vector<Rect>&>([&](std::vector<Rect>& areas) {
    if (words.width > 0) areas.push_back(words);
  }));
  for (const bool phone : {false, true}) {
    SCOPED_TRACE(phone ? "phone" : "desktop");
    if (phone) AsPhone(stage);
    ScreenCard& task = Add(ScreenPlace::Left, "Task", 0, {300, 200});
    task.SetShort("flag", "2 / 5", "Choose a side");
    stage.Run(0.5);
    // The desktop task is folded by hand here, so that in both rounds it is a pill that meets the
    // sign.
    if (!phone) task.Open(false);
    const Rect open = AreaOf(task);
    // The sign reaches from 60 pixels below the top of the card to 40 above it and begins 20 to
    // the left, so it covers the place where the pill would stand.
    words = {open.x - 20, open.top() - 60, 400, 100};  // a sign, on which one may stand
    stage.Run(4);
    EXPECT_TRUE(task.IsShort());
    EXPECT_TRUE(task.IsSeen());
    EXPECT_FALSE(Overlap(AreaOf(task), words));
    const Vector2 there = AreaOf(task).center();
    // A shift this small must not move the pill at all, which is why the centres are compared
    // exactly.
    words.y += 5;  // one breathes
    stage.Run(2);
    EXPECT_EQ(AreaOf(task).center(), there);
    words = {};
    stage.Run(4);
    EXPECT_NEAR(AreaOf(task).top(), open.top(), 1) << "one has read it";
    // The card has to be gone before the next round adds one with the same name to the same place.
    Destroy(task.node());
    stage.Run(0.1);
  }
}

TEST_F(PlacesTest, TheTaskMakesWayAtOnceForWhatSomebodySays) {
  ScreenCard& task = Add(ScreenPlace::Left, "Task", 0, {300, 200});
  task.SetShort("flag", "2 / 5", "Choose a side");
  stage.Run(0.5);
  // What is said has a signal of its own and works faster than a sign. It folds the task within
  // 0.4 s, whereas in the test of the sign 0.5 s weren't enough.
  WordsInRoom::SaidAsked->Listen(
      Action<std::vector<Rect>&>([&](std::vector<Rect>& areas) { areas.push_back({200, 1080 - 250, 500, 100}); }));
  stage.Run(0.4);
  EXPECT_TRUE(task.IsShort());
}

TEST_F(PlacesTest, APillLeavesWhatSomebodySaysAtOnce) {
  AsPhone(stage);
  Screen::Set({1280, 960});  // on phones it stands between the bars
  ScreenCard& task = Add(ScreenPlace::Left, "Task", 0, {300, 200});
  task.SetShort("flag", "2 / 5", "Choose a side");
  stage.Run(2);
  // The words begin at the middle of the pill and cover its right half. Half a second later it has
  // to stand elsewhere and still be seen; hiding it would not do.
  const Rect pill = AreaOf(task), said{pill.x + pill.width / 2, pill.y - 20, 500, 100};
  WordsInRoom::SaidAsked->Listen(Action<std::vector<Rect>&>([&](std::vector<Rect>& areas) { areas.push_back(said); }));
  stage.Run(0.5);
  EXPECT_TRUE(task.IsSeen());
  EXPECT_FALSE(Overlap(AreaOf(task), said));
}

TEST_F(PlacesTest, TheTaskIsALineInADialogue) {
  ScreenCard& task = Add(ScreenPlace::Left, "Task", 0, {300, 200});
  task.SetShort("flag", "2 / 5", "Count the planets");
  stage.Run(0.5);
  ScreenCard& talk = Add(ScreenPlace::Conversation, "Talk", 0, {500, 80});
  stage.Run(0.2);
  EXPECT_TRUE(task.IsShort());
  // A click opens the task in spite of the dialogue. It stays open for the 3 s that follow and
  // also when the dialogue ends, so that end doesn't fold it again.
  stage.Click(task.node());
  stage.Run(3);
  EXPECT_FALSE(task.IsShort()) << "one may read it all the same";
  Destroy(talk.node());
  stage.Run(3);
  EXPECT_FALSE(task.IsShort());
}

TEST_F(PlacesTest, TheTaskMakesWayForWhoSpeaksAndForWhatOneIsToUse) {
  ScreenCard& task = Add(ScreenPlace::Left, "Task", 0, {300, 200});
  task.SetShort("flag", "2 / 5", "Ring the bell");
  // This square lies behind the open card. The same one serves as a face, a thing and a bystander,
  // so just its meaning changes the outcome.
  const Rect behind{250, 1080 - 200, 60, 60};
  MeantInRoom meant;
  // The whole answer is replaced in each round. Assigning a new value to meant therefore also
  // takes back the faces or things of the step before.
  MeantInRoom::Asked->Listen(Action<MeantInRoom&>([&](MeantInRoom& now) { now = meant; }));
  const auto isFoldedAfter = [&](double seconds) {
    stage.Run(seconds);
    return task.IsShort();
  };
  EXPECT_FALSE(isFoldedAfter(0.5));
  meant.faces = {behind};
  EXPECT_TRUE(isFoldedAfter(0.4));
  meant = {.things = {behind}};
  EXPECT_TRUE(isFoldedAfter(3));
  // This thing is 600 pixels wide and begins at x = 450, so nearly all of it is seen to the right
  // of the card. The task opens again, although the two still touch.
  meant.things = {{450, 1080 - 300, 600, 250}};
  EXPECT_FALSE(isFoldedAfter(4)) << "only its edge is hidden";
  meant = {.bystanders = {behind}};
  EXPECT_TRUE(isFoldedAfter(2)) << "nobody stands there without a head";
}

TEST_F(PlacesTest, TheTaskStandsBesideWhatItIsAboutOrFolds) {
  std::vector<Rect> about;
  ScreenCard& task = AddTaskAbout(about);
  stage.Run(0.5);
  task.Open(true);
  stage.Run(0.5);
  // The bell lies inside the open card, 20 pixels from its left edge.
  const Rect before = AreaOf(task), bell{before.x + 20, before.top() - 80, 60, 60};
  for (int i = 0; i < 10; ++i) {  // the view sways a little with each breath
    // The bell jumps by 8 pixels and back every 0.3 s. If each small shift began the wait anew,
    // the task would not get out of its way within these 3 s.
    about = {{bell.x + static_cast<float>(i % 2) * 8, bell.y, bell.width, bell.height}};
    stage.Run(0.3);
  }
  EXPECT_FALSE(task.IsShort()) << "there is room beside it";
  EXPECT_FALSE(Overlap(AreaOf(task), bell));
  about.clear();
  for (int i = 0; i < 50; ++i)
    about.push_back({static_cast<float>(i % 10) * 192, static_cast<float>(i / 10) * 216, 180, 200});
  stage.Run(3);
  EXPECT_TRUE(task.IsShort());
}

TEST_F(PlacesTest, ThePillOfATaskSlidesOffWhatThatIsAbout) {
  std::vector<Rect> about;
  const ScreenCard& task = AddTaskAbout(about);
  stage.Run(2);
  const Rect middle = AreaOf(task);
  // The area begins at the middle of the pill and is as wide as the pill, so it covers the right
  // half. Moving sideways is enough, and the height has to stay.
  about = {{middle.center().x, middle.y - 10, middle.width, 40}};
  stage.Run(0.8);
  EXPECT_FALSE(Overlap(AreaOf(task), about[0]));
  EXPECT_NEAR(AreaOf(task).y, middle.y, 1) << "it stays between the bars";
  // With nothing left to avoid, the pill returns to the middle. The next check needs that, since
  // the sign is placed by where the pill stood at first.
  about.clear();
  stage.Run(2);
  EXPECT_NEAR(AreaOf(task).x, middle.x, 1);
  const Rect sign{middle.center().x, middle.y - 20, 60, 40};
  WordsInRoom::Asked->Listen(Action<std::vector<Rect>&>([&](std::vector<Rect>& words) { words.push_back(sign); }));
  stage.Run(0.8);
  EXPECT_FALSE(Overlap(AreaOf(task), sign)) << "a small one may be what one has to choose from";
}

TEST_F(PlacesTest, ScoresLeaveTheMiddleOnlyForWorkBelowThemAndUntilItIsOver) {
  const ScreenCard& score = Add(ScreenPlace::Scores, "Points", 0, {120, 40});
  MeantInRoom meant;
  MeantInRoom::Asked->Listen(Action<MeantInRoom&>([&](MeantInRoom& now) { now = meant; }));
  // Waits 2 s before it looks, so each call is a step in time as well. Up to 20 pixels off still
  // count as the middle.
  const auto isInMiddle = [&] {
    stage.Run(2);
    return std::abs(AreaOf(score).center().x - Screen::Size().x / 2) < 20;
  };
  // The first area is far down on the screen. The second reaches from 1000 to 1060, right under
  // the upper edge, where the points stand.
  const std::vector<Rect> onBench{{900, 300, 100, 100}}, below{{900, 1080 - 80, 100, 60}};
  EXPECT_TRUE(isInMiddle());
  meant = {.isCloseWork = true, .work = onBench};
  EXPECT_TRUE(isInMiddle());
  meant.work = below;
  EXPECT_FALSE(isInMiddle());
  meant.work = onBench;
  EXPECT_FALSE(isInMiddle()) << "it would jump with each look up";
  // Taking the work away isn't enough to bring the points back; the close work itself has to be
  // over, which the empty answer says.
  meant = {};
  EXPECT_TRUE(isInMiddle());
}

TEST_F(PlacesTest, ScoresStandBesideABubbleUntilTheTalkIsOver) {
  const ScreenCard& score = Add(ScreenPlace::Scores, "Points", 0, {120, 40});
  ScreenCard& replies = Add(ScreenPlace::Conversation, "Replies", 0, {500, 80});
  stage.Run(0.5);
  // The bubble is put exactly where the points stand. Its area is copied below, because the list
  // is cleared before the last two comparisons.
  std::vector<Rect> said{AreaOf(score)};
  WordsInRoom::SaidAsked->Listen(Action<std::vector<Rect>&>(
      [&](std::vector<Rect>& areas) { areas.insert(areas.end(), said.begin(), said.end()); }));
  const Rect bubble = said.front();
  stage.Run(1);
  EXPECT_FALSE(Overlap(AreaOf(score), bubble));
  // No words are left, but the replies are still a conversation, and that keeps the points aside.
  // They return after that card is destroyed.
  said.clear();
  stage.Run(1);
  EXPECT_FALSE(Overlap(AreaOf(score), bubble)) << "it would jump between two lines";
  Destroy(replies.node());
  stage.Run(2);
  EXPECT_TRUE(Overlap(AreaOf(score), bubble));
}

TEST_F(PlacesTest, OnAPhoneOneLineIsToldAtATime) {
  AsPhone(stage);
  // The newer line hides the older one but doesn't end it. When the newer one is destroyed, the
  // older is seen again.
  ScreenCard& first = Add(ScreenPlace::Narration, "First");
  stage.Run(0.2);
  ScreenCard& next = Add(ScreenPlace::Narration, "Next");
  stage.Run(0.2);
  EXPECT_FALSE(first.IsSeen());
  EXPECT_TRUE(next.IsSeen());
  Destroy(next.node());
  stage.Run(0.2);
  EXPECT_TRUE(first.IsSeen()) << "it isn't over yet";
}

TEST_F(PlacesTest, TheViewMakesRoomForWordsButPushesNoSignOutOfSight) {
  const Camera& eye = stage.Add("Eye").Add<Camera>();
  const float screen = Screen::Size().y;
  float lower = 0, sign = 0;  // degrees; the sign's upper edge while the view isn't lowered, as a share of the screen
  // Lowering the view moves the sign up by the same share of the screen as the angle has of the
  // field of view. With a field of 60 degrees, a sign at 0.9 and a view lowered by 3 degrees, its
  // top is at 0.9 + 3 / 60 = 0.95.
  const auto top = [&] { return (sign + lower / eye.fieldOfView) * screen; };
  WordsInRoom::Asked->Listen(Action<std::vector<Rect>&>([&](std::vector<Rect>& areas) {
    if (sign > 0) areas.push_back({800, top() - 80, 200, 80});
  }));
  // A closed loop: the angle of one frame decides where the sign is reported in the next. It runs
  // for 300 frames to settle, and the exact comparison below relies on that. What is covered is
  // told anew before each frame.
  const auto look = [&] {
    for (int frame = 0; frame < 300; ++frame) {
      RoomForWords::Cover(0.25f);
      stage.Frame();
      lower = RoomForWords::Lower(eye, std::nullopt, false);
    }
    return lower;
  };
  const float most = look();
  EXPECT_GT(most, 8);
  sign = 0.5f;
  EXPECT_EQ(look(), most) << "it stays in sight";
  // This sign is near the upper edge, so lowering the view fully would push it out. The view is
  // lowered less, but not given up.
  sign = 0.9f;
  EXPECT_GT(look(), 2);
  EXPECT_LT(lower, most);
  EXPECT_LT(top(), screen);
}

TEST_F(PlacesTest, TheViewTurnsBesidePanelsAndBringsOutSignsThatABarCuts) {
  const Camera& eye = stage.Add("Eye").Add<Camera>();
  const Vector2 screen = Screen::Size();
  float turned = 0;           // degrees
  // Turning to the right moves the room to the left, hence the minus. Half the height divided by
  // the tangent of half the field of view turns the angle into pixels: at 60 degrees and 1080
  // pixels, a turn of -10 degrees gives 0.176 / 0.577 * 540, about 165 to the right.
  const auto further = [&] {  // pixels by which the room stands further right
    return -std::tan(turned * ToRadians) / std::tan(eye.fieldOfView / 2 * ToRadians) * screen.y / 2;
  };
  Rect sign;  // as it is seen straight ahead
  WordsInRoom::Asked->Listen(Action<std::vector<Rect>&>([&](std::vector<Rect>& areas) {
    if (sign.width > 0) areas.push_back({sign.x + further(), sign.y, sign.width, sign.height});
  }));
  // The signs are reported with the turn of the frame before, so the view and the signs have to
  // find their balance; 240 frames are given for it.
  const auto look = [&] {
    for (int frame = 0; frame < 240; ++frame) {
      stage.Frame();
      turned = RoomBesideCards::Turn(eye, false);
    }
    return further();
  };
  Box& chat = AddPiece({92, 156, 300, 560});
  // The chat ends at x = 392. The middle of what is free beside it is (392 + 1920) / 2 = 1156, so
  // on a screen 1920 wide the room moves by 196.
  EXPECT_NEAR(look(), (392 + screen.x) / 2 - screen.x / 2, 2);
  chat.node().SetActive(false);
  EXPECT_NEAR(look(), 0, 1);
  AddPiece({22, 100, 56, 300});  // the rail
  // The rail covers x from 22 to 78 and cuts the first 28 pixels of this sign. The room has to
  // move by more than 28, but by less than 60.
  sign = {50, 800, 200, 60};
  EXPECT_GT(sign.x + look(), 78);
  EXPECT_LT(further(), 60) << "no further than it has to";
  sign.x = 500;
  EXPECT_NEAR(look(), 0, 1);
  AddPiece({1400, 700, 500, 330});
  EXPECT_NEAR(look(), 0, 1) << "faces are seen below it";
  // This sign ends at x = 1900. The head needs at least 28 pixels to get out from behind the rail,
  // which puts the end of the sign at 1928, beyond a screen of 1920. The head wins.
  sign = {1700, 300, 200, 60};
  Rect head{50, 800, 100, 100};
  MeantInRoom::Asked->Listen(Action<MeantInRoom&>([&](MeantInRoom& meant) {
    if (head.width > 0) meant.ownHead = {head.x + further(), head.y, head.width, head.height};
  }));
  EXPECT_GT(head.x + look(), 78) << "nothing cuts one's own head, even if a sign leaves the picture";
  head = {};
  sign.x = 500;
  // A second listener adds to the same answer. With close work, the panel at the lower right,
  // which left the view alone before, turns it so that the room moves by more than 200 pixels to
  // the left.
  MeantInRoom::Asked->Listen(Action<MeantInRoom&>([](MeantInRoom& meant) { meant.isCloseWork = true; }));
  EXPECT_LT(look(), -200) << "it would lie on the work";
}

TEST_F(PlacesTest, NewsStandBelowTheMiddleOfTheUpperEdgeWithAndWithoutScores) {
  // The two bars leave a gap from 380 to 1480, whose middle is 930. The news stand at 960 all the
  // same, in the middle of the screen.
  AddPiece({20, 30, 360, 60});
  AddPiece({1480, 30, 420, 60});
  const ScreenCard& news = Add(ScreenPlace::News, "News");
  stage.Run(0.1);
  const Vector2 place = AreaOf(news).center();
  EXPECT_NEAR(place.x, 960, 0.5f);
  // The points come later and find their place above the news free, so the news need not move when
  // they appear.
  const ScreenCard& score = Add(ScreenPlace::Scores, "Score");
  stage.Run(0.2);
  EXPECT_EQ(AreaOf(news).center(), place);
  EXPECT_LT(AreaOf(news).top(), AreaOf(score).y);
}

TEST_F(PlacesTest, OnAPhoneANewTaskIsReadBeforeTheGreetingOfAPlace) {
  AsPhone(stage);
  bool isNew = true;
  // The greeting is held back for as long as this answers true, here for 3 s, and isn't lost by
  // it: 0.3 s after the answer changes it is there.
  MeantInRoom::IsTaskNew->Add([&] { return isNew; });
  ScreenNews::Show(
      ScreenNews::Greeting, [](Node& plate) { Factory::Text(plate, "Welcome", TextRole::Body, "", "Welcome"); },
      [] { return true; });
  stage.Run(3);
  EXPECT_FALSE(stage.Has("Welcome"));
  isNew = false;
  stage.Run(0.3);
  EXPECT_TRUE(stage.Has("Welcome"));
}

TEST_F(PlacesTest, OnAPhoneATaskOpensBesideTheChat) {
  AsPhone(stage);
  const Box& chat = AddPiece({114, 100, 380, 400});
  ScreenCard& task = Add(ScreenPlace::Left, "Task");
  task.SetShort("flag", "2 / 5", "Bring Mars back");
  stage.Run(0.2);
  // Folded is how a task starts on a phone, without a click or anything behind it. The click then
  // opens it to the right of the chat, which ends at x = 494.
  ASSERT_TRUE(task.IsShort());
  stage.Click(task.node());
  stage.Run(0.3);
  ASSERT_FALSE(task.IsShort());
  EXPECT_GT(AreaOf(task).x, AreaOf(chat).right());
}

TEST_F(PlacesTest, OnAPhoneALongTaskCanBeReadBesideTheScore) {
  AsPhone(stage);
  // The bars leave a gap from 600 to 1216. The pill has to fit into it beside the points, with all
  // its words.
  AddPiece({90, 12, 510, 100});
  AddPiece({1216, 12, 620, 100});
  Add(ScreenPlace::Scores, "Score", 0, {90, 30});
  ScreenCard& task = Add(ScreenPlace::Left, "Task");
  task.SetShort("flag", "1 / 3", "Regardez autour de vous");
  stage.Run(0.2);
  ASSERT_TRUE(task.IsShort());
  const Label& words = *task.node().Child("Short/Words")->Get<Label>();
  EXPECT_FALSE(words.layout().cut());
  EXPECT_LT(AreaOf(task).right(), 1216);

  // These two narrow the gap to 800 to 1030, which is 230 pixels. The words are left out as a
  // whole then, and the figure stays.
  AddPiece({600, 12, 200, 100});
  AddPiece({1030, 12, 186, 100});  // half a word would tell nothing
  stage.Run(0.2);
  EXPECT_FALSE(words.node().shown());
  EXPECT_TRUE(task.node().Child("Short/Figure")->shown());
}

TEST_F(PlacesTest, OnAPhoneALongTaskIsAlsoWholeBelowTheBars) {
  AsPhone(stage);
  // One bar from 90 to 1830 leaves no gap, so the pill goes below it, where its words have to be
  // whole again.
  AddPiece({90, 12, 1740, 100});  // it finds no room between them
  ScreenCard& task = Add(ScreenPlace::Left, "Task");
  task.SetShort("flag", "Tâche 6 / 13", "Placez-vous sur le mensonge");
  stage.Run(0.2);
  ASSERT_TRUE(task.IsShort());
  const Label& words = *task.node().Child("Short/Words")->Get<Label>();
  EXPECT_FALSE(words.layout().cut());
}

TEST_F(PlacesTest, AFoldedTaskIsOneLineBesideFreeRoom) {
  ScreenCard& task = Add(ScreenPlace::Left, "Task");
  task.SetShort("flag", "Task 9 / 13", "Hear him out");
  // A task that has been read folds by itself, without a sign or a conversation.
  task.isRead = true;
  for (const auto size : {QueltUiScale::Size::Normal, QueltUiScale::Size::Larger}) {
    QueltUiScale::Set(size);
    stage.Run(0.2);
    ASSERT_TRUE(task.IsShort());
    // One card goes through three lengths of text at two sizes. A width kept from the text before
    // would show as a second line or as cut words.
    for (const char* words : {"See what you chose", "Bring the large brown ball to Ada", "Go"}) {
      task.SetShort("flag", "Task 13 / 13", words);
      stage.Run(0.2);
      const Label& label = *task.node().Child("Short/Words")->Get<Label>();
      EXPECT_EQ(label.layout().lines().size(), 1) << words;
      EXPECT_FALSE(label.layout().cut()) << words;
      EXPECT_GT(AreaOf(task).right(), AreaOf(label).right()) << words;
    }
  }
}

TEST_F(PlacesTest, WhatDoesNotFitIsLeftOut) {
  // From 100 below the upper edge, two cards of 500 and a gap of 12 need at least 1112 pixels,
  // more than the 1080 there are. The one with the higher rank is left out.
  ScreenCard &first = Add(ScreenPlace::Right, "First", 0, {100, 500}),
             &last = Add(ScreenPlace::Right, "Last", 10, {100, 500});
  std::vector<ScreenCard*> scores;
  for (const char* name : {"Points", "Team", "Patience", "Luck"}) scores.push_back(&Add(ScreenPlace::Scores, name));
  stage.Run(0.1);
  EXPECT_TRUE(first.IsSeen());
  EXPECT_FALSE(last.IsSeen());
  EXPECT_TRUE(scores[2]->IsSeen());
  EXPECT_FALSE(scores[3]->IsSeen());
  // A card that stands alone on the right displaces the others there, even one that was seen
  // before.
  ScreenCard& history = Add(ScreenPlace::RightAlone, "History");
  stage.Run(0.1);
  EXPECT_TRUE(history.IsSeen());
  EXPECT_FALSE(first.IsSeen());
}

TEST_F(PlacesTest, OneCountsBesideTheCardOfALabThing) {
  const ScreenCard& sums = Add(ScreenPlace::RightAlone, "Calculator", 0, {250, 400});
  stage.Run(0.1);
  // The card of the thing begins at x = 1442 and takes the right side. The calculator has to move
  // to its left, and neither may hide the other.
  const Box& card = AddPiece({1442, 100, 460, 940});
  stage.Run(0.1);
  EXPECT_LT(AreaOf(sums).right(), 1442);
  EXPECT_TRUE(sums.IsSeen() && !card.offstage());
}

TEST_F(PlacesTest, OnAPhoneWhatOneOpenedLastIsSeen) {
  AsPhone(stage);
  const ScreenCard& history = Add(ScreenPlace::RightAlone, "History", 0, {250, 500});
  stage.Run(0.1);
  Box& card = AddPiece({12, 540, 1896, 540});
  // The same box is added again, now as a piece that covers. On a phone it and the history exclude
  // each other, and the one that came last is seen.
  ScreenPieces::Add(card, {.covers = true});
  stage.Run(0.1);
  EXPECT_FALSE(history.IsSeen() || card.offstage());
  // Off and on again makes the history the later one. The run in between lets the layout notice
  // that it was gone.
  history.node().SetActive(false);
  stage.Run(0.1);
  history.node().SetActive(true);
  stage.Run(0.1);
  EXPECT_TRUE(history.IsSeen() && card.offstage());
}

TEST_F(PlacesTest, KeysGiveWayToAConversationAndANarratorWaitsForIt) {
  // The keys give way to the narration as well, and the narration to the conversation. With both
  // destroyed, the keys are back.
  ScreenCard &keys = Add(ScreenPlace::Bottom, "Keys"), &story = Add(ScreenPlace::Narration, "Story");
  stage.Run(0.1);
  EXPECT_FALSE(keys.IsSeen());
  EXPECT_TRUE(story.IsSeen());
  ScreenCard& line = Add(ScreenPlace::Conversation, "Line");
  stage.Run(0.1);
  EXPECT_FALSE(story.IsSeen());
  Destroy(line.node());
  Destroy(story.node());
  stage.Run(0.1);
  EXPECT_TRUE(keys.IsSeen());
}

TEST_F(PlacesTest, BehindAWindowOfAnySizeAllThatLiesOverARoomFadesAwayTogether) {
  const ScreenCard &keys = Add(ScreenPlace::Bottom, "Keys"), &task = Add(ScreenPlace::Left, "Task");
  Canvas& bars = MakeOverlay("Bars", 0, false);
  bool isRoom = true;
  BehindWindows::IsRoom->Add([&] { return isRoom; });
  struct Case {
    float width;
    bool plays, isRoom;
  };
  // The widths and the kinds of window vary, but just isRoom decides whether the bars fade. The
  // last case is the counterexample: outside a room a wide window leaves them as they are.
  for (const Case& each :
       {Case{400, true, true}, Case{900, true, true}, Case{400, false, true}, Case{900, false, false}}) {
    isRoom = each.isRoom;
    Own<CreatorUI::Modal> window = CreatorUI::MakeModal("Window", "common.close", each.width);
    if (each.plays) window->InPlay();
    window->Show(true);
    stage.Run(0.05);
    // Left is 1 for a canvas that is fully there and falls towards 0. After 0.05 s it has to be in
    // between; another 0.5 s later the canvas counts as hidden.
    if (isRoom) EXPECT_TRUE(Quiet::Left(bars) > 0 && Quiet::Left(bars) < 1) << "little by little";
    stage.Run(0.5);
    for (const Canvas* one : {&bars, Canvas::Of(task.node())}) EXPECT_EQ(Quiet::Hides(*one), isRoom) << each.width;
    EXPECT_FALSE(Quiet::Hides(*window->canvas));
    EXPECT_EQ(keys.IsSeen(), !each.plays && !isRoom);
    // Letting go of the window destroys it, and that alone has to bring everything back, with the
    // bars at exactly 1.
    window = nullptr;
    stage.Run(0.5);
    EXPECT_TRUE(keys.IsSeen() && task.IsSeen());
    EXPECT_EQ(Quiet::Left(bars), 1);
  }
}

TEST_F(PlacesTest, WhatSomebodySaysIsReadBeforeNews) {
  ScreenCard& line = Add(ScreenPlace::Narration, "Line");
  ScreenNews::Show(ScreenNews::Badge, [](Node& plate) { Factory::Text(plate, "Badge", TextRole::Body, "", "Badge"); });
  RoomNotice::Tell("world.joined", "Ann", "person_add");
  stage.Run(3);
  // The plate of a badge exists just while it is told, so its absence is checked. The toast can be
  // found even when hidden, so it is asked whether it is shown.
  EXPECT_FALSE(stage.Has("Badge") || stage.Find("Toast").shown());
  Destroy(line.node());
  stage.Run(0.3);
  EXPECT_TRUE(stage.Has("Badge") && !stage.Find("Toast").shown());
  stage.Run(4.5);
  EXPECT_TRUE(!stage.Has("Badge") && stage.Find("Toast").shown()) << "one after the other";
  Add(ScreenPlace::Narration, "Endless");
  ScreenNews::Show(ScreenNews::Badge, [](Node& plate) { Factory::Text(plate, "Second", TextRole::Body, "", "Badge"); });
  // The wait for a narrator has an end: the line is never destroyed here, and within 16 s the
  // badge comes nevertheless.
  stage.Run(16);
  EXPECT_TRUE(stage.Has("Second")) << "not everybody stops talking";
}

TEST_F(PlacesTest, NewsTakeTurns) {
  // The node gets the same name as its text, so that Has and Find can ask for it. The optional
  // condition says how long the news still hold true; without one, time alone ends them.
  const auto tell = [](ScreenNews::Kind kind, const char* name, std::function<bool()> holds = {}) {
    ScreenNews::Show(
        kind, [name](Node& plate) { Factory::Text(plate, name, TextRole::Body, "", name); }, std::move(holds));
  };
  ScreenCard& talk = Add(ScreenPlace::Conversation, "Line");
  tell(ScreenNews::Greeting, "Welcome");
  tell(ScreenNews::Task, "NewTask");
  tell(ScreenNews::Badge, "Badge");
  stage.Run(0.8);
  EXPECT_TRUE(stage.Has("Badge"));  // it doesn't mind the conversation
  EXPECT_FALSE(stage.Has("Welcome") || stage.Has("NewTask"));
  // What is barred comes at once and pushes the badge aside. The badge isn't dropped but returns
  // afterwards.
  tell(ScreenNews::Barred, "Barred");
  stage.Run(0.1);
  EXPECT_TRUE(stage.Has("Barred"));
  EXPECT_FALSE(stage.Has("Badge"));
  stage.Run(4.5);
  EXPECT_TRUE(stage.Has("Badge"));  // it was hardly seen
  Destroy(talk.node());
  // The greeting was asked for before the task, yet only the task appears after the talk. Waiting
  // too long ends a greeting, not a task.
  stage.Run(4.5);
  EXPECT_TRUE(stage.Has("NewTask"));  // the greeting came too late by then
  stage.Run(4);
  EXPECT_FALSE(stage.Has("NewTask") || stage.Has("Welcome"));
  // The time grows with the text. These 150 letters are still there after 5 s and gone after 8,
  // while the short texts above were over sooner.
  ScreenNews::Show(ScreenNews::Task,
                   [](Node& plate) { Factory::Text(plate, "Riddle", TextRole::Body, "", std::string(150, 'a')); });
  stage.Run(5);
  EXPECT_TRUE(stage.Has("Riddle")) << "long enough to read it";
  stage.Run(3);
  EXPECT_FALSE(stage.Has("Riddle"));
  bool open = true;
  ScreenNews::Show(
      ScreenNews::Task, [](Node& plate) { Factory::Text(plate, "Riddle", TextRole::Body, "", std::string(150, 'a')); },
      [&] { return open; });
  stage.Run(1);
  // A condition that turns false takes the news away before their time, within 0.8 s here.
  open = false;  // somebody has solved it
  stage.Run(0.8);
  EXPECT_FALSE(stage.Has("Riddle"));
  tell(ScreenNews::Task, "Interrupted");
  stage.Run(0.5);
  ScreenCard& answer = Add(ScreenPlace::Conversation, "Answer");
  stage.Run(0.2);
  // Find has to succeed here: the plate is hidden for as long as somebody speaks, not destroyed,
  // and the same one is shown again.
  EXPECT_FALSE(stage.Find("Interrupted").shown()) << "somebody speaks";
  Destroy(answer.node());
  stage.Run(0.2);
  EXPECT_TRUE(stage.Find("Interrupted").shown());
  Own<CreatorUI::Modal> window = CreatorUI::MakeModal("Window", "common.close", 400);
  window->InPlay();
  window->Show(true);
  // These 9 s would be more than enough to end a short text. Its time stands still behind the
  // window and runs on once that has gone, so 5 s later it is over.
  stage.Run(9);
  EXPECT_TRUE(stage.Has("Interrupted"));
  window = nullptr;
  stage.Run(1);
  EXPECT_TRUE(stage.Has("Interrupted")) << "it is told to its end once the window has gone";
  stage.Run(4);
  EXPECT_FALSE(stage.Has("Interrupted"));
  bool isShut = true;
  tell(ScreenNews::Barred, "Locked", [&] { return isShut; });
  stage.Run(0.5);
  EXPECT_TRUE(stage.Has("Locked"));
  isShut = false;
  stage.Run(0.8);
  EXPECT_FALSE(stage.Has("Locked")) << "the way is open";
  // A condition that is false from the start means that the news don't appear at all.
  tell(ScreenNews::Greeting, "Gone", [] { return false; });
  stage.Run(0.2);
  EXPECT_FALSE(stage.Has("Gone"));
}

TEST_F(PlacesTest, WhatComesByItselfWaitsUntilTheScreenHasBeenFreeForAMoment) {
  struct Quiz : Component {
    bool open = true;
    bool IsOpen() const { return open; }
  };
  Quiz& quiz = stage.Add("Quiz").Add<Quiz>();
  // An open quiz keeps the screen busy. The gap of 0.3 s between two questions is too short to
  // count as free, and the second gap of 1 s is long enough.
  ScreenBusy::With->Add(&quiz, &Quiz::IsOpen);
  const Task<> free = ScreenBusy::UntilFree();
  stage.Run(2);
  quiz.open = false;
  stage.Run(0.3);
  quiz.open = true;  // the next question
  stage.Run(1);
  EXPECT_FALSE(free.Done());
  quiz.open = false;
  stage.Run(1);
  EXPECT_TRUE(free.Done());
  // The quiz is closed by now, so this lock alone keeps the screen busy, and nobody releases it.
  // The wait gives up between 119 and 121 s instead of lasting for ever.
  QueltMoveLock::Hold(&quiz);
  const Task<> stuck = ScreenBusy::UntilFree();
  stage.Run(119);
  EXPECT_FALSE(stuck.Done());
  stage.Run(2);
  EXPECT_TRUE(stuck.Done());
}

TEST(ScreenTurns, WhatComesToEverybodyComesOneAfterAnotherAndClosesOnesOwn) {
  Stage stage(StartQuelt);
  bool talking = true;
  ScreenBusy::With->Add([&] { return talking; });
  Own<Quelt::Creator::CreatorModal> own = CreatorUI::MakeModal("Own", "", 400);
  own->InPlay();
  // The window isn't hidden from outside. It is asked to close, and this listener does it; without
  // it the window would still be shown when the quiz comes.
  own->Closing.Listen(Action<>([&] { own->Show(false); }));
  own->Show(true);
  std::string open, seen;
  // An entry has a kind, what opens it and a test of whether it is still open. The assignment runs
  // first, so the name is put into open and then added to seen. Clearing open is how the test says
  // that this one is over.
  const auto ask = [&](ScreenTurns::Kind kind, const char* name) {
    ScreenTurns::Ask({kind, Action<>([&, name] { seen += open = name; }), [&, name] { return open == name; }});
  };
  ask(ScreenTurns::Results, "r");
  ask(ScreenTurns::Quiz, "q");
  // The last condition is false, so this one is dropped when its turn comes, and "late" doesn't
  // appear in seen.
  ScreenTurns::Ask({ScreenTurns::Briefing, Action<>([&] { seen += "late"; }), {}, [] { return false; }});
  stage.Run(0.2);
  EXPECT_EQ(seen, "") << "nobody interrupts a conversation";
  EXPECT_TRUE(own->IsShown());
  talking = false;
  stage.Run(0.2);
  // The results were asked for first, but the quiz goes before them: the kind decides, not the
  // order of asking.
  EXPECT_EQ(seen, "q");
  EXPECT_FALSE(own->IsShown());
  open = "";
  stage.Run(0.2);
  EXPECT_EQ(seen, "qr");
  open = "";
  own->Show(true);
  // The last value makes this one wait for one's own window instead of closing it. It comes after
  // the window has been hidden by its owner.
  ScreenTurns::Ask({ScreenTurns::Quiz, Action<>([&] { seen += "p"; }), {}, {}, true});
  stage.Run(0.2);
  EXPECT_EQ(seen, "qr") << "this one lets people read first";
  own->Show(false);
  stage.Run(0.2);
  EXPECT_EQ(seen, "qrp");
}

}  // namespace
