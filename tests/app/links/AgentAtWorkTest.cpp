// Mila gives a key to an AI agent. It furnishes her studio, she stops it, and takes back what it did.
#include <gtest/gtest.h>

#include "app/activity/motions/QueltAnimations.h"
#include "app/backend/client/ApiConnection.h"
#include "app/home/start/LoginManager.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/links/agents/QueltMcpAnimationImport.h"
#include "app/links/agents/QueltMcpChip.h"
#include "app/making/library/QueltLibraryFiles.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/data/Files.h"
#include "tests/support/Fixture.h"
#include "tests/support/app/OutsideAgent.h"

using namespace Quelt::Mcp;
using Quelt::UI::QueltToasts, Quelt::UI::QueltUiScale;

namespace {

// Lets an outside agent work with a key while a simulated user watches it, stops it and undoes
// what it did, with clicks on the chip and the keys panel. Two shorter tests check that a new key
// stays on show while the list is read again, and that a motion file stored at the service can be
// imported and played. TextSaying finds an element by its present words, so an update makes the
// old words unfindable. It passes over elements that are being deleted and returns null if none is
// left.
RuntimeMadeObject* TextSaying(const std::string& words) {
  for (RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    const auto* text = dynamic_cast<const TPTexte*>(element->objectData.get());
    if (text && text->Text == words && !element->beingDeleted) return element;
  }
  return nullptr;
}

}  // namespace

TEST(AgentAtWorkTest, FurnishesARoomAndIsStoppedAndUndone) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(mila.Until([] { return QueltMcpLink::CanStop(); }, 20)) << "she may edit, and the line is there";
  OutsideAgent agent(mila);
  ASSERT_FALSE(agent.key.empty());
  const std::string address = "QueltMcpKeys/Card/Body/Viewport/Content/";
  // The panel's instance is looked up at each call, because the panel is closed and opened again
  // between the uses.
  const auto has = [](const char* part) { return QueltMcpKeysPanel::instance->body().Child(part); };
  QueltMcpKeysPanel::Close();
  mila.Run(0.5);
  EXPECT_FALSE(QueltMcpKeysPanel::IsOpen());

  const Json status = agent.Use("status");
  EXPECT_EQ(TextOf(status, "device"), "PC") << status;
  EXPECT_TRUE(PartOf(status, "me").is_object()) << status;
  // Both numbers are taken before the agent places anything. The undo at the end must lead back to
  // the first, and the agent's edits must leave the second as it is.
  const size_t things = RuntimeMadeObject::All->size(), unsaved = QueltSceneChanges::Ensure().Count();

  const Json placed = agent.Use(
      "spawn", {{"things", {{{"text", "Question 1"}, {"pos", {0, 1, 1}}, {"physics", {{"visible", false}}}}}}});
  // This has to be an ASSERT, since the lines after it use the found element without asking
  // whether it is null.
  ASSERT_TRUE(mila.Until([] { return TextSaying("Question 1"); }, 10)) << placed;
  EXPECT_TRUE(mila.Until([] { return !TextSaying("Question 1")->IsSeen(); }, 5)) << "placed hidden";
  EXPECT_TRUE(Scenes::Find("QueltMcpChipCanvas")->Child("Chip")->active());
  // The id is kept because the words change below, while the agent's later calls still have to
  // name the same element.
  const std::string id = TextSaying("Question 1")->objectApiID;
  // A child hangs under the first text, so that the undo has to deal with a parent and what
  // belongs to it.
  agent.Use("spawn", {{"things", {{{"text", "Hint"}, {"pos", {0, 0.5f, 1}}, {"parent", id}}}}});
  EXPECT_TRUE(mila.Until([] { return TextSaying("Hint") && TextSaying("Hint")->HangsUnder(); }, 10));
  agent.Use("update", {{"things", {{{"id", id}, {"text", "Question 2"}}}}});
  ASSERT_TRUE(mila.Until([] { return TextSaying("Question 2"); }, 10));
  // Time for the change counter to look at the room. Without it, the comparison could pass before
  // the agent's edits had been noticed.
  mila.Run(3);
  EXPECT_EQ(QueltSceneChanges::Ensure().Count(), unsaved);

  // Large controls, a long agent name and a toast all compete for room here. The click on the stop
  // button has to reach it nevertheless.
  QueltUiScale::Set(QueltUiScale::Size::Larger);
  (*QueltMcpLink::AgentActivity)(true, "A helper with a long name");
  QueltToasts::Show("Who has much to say must not stand before the way to stop it");
  mila.Run(1);
  mila.stage.Click("QueltMcpChipCanvas/Chip/Row/mcp.chip.stop");
  QueltUiScale::Set(QueltUiScale::Size::Normal);
  ASSERT_TRUE(mila.Until([] { return QueltMcpLink::Stopped(); }, 10));
  // Sent while the agent is stopped, so it must have no effect. The second that follows gives a
  // wrongly accepted removal time to show.
  agent.Use("remove", {{"ids", {id}}});
  mila.Run(1);
  EXPECT_TRUE(TextSaying("Question 2")) << "it has been stopped";
  mila.stage.Click("QueltMcpChipCanvas/Chip/Row/mcp.chip.resume");
  ASSERT_TRUE(mila.Until([] { return !QueltMcpLink::Stopped(); }, 10));

  // Opened anew so that the list now holds the key's activity. The secret was shown when the key
  // was made and must not return with the list.
  QueltMcpKeysPanel::Open();
  ASSERT_TRUE(mila.Until([&] { return has("List/Key/Line/Activity"); }, 10));
  EXPECT_FALSE(QueltMcpKeysPanel::instance->body().Child("Secret")->active()) << "a key is shown once";
  mila.Run(1);  // the window grows with what it shows
  mila.stage.Click(address + "List/Key/Line/Activity");
  // The undo button is only waited for after the click on the activity, which unfolds the changes.
  ASSERT_TRUE(mila.Until([&] { return has("List/Key/Activity/Change/mcp.keys.undo"); }, 10));
  mila.Run(1);  // the window grows with what it shows
  mila.stage.Click(address + "List/Key/Activity/Change/mcp.keys.undo");
  // One click takes back two spawns and an update: the question and its hint both go, and the
  // count is again what it was before the agent came.
  EXPECT_TRUE(mila.Until([&] { return RuntimeMadeObject::All->size() == things; }, 20));
  EXPECT_FALSE(TextSaying("Question 2"));

  LogoutManager::SignOut();
  mila.Run(0.5);
  EXPECT_FALSE(QueltMcpKeysPanel::IsOpen()) << "the next person at this device doesn't see it";
}

