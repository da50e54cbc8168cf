// An AI agent writes pages of blocks and documents of the library. The room follows.
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageLockManager.h"
#include "app/links/agents/AgentPages.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/OutsideAgent.h"
#include "tests/support/app/ScriptsTest.h"

using namespace Quelt::Mcp;

namespace {

// Checks what becomes of pages of blocks that an agent writes: they land in the project
// repository, a running page begins again, other devices follow, and a page somebody is editing is
// left alone. The first test sends calls through an outside agent, the second calls AgentPages
// directly with another device in the room. The helpers give blocks fixed guids, so that Shape can
// put a stored page into a short text such as "hat[a b]" for comparison. Pages are built with
// AutoStart off, so a run has to be asked for.
UnifiedPageDocument Page(const std::string& id, Blocks script) {
  UnifiedPageDocument page;
  page.PageId = page.PageName = id;
  page.AutoStart = false;
  page.Roots = {AtStart(std::move(script))};
  page.Roots[0].Guid = "hat";
  return page;
}

UnifiedBlock Named(std::string guid, UnifiedBlock block) {
  block.Guid = std::move(guid);
  return block;
}
// A wait of 1000 seconds outlasts the test, so a page with this block keeps running until
// something stops it.
UnifiedBlock Pause(std::string guid) {
  return Named(std::move(guid), Block("control_wait_seconds", {{"seconds", 1000}}));
}

std::string Shape(const std::string& id) {
  const ProjectRepository::Page page = ProjectRepository::Instance().TryGetPage(id);
  return page ? InShort(page->Roots) : "none";
}

// The count turns into a bool, so one run or several both read as true.
bool Runs(const std::string& id) { return std::ranges::count(AgentPages::Running(), id); }

}  // namespace

TEST(AgentAtPagesTest, WritesStartsAndRemovesThem) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(mila.Until([] { return QueltMcpLink::CanStop() && PhotonCobblenewSync::Instance->IsInStep(); }, 30));
  OutsideAgent agent(mila);
  // An empty id asks for a new page, and the answer then brings the id. For a page that exists,
  // the version is read from the repository just before the call, so each write builds on the
  // newest one.
  const auto write = [&](const std::string& id, const Blocks& script, Json more = Json::object()) {
    UnifiedPageDocument page = Page("", script);
    more.update({{"pageId", id}, {"name", "Bell"}, {"doc", Json::parse(Record::Write(page))}});
    if (!id.empty()) more["version"] = ProjectRepository::Instance().GetVersion(id);
    return agent.Use("page", more);
  };
  // The document itself has AutoStart off; it is "run" that starts the page.
  const std::string id = TextOf(write("", {Pause("a")}, {{"run", true}}), "pageId");
  EXPECT_TRUE(mila.Until([&] { return Runs(id); }, 5));
  EXPECT_EQ(PageManager::Instance->GetPage(id)->Name, "Bell");

  // One that runs begins anew with what it says now, unless the agent wants it to go on.
  std::string turns;
  // Writes each change down in order. It begins to listen only after the first start, so the text
  // holds nothing but what the later writes cause.
  const auto hear = [&](PageData& page) { turns += page.IsExecuting ? "on " : "off "; };
  PageManager::Instance->OnPageExecutionChanged.Listen(&mila.stage.Add("Ear"), hear);
  write(id, {Pause("a"), Pause("b")});
  // Exactly one stop followed by one start. A second restart would lengthen the text and fail.
  EXPECT_TRUE(mila.Until([&] { return turns == "off on "; }, 5)) << turns;
  EXPECT_EQ(Shape(id), "hat[a b]");
  // With "restart" off, the stored page changes while the old run goes on, so no further "off on "
  // may appear.
  const Json kept = write(id, {Pause("c")}, {{"restart", false}});
  EXPECT_EQ(Shape(id), "hat[c]") << kept;
  EXPECT_EQ(turns, "off on ");

  // The page is named by its title here and by its id further down, and both have to work.
  agent.Use("page_stop", {{"pageId", "Bell"}});
  EXPECT_TRUE(mila.Until([&] { return !Runs(id); }, 5));
  agent.Use("page_run", {{"pageId", "Bell"}});
  EXPECT_TRUE(mila.Until([&] { return Runs(id); }, 5));
  agent.Use("page_stop", {{"pageId", id}});
  // A loop that holds nothing but a break is stored but refused as a run, and the reason comes
  // back under "room".
  const Json refused = write(id, {Block("control_forever", {}, {{Block("control_break")}})}, {{"run", true}});
  EXPECT_FALSE(PartOf(refused, "room").empty()) << "it hears that the page does not run";
  EXPECT_FALSE(Runs(id));

  const Json removed = agent.Use("page_remove", {{"pageId", id}});
  EXPECT_TRUE(mila.Until([&] { return !PageManager::Instance->GetPage(id); }, 5)) << removed;

  using namespace Quelt::Creator;
  // The list is read first, so that the new quiz has to reach a list already loaded and can't
  // simply arrive with the first reading. The task is let go because MineRead tells when it is
  // finished.
  QueltQuizzes::LoadMine().Forget();
  ASSERT_TRUE(mila.Until(&QueltQuizzes::MineRead));
  const Json quiz = agent.Use(
      "library", {{"kind", "quizzes"}, {"title", {{"en", "Stars"}}}, {"content", {{"title", {{"en", "Stars"}}}}}});
  const auto isIt = [&](const auto& one) { return one.id == TextOf(quiz, "id"); };
  EXPECT_TRUE(mila.Until([&] { return std::ranges::any_of(QueltQuizzes::Mine(), isIt); }, 10)) << quiz;
}

