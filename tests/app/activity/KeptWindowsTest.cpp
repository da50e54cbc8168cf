// Whoever closes a window in which they made something finds it again the next day, without having pressed "Save".
#include "app/activity/clues/KitSettings.h"
#include "app/activity/kit/KitSettingsPanel.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/objectives/TaskWindow.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/activity/present/studio/PresentWindows.h"
#include "app/activity/results/ScoreSetupPanel.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/zones/QueltZone.h"
#include "app/activity/zones/ZoneWindows.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/saving/SceneSaver.h"
#include "app/making/saving/WindowSaver.h"
#include "app/network/Multiplayer.h"
#include "engine/interface/controls/ScrollView.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;

namespace {

// Puts four more elements into the test level, "21" to "24", each with one block of its own: a
// film, tasks, a zone and a card. The tests open the maker's windows on these by id, so the ids
// here and those in the tests must agree.
struct KeptWindows : testing::Test {
  static TP Level() {
    TP level = ElementsTest::Level();
    // A copy and not a reference: the push_back in `add` may move the vector's memory, and a
    // reference into it would then point nowhere.
    const TPTexte words = level.Textes[0];
    const auto add = [&](const char* id, const char* properties) {
      level.Textes.push_back(words);
      level.Textes.back().randomNumber = id;
      level.Textes.back().properties = properties;
    };
    add("21", R"({"cutscene":{"name":"Morning","length":12,"shots":[{"id":"a"}]}})");
    add("22", R"({"objectives":{"tasks":[{"id":"a","title":{"en":"Look"}}]}})");
    add("23", R"({"zone":{"name":"Hall","shape":{"size":[4,3,4]}}})");
    add("24", R"({"presentation":{"cards":[{"id":"card1"}]}})");
    return level;
  }
  OwnSpace space{Level()};

