// The card that explains the steps of tours, and the tour of the home screen.
#include "app/backend/client/QueltTutorialAccount.h"
#include "app/backend/session/UserData.h"
#include "app/classroom/tours/QueltCoach.h"
#include "app/classroom/tours/QueltHomeTour.h"
#include "app/classroom/tours/QueltWorldTourEntry.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/making/guidance/QueltToolTour.h"
#include "app/settings/QueltSettingsPanel.h"
#include "base/data/Assets.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/OnPanel.h"
#include "tests/support/app/OrderedDevice.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Tutorial;
using Quelt::UI::QueltLoc, Quelt::UI::QueltPopup, Quelt::UI::QueltSettingsPanel;

namespace {

using Edge = CoachLayout::Edge;

// ---- places

TEST(CoachLayoutTest, ACardStandsBesideWhatItSpeaksOfAndOnTheScreen) {
  // Coordinates start in the middle of the screen and y grows upwards, so this one reaches from
  // -960 to 960 and from -540 to 540. A Rect is left, bottom, width and height, while a place
  // holds the centre of the card.
  const CoachLayout layout{.screen = {-960, -540, 1920, 1080}};
  // The expected places follow from half of this size, 220 by 100. Below a hole whose bottom is at
  // 0 the centre is at -122, which leaves a gap of 22; at its side it is at 50 + 22 + 220 = 292.
  // In the corner the card stops 24 before the edge: 960 - 24 - 220 = 716.
  const Vector2 size{440, 200};
  // Auto tries the place below first and goes above when the card would leave the screen: under a
  // hole at -500 it would reach down to -722. Side gives way too: between 550 and the margin at
  // 936 there is no room for 440, so that card stands above the hole, without a caret.
  const struct {
    const char* what;
    std::optional<Rect> hole;
    CoachPlacement where;
    std::vector<Rect> avoid;
    CoachLayout::Place place;
  } cases[] = {
      {"below", Rect{-50, 0, 100, 50}, CoachPlacement::Auto, {}, {{0, -122}, Edge::Up}},
      {"no room below", Rect{-50, -500, 100, 50}, CoachPlacement::Auto, {}, {{0, -328}, Edge::Down}},
      {"in a corner", Rect{860, 440, 90, 90}, CoachPlacement::Auto, {}, {{716, 318}, Edge::Up}},
      {"at its side", Rect{-50, 0, 100, 50}, CoachPlacement::Side, {}, {{292, 25}, Edge::Left}},
      {"no room at its sides", Rect{-550, -400, 1100, 150}, CoachPlacement::Side, {}, {{716, -128}, Edge::None}},
      {"nothing to point at", std::nullopt, CoachPlacement::Auto, {}, {{0, 0}, Edge::None}},
      {"where news stand", std::nullopt, CoachPlacement::Top, {}, {{0, 340}, Edge::None}},
      {"news' place is taken", Rect{-50, 350, 100, 50}, CoachPlacement::Top, {}, {{0, 168}, Edge::Up}},
      {"it all fills the screen", Rect{-900, -500, 1800, 1000}, CoachPlacement::Auto, {}, {{0, -416}, Edge::None}},
      {"a panel fills the screen",
       Rect{-200, -400, 400, 100},
       CoachPlacement::Top,
       {{-800, -500, 1600, 1000}},
       {{0, 416}, Edge::None}},
      {"and its head matters",
       Rect{300, 440, 150, 50},
       CoachPlacement::Top,
       {{-960, -540, 1920, 1080}},
       {{-716, -416}, Edge::None}},
      {"a panel is in the way", std::nullopt, CoachPlacement::Center, {{-100, -100, 200, 200}}, {{344, 0}, Edge::None}},
  };
  // When a panel covers the whole screen no place is free, and the hole still counts: one at the
  // top right sends the card to the opposite corner, (-716, -416). A panel that leaves room is
  // passed with 24 between: 100 + 24 + 220 = 344.
  for (const auto& [what, hole, where, avoid, place] : cases) {
    const CoachLayout::Place found = layout.Card(size, hole, where, avoid);
    EXPECT_NEAR(found.center.x, place.center.x, 0.01) << what;
    EXPECT_NEAR(found.center.y, place.center.y, 0.01) << what;
    EXPECT_EQ(found.caret, place.caret) << what;
  }
}

TEST(CoachLayoutTest, ACardDoesNotHideTheLightToWhichOneWalks) {
  // Beside moves a card only across. It takes the rect of the card, what has to stay visible and
  // the centre at which the card is now, and gives the new centre.
  const CoachLayout layout{.screen = {-640, -360, 1280, 720}};
  const Rect card{-220, 24, 440, 236};
  // The card covers -220 to 220, and the light is 30 wide at a height that the card covers too. At
  // -215 it spans -230 to -200, so the card has to move; at 400 it begins at 385 and the card may
  // stay.
  for (const float x : {-500.0f, -215.0f, -95.0f, -60.0f, 0.0f, 215.0f, 400.0f}) {
    const std::array light{Rect{x - 15, 150, 30, 30}};
    const float now = layout.Beside(card, light, 0);
    EXPECT_FALSE(Overlap({now - 220, card.y, card.width, card.height}, light[0])) << x;
    EXPECT_EQ(now == 0, std::abs(x) > 220) << x;
    // The answer goes back in as the present place. If it changed again, the card would wander
    // beside a light that stands still.
    EXPECT_EQ(layout.Beside(card, light, now), now) << "it stays there";
  }
  const CoachLayout large{.screen = {-960, -540, 1920, 1080}};
  // Both are centred on 0, so half the light, 200, and half the card, 220, have to fit between
  // their centres.
  EXPECT_GE(std::abs(large.Beside(card, std::array{Rect{-200, 100, 400, 60}}, 0)), 200 + 220) << "a door from near";
  // From -700 to 700 it is wider than the view, so no place would be clear of it and moving gains
  // nothing.
  EXPECT_EQ(layout.Beside(card, std::array{Rect{-700, 100, 1400, 60}}, 0), 0) << "it fills the view";
  // The light ends at -170 and the back covers -140 to -80, up to a height of 100, which the card
  // reaches as well. Left of both the card would begin at -230 - 440 = -670, outside the view, so
  // it has to go right, to a centre of at least 140.
  const Rect light{-230, 100, 60, 60}, back{-140, -300, 60, 400}, wide{-700, 100, 1400, 60};
  const float free = layout.Beside(card, std::array{light, back}, 0);
  EXPECT_GE(free - 220, back.right()) << "nor oneself";
  EXPECT_FALSE(Overlap({layout.Beside(card, std::array{light, wide}, 0) - 220, 24, 440, 236}, light)) << "first of all";
}

TEST(CoachLayoutTest, TheArrowFindsRoomBetweenCardAndEdge) {
  const CoachLayout layout{.screen = {-960, -540, 1920, 1080}};
  // This card covers -300 to -100 in height. The first target is only 10 from the left edge of the
  // screen and the second only 10 above the card, so an arrow has no room on those sides.
  const Rect card{-220, -300, 440, 200};
  // 180 points left and -90 points down. PointAt gives an empty optional when no side has room, so
  // only targets that have some may be dereferenced like this.
  EXPECT_EQ(layout.PointAt({-950, 0, 60, 60}, card)->angle, 180) << "from the right, at the left edge";
  EXPECT_EQ(layout.PointAt({-20, -90, 40, 40}, card)->angle, -90) << "from above: the card is below";
  EXPECT_FALSE(layout.PointAt({-960, -540, 1920, 1080}, card)) << "there is no room";
}

// ---- the card

struct CoachTest : testing::Test {
  // The order of the members counts: the stage starts the app before the canvas and the coach are
  // asked for, and the counters are set before Place takes references to them.
  Stage stage{StartQuelt};
  Canvas& canvas = Quelt::Creator::CreatorUI::Canvas("Below", 2500);
  QueltCoach& coach = QueltCoach::Instance();
  int wanted = 0, other = 0, allowed = 0, left = 0;
  Box &one = Place("Wanted", {-300, 0}, wanted), &two = Place("Other", {300, 0}, other),
      &three = Place("Allowed", {300, -300}, allowed);

