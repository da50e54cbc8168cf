// What helps creators on: the first steps with a tool, and what isn't finished yet.
#include "app/backend/session/UserData.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/guidance/QueltToolTour.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/data/Settings.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/RoomScreen.h"

using namespace Quelt::Creator;

namespace {

// One flag stands for the state of whichever tool was added: press sets it, close clears it and
// lit reports it. OpenTool clears it first, or the next tool would already count as open.
struct GuidanceTest : RoomScreen {
  bool open = false;
  void AddTool(const std::string& id) {
    QueltEditRail::Add({.id = id,
                        .group = RoomTool::Group::Places,
                        .icon = "flag",
                        .label = "gallery.quiz",
                        .press = [this] { open = true; },
                        .close = [this] { open = false; },
                        .lit = [this] { return open; }});
  }
  // Both a missing UI and one whose canvas is switched off count as no tour.
  bool Touring() { return stage.Has("QueltToolTourUI") && stage.Find("QueltToolTourUI").Get<Canvas>()->enabled(); }
  void OpenTool(const char* id) {
    open = false;
    QueltEditRail::OpenTool(id);
    stage.Run(0.4);
  }
};

TEST_F(GuidanceTest, AToolIsExplainedOnceToEachPerson) {
  AddTool("points");
  AddTool("plain");
  // The person's data may be there already, so it is added just when there is none.
  if (!UserData::Instance) stage.Add("Person").Add<UserData>();
  UserData& person = *UserData::Instance;
  person.id = "7";
  OpenTool("plain");
  EXPECT_FALSE(Touring()) << "nobody wrote anything about it";
  OpenTool("points");
  ASSERT_TRUE(Touring());
  // The tour of this tool ends with its third step, so three times next closes it.
  for (int step = 0; step < 3; ++step) {
    stage.Click("QueltToolTourUI/Card/Foot/common.next");
    stage.Run(1);
  }
  EXPECT_FALSE(Touring());
  OpenTool("points");
  EXPECT_FALSE(Touring());
  // What has been seen is remembered by the person's id, so another id gets the same tour again.
  person.id = "8";
  OpenTool("points");
  EXPECT_TRUE(Touring());
  stage.Click("QueltToolTourUI/Card/Foot/tour.off");
  // Person 9 has seen nothing yet. That no tour comes shows that turning it off goes by one common
  // setting and not by person.
  person.id = "9";
  OpenTool("points");
  EXPECT_FALSE(Touring());
  EXPECT_EQ(Settings::Int(QueltToolTour::Off), 1);
}

TEST_F(GuidanceTest, TheCheckListsWhatIsUnfinishedAndLetsOneTryIt) {
  Enter(DeviceManager::PC);
  auto& session = QueltEditPresenter::Ensure().Session();
  session.SetEditing(true);
  std::vector<QueltSceneCheck::Unfinished> missing;
  // The function is asked anew when the check opens and captures the list by reference, so filling
  // the list later changes the next result.
  QueltSceneCheck::Add({"route", "check.path.noStops", [&] { return missing; }});
  QueltSceneCheck::Open();
  stage.Run(0.3);
  EXPECT_TRUE(stage.Find("QueltSceneCheckUI").Find("Empty"));
  missing = {{"Tour", nullptr}, {"Way out", nullptr}};
  QueltSceneCheck::Open();
  stage.Run(0.5);
  EXPECT_EQ(QueltSceneCheck::Find().size(), 2u);
  stage.Click("Problem/check.go");  // its thing has gone meanwhile
  // The entry carries a null thing, so there is nowhere to go, and the list closes all the same.
  EXPECT_FALSE(stage.Find("QueltSceneCheckUI").Get<Canvas>()->enabled());
  QueltSceneCheck::Open();
  stage.Run(0.5);
  stage.Click("QueltSceneCheckUI/Card/Footer/check.try");
  // Trying leaves the editing mode, and BackToEditing below restores it on the same session.
  EXPECT_FALSE(session.IsEditing());
  stage.Run(0.5);
  QueltSceneCheck::BackToEditing();
  EXPECT_TRUE(session.IsEditing());
}

struct TipTest : ElementsTest {};

TEST_F(TipTest, StandsInThePanelOfItsToolUntilOneGoesOnInTheSpace) {
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  auto& session = QueltEditPresenter::Ensure().Session();
  session.SetEditing(true);
  QueltEditRail::OpenTool("characters");
  stage.Run(0.5);
  Node& card = stage.Find("Quelt_characters_panel/Card");
  ASSERT_TRUE(card.Find("Tip"));
  stage.Click("Tip/Foot/common.next");
  stage.Run(0.2);
  // Going on within the tip leaves it in the card; choosing a thing in the space takes it away
  // while the panel stays open.
  EXPECT_TRUE(card.Find("Tip"));
  session.Select(QueltEditTarget::Find("12"), Clock::RealTime());
  stage.Run(0.2);
  EXPECT_FALSE(card.Find("Tip"));
  EXPECT_TRUE(stage.Find("Quelt_characters_panel").Get<Canvas>()->enabled());
}

TEST_F(TipTest, FoldsToItsTitleOnceOneScrolls) {
  Screen::Set({2400, 420});  // low, so that the list doesn't fit
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  QueltEditRail::OpenTool("presentation");
  stage.Run(1);
  const Node& card = stage.Find("Quelt_presentation_panel/Card");
  // Folding switches the foot off without destroying it, so this pointer serves for both states.
  const Node* foot = card.Child("Tip/Foot");
  ASSERT_TRUE(foot && foot->active());
  card.Below<ScrollView>()->SetPosition({0, 0});
  stage.Run(0.2);
  EXPECT_FALSE(foot->active());
  stage.Click(*card.Find("Unfold"));
  stage.Run(0.2);
  EXPECT_TRUE(foot->active());
}

}  // namespace
