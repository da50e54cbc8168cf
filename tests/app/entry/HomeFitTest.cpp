/*
 * The home screen is laid out in several window sizes, word sizes and languages, and the places of
 * its parts on the screen are compared. Each test starts the program on a stage, opens the home
 * with made-up web answers, sets the window, and lets the stage run before measuring, since the
 * layout follows only then. Of the corners, 0 is the lower left, 1 the upper left and 3 the lower
 * right, with y growing upwards.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/canvas/Box.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/HomeWeb.h"

using namespace Quelt::UI;

TEST(HomeFit, TabsAndButtonsHaveRoomSideBySideHoweverLargeTheWords) {
  Stage stage(StartQuelt);
  HomeWeb web;
  QueltLoc::SetLanguage("fr");
  web.Open(stage);
  const Node& words = stage.Find("JoinCode/Label");
  // The last row repeats the first, so words that were hidden for the narrow window must come
  // back.
  for (auto [size, window, says] : {std::tuple(QueltUiScale::Size::Normal, Vector2{1920, 1080}, true),
                                    {QueltUiScale::Size::Large, {1600, 900}, true},  // the language gives way first
                                    {QueltUiScale::Size::Larger, {1280, 720}, false},
                                    {QueltUiScale::Size::Normal, {1920, 1080}, true}}) {
    Screen::Set(window);
    QueltUiScale::Set(size);
    stage.Run(1);
    const float tabs = stage.Find("Tabs/PortalPanel").Get<Box>()->Corners()[3].x;
    EXPECT_LT(tabs, stage.Find("home.createSpace").Get<Box>()->Corners()[0].x);
    EXPECT_EQ(words.shown(), says);
    const auto brand = stage.Find("Brand").Get<Box>()->Corners();
    // The brand is 36 high in a window of 1080. At 720 that makes 36 * 720 / 1080 = 24, times the
    // factor of the word size; a factor applied twice would miss the tolerance of 1.
    const float once = 36 * window.y / 1080 * QueltUiScale::FactorOf(size);
    EXPECT_NEAR(brand[1].y - brand[0].y, once, 1) << "letters are enlarged once";
    for (const char* button : {"JoinCode", "home.createSpace"}) {
      const Node* below = stage.Find(button).Child("WordBelow");
      EXPECT_EQ(below && below->shown(), !says) << button << " has its words below its sign where that is narrower";
    }
  }
}

TEST(HomeFit, EachButtonHasAWordThatIsWholeAndBesideTheNextOne) {
  for (auto [size, isMobile] : {std::pair(Vector2{1600, 720}, true), {{1440, 1080}, true}, {{1600, 900}, false}}) {
    Stage stage(StartQuelt);
    if (isMobile) AsPhone(stage);
    Screen::Set(size);
    HomeWeb web;
    web.Open(stage);
    for (const char* language : {"en", "fr"}) {
      QueltLoc::SetLanguage(language);
      stage.Run(1);
      // From here on, end is the right edge of whatever stands to the left: first the tabs, then
      // the words of each button in turn. The buttons must therefore come in order from left to
      // right.
      float end = stage.Find("Tabs/PortalPanel").Get<Box>()->Corners()[3].x;
      for (const QueltButton* button : stage.Find("Home/TopBar").AllBelow<QueltButton>(false)) {
        ASSERT_TRUE(button->label && button->label->node().shown()) << button->node().name;
        const auto corners = button->label->box().Corners();
        // Measures the words and not their box, as words may run over it. A box 100 wide that
        // covers 150 on the screen has a scale of 1.5, so words that want 60 reach 45 to each side
        // of the middle.
        const float middle = (corners[0].x + corners[3].x) / 2,
                    scale = (corners[3].x - corners[0].x) / button->label->box().width(),
                    half = button->label->Preferred().x * scale / 2;
        EXPECT_GT(middle - half, end) << button->label->text();
        end = middle + half;
      }
      EXPECT_LT(end, Screen::Size().x);
    }
  }
}

TEST(HomeFit, ReadyMadeSpacesLeaveRoomToSayThatThereAreNoOthers) {
  Stage stage(StartQuelt);
  HomeWeb web;
  // Only a ready-made space is added and none of one's own, so the message and the shelf have to
  // share the screen.
  web.AddWorld("Harbour", "");
  web.Open(stage);
  ASSERT_TRUE(HomeWeb::Until(stage, [&] { return stage.Find("Shelf/Header").shown(); }));
  for (auto [size, window] :
       {std::pair(QueltUiScale::Size::Normal, Vector2{1920, 1080}), {QueltUiScale::Size::Larger, {1280, 720}}}) {
    Screen::Set(window);
    QueltUiScale::Set(size);
    stage.Run(1);
    const Box &title = *stage.Shown("Words/Title").Get<Box>(), &shelf = *stage.Shown("Shelf/Header").Get<Box>();
    EXPECT_GT(title.Corners()[0].y, shelf.Corners()[1].y);
    EXPECT_LT(title.Corners()[1].y, stage.Shown("Head/Search").Get<Box>()->Corners()[0].y);
  }
}
