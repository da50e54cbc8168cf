// Roles and known people as they come from the service: another scene's setup, and accounts by their addresses.
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "engine/interface/controls/TextField.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

// Drives the setup panel by clicks: a two-role example is made, a person is added by address, and
// a scene is chosen to copy from, with QueltPlayers::Setup() read along the way. Results take time
// to come, so Until waits where a check depends on them.
TEST(PlayersOfAnotherScene, AreOfferedAndPeopleAreFoundByAddress) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(mila.Appear());
  mila.PressPencil();
  QueltPlayerSetupPanel::ExampleNow("teacher");
  ASSERT_TRUE(mila.Until([] { return QueltPlayers::Setup().roles.size() == 2; }));
  QueltPlayerSetupPanel::Open();
  mila.Run(0.3);

  mila.stage.Click("players.setup.howTheyGet");
  for (const char* address : {"Jonas@quelt.example", "nobody@quelt.example"}) {
    mila.stage.TypeInto("Add/Field", address);
    mila.stage.Click("players.assign.addPerson");
    mila.Run(0.5);
  }
  mila.stage.Click(*mila.stage.Find("QueltAssign").Find("common.done"));
  ASSERT_TRUE(mila.Until([] { return !QueltPlayers::Setup().assign.preset.empty(); }));
  const auto known = [] { return QueltPlayers::Setup().assign.preset; };
  // Two addresses were typed; the unknown one leaves no entry.
  ASSERT_EQ(known().size(), 1u);
  EXPECT_EQ(known()[0].label, "Jonas Keller");

  mila.stage.Click("players.setup.copy");
  // Looks the label up anew on each call, so that no node is held while the list may be rebuilt.
  const auto other = [&]() -> Node* {
    for (::Label* label : mila.stage.Find("QueltCopyPlayers").AllBelow<::Label>()) {
      if (label->text() == "Behind the door") return &label->node();
    }
    return nullptr;
  };
  // The text after << is built on failure alone; the dash avoids taking item 0 of an empty list.
  ASSERT_TRUE(mila.Until([&] { return other(); }))
      << (mila.stage.Find("QueltCopyPlayers/Scenes").AllBelow<::Label>().empty()
              ? "-"
              : mila.stage.Find("QueltCopyPlayers/Scenes").AllBelow<::Label>()[0]->text());
  mila.stage.Click(*other());
  mila.Run(1);
  EXPECT_EQ(QueltPlayers::Setup().roles.size(), 2u) << "a scene without roles replaces nothing";
  EXPECT_TRUE(other()) << "another one can be chosen";
}

}  // namespace