  // Dereferences what it finds without asking, so the element has to be in the space already. That
  // is why the table below calls it inside lambdas, which run after Enter().
  template <class T>
  static T& On(const char* id) {
    return *SpaceVisit::Element(id).node().Get<T>();
  }
  static size_t Unsaved() { return QueltSceneChanges::Ensure().CountNow(); }
  // Waits for both signs at once: the saver must say Saved and the list of changes must be empty.
  // Either alone could hold for a moment while a change is still on its way.
  bool IsKept(double seconds = 20) {
    return space.Until([] { return WindowSaver::Now() == WindowSaver::State::Saved && !Unsaved(); }, seconds);
  }
  // Gives a window half a second to appear, then scrolls the part into view if it lies in a
  // ScrollView, since a click goes to a place on the screen.
  void Click(const std::string& part) {
    space.stage.Run(0.5);
    Node& button = space.stage.Shown(part);
    if (auto* list = button.Above<ScrollView>()) list->Show(button.Need<Box>(), 40);
    space.stage.Click(part);
  }
};

TEST_F(KeptWindows, DoneSavesInEachOfThem) {
  // One row for each kind of window: what to click as a change, what closes it, how to open it,
  // and how to tell from the block itself that the change has arrived.
  const struct {
    const char *name, *change, *done;
    std::function<void()> open;
    std::function<bool()> isThere;
  } windows[]{
      {"scores", "score.setup.grade.on/Switch", "QueltScoreSetupUI/Card/Footer/common.done",
       [] { ScoreSetupPanel::Open(); }, [] { return QueltScore::Setup().grade.on; }},
      {"roles", "players.example.twoTeams", "QueltPlayerSetup/Card/Footer/common.done", &QueltPlayerSetupPanel::Open,
       [] { return QueltPlayers::Setup().teams.size() == 2; }},
      {"notebook", "Tool_scanner/Head/Switch", "QueltKitSettings/Card/Footer/common.done", &KitSettingsPanel::Open,
       [] { return KitSettings::Now() && KitSettings::Now()->Has("scanner"); }},
      {"a film", "Add_camera", "QueltCutsceneEditorUI/Card/Bar/Right/Close",
       [] { CutsceneEditor::Open(On<QueltCutscene>("21")); },
       [] { return On<QueltCutscene>("21").block().shots.size() == 2; }},
      {"a task", "objectives.window.optional/Switch", "QueltObjectiveTask/Card/Footer/common.done",
       [] { TaskWindow::Open(On<QueltObjectives>("22"), "a"); },
       [] { return On<QueltObjectives>("22").block().tasks[0].optional; }},
      {"a zone", "zones.effect.on/Switch", "ZoneEffect/Card/Footer/common.done",
       [] { ZoneWindows::Open(On<QueltZone>("23"), "message"); },
       [] { return On<QueltZone>("23").block().effects.message.on; }},
      {"a card", "Style/Choice1", "QueltCardWindow/Card/Footer/common.done", [] { PresentWindows::EditCard("card1"); },
       [] { return QueltPresent::Editing().Card("card1")->style == CardDef::Styles[1]; }},
  };
  ASSERT_TRUE(space.Enter());
  // Whatever entering leaves to be saved has to be gone first, or the first window's result would
  // be mixed with it.
  ASSERT_TRUE(space.Until([] { return !Unsaved(); }));
  for (const auto& window : windows) {
    SCOPED_TRACE(window.name);
    window.open();
    // The change must not be there beforehand, or finding it afterwards would prove nothing.
    EXPECT_FALSE(window.isThere());
    Click(window.change);
    Click(window.done);
    ASSERT_TRUE(space.Until(window.isThere, 5));
    EXPECT_TRUE(IsKept()) << Unsaved();
    EXPECT_FALSE(Quelt::UI::QueltPopup::IsOpen());
  }
  // The counterpart: a move made in the space and not in a window must still be unsaved after six
  // seconds. This line therefore takes the full six seconds when all is well.
  space.Move("12", {1, 2, 3});
  EXPECT_FALSE(IsKept(6)) << "what one moves in the space waits for its button";

  // The same questions are asked once more after leaving and entering again, when the blocks come
  // from what was saved and not from the windows' work.
  ASSERT_TRUE(space.GoHome());
  space.ForgetRooms();
  ASSERT_TRUE(space.Enter());
  for (const auto& window : windows) EXPECT_TRUE(space.Until(window.isThere, 5)) << window.name;
}

// Saving fails from the start. The test follows one change through the message, a silent later
// attempt and, once the service works, the saving itself.
TEST_F(KeptWindows, WithoutTheServiceItIsToldOnceAndSavedLater) {
  ASSERT_TRUE(space.Enter());
  space.service.When("/scenes/saveObjects", MoodyService::Broken);
  TaskWindow::Open(On<QueltObjectives>("22"), "a");
  Click("objectives.window.optional/Switch");
  ASSERT_TRUE(space.Until([] { return WindowSaver::Now() == WindowSaver::State::NotSaved; }));
  Click("QueltObjectiveTask/Card/Footer/common.done");
  EXPECT_TRUE(space.Until([&] { return !space.stage.Has("Toast"); }));
  // Counted after the toast has gone, so that a higher number can only be a new attempt.
  const int asked = space.service.Asked("/scenes/saveObjects");
  EXPECT_TRUE(space.Until([&] { return space.service.Asked("/scenes/saveObjects") > asked; }, 40));
  EXPECT_FALSE(space.stage.Has("Toast")) << "nobody has to read it twice";
  space.service.When("/scenes/saveObjects", MoodyService::Well);
  EXPECT_TRUE(IsKept(60));
  // Index 2 is element "22", as long as ElementsTest::Level() brings one text: that one is 0, "21"
  // is 1.
  EXPECT_NE(space.Saved().Textes[2].properties.find("optional"), std::string::npos);
}

// The line to the room drops right after a change, but not the one over which it is saved.
TEST_F(KeptWindows, ADroppedLineTakesNothingWithItAndMakesNoStrangerOfOneself) {
  ASSERT_TRUE(space.Enter());
  const auto line = [] { return Multiplayer::Client().line(); };
  // Each round turns the switch the other way, so each has a change of its own to save. The second
  // must write false over the true of the first.
  for (const bool optional : {true, false, true}) {
    TaskWindow::Open(On<QueltObjectives>("22"), "a");
    line()->Freeze(true);  // the room hears of it, and she doesn't hear the room
    Click("objectives.window.optional/Switch");
    Click("QueltObjectiveTask/Card/Footer/common.done");
    // Asked again and again while waiting, it breaks the line whenever the client is no longer
    // idle. A new connection is thus cut as well, and the saving below happens while she is
    // outside the room.
    const auto isAway = [&] {
      if (Multiplayer::Client().state() != RoomClient::State::Idle) line()->Break();
      return !Multiplayer::InRoom();
    };
    ASSERT_TRUE(space.Until(isAway));
    EXPECT_TRUE(space.Until([&] { return isAway() && WindowSaver::Now() == WindowSaver::State::Saved && !Unsaved(); }));
    const std::string kept = space.Saved().Textes[2].properties;
    EXPECT_NE(kept.find(optional ? "\"optional\":true" : "\"optional\":false"), std::string::npos) << kept;
    ASSERT_TRUE(space.Until([] { return Multiplayer::InRoom(); }));
    // A condition that is never met simply lets a second pass. After it, being back in the room
    // must not have left anything unsaved.
    space.Until([] { return false; }, 1);
    EXPECT_TRUE(IsKept()) << Unsaved();
  }
}

}  // namespace