TEST(AgentAtWorkTest, ANewKeyIsShownAlsoWhenTheListIsReadAgainMeanwhile) {
  Visitor mila;
  QueltMcpKeysPanel::Open();
  mila.Run(0.5);
  mila.stage.TypeInto("QueltMcpKeys/Card/Body/Viewport/Content/New/Field", "Helper");
  mila.stage.Click("QueltMcpKeys/Card/Body/Viewport/Content/New/mcp.keys.create");
  // There is deliberately no wait after the click on create, so the reading of the list overlaps
  // with the making of the key. The list's arrival must not hide the new secret.
  QueltMcpKeysPanel::Open();  // reads the list, as the end of another key does
  EXPECT_TRUE(mila.Until([] { return QueltMcpKeysPanel::instance->body().Child("Secret")->active(); }, 10));
}

// From a file of the service itself: those on this machine's network are out of reach.
TEST(AgentAtWorkTest, BringsMotionsIntoTheLibrary) {
  using namespace Quelt::Creator;
  Visitor mila;
  const Task<QueltLibraryFiles::Stored> stored =
      QueltLibraryFiles::Store({.name = "star_jump.glb",
                                .bytes = Files::Read(Fixture("app/activity/files/star_jump.glb")).value_or(""),
                                .type = "DATA",
                                .mime = "application/octet-stream",
                                .folder = "quelt/animations"});
  ASSERT_TRUE(mila.Until([&] { return stored.Done(); }, 20) && stored.Result());
  // The stored record names its file in "fichier", and the import needs a full link made from
  // that.
  const std::string link = ApiConnection::Instance->Link(TextOf(*stored.Result(), "fichier"));
  // The name carries a folder part and an extension in capitals. Both must be gone from the stored
  // name, which is expected to be "Star jump".
  const Task<Json> done = QueltMcpAnimationImport::Run(link, "../Star jump.GLB", "", "emotions");
  ASSERT_TRUE(mila.Until([&] { return done.Done(); }, 60));
  const Json made = done.Result();
  // The lines below read the first entry, so the test must end here if there is none.
  ASSERT_EQ(PartOf(made, "animations").size(), 1u) << made;
  EXPECT_EQ(made["animations"][0]["name"], "Star jump");
  EXPECT_EQ(made["animations"][0]["category"], "emotions");
  EXPECT_EQ(made["format"], "glb");
  // Motions of the library are looked up under their id with "lib:" before it.
  EXPECT_TRUE(QueltAnimations::Get("lib:" + TextOf(made["animations"][0], "id"))) << "it can be played at once";
}
