// Where something is missing, a button makes it, or leads to where it is made.
#include "app/activity/gates/QueltGate.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/canvas/CobbleDropdownPopup.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "tests/support/app/EditedScript.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/app/WantedThing.h"

using namespace Quelt::Creator;

namespace {

// Clicks and types its way through the studio and a space, and checks that a control shown where
// something is missing leads to that thing. The first test picks objects to become a document, a
// door and a key; the other two follow a block's dropdown and the tabs of the role setup. What a
// click sets off takes some frames, so the tests run the stage, or poll with a time limit, before
// they look.
TEST(WayThere, AnObjectThatOnePointsAtBecomesWhatWasAskedFor) {
  Visitor mila;
  ASSERT_TRUE(mila.EditStudio({1920, 1080}));
  const auto point = [&] {
    mila.Run(0.3);
    const std::optional<Vector2> place = AnyWantedThing();
    if (place) mila.stage.ClickAt(*place);
    // True only if a thing was found and picking has ended by now; a click that leaves the picker
    // open counts as a miss.
    return place && !ObjectPickerMode::IsPicking();
  };
  const auto selected = [](const char* role) {
    // Nothing selected simply gives false, but the role is dereferenced at once, so its name must
    // be one that Find knows.
    const RuntimeMadeObject* thing = QueltInspectorTabs::Selected();
    return thing && QueltObjectRoles::Has(*QueltObjectRoles::Find(role), *thing);
  };
  struct Asked {
    const char *tool, *button, *role;
  };
  for (const Asked& asked : {Asked{"Tool_documents", "docs.panel.show", "document"},
                             Asked{"Tool_zones", "gates.add.door", QueltGate::Kind}}) {
    SCOPED_TRACE(asked.button);
    mila.PressInTool(asked.tool, asked.button);
    ASSERT_TRUE(point());
    EXPECT_TRUE(mila.Until([&] { return selected(asked.role); }, 5));
  }

  // A key is made from the page of its door, which is there again afterwards.
  const Ref<RuntimeMadeObject> door(QueltInspectorTabs::Selected());
  const auto& tiles = ToolsGenerator::Instance->ObjectsInSpawnlist;
  const auto cube = std::ranges::find(tiles, "Cube", &ToolBoxBTN::name);
  // The door is whatever the loop's last round left selected, so the row for doors has to stay
  // last: after the documents row this would hold a document, without the gate that is read below.
  ASSERT_TRUE(door && cube != tiles.end());
  const Task<Ref<RuntimeMadeObject>> made = TileSpawner::Place(*cube);
  ASSERT_TRUE(mila.Until([&] { return made.Done(); }, 20) && made.Result());
  mila.Run(3);
  (*CreatorEdit::choose)(*door, false);
  QueltInspectorTabs::OpenSoon(QueltGate::Kind);
  mila.Run(1);
  mila.stage.Click("gates.key.new");
  ASSERT_TRUE(point());
  // The key is stored in the door's own block, not in the cube that was clicked.
  EXPECT_TRUE(mila.Until([&] { return door->node().Get<QueltGate>()->block().key.has_value(); }, 10));
  EXPECT_TRUE(door == QueltInspectorTabs::Selected());
  EXPECT_EQ(QueltInspectorTabs::Shown(), QueltGate::Kind);
}

TEST(WayThere, AScriptThatNeedsARoleLeadsToTheRoles) {
  Visitor mila;
  Screen::Set({1920, 1080});
  ASSERT_TRUE(mila.EnterStudio());
  auto players = QueltPlayers::Edit();
  players->roles.clear();  // an earlier test may have left some in the studio
  QueltPlayers::SaveSetup(players);
  ASSERT_TRUE(EditScript(mila, "Roles", {Block("players_give_role", {{"role", ""}})}));
  auto& role = *Workspace::Instance->stacks()[0]->blocks[0]->Input("role")->field;
  role.Press();
  ASSERT_TRUE(mila.Until([&] { return CobbleDropdownPopup::IsOpenFor(&role); }, 5));
  mila.Run(0.2);
  // With no roles left to list, one step down and Enter choose the entry that leads to the setup.
  // A role left over could be chosen instead.
  mila.stage.Press(Key::Down);
  mila.stage.Press(Key::Enter);
  EXPECT_TRUE(mila.Until(&QueltPlayerSetupPanel::IsOpen, 5)) << "though nobody was editing the space";
  EXPECT_FALSE(CommandsManager::EditorShown());
}

TEST(WayThere, ARoleWithNothingToChooseFromLeadsToWhatMakesIt) {
  OwnSpace space{TP()};
  ASSERT_TRUE(space.Enter());
  Stage& stage = space.stage;
  stage.Run(6);  // notices would cover the tabs
  struct Row {
    size_t tab;
    const char *button, *section;
  };
  // The tab is an index into the children of Tabs, counted from 0, so 2 is the third tab and 3 the
  // fourth.
  for (const Row& row : {Row{2, "docs.panel.library", "documents"}, Row{3, "items.library.title", "items"}}) {
    SCOPED_TRACE(row.button);
    QueltPlayerSetupPanel::Open();
    stage.Run(0.3);
    stage.Click("players.setup.addRole");
    stage.Run(0.3);
    stage.Click(*stage.Find("QueltPlayerSetup").Find("Tabs")->children()[row.tab]);
    stage.Run(0.3);
    stage.Click(row.button);
    stage.Run(0.3);
    EXPECT_TRUE(QueltLibrary::IsOpenOn(row.section));
    // Closed so that the library of this round doesn't lie over the setup panel in the next.
    QueltLibrary::Close();
  }
}

}  // namespace