// Nora writes "Door" on a device of her own.
struct AgentPagesTest : ScriptsTest {
  OtherDevice nora{backend.service, "nora", SceneNumber};
  // The pages are stored before either device enters, so both start with the same three. Writing
  // is allowed for both names before the scripts are opened here.
  void SetUp() override {
    for (const char* name : {"Door", "Lamp", "Bell"}) Keep(Page(name, {Pause("a")}));
    There(nora, "enter");
    There(nora, "author");
    for (const char* name : {"tester", "nora"}) PlainWorld::LetWrite(backend.service, TheScene, name);
    EnterScripts();
  }
  // Returns an empty text on success and otherwise the sentence meant for the agent. The fixed
  // version 7 lets the test recognise later that this document was taken over.
  std::string Replace(const std::string& id, Blocks script) {
    UnifiedPageDocument page = Page(id, std::move(script));
    page.Version = 7;
    const Task<std::string> done = AgentPages::Replace({{"pageId", id}, {"doc", Json::parse(Record::Write(page))}});
    EXPECT_TRUE(Until([&] { return done.Done(); }));
    return done.Result();
  }
};

TEST_F(AgentPagesTest, NobodyLosesWhatTheyWrite) {
  EXPECT_EQ(There(nora, "take Door"), "his");
  // The lock is taken on the other device, so the test waits until this one has heard of it before
  // it tries to write.
  ASSERT_TRUE(Until([] { return PageLockManager::Instance->IsLockedByOther("Door"); }));
  EXPECT_TRUE(Replace("Door", {Pause("b")}).starts_with("Someone is editing that page"));
  EXPECT_TRUE(AgentPages::Remove("Door").starts_with("The room kept the page"));
  EXPECT_EQ(Shape("Door"), "hat[a]");

  PageLockManager::Instance->TryAcquireLock("Lamp");
  // The lock alone wouldn't refuse the agent, as "Bell" shows below. It is the unsaved work
  // together with it that does.
  AutoSaveManager::Instance->MarkDirty("Lamp");
  EXPECT_TRUE(Replace("Lamp", {Pause("b")}).starts_with("Someone is editing that page"));
  EXPECT_EQ(Shape("Lamp"), "hat[a]");

  // One that is only open, with nothing to save, follows on every device.
  PageLockManager::Instance->TryAcquireLock("Bell");
  EXPECT_EQ(Replace("Bell", {Pause("b")}), "");
  EXPECT_EQ(ProjectRepository::Instance().GetVersion("Bell"), 7);
  EXPECT_TRUE(Until([&] { return There(nora, "shape Bell") == "hat[b]"; }));

  // Removing an unknown page counts as done, since it is gone either way. Starting one is an error
  // that the agent is told.
  EXPECT_EQ(AgentPages::Remove("nothing"), "");
  EXPECT_EQ(AgentPages::Start("nothing"), "That page is not in this room.");
  There(nora, "give Door");
  ASSERT_TRUE(Until([] { return !PageLockManager::Instance->IsLockedByOther("Door"); }));
  EXPECT_EQ(AgentPages::Remove("Door"), "");
  EXPECT_EQ(AgentPages::Remove("Lamp"), "");
  // "Door" and "Lamp" have just gone, and a room keeps at least one page.
  EXPECT_TRUE(AgentPages::Remove("Bell").starts_with("The room kept the page")) << "it is the last one";
  EXPECT_TRUE(Until([&] { return There(nora, "pages") == "Bell"; }));
}
