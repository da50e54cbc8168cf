// Pages are saved by themselves, and never over what somebody else has saved.
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/session/TPSaver.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PageStateLoader.h"
#include "app/blocks/pages/SaveSystem.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/UnaskedQuestion.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/engine/Stage.h"

namespace {

using Quelt::UI::QueltPopup;
using Quelt::UI::UnaskedQuestion;

// Refuses with what it is told, and answers when it is let.
struct Shelf final : Object, IPageStore {
  // Each save uses up the first reason. When none is left, saving succeeds.
  std::vector<std::string> refusals;
  std::vector<int64_t> saved;  // over which versions
  // It begins with the version that the fixture gives its page, and each successful save adds one,
  // so the first returns 5.
  int64_t version = 4;
  std::vector<PageMetadata> pages;
  bool slow = false, lost = false;  // lost: it doesn't tell which pages it has
  // This holds back slow saves and all loads of a newer page. Once completed it lets later ones
  // pass at once, so a test that wants to hold again needs a new one.
  TaskSource<> answers;
  Task<Reading<UnifiedPageDocument>> Save(std::string, UnifiedPageDocument page) override {
    // Noted before any waiting or refusing, so attempts that fail or are still under way are
    // listed too.
    saved.push_back(page.Version);
    if (slow) co_await answers.task();
    if (!refusals.empty()) {
      std::string why = refusals.front();
      refusals.erase(refusals.begin());
      co_return Reading<UnifiedPageDocument>::Failed(why);
    }
    // The shelf doesn't compare versions itself. A conflict happens only when a test has put one
    // among the refusals.
    page.Version = ++version;
    co_return page;
  }
  std::optional<UnifiedPageDocument> newer;  // for who asks for a page, when it is let
  Task<Reading<UnifiedPageDocument>> Load(std::string, std::string) override {
    // Without a newer page this fails at once. With one it waits for the answer, whether slow is
    // set or not.
    if (!newer) co_return Reading<UnifiedPageDocument>::Failed("404");
    co_await answers.task();
    co_return *newer;
  }
  Task<Reading<std::vector<PageMetadata>>> List(std::string) override {
    if (lost) co_return Reading<std::vector<PageMetadata>>::Failed("503");
    co_return pages;
  }
  Task<Reading<bool>> Delete(std::string, std::string) override { co_return true; }
};

struct Saving : testing::Test {
  Stage stage{StartQuelt};
  std::shared_ptr<Shelf> shelf = std::make_shared<Shelf>();
  std::string page;
  AutoSaveManager* saves = nullptr;
  Saving() {
    // The shelf is put in place before the page manager is made, so that the pages have this store
    // from the start.
    IPageStore::Use(shelf);
    ProjectRepository::Instance().SetSceneId("7");
    PageManager& pages = stage.Add("World").Add<PageManager>();
    page = pages.CreatePageWithoutBroadcast("Page", "p").Id;
    ProjectRepository::Instance().SetVersion(page, 4);
    saves = AutoSaveManager::Instance.Get();
  }
  // The list is emptied by reading it, so each call tells only what was saved since the last one.
  std::vector<int64_t> Saved() { return std::exchange(shelf->saved, {}); }
  using Versions = std::vector<int64_t>;
};

TEST_F(Saving, WaitsUntilPeoplePause) {
  saves->MarkDirty(page);
  stage.Run(4);
  // The pause is counted from the last change: 9 seconds after this nothing is saved, though 13
  // have passed since the first, and after 11 it is.
  saves->MarkDirty(page);
  stage.Run(9);
  EXPECT_EQ(Saved(), Versions{});
  shelf->slow = true;
  stage.Run(2);
  EXPECT_EQ(Saved(), Versions{4});
  saves->MarkDirty(page);  // while it is saved
  shelf->answers.Complete();
  stage.Run(1);
  EXPECT_TRUE(saves->IsDirty(page) && !saves->IsSaving(page));
  // The change made during the save needs a pause of its own. It goes over version 5, which the
  // first save returned.
  stage.Run(10);
  EXPECT_EQ(Saved(), Versions{5});
  EXPECT_FALSE(saves->IsDirty(page));

  shelf->answers = {};
  saves->MarkDirty(page);
  // FlushPage doesn't wait for the pause. The mark after it still belongs to the next save, so the
  // page stays dirty when this one is done.
  saves->FlushPage(page);
  saves->MarkDirty(page);  // in the same frame
  shelf->answers.Complete();
  stage.Run(1);
  EXPECT_TRUE(saves->IsDirty(page));

  // Who presses "Save" meanwhile has that saved too.
  shelf->answers = {};
  saves->FlushPage(page);
  saves->MarkDirty(page);
  // The second flush comes while the first is under way. It isn't dropped but leads to another
  // save, and so the page is clean at the end, unlike above.
  saves->FlushPage(page);
  shelf->answers.Complete();
  stage.Run(1);
  EXPECT_FALSE(saves->IsDirty(page));
}

TEST_F(Saving, ComesMeanwhileForWhoNeverPauses) {
  for (int second = 0; second < 70; ++second) {
    saves->MarkDirty(page);
    stage.Run(1);
  }
  // Changes come each second, so the pause never does. Two saves in 70 seconds show that there is
  // also a limit to the waiting.
  EXPECT_EQ(Saved().size(), 2u);
}

TEST_F(Saving, TriesAgainOrStopsByTheReason) {
  struct Case {
    const char* why;
    bool again, readOnly;
  };
  // The reason that forbids writing comes last, because the cases share one manager and nothing in
  // the loop takes the read-only state back.
  for (const Case& one : {Case{"500: broken", true, false}, {"401: over", false, false}, {"403: no", false, true}}) {
    shelf->refusals = {one.why};
    saves->MarkDirty(page);
    // A little more than the pause of 10, so the first try falls into this run and a second one,
    // if any, into the next.
    stage.Run(10.1);
    EXPECT_EQ(Saved().size(), 1u) << one.why;
    stage.Run(10.1);
    EXPECT_EQ(Saved().size(), one.again ? 1u : 0u) << one.why;
    EXPECT_EQ(saves->IsReadOnlySession(), one.readOnly);
    EXPECT_EQ(saves->IsDirty(page), !one.again) << "edits stay";
  }
}

TEST_F(Saving, AsksBeforeItOverwritesOthers) {
  // The number in the reason is the version that the others have saved, and an agreed overwriting
  // uses it below.
  const std::string conflict = "409: Stale version  currentVersion=9";
  shelf->refusals = {conflict};
  saves->MarkDirty(page);
  saves->FlushPage(page);
  stage.Run(0.5);
  EXPECT_EQ(Saved(), Versions{4});
  ASSERT_TRUE(QueltPopup::IsOpen());
  // Twice the usual pause, and still no save, though the page is dirty.
  stage.Run(20);
  EXPECT_EQ(Saved(), Versions{}) << "nothing before the answer";
  stage.Click("QueltPopup/Blocker/Panel/Buttons/CancelButton");
  stage.Run(20);
  EXPECT_EQ(Saved(), Versions{});
  EXPECT_TRUE(saves->IsDirty(page));

  shelf->refusals = {conflict};
  saves->MarkDirty(page);
  saves->FlushPage(page);
  stage.Run(0.5);
  // Throws away the refused attempt, so that the next check sees only what follows the answer.
  Saved();
  stage.Run(UnaskedQuestion::ClickAfter);
  stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  stage.Run(0.5);
  // The page is sent over 9, the version from the refusal, and no longer over its own.
  EXPECT_EQ(Saved(), Versions{9});
  EXPECT_FALSE(saves->IsDirty(page));

  // Somebody in this room saved it, with all that we have: his word comes while ours is under way.
  shelf->refusals = {"409: Stale version  currentVersion=12"};
  shelf->slow = true;
  saves->MarkDirty(page);
  saves->FlushPage(page);
  // The version known here becomes the one that the refusal names, so there is nothing to ask and
  // the page is sent again over 12.
  ProjectRepository::Instance().SetVersion(page, 12);
  shelf->answers.Complete();
  stage.Run(0.5);
  EXPECT_EQ(Saved().back(), 12);
  EXPECT_FALSE(QueltPopup::IsOpen());
}

TEST_F(Saving, ComesBeforeLeaving) {
  EXPECT_FALSE(VirtualWorldManager::RoomSaveUnderWay());
  shelf->slow = true;
  saves->MarkDirty(page);
  // The question itself starts the save: no time passes before the next check, and yet the attempt
  // over 4 is there.
  EXPECT_TRUE(VirtualWorldManager::RoomSaveUnderWay());
  EXPECT_EQ(Saved(), Versions{4});
  shelf->answers.Complete();
  stage.Frame();
  EXPECT_FALSE(VirtualWorldManager::RoomSaveUnderWay());

  // Gone at once, in the middle of a conflict: both versions are kept.
  shelf->answers = {};
  shelf->refusals = {"409: Stale version  currentVersion=9"};
  saves->MarkDirty(page);
  // The save is still held when the world goes. The refusal comes afterwards, when nobody can be
  // asked any more.
  DestroyNow(stage.Find("World"));
  shelf->answers.Complete();
  stage.Frame();
  // The attempt over 5 was refused, and the page then went out with version 0, as a new one.
  EXPECT_EQ(Saved(), (Versions{5, 0}));
}

// Asked whose version counts, they leave without an answer.
TEST_F(Saving, KeepsBothWhenSomebodyLeavesInsteadOfAnAnswer) {
  // One refusal is for the flush that opens the question, the other for the attempt made on
  // leaving.
  shelf->refusals = {"409: Stale version  currentVersion=9", "409: Stale version  currentVersion=9"};
  saves->MarkDirty(page);
  saves->FlushPage(page);
  stage.Run(0.5);
  ASSERT_TRUE(QueltPopup::IsOpen());
  EXPECT_TRUE(VirtualWorldManager::RoomSaveUnderWay()) << "leaving waits for them";
  Saved();
  DestroyNow(stage.Find("World"));
  stage.Frame();
  EXPECT_EQ(Saved(), (Versions{4, 0})) << "a new page beside theirs";
  EXPECT_FALSE(QueltPopup::IsOpen());
}

TEST_F(Saving, TurnsAWholeProgramIntoTextAndBack) {
  PageManager& pages = *PageManager::Instance;
  Variable& turns = pages.GetPage(page)->VariablesManager->AddVariable("turns", VariableType::Int, "3");
  SceneVariablesManager::Instance().AddVariable("score", VariableType::Float, "1");
  pages.CreatePageWithoutBroadcast("Second", "q");
  std::string text = SaveSystem::SerializeProject(true);
  // All that follows differs from the text: a value, a deleted page, an added page and no scene
  // variables. Reading it back has to deal with each.
  turns.ChangeIntValue(7);
  pages.DeletePageWithoutBroadcast(*pages.GetPage("q"));
  pages.CreatePageWithoutBroadcast("Third", "r");
  SceneVariablesManager::Instance().Clear();
  // Half of the text must be refused before the whole is read.
  EXPECT_FALSE(SaveSystem::DeserializeProject(text.substr(0, text.size() / 2)));
  ASSERT_TRUE(SaveSystem::DeserializeProject(text));
  EXPECT_TRUE(pages.GetPage("q") && !pages.GetPage("r"));
  // The reference from before still holds, as the page and its variable are kept and not made
  // anew. The text has 3, but the 7 of the running page stays.
  EXPECT_EQ(turns.Int(), 7) << "what plays goes on";
  EXPECT_TRUE(SceneVariablesManager::Instance().GetVariableByKey("score"));

  UnifiedPageDocument other = *pages.Document(page);
  // The variable changes from a number to a text and one is added. The old 7 is carried over as
  // text, and the empty value in the document doesn't replace it.
  other.Variables = {{"turns", "string", ""}, {"new", "bool", "true"}};
  ASSERT_TRUE(SaveSystem::DeserializePageIntoCurrent(Record::Write(other)));
  VariablesManager& variables = *pages.GetPage(page)->VariablesManager;
  EXPECT_EQ(variables.GetVariableByKey("turns")->String(), "7") << "as far as its type allows";
  EXPECT_EQ(variables.GetAllVariables().size(), 2u);
}

// One may write after a minute. What comes then takes the place of an empty page, and stands beside one with blocks.
TEST(PagesThatCannotBeFetched, KeepNobodyFromWriting) {
  for (bool writes : {false, true}) {
    Stage stage{StartQuelt};
    auto shelf = std::make_shared<Shelf>();
    shelf->lost = true;
    IPageStore::Use(shelf);
    if (!TPSaver::Instance.Get()) Scenes::Kept().Add("Chosen").Add<TPSaver>();
    TPSaver::Instance->sceneID = 7;
    Node& hall = stage.Add("Hall");
    // Switched off before the maker is added, so that the maker is there and says that the scene
    // is loaded without building one.
    hall.SetActive(false);
    SceneMaker& maker = hall.Add<SceneMaker>();
    SceneMaker::Instance = &maker;
    maker.IsSceneFullyLoaded = true;
    PageManager& pages = stage.Add("World").Add<PageManager>();
    stage.Run(20);
    EXPECT_TRUE(pages.Pages().empty());
    // After 20 there was no page yet, after 62 in all there is one of their own.
    stage.Run(42);
    ASSERT_EQ(pages.Pages().size(), 1u);
    // Copied, because the page itself may be replaced by the stored one.
    const std::string own = pages.Pages().front()->Id;
    if (writes) {
      auto page = *ProjectRepository::Instance().TryGetPage(own);
      page.Roots = {Block("control_wait_seconds")};
      ProjectRepository::Instance().UpsertPage(std::move(page));
    }
    UnifiedPageDocument stored;
    stored.PageId = "stored";
    // The name is the same as that of their own page, so if both stay, one has to be renamed, and
    // that is their own.
    stored.PageName = "Page 1";
    shelf->pages = {{.PageId = "stored", .Document = stored}};
    shelf->lost = false;
    // Long enough for the list to be asked for again after it had failed.
    stage.Run(32);
    EXPECT_EQ(pages.GetPage("stored")->Name, "Page 1");
    EXPECT_EQ(pages.Pages().size(), writes ? 2u : 1u);
    if (writes) EXPECT_EQ(pages.GetPage(own)->Name, "Page 1 (2)");
    if (!writes) EXPECT_EQ(pages.CurrentPage->Id, "stored");

    // What others do to a page while it is fetched isn't lost.
    stored.Version = 9;
    stored.Roots = {Block("control_wait_seconds")};
    shelf->newer = stored;
    // Not waited for: the load is held by answers until the block of the others has arrived.
    PageStateLoader::Instance->Fetch("stored", 9).Forget();
    const BlockCreatePayload theirs{.PageId = "stored", .BlockId = "control_wait_seconds", .BlockGuid = "theirs"};
    Multiplayer::Client().Happened({.code = EditEvents::EvBlockCreate, .sender = 5, .content = Record::Write(theirs)});
    shelf->answers.Complete();
    stage.Run(0.1);
    // One block is from the fetched page and one from the others. With 1, either of them would
    // have been lost.
    EXPECT_EQ(ProjectRepository::Instance().TryGetPage("stored")->Roots.size(), 2u);
  }
}

}  // namespace
