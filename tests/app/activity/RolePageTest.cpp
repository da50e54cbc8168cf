// What makers say of a role on its page: which doors it opens, what it may use, and with what it begins.
#include "app/activity/gates/QueltGate.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "engine/interface/controls/DropDown.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;

namespace {

// The page is used as a maker would use it, by clicks and drop-downs, and the outcome is read from
// QueltPlayers::Setup(), not from the page. So a choice that shows but isn't kept fails here.
TEST(RolePage, MakersChooseDoorsControlsTasksAndItems) {
  OwnSpace space{TP()};
  ItemDef map;
  map.name = LocText("Map");
  const auto made = QueltItems::Library().Create(map);
  // The id exists only once creating is done. && asks for the document only after the wait has
  // succeeded.
  ASSERT_TRUE(space.Until([&] { return made.Done(); }) && made.Result().document);
  const std::string item = made.Result().document->id;
  TP level = ElementsTest::Level();
  // A copy, because clear() on the next line would leave a reference to Textes[0] dangling.
  const TPTexte words = level.Textes[0];
  level.Textes.clear();
  for (const auto& [id, properties] :
       std::map<std::string, std::string>{{"31", R"({"gate":{"name":"Cellar"}})"},
                                          {"32", R"({"control":{}})"},
                                          {"33", R"({"objectives":{"name":"The way down","tasks":[{"id":"a"}]}})"}}) {
    // This reference holds only until the next emplace_back, which may move the elements, so each
    // round takes its own.
    TPTexte& one = level.Textes.emplace_back(words);
    one.randomNumber = one.Id = id;
    one.properties = properties;
  }
  space.Save(level);
  ASSERT_TRUE(space.Enter());

  Stage& stage = space.stage;
  // Tabs are found by their order, counted from 0. A new tab in front of these would shift 2 and
  // 3.
  const auto tab = [&](size_t which) {
    stage.Click(*stage.Find("QueltPlayerSetup").Find("Tabs")->children()[which]);
    stage.Run(0.3);
  };
  QueltPlayerSetupPanel::Open();
  stage.Run(0.3);
  stage.Click("players.setup.addRole");
  stage.Run(0.3);
  tab(2);
  // The third choice is the one that ends as false for gate 31 below.
  stage.Find("Gate_31").Below<DropDown>()->SetValue(2);
  stage.Click("Chip_32");
  tab(3);
  stage.Find("players.does.objectives.list").Below<DropDown>()->SetValue(1);
  stage.Click("Chip_" + item);
  // Items are chosen last, so the wait is for them. roles is checked for being empty first, as
  // roles[0] must exist before it is read.
  ASSERT_TRUE(space.Until(
      [] { return !QueltPlayers::Setup().roles.empty() && !QueltPlayers::Setup().roles[0].does.items.empty(); }));
  const RoleDef& role = QueltPlayers::Setup().roles[0];
  // Whole lists are compared, so an entry too many fails just as a missing one does.
  EXPECT_EQ(role.can.gates, (ByName<bool>{{"31", false}}));
  EXPECT_EQ(role.can.controls, std::vector<std::string>{"32"});
  EXPECT_EQ(role.does.objectives, "33");
  EXPECT_EQ(role.does.items, std::vector<std::string>{item});
}

// Whoever types an address and presses "Done" means that person.
TEST(KnownPeople, AnAddressCountsHoweverOneGoesOn) {
  TP level;
  // Level() gives a temporary, so its text is copied into this level before the statement ends.
  // Only then are the copy's properties replaced.
  level.Textes.emplace_back(ElementsTest::Level().Textes[0]).properties = R"({"players":{"roles":[{"id":"cook"}]}})";
  OwnSpace space{level};
  ASSERT_TRUE(space.Enter());
  // Both ways are tried in one room, so each round must leave the list of known people as it found
  // it.
  for (const char* go : {"QueltAssign/Card/Footer/common.done", "players.assign.addPerson"}) {
    SCOPED_TRACE(go);
    QueltPlayerSetupPanel::Open();
    space.stage.Run(0.5);
    space.stage.Click("players.setup.howTheyGet");
    space.stage.Run(0.5);
    space.stage.Click("Preset/Add/Field");
    space.stage.Type("lena@example.org");
    space.stage.Click(go);
    const auto known = [] { return QueltPlayers::Setup().assign.preset.size(); };
    ASSERT_TRUE(space.Until([&] { return known() == 1; }, 5));
    // Back to nobody: if the first address stayed, the second round's wait for one person could
    // succeed before anything was typed.
    Draft<PlayersSetup> none = QueltPlayers::Edit();
    none->assign.preset.clear();
    QueltPlayers::SaveSetup(none);
    ASSERT_TRUE(space.Until([&] { return known() == 0; }, 5));
  }
}

}  // namespace