  CoachTest() {
    coach.SkipRequested.Listen(Action<>([this] { ++left; }));
    Screen::Set({1920, 1080});
    stage.Run(0.1);
  }
  // The listener keeps a reference to count, so the counter has to outlive the button.
  Box& Place(const char* name, Vector2 at, int& count) {
    auto& button = Quelt::UI::QueltUIFactory::Button(canvas, name, "common.next");
    button.clicked.Listen(Action<>([&count] { ++count; }));
    Box& box = *button.node().Get<Box>();
    box.SetAnchoredPosition(at);
    return box;
  }
  // Corners go from the bottom left over the top left to the top right, so 0 and 2 lie opposite
  // each other and their mean is the middle.
  static Vector2 Pixel(const Box& box) {
    const auto corners = box.Corners();
    return {(corners[0].x + corners[2].x) / 2, (corners[0].y + corners[2].y) / 2};
  }
  void ClickAll() {
    for (const Box* box : {&one, &two, &three}) {
      stage.ClickAt(Pixel(*box));
      stage.Run(0.3);
    }
  }
};

TEST_F(CoachTest, OnlyWhatAStepIsAboutCanBeClicked) {
  // While the focus is on, the target and what Allow adds take clicks and the other button is
  // blocked: 1, 0, 1. Without it each counter rises by one, to 2, 1, 2.
  coach.Show({.lineId = "tut_home_13_settings"}, {&one}, true, true);
  coach.Allow({&three});
  stage.Run(1);
  ClickAll();
  EXPECT_EQ(std::tuple(wanted, other, allowed), std::tuple(1, 0, 1));
  coach.Focus(false);
  ClickAll();
  EXPECT_EQ(std::tuple(wanted, other, allowed), std::tuple(2, 1, 2));
  coach.Focus(true);
  // The only target is gone and Retarget names no other. If the block stayed, one would be stuck
  // before a step that can't be done.
  one.node().SetActive(false);
  coach.Retarget({});
  stage.Run(1);
  ClickAll();
  EXPECT_EQ(other, 2) << "without anything to use, nothing is blocked";
  coach.Hide();
  stage.Run(1);
  ClickAll();
  EXPECT_EQ(other, 3);
}

TEST_F(CoachTest, OnATabletACardLeavesTheSettingsBesideItFree) {
  AsPhone(stage);
  Screen::Set({1280, 960});
  stage.Run(0.1);
  // So wide that little is left beside it on this screen, and a card at its side has to fit into
  // the rest.
  one.SetAnchoredPosition({0, -200}).SetSize({680, 170});
  coach.Show({.lineId = "tut_home_14_tours", .showSkipStep = true, .step = 14, .total = 16}, {&one}, false, false,
             CoachPlacement::Side);
  stage.Run(1);
  EXPECT_GE(coach.Card().Corners()[0].x, one.Corners()[2].x - 20);
  // Without Side the card has to lose what the narrow place did to it; the counter in its header
  // is the sign of that.
  coach.Show({.lineId = "tut_home_14_tours", .showSkipStep = true, .step = 15, .total = 16}, {&two});
  stage.Run(1);
  EXPECT_TRUE(stage.Find("QueltCoach/Root/Card/Header/Counter").shown()) << "it is as wide as usual again";
}

TEST_F(CoachTest, EscapeAsksToLeaveOnlyWhenNothingElseUsedIt) {
  coach.Show({.lineId = "tut_home_13_settings"}, {&one});
  stage.Run(0.5);
  stage.Press(Key::Escape);
  EXPECT_EQ(left, 1);
  // The settings lie over the card and take the key first, and so does the popup below. The count
  // therefore stays at 1 although the card is still there.
  QueltSettingsPanel::Open();
  stage.Run(0.5);
  stage.Press(Key::Escape);
  stage.Run(0.5);
  EXPECT_FALSE(QueltSettingsPanel::IsOpen());
  EXPECT_EQ(left, 1) << "it closed the settings";
  QueltPopup::Notify("Title", "Message");
  stage.Run(0.5);
  stage.Press(Key::Escape);
  stage.Run(0.5);
  EXPECT_EQ(left, 1);
  // showSkip decides about the key as well: a card that can't be skipped doesn't react to Escape.
  coach.Show({.lineId = "tut_home_13_settings", .showSkip = false}, {&one});
  stage.Press(Key::Escape);
  EXPECT_EQ(left, 1);
}

TEST_F(CoachTest, NewsAndTipsForToolsWaitForIt) {
  using Quelt::Creator::QueltToolTour, Quelt::UI::ScreenNews;
  coach.Show({.lineId = "tut_home_13_settings"}, {&one});
  stage.Run(0.5);
  int news = 0;
  // All of this is asked for while a card is up. The news are kept and come after Hide, while the
  // tour of the tool is asked for a second time below.
  for (const ScreenNews::Kind kind : {ScreenNews::Barred, ScreenNews::Badge})
    ScreenNews::Show(kind, [&news](Node&) { ++news; });
  QueltToolTour::FirstOpen("points");
  stage.Run(1);
  EXPECT_EQ(news, 0);
  EXPECT_FALSE(QueltToolTour::Instance);
  coach.Hide();
  stage.Run(6);
  EXPECT_EQ(news, 2);
  // The same name again: had the first call been remembered, this one would show nothing.
  QueltToolTour::FirstOpen("points");
  EXPECT_TRUE(QueltToolTour::Instance) << "it doesn't count as seen";
}

TEST_F(CoachTest, ToastsStandClearOfACardAtTheTop) {
  Screen::Set({1280, 720});
  Quelt::UI::QueltUiScale::Set(Quelt::UI::QueltUiScale::Size::Larger);
  coach.Show({.lineId = "tut_pc_27_save", .showSkipStep = true}, {}, false, false, CoachPlacement::Top);
  Quelt::UI::QueltToasts::ShowKey("tutorial.ui.noSave");
  stage.Run(1);
  const auto toast = stage.Find("Toast").Get<Box>()->Corners(), card = coach.Card().Corners();
  // Clear means below the card, left of it or right of it. A toast above it would fail here.
  EXPECT_TRUE(toast[1].y <= card[0].y || toast[2].x <= card[0].x || toast[0].x >= card[2].x)
      << toast[0].x << " to " << toast[2].x << " beside " << card[0].x << " to " << card[2].x;
}

TEST_F(CoachTest, ACardOffersWhatItsStepNeeds) {
  const auto shows = [&](const char* part) { return stage.Find(std::string("QueltCoach/Root/Card/") + part).shown(); };
  // A primary button takes the place of SkipStep even though showSkipStep is set. The next card
  // has no primary button, and there SkipStep appears.
  coach.Show({.lineId = "tut_home_13_settings", .primaryKey = "common.next", .showSkipStep = true}, {&one});
  EXPECT_TRUE(shows("Footer/Primary") && shows("Footer/Skip") && !shows("Footer/SkipStep") && !shows("Stack"));
  coach.Show({.lineId = "tut_home_13_settings", .showSkipStep = true}, {&one});
  EXPECT_TRUE(!shows("Footer/Primary") && shows("Footer/SkipStep") && !shows("Badge"));
  int pressed = 0;
  // stackButtons moves the buttons out of the footer, which then has to go, and turns the
  // secondary one into a link.
  coach.Show({.lineId = "tut_home_16_done",
              .primaryKey = "common.next",
              .onPrimary = Action<>([&] { ++pressed; }),
              .secondaryKey = "tutorial.ui.later",
              .showSkip = false,
              .stackButtons = true});
  EXPECT_TRUE(shows("Stack/Primary") && shows("Stack/Link") && shows("Badge") && !shows("Footer"));
  stage.Run(1);
  stage.Click("Stack/Primary");
  EXPECT_EQ(pressed, 1);

  CoachCard keys{.lineId = "tut_home_13_settings"};
  for (int i = 0; i < 12; ++i) keys.keys.push_back(KeyCap::Key("Shift", true));
  coach.Show(keys, {&one});
  stage.Run(0.5);
  const Node& lines = stage.Find("QueltCoach/Root/Card/Keys");
  EXPECT_GT(lines.children().size(), 1u);
  for (const Node* line : lines.children()) {
    // The last child of a row is its rightmost key, so checking it is enough for the row; 1 is
    // left for rounding.
    const Box& last = *line->children().back()->Get<Box>();
    EXPECT_LE(last.Corners()[2].x, line->Get<Box>()->Corners()[2].x + 1) << "a key leaves the card";
  }
}

// ---- the texts

TEST(CoachTextTest, ALineIsReadAtAGlance) {
  Stage stage{StartQuelt};
  for (const auto& step : QueltHomeTour::Steps()) {
    for (const char* language : {"en", "fr"}) {
      const std::string text = QueltLoc::GetIn(language, "tutorial." + step.line);
      // Starts at 1 because the last word has no space after it: 9 spaces make the 10 words
      // allowed. A French space before a question mark counts as a word too.
      int words = 1;
      for (const char letter : text) words += letter == ' ';
      EXPECT_LE(words, 10) << text;
      // A text equal to its own key counts as missing. The limit above wouldn't notice, since a
      // key without spaces is one word.
      EXPECT_NE(text, "tutorial." + step.line);
    }
  }
}

TEST_F(CoachTest, EachLineIsOneRow) {
  // One box is measured for all texts: Show fills the card anew but keeps this node, so the
  // reference stays good.
  const Box& line = *coach.Card().node().Child("Line")->Get<Box>();
  const Json all = ReadJson(Assets::Read("Tutorial/Voice/en.json").value_or("")).OrDefault();
  for (const char* language : {"en", "fr"}) {
    QueltLoc::SetLanguage(language);
    for (const auto& [id, text] : all.items()) {
      const bool alone = id == "tut_home_01_welcome" || id == "tut_home_vr_screen" || id == "tut_home_16_done";
      coach.Show({.lineId = id}, alone ? std::vector<Box*>{} : std::vector{&one});
      EXPECT_LT(line.height(), 40) << QueltLoc::Get("tutorial." + id);
    }
  }
}

// ---- the tour of the home screen

std::string LineOf(const QueltCoach& coach) {
  constexpr std::string_view Prefix = "tutorial.";
  // The key is read instead of the visible text, so the answer is the same in each language:
  // "tutorial.tut_home_13_settings" gives "tut_home_13_settings". A key shorter than the prefix
  // would make substr throw.
  for (const auto* text : coach.Card().node().AllBelow<Quelt::UI::LocalizedText>()) {
    if (text->node().name == "Line") return text->key.substr(Prefix.size());  // on phones, beside the buttons
  }
  return "";
}

struct HomeTourTest : testing::Test {
  Visitor mila;
  // Empty while no card explains anything, so tests can wait for a card to go as well as to come.
  // It is static because TakeHomeTour uses it without a fixture.
  static std::string Line() { return QueltCoach::Explains() ? LineOf(QueltCoach::Instance()) : ""; }
};

// Brings a box into screen coordinates, so that a card and a target from different canvases can be
// compared.
Rect OnScreen(const Box& box) {
  const auto corners = Quelt::UI::QueltScreen::ScreenCorners(box);
  return {corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
}

// Does what each card says. `press` gets what is to be pressed: with a mouse, a finger or a hand.
void TakeHomeTour(Visitor& mila, const std::function<void(Node&)>& press) {
  const auto line = &HomeTourTest::Line;
  const auto pressNamed = [&](const char* name) { press(mila.stage.Shown(name)); };
  QueltHomeTour::Begin();
  ASSERT_TRUE(mila.Until([&] { return line() == "tut_home_01_welcome"; }, 20));
  mila.Run(0.5);
  pressNamed("Choice_fr");
  // Each card that is seen gets struck off, and none may be left at the end. The welcome and the
  // last card aren't among the steps, which is why the loop stops before looking up
  // tut_home_16_done.
  std::vector<std::string> missing;
  for (const auto& step : QueltHomeTour::Steps()) missing.push_back(step.line);
  ASSERT_TRUE(mila.Until([&] { return line() == missing.front(); }, 10)) << line();
  EXPECT_EQ(QueltLoc::Language(), "fr");

  for (std::string now = line(); now != "tut_home_16_done"; now = line()) {
    const auto steps = QueltHomeTour::Steps();
    // The step is found by the line on the card, so the loop follows the tour instead of assuming
    // an order.
    const auto step = std::ranges::find(steps, now, &QueltHomeTour::Step::line);
    ASSERT_NE(step, steps.end()) << now;
    std::erase(missing, now);
    mila.Run(0.8);
    if (const Box* target = step->target ? step->target() : nullptr)
      EXPECT_FALSE(Overlap(OnScreen(QueltCoach::Instance().Card()), OnScreen(*target))) << now << " is covered";
    if (now == "tut_home_03_browse") {
      // The card has to stay while somebody types, or it would go in the middle of a word.
      press(step->target()->node());
      mila.stage.Type("Ciné-club");
      mila.Run(1);
      EXPECT_EQ(line(), now) << "they still write";
    }
    if (step->done) {
      // One press may bring up something else to press, so the target is asked for again each
      // time. A step that is already done gets no press.
      for (int presses = 0; presses < 3 && !step->done(); ++presses) {
        ASSERT_TRUE(step->target()) << now;
        press(step->target()->node());
        mila.Run(0.8);
      }
    } else if (now == "tut_home_11_online") {
      // This step has no done to ask, yet it goes on through its target and not through a button
      // on the card.
      press(step->target()->node());
    } else {
      pressNamed("Footer/Primary");
    }
    ASSERT_TRUE(mila.Until([&] { return line() != now; }, 15)) << now;
  }
  EXPECT_EQ(missing, std::vector<std::string>()) << "what these speak of isn't there any more";
  EXPECT_FALSE(TPSLoader::Instance->Searching()) << "all spaces are listed again";
  mila.Run(1);
  pressNamed("Stack/Link");
  EXPECT_TRUE(mila.Until([] { return !QueltHomeTour::IsRunning(); }, 5));
  EXPECT_FALSE(QueltCoach::Instance().IsShowing());
}

TEST_F(HomeTourTest, OneFindsTheWayAroundByTryingIt) {
  TakeHomeTour(mila, [&](Node& what) { mila.stage.ClickAt(mila.stage.Reach(what)); });
}

TEST(PhoneHomeTour, IsTakenWithAFinger) {
  // Declared before the visitor so that the app already starts as a phone; locals are destroyed in
  // reverse order, so it also outlives the visitor.
  const OrderedDevice phone(DeviceManager::MOBILE);
  Visitor mila;
  if (!DeviceManager::Instance.Get()) Scenes::Kept().Add("Device").Add<DeviceManager>();
  Screen::Set({1200, 540});
  TakeHomeTour(mila, [&](Node& what) { mila.stage.Tap(mila.stage.Reach(what)); });
}

// What it points at are real buttons: a form, and the way into a scene. It waits until people are back from there.
TEST_F(HomeTourTest, WhoPressesWhatItPointsAtLosesNothingOfIt) {
  QueltHomeTour::Begin();
  const auto comes = [&](const char* line) { return mila.Until([&] { return Line() == line; }, 20); };
  const auto press = [&](const char* button) {
    mila.Run(1);
    mila.stage.Click(button);
  };
  ASSERT_TRUE(comes("tut_home_01_welcome"));
  press("Choice_en");
  ASSERT_TRUE(comes("tut_home_07_mine"));
  mila.Run(3);
  // This is the real button, not one on the card. It opens the form, and coming back from there
  // leads to the next step.
  mila.stage.Tap("TopBar/home.createSpace");
  ASSERT_TRUE(mila.Until([&] { return mila.stage.Has("SpaceForm") && Line().empty(); }, 5)) << "it lies over the form";
  press("SpaceForm/TopBar/Back");
  ASSERT_TRUE(comes("tut_home_02_spaces"));
  press("Footer/Primary");
  ASSERT_TRUE(comes("tut_home_03_browse"));
  TPSLoader& spaces = *TPSLoader::Instance;
  // Nothing fits this, so the list is empty when the step ends. The steps that follow need
  // something to open, so the search mustn't stay.
  spaces.searchField->SetText("nothing is called so");
  press("Footer/Primary");
  ASSERT_TRUE(comes("tut_home_04_card"));
  while (Line() != "tut_home_05_ways") {
    const auto steps = QueltHomeTour::Steps();
    const auto step = std::ranges::find(steps, Line(), &QueltHomeTour::Step::line);
    ASSERT_TRUE(step != steps.end() && mila.Until([&] { return step->target(); }, 5)) << "there is something to open";
    mila.Run(0.6);
    mila.stage.ClickAt(mila.stage.Reach(step->target()->node()));
    mila.Run(1);
  }
  press("WaysIn/Solo");
  ASSERT_TRUE(mila.Arrive());
  // Inside the scene the tour doesn't run, and back home it goes on by itself. Where it goes on
  // isn't fixed, so three lines are accepted.
  EXPECT_FALSE(QueltHomeTour::IsRunning());
  ASSERT_TRUE(mila.GoHome());
  ASSERT_TRUE(mila.Until([&] { return !Line().empty(); }, 20));
  EXPECT_TRUE(std::set<std::string>({"tut_home_06_close", "tut_home_08_back", "tut_home_09_quelt"}).contains(Line()))
      << Line();
}

// The page with a form was never a list of scenes.
TEST_F(HomeTourTest, WhoWentToTheIslandFromAFormFindsNoEmptyList) {
  mila.Run(1);
  mila.stage.Click("TopBar/home.createSpace");
  mila.Run(1);
  QueltWorldTourEntry::Enter();
  ASSERT_TRUE(mila.Arrive());
  ASSERT_TRUE(mila.GoHome());
  mila.Run(2);
  EXPECT_TRUE(TPSLoader::Instance->node().shown());
}

// Whoever is quick has chosen a scene before the first window comes.
TEST_F(HomeTourTest, ItEndsWithTheHomeScreen) {
  // The row is found before the tour begins and started through its callback, so no card can block
  // a click on it.
  RoomJoinPhoton& row = mila.Row(mila.FindScene("Morning in the studio"));
  QueltHomeTour::Begin();
  ASSERT_TRUE(mila.Until([&] { return Line() == "tut_home_01_welcome"; }, 20));
  row.startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  mila.Run(1);
  EXPECT_FALSE(QueltCoach::Instance().IsShowing());
  EXPECT_FALSE(QueltHomeTour::IsRunning());
}

TEST_F(HomeTourTest, OneMayLeaveAtAnyTime) {
  QueltHomeTour::Begin();
  ASSERT_TRUE(mila.Until([&] { return Line() == "tut_home_01_welcome"; }, 20));
  mila.stage.Press(Key::Escape);
  ASSERT_TRUE(QueltPopup::IsOpen());
  mila.Run(0.5);
  mila.stage.Press(Key::Enter);
  EXPECT_TRUE(mila.Until([] { return !QueltHomeTour::IsRunning(); }, 5));
}

TEST_F(HomeTourTest, NewcomersAreShownAroundOnceAndSettingsStartItAgain) {
  const auto welcomes = [&] { return Line() == "tut_home_01_welcome"; };
  UserData::Instance->tutorialPc = 0;
  BundleLoader::Instance->LoadScene("HomeScene");
  EXPECT_TRUE(mila.Until(welcomes, 20));
  EXPECT_TRUE(QueltTutorialAccount::ShouldOffer()) << "it counts once they have seen it, or left it";
  // The offer still stands here, so ShouldOffer alone would start the tour a second time; it must
  // not open twice in one session.
  BundleLoader::Instance->LoadScene("HomeScene");
  mila.Run(5);
  EXPECT_FALSE(QueltHomeTour::IsRunning()) << "it doesn't come back by itself";
  QueltSettingsPanel::Open();
  mila.Run(0.5);
  mila.stage.Click("Tours/HomeTour/Start");
  EXPECT_TRUE(mila.Until(welcomes, 10));
}

// Who wears a headset presses its buttons with a ray, on the screen that floats before them.
TEST(HeadsetHomeTour, IsTakenWithAHand) {
  Wearer mila;
  TakeHomeTour(mila, [&](Node& what) {
    mila.Run(1);
    // The headset is told a point within the rig, while OnPanel gives one in the world, so it goes
    // through the inverse of the rig's offset. Otherwise the ray would miss wherever the rig isn't
    // at the origin.
    mila.headset.Point(Hand::Right, mila.Rig().Origin()->offset->world().Inverse().Point(OnPanel(what)));
    // A press is a change from 0 to 1 and back. Beginning with 0 makes sure the trigger isn't
    // still held.
    for (const float trigger : {0.0f, 1.0f, 0.0f}) {
      mila.headset.hand(Hand::Right).trigger = trigger;
      mila.Run(0.1);
    }
  });
}

}  // namespace
