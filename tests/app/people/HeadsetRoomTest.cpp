/*
 * Plays out a room as seen through a simulated headset, where the interface hangs in space instead
 * of lying on a screen. The tests move the head, the hands or the rig, let the stage run so that
 * things can settle, and then look at what is shown and where. Most of them turn on who gets the
 * view: the large panel comes for windows and questions, notices and news float by themselves, and
 * the wrist menu holds the tools. The last test follows the head and hands to another guest's
 * client.
 */
#include "tests/support/app/HeadsetRoomTest.h"

#include "app/activity/guides/GuideArrow.h"
#include "app/activity/items/ItemLooks.h"
#include "app/activity/quizzes/QuizScreenMirror.h"
#include "app/activity/stage/PresentStage.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/headset/QueltRigSync.h"
#include "app/people/headset/QueltXRSession.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "engine/headset/SimulatedHeadset.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "rooms/people/WalkPose.h"
#include "tests/support/app/OnPanel.h"

using namespace Quelt::UI;

namespace {

TEST_F(HeadsetRoomTest, ThePanelOnlyComesForWhatOneCanPress) {
  EXPECT_TRUE(QueltVirtualScreen::Instance->IsShowing());  // at home it always does
  EnterAsPerson();
  const QueltVirtualScreen& screen = *QueltVirtualScreen::Instance;
  EXPECT_FALSE(screen.IsShowing());
  QueltStandingNotice::Raise(QueltStandingNotice::Muted, 0xE02B, "Muted", "By a moderator");
  // Long enough for the panel to have come if the notice had called it; the same wait does bring
  // it for the question below.
  stage.Run(1.5);
  EXPECT_FALSE(screen.IsShowing());
  EXPECT_EQ(stage.Find("QueltStandingNotice").Get<Canvas>()->kind(), Canvas::Kind::World);  // it floats before them
  QueltStandingNotice::Raise(QueltStandingNotice::Frozen, 0xE925, "Held", "", ColorRole::Info, true);
  EXPECT_FALSE(stage.Find("QueltStandingNotice/Edge").active()) << "there is no edge of a screen";
  stage.Frame();
  // Each line's box must be as high as its text wants, give or take 1, or words would be cut off.
  for (const Label* line : stage.Find("QueltStandingNotice").Find("Words")->AllBelow<Label>(false))
    EXPECT_GE(line->box().height() + 1, line->Preferred().y) << line->text();
  Task<Answer> answer = QueltPopup::Ask({.title = "Sure?", .confirm = "Yes", .cancel = "No"});
  stage.Run(1.5);
  EXPECT_TRUE(screen.IsShowing());
  {
    // Holds the panel back for as long as this block lasts. The question stays open meanwhile and
    // brings the panel again afterwards.
    const Quiet film(std::numeric_limits<int>::max());
    stage.Run(1);
    EXPECT_FALSE(screen.IsShowing()) << "one sees the film, and is asked after it";
  }
  stage.Run(1.5);
  EXPECT_TRUE(screen.IsShowing());
  PressAt(OnPanel(stage.Shown("ConfirmButton")));
  // The answer must be there right after the press. Result is read only once that is certain.
  ASSERT_TRUE(answer.Done());
  EXPECT_EQ(answer.Result(), Answer::Yes);
  stage.Run(1);
  EXPECT_FALSE(screen.IsShowing());
}

TEST_F(HeadsetRoomTest, ThePanelNeverShowsItsBack) {
  EnterAsPerson();
  Task<Answer> answer = QueltPopup::Ask({.title = "Sure?", .confirm = "Yes", .cancel = "No"});
  stage.Run(1.5);
  QueltXRRig& rig = *QueltXRRig::Current;
  const Node& panel = QueltVirtualScreen::Instance->Panel()->node();
  // Twice the way from the feet to the panel puts the person as far behind it as they stood before
  // it. With the half turn they would face its back if it stayed where it is. The height is
  // dropped so that they remain on the floor.
  const Vector3 beyond = (panel.position() - rig.Feet()) * 2;
  rig.PutAt(rig.Feet() + Vector3{beyond.x, 0, beyond.z}, rig.Yaw() + 180);
  stage.Run(1.5);
  // Both look the same way to within about 26 degrees, so the panel has come round to the front.
  EXPECT_GT(Dot(panel.forward(), QueltViewer::Eye()->forward()), 0.9f);
}

TEST_F(HeadsetRoomTest, NewsFloatBeforeTheEyesAndAboveWhatIsSaid) {
  EnterAsPerson();
  // Static because the function given to TalkInRoom isn't taken out here and may still be called
  // when this test is over.
  static bool talks = false;
  ScreenPlaces::TalkInRoom->Add([&] { return talks; });
  // Answers how far above the eyes they are.
  const auto tell = [&] {
    ScreenNews::Show(ScreenNews::Barred, [](Node& plate) {
      QueltUIFactory::Text(plate, "Words", TextRole::Body, "", "Only guides may enter");
    });
    stage.Run(1.5);
    EXPECT_FALSE(QueltVirtualScreen::Instance->IsShowing());
    const Node& news = stage.Find("QueltNews");
    EXPECT_EQ(news.Get<Canvas>()->kind(), Canvas::Kind::World);
    // Measured from an upper corner of the words to the eyes: negative is below them.
    return news.Find("Words")->Get<Box>()->Corners()[2].y - QueltViewer::Eye()->position().y;
  };
  const float alone = tell();
  // By itself the news sits 0.14 to 0.25 below the eyes; during talk it moves to 0.2 to 0.31 above
  // them.
  EXPECT_LT(alone, -0.14f);
  EXPECT_GT(alone, -0.25f);
  talks = true;
  const float inTalk = tell();
  EXPECT_GT(inTalk, 0.2f);
  EXPECT_LT(inTalk, 0.31f);
  // Switched off again so that only the subtitle can be what lifts the news.
  talks = false;
  Quelt::Creator::PresentStage::Get().Subtitle("Hugo", {}, "I only held the ladder.", 5);
  EXPECT_GT(tell(), 0.2f) << "above subtitles as well";
}

TEST_F(HeadsetRoomTest, NoticesStandAboveTheMenu) {
  EnterAsPerson();
  PressMenu();
  QueltToasts::Show("The microphone is on");
  stage.Run(1.5);
  // How steeply one looks up to it.
  const auto slope = [](Vector3 place) {
    const Vector3 way = place - QueltViewer::Eye()->position();
    return way.y / Vector3{way.x, 0, way.z}.Length();
  };
  const std::array<Vector3, 4> menu = QueltWristMenu::Instance->node().Child("Card")->Get<Box>()->Corners();
  const std::array<Vector3, 4> toast = stage.Find("QueltToasts").Find("Toast")->Get<Box>()->Corners();
  // The lower edge of the toast against the middle of the menu's upper edge, so the two can't
  // overlap in view.
  EXPECT_GT(slope(toast[0]), slope(Lerp(menu[1], menu[2], 0.5f)));
  // A slope of 0.6 is about 31 degrees above the horizon.
  EXPECT_LT(slope(toast[1]), 0.6f) << "where it is still seen";
}

TEST_F(HeadsetRoomTest, AQuizThatABoardOpenedHangsInItsMiddle) {
  using Quelt::Creator::QuizScreenMirror;
  EnterAsPerson();
  Node& board = stage.Add("Board");
  board.SetPosition(QueltViewer::Eye()->position() + Forward * 2);
  board.SetLocalScale({1.6f, 0.9f, 0.02f});
  board.Add<MeshRenderer>().SetMesh(Mesh::Box());
  // The board has to be used before the quiz begins; this is what makes it the board that opened
  // it.
  WorldPointerListener::Acquire(board).UseFromPrompt();
  Node& canvas = MakeOverlay("Quiz", ScreenPlaces::Order, false).node();
  Box& card = QueltUIFactory::Rect(canvas, "Card");
  // Fixed to the top edge and 20 below it, so the card is nowhere near the middle unless the
  // mirror moves it.
  card.SetAnchors({0.5f, 1}).SetPivot({0.5f, 1}).SetSize({640, 300});
  const Vector2 place{0, -20};
  card.SetAnchoredPosition(place);
  QuizScreenMirror::Begin(card);
  stage.Run(0.1);
  ASSERT_TRUE(QueltVirtualScreen::Instance->HasDock());
  const Vector2 middle = card.rect().center();
  // The card's centre goes out to the world and back into the canvas's own space, so the
  // comparison holds wherever the board hangs and however it is scaled.
  const Vector3 there = canvas.world().Inverse().Point(card.node().world().Point({middle.x, middle.y, 0}));
  EXPECT_NEAR(there.y, canvas.Get<Box>()->rect().center().y, 1);
  QuizScreenMirror::End();
  // The mirror only borrows the card: its own offset of -20 must be back exactly.
  EXPECT_EQ(card.anchoredPosition(), place);
}

TEST_F(HeadsetRoomTest, TheWristHasTheMenu) {
  int pressed = 0, score = 3;
  RoomTools::Add({.id = "bag", .group = RoomTool::Group::Rail, .icon = "backpack", .label = "wrist.map", .press = [&] {
                    ++pressed;
                  }});
  QueltWristMenu::AddStatus("score", "star", [&] { return std::to_string(score); });
  QueltWristMenu& menu = *QueltWristMenu::Instance;
  PressMenu();
  EXPECT_EQ(menu.shown(), QueltWristMenu::Shown::Front);
  const auto shown = [&](const char* id) { return menu.node().Find(id)->shown(); };
  // Outside a room the menu offers recentring, but neither the room's tools nor leaving nor any
  // status.
  EXPECT_TRUE(shown("recentre") && !shown("bag") && !shown("leave") && !shown("Statuses"));
  // The button toggles, so this closes the menu and the press after entering opens it anew.
  PressMenu();
  EnterAsPerson();
  PressMenu();
  EXPECT_TRUE(shown("bag") && shown("leave"));
  const Label& words = *menu.node().Find("Status_score")->Child("Words")->Get<Label>();
  EXPECT_EQ(words.text(), "3");
  score = 4;
  stage.Run(0.7);
  EXPECT_EQ(words.text(), "4");  // it is no picture of the moment when it was opened
  // While only "map" is let through, a press where the bag was must do nothing. The empty braces
  // lift the limit, and the same press then counts once and closes the menu.
  QueltWristMenu::OnlyTiles(std::set<std::string>{"map"});
  PressAt(menu.node().Find("bag")->Child("Button")->position());
  EXPECT_EQ(pressed, 0);
  QueltWristMenu::OnlyTiles({});
  PressAt(menu.node().Find("bag")->Child("Button")->position());
  EXPECT_EQ(pressed, 1);
  EXPECT_FALSE(QueltWristMenu::IsOpen());

  // As at a watch: not at once, and not while something is held.
  Controller& left = headset.hand(Hand::Left);
  left.position = {-0.06f, 1.45f, 0.42f};
  left.rotation = Quaternion::Euler({0, 90, 0});
  // Still closed after 0.15 and open after 0.35 in all: a passing glance at the arm isn't enough.
  stage.Run(0.15);
  EXPECT_FALSE(QueltWristMenu::IsOpen());
  stage.Run(0.2);
  EXPECT_EQ(menu.shown(), QueltWristMenu::Shown::Wrist);
  // Once closed, it doesn't come back before the arm was down: it would hide what a tile has brought.
  menu.Show(QueltWristMenu::Shown::Closed);
  stage.Run(1);
  EXPECT_FALSE(QueltWristMenu::IsOpen());
  const Vector3 up = left.position;
  // Down for 0.4, then back to where it was: lowering the arm is what lets the menu come again.
  for (const Vector3 place : {Vector3{-0.3f, 0.8f, 0.2f}, up}) {
    left.position = place;
    stage.Run(0.4);
  }
  EXPECT_EQ(menu.shown(), QueltWristMenu::Shown::Wrist);
  left.position = {-0.3f, 0.8f, 0.2f};
  stage.Run(0.6);
  EXPECT_FALSE(QueltWristMenu::IsOpen());
  // What comes from the bag fills a hand as well.
  Quelt::Creator::QueltItemHold::leftHand = true;
  stage.Add("Cup").Add<Quelt::Creator::QueltItemHold>();
  left.position = {-0.06f, 1.45f, 0.42f};
  // Longer than the 0.35 that opened it before with the same arm position, so it is the held cup
  // that keeps it closed.
  stage.Run(0.5);
  EXPECT_FALSE(QueltWristMenu::IsOpen());
}

TEST_F(HeadsetRoomTest, WhatAScreenOffersIsOnTheWristAndItsWindowsCome) {
  using Quelt::Creator::CreatorUI;
  // The tiles put their window here, and the test lets go of it to take the window away.
  Own<Quelt::Creator::CreatorModal> window;
  const auto add = [&](const char* id, RoomTool::Group group) {
    RoomTools::Add({.id = id, .group = group, .icon = "flag", .label = "wrist.map", .press = [&] {
                      window = CreatorUI::MakeModal("Window", "wrist.map", 400);
                      window->Show(true);
                    }});
  };
  add("places", RoomTool::Group::Rail);
  add("class", RoomTool::Group::Leading);
  add("zones", RoomTool::Group::Places);  // for makers, who sit at a screen
  EnterAsPerson();
  QueltWristMenu& menu = *QueltWristMenu::Instance;
  const auto shown = [&](const char* id) {
    const Node* tile = menu.node().Find(id);
    // A tile the menu leaves out may not exist at all, which counts as not shown.
    return tile && tile->shown();
  };
  // Two ways to a window: "places" lies on the front, while "class" comes up only behind the
  // "leading" tile, whose tiles replace the front ones.
  for (const char* pressed : {"places", "class"}) {
    PressMenu();
    EXPECT_TRUE(shown("places") && !shown("class") && !shown("zones"));
    // One side is made a std::string so that the letters are compared and not two pointers.
    if (pressed == std::string("class")) {
      PressAt(menu.node().Find("leading")->Child("Button")->position());
      EXPECT_TRUE(shown("class") && !shown("places"));
      PressAt(menu.node().Find("class")->position());
    } else {
      PressAt(menu.node().Find("places")->Child("Button")->position());
    }
    // The press closes the menu at once; the panel with the window takes its place a little later.
    EXPECT_FALSE(QueltWristMenu::IsOpen());
    stage.Run(1.5);
    ASSERT_TRUE(window) << pressed;
    EXPECT_TRUE(QueltVirtualScreen::Instance->IsShowing()) << pressed;
    // Destroys the window. With nothing left to press the panel must go, which also leaves the
    // next round a clean start.
    window = nullptr;
    stage.Run(1.5);
    EXPECT_FALSE(QueltVirtualScreen::Instance->IsShowing()) << pressed;
  }
}

TEST_F(HeadsetRoomTest, TheWayIsShownBeforeTheChestUnlessSomethingElseIsThere) {
  EnterAsPerson();
  Quelt::Creator::GuideArrow arrow({0, 1, 0, 1});
  const auto shown = [&] {
    // Pointed anew before every look, so that the answer fits the menu as it is at that moment.
    arrow.Point({Forward * 5, nullptr, 5}, 1);
    return stage.Find("GuideChestChevron").shown();
  };
  EXPECT_TRUE(shown());
  PressMenu();
  ASSERT_TRUE(QueltWristMenu::IsOpen());
  EXPECT_FALSE(shown());
  PressMenu();
  EXPECT_TRUE(shown());
}

TEST_F(HeadsetRoomTest, APanelIsLentToTheWristAndGivenBackAsItWas) {
  Node& screen = stage.Add("Screen");
  screen.Add<Canvas>();
  Box& panel = QueltUIFactory::Rect(screen, "Panel");
  // A second child gives the order a meaning: a panel put back at the end would have index 1
  // instead of 0.
  QueltUIFactory::Rect(screen, "Other");
  panel.SetSize({300, 200}).SetAnchoredPosition({10, 20});
  const Box::Shape before = panel.shape();
  QueltWristMenu& menu = *QueltWristMenu::Instance;
  int closed = 0;
  const auto open = [&] {
    menu.OpenPage({.title = "settings.title",
                   .find = [&] { return &panel.node(); },
                   .close = Action<>([&] { ++closed; }),
                   .metres = 0.45f});
    stage.Run(0.3);
  };
  open();
  EXPECT_TRUE(panel.node().IsBelow(menu.node()));
  // Width times world scale is the size in the room: a panel 300 wide needs a scale of 0.0015 to
  // measure 0.45 metres.
  EXPECT_NEAR(panel.width() * panel.node().worldScale().x, 0.45f, 0.01f);
  menu.ClosePage();
  // Closing is told exactly once, and the panel is back under its parent, in its old order and
  // shape.
  EXPECT_TRUE(closed == 1 && panel.node().parent() == &screen && panel.node().index() == 0 && panel.shape() == before);
  // One that is lent ends with the scene it belongs to.
  open();
  const Ref<Node> gone(panel.node());
  // The panel hangs below the menu at this moment, not below the screen, and must still go with
  // the screen. The menu then gets a short run to notice that its page is gone.
  DestroyNow(screen);
  EXPECT_FALSE(gone);
  stage.Run(0.1);
  EXPECT_FALSE(menu.HasPage());
}

// The others see the head and the hands move, whatever the line does.
TEST_F(HeadsetRoomTest, OthersHearOfHeadAndHands) {
  EnterAsPerson();
  Guest& lena = Meet("lena");
  ASSERT_TRUE(Until([&] { return !lena.heard.empty(); }));
  const RoomTable& came = *lena.heard[0].content.As<RoomTable>();
  EXPECT_EQ((*came.Get<RoomList>("customdata"))[2].Or<uint8_t>(0), 1);
  // The number announced on arrival is how lena's client finds the view of this same person.
  const auto own = *came.Get<int32_t>("photonviewid");
  ASSERT_TRUE(Until([&] { return lena.client->FindView(own); }));
  struct Ear : Object {
    Quelt::XR::RigPose pose;
    void Hear(StreamReader& values, const SentBy&) {
      // The stream is read in sequence: the walking pose comes first and has to be taken out
      // before the bytes with the head and hands.
      WalkPose::Read(values);
      Quelt::XR::RigPoseCodec::Read(values.Next<Bytes>(), pose);
    }
  };
  auto ear = Make<Ear>();
  lena.client->FindView(own)->Reading.Listen(ear.Get(), &Ear::Hear);
  headset.hand(Hand::Right).position = {0.4f, 1.7f, 0.3f};
  headset.hand(Hand::Right).grip = 1;
  // Polled, because the first poses to arrive may be from before the hand moved. Place and grip
  // must fit within one pose, with some slack.
  EXPECT_TRUE(Until([&] {
    return ear->pose.RightTracked && Distance(ear->pose.RightPosition, {0.4f, 1.7f, 0.3f}) < 0.1f &&
           ear->pose.RightGrip > 0.9f;
  }));
  EXPECT_NEAR(ear->pose.HeadPosition.y, 1.6f, 0.3f);
}

}  // namespace
