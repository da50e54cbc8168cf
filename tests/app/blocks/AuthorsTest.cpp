// Several people write the scripts of one scene: each page has one author at a time, and nothing gets lost.
#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/client/ApiConnection.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/pages/PageStore.h"
#include "app/blocks/pages/SaveSystem.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/documents/QueltFlowWriter.h"
#include "app/network/FixedViews.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ScriptsTest.h"

namespace {

// Every test here starts from two stored pages, "Door" and "Lamp", each with a hat block "hat" and
// one waiting block "a" below it. In short form that is hat[a], the shape from which all the
// expected shapes below grow. AutoStart is off, so neither page asks to be started by itself.
struct Authors : ScriptsTest {
  Authors() {
    for (const char* name : {"Door", "Lamp"}) {
      UnifiedPageDocument page;
      page.PageId = page.PageName = name;
      page.SceneId = SceneNumber;
      page.Version = 2;
      page.AutoStart = false;
      page.Roots = {Script("events_when_page_starts", {}, {WaitSecond("a")})};
      page.Roots[0].Guid = "hat";
      Keep(page);
    }
  }
  void MayWrite(std::initializer_list<const char*> names) {
    for (const char* name : names) PlainWorld::LetWrite(backend.service, TheScene, name);
  }
  // With the editor open on "Door".
  void Write() {
    // The steps build on each other: the permission is set before the editor is added, the editor
    // gets a frame before it is used, and the page is chosen before Toggle opens the editor on it.
    Screen::Set({1600, 1000});
    EnterScripts();
    ScenePermissionService::Instance().canEditScenarios = true;
    stage.Add("CobbleEditor").Add<CommandsManager>();
    stage.Frame();
    PageManager::Instance->SwitchToPage(*PageManager::Instance->GetPage("Door"));
    CommandsManager::Toggle();
    stage.Run(0.2);
    // A failed ASSERT leaves only this function, so the calling test would still go on to its next
    // line.
    ASSERT_TRUE(Workspace::Instance && Workspace::Instance->Find("a"));
  }
  // Adds one block through Workspace::Do, the way of a real edit, so it also lands in the undo
  // history and reaches the others. Put("b", "a") turns hat[a] into hat[a b].
  static void Put(const char* guid, const char* below) {
    Workspace::Instance->Do({{.kind = BlockEdit::Create, .spot = {.below = below}, .script = WaitSecond(guid)}});
  }
  static std::string Shape() {  // as it is seen
    UnifiedPageDocument page;
    Workspace::Instance->Write(page);
    return InShort(page.Roots);
  }
  // Loads the page afresh from the store, so it tells what was really saved and not what this
  // device has in memory. If the load is refused, the reason comes back in place of the shape; a
  // comparison then fails with that reason in its message, and one test expects such a reason.
  std::string Kept(const char* id = "Door") {  // by the service
    Task<Reading<UnifiedPageDocument>> load = IPageStore::Current().Load(SceneNumber, id);
    EXPECT_TRUE(Until([&] { return load.Done(); }));
    Reading<UnifiedPageDocument> page = load.Result();
    return page ? InShort(page->Roots) : page.why;
  }
};

// Nora has the scripts open on a device of her own.
struct TwoAuthors : Authors {
  OtherDevice nora{backend.service, "nora", SceneNumber};
  void SetUp() override {
    // Nora is in the room and has her editor open before ours opens, and both names get the right
    // to write before Write shows the page.
    Authors::SetUp();
    There(nora, "enter");
    There(nora, "author");
    MayWrite({"tester", "nora"});
    Write();
  }
};

TEST_F(TwoAuthors, SeeWhatTheOthersDo) {
  PageLockManager::Instance->IdleReleaseSeconds = 0;  // however long the others take to start
  nora.Tell("take Lamp");                             // two who take different pages at the same moment both get them
  Put("b", "a");
  EXPECT_TRUE(Until([&] { return nora.Answered(); }));
  EXPECT_EQ(nora.Answer(), "his");
  // Until asks anew on each try, since an edit needs some time to reach her. One question asked
  // too early would still get hat[a].
  EXPECT_TRUE(Until([&] { return There(nora, "shape Door") == "hat[a b]"; }));
  EXPECT_EQ(There(nora, "take Door"), "somebody else's");
  EXPECT_TRUE(PageLockManager::Instance->IsLockedByMe("Door"));
  EXPECT_TRUE(Until([] { return PageLockManager::Instance->IsLockedByOther("Lamp"); }));
  // Taking back our own edit has to travel to her like the edit itself, and so does doing it
  // again.
  UndoRedoManager::Instance().Undo();
  EXPECT_TRUE(Until([&] { return There(nora, "shape Door") == "hat[a]"; }));
  UndoRedoManager::Instance().Redo();
  // Who comes now has what isn't saved yet.
  OtherDevice jonas(backend.service, "jonas", SceneNumber);
  MayWrite({"jonas"});
  There(jonas, "enter");
  EXPECT_TRUE(Until([&] { return There(jonas, "shape Door") == "hat[a b]"; })) << There(jonas, "shape Door");

  // She asks for the page, and goes on where we stopped.
  There(nora, "ask Door");
  ASSERT_TRUE(Until([] { return Quelt::UI::QueltPopup::IsOpen(); }));
  stage.Run(1.2);  // it takes no click that was meant for something else
  stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  ASSERT_TRUE(Until([&] { return There(nora, "take Door") == "his"; }));
  // The new block c goes directly below a, so it pushes in before our b: hat[a b] becomes hat[a c
  // b].
  There(nora, "write Door a c");
  EXPECT_TRUE(Until([&] { return Shape() == "hat[a c b]"; })) << Shape();
  EXPECT_FALSE(Workspace::MayEdit());
  There(nora, "give Door");
  EXPECT_TRUE(Until([&] { return Workspace::MayEdit(); }));
  EXPECT_TRUE(Until([&] { return Kept() == "hat[a c b]"; })) << "whoever gives a page up saves it";
  // Ours goes back, hers stays.
  UndoRedoManager::Instance().Undo();
  // The history holds one step of ours, the adding of b. Undoing it turns hat[a c b] into hat[a
  // c], and nothing is left to undo because c was never our step.
  EXPECT_EQ(Shape(), "hat[a c]");
  EXPECT_FALSE(UndoRedoManager::Instance().CanUndo());
}

// As tools and templates do, which write a page and start it.
TEST_F(TwoAuthors, HaveThePagesThatToolsAdd) {
  using Writer = Quelt::Creator::QueltFlowWriter;
  UnifiedBlock step = WaitSecond("a");
  ASSERT_TRUE(Writer::AddPage("Drill", {Writer::WhenPageStarts({step})}, false));
  const std::string id = PageManager::Instance->GetPageByName("Drill")->Id;
  // Only the end is compared: the guid "a" of the step was given here, while that of the hat was
  // left to the writer.
  EXPECT_TRUE(Until([&] { return There(nora, "shape " + id).ends_with("[a]"); })) << There(nora, "shape " + id);
}

TEST_F(TwoAuthors, HaveThePagesOfAFileInPlaceOfTheirOwn) {
  PageManager& pages = *PageManager::Instance;
  // Taken before b and "Later" exist, so replacing the pages with this file has to remove both
  // again.
  const std::string file = SaveSystem::SerializeProject();
  Put("b", "a");
  const std::string later = pages.CreatePage("Later").Id;
  // Nora must have both changes first. Otherwise her hat[a] further down could be the old state
  // and would prove nothing.
  ASSERT_TRUE(Until([&] { return There(nora, "shape Door") == "hat[a b]" && There(nora, "shape " + later).empty(); }));
  EXPECT_FALSE(SaveSystem::ReplaceForAll(R"({"some":"file"})"));
  EXPECT_TRUE(pages.GetPage(later)) << "it has no pages";
  ASSERT_TRUE(SaveSystem::ReplaceForAll(file));
  EXPECT_FALSE(pages.GetPage(later));
  EXPECT_EQ(Shape(), "hat[a]") << "also on the open page";
  EXPECT_TRUE(Until([&] { return There(nora, "shape Door") == "hat[a]"; })) << There(nora, "shape Door");
  // Saves at once instead of waiting for the timer. The check after it wants both ends to agree:
  // the service has the page, and the page no longer counts as changed.
  AutoSaveManager::Instance->FlushAll();
  EXPECT_TRUE(Until([&] { return Kept() == "hat[a]" && !AutoSaveManager::Instance->IsDirty("Door"); })) << Kept();
}

// Both take the page before the room has told of the other.
TEST_F(TwoAuthors, WhoLosesARaceKeepsWhatHeWroteAsACopy) {
  // Both requests are done before our side gets to handle any message. So Put still finds the page
  // free here and shows hat[a ours], until the room's answer replaces that with hat[a hers].
  nora.Ask("take Door");  // we hear nothing meanwhile
  nora.Ask("write Door a hers");
  Put("ours", "a");
  EXPECT_EQ(Shape(), "hat[a ours]");
  EXPECT_TRUE(Until([&] { return Shape() == "hat[a hers]"; })) << Shape();
  // One more second lets a late message of ours arrive, so that "ours" would show up on her page
  // if it had been sent after all.
  stage.Run(1);
  EXPECT_EQ(There(nora, "shape Door"), "hat[a hers]");
  // A page still marked as changed would be saved later, and our losing version would then
  // overwrite hers.
  EXPECT_FALSE(AutoSaveManager::Instance->IsDirty("Door"));
  There(nora, "write Door hers more");
  EXPECT_TRUE(Until([&] { return Shape() == "hat[a hers more]"; })) << Shape();
  There(nora, "give Door");
  ASSERT_TRUE(Until([] { return Workspace::MayEdit(); }));
  size_t before = Workspace::Instance->Count();
  CommandsManager::Instance->Paste();
  // What was lost waits in the clipboard as a whole script, hat[a ours], which makes three blocks.
  EXPECT_EQ(Workspace::Instance->Count(), before + 3) << "the script with what we had added";
}

// He has gone on to another page before he hears that the first is somebody else's.
TEST_F(TwoAuthors, WhoLosesAPageHeHasLeftKeepsACopyToo) {
  nora.Ask("take Door");  // we hear nothing meanwhile
  nora.Ask("write Door a hers");
  Put("ours", "a");
  PageManager::Instance->SwitchToPage(*PageManager::Instance->GetPage("Lamp"));
  // The workspace shows "Lamp" by now, so the state of "Door" is read from the page manager's
  // document.
  ASSERT_TRUE(Until([] { return InShort(PageManager::Instance->Document("Door")->Roots) == "hat[a hers]"; }));
  stage.Run(1);
  ASSERT_TRUE(Until([] { return Workspace::MayEdit(); }));
  const size_t before = Workspace::Instance->Count();
  CommandsManager::Instance->Paste();
  // The same three blocks, hat, a and ours, are pasted, this time into "Lamp", the page that is
  // open now.
  EXPECT_EQ(Workspace::Instance->Count(), before + 3);
}

// An edit of hers got lost on its way to us. We go on only once we have all that she did.
TEST_F(TwoAuthors, NobodyGoesOnFromACopyThatLacksSomething) {
  There(nora, "take Door");
  There(nora, "write Door a b");
  ASSERT_TRUE(Until([&] { return Shape() == "hat[a b]"; }));
  // Forgetting the count for this page makes her next edit look as if it came after a gap, which
  // is what IsBehind has to notice.
  PageSeqTracker::Instance().Reset("Door");  // as if that one hadn't come
  There(nora, "write Door b c");
  ASSERT_TRUE(Until([] { return WorkspaceEditSync::Instance->IsBehind("Door"); }, 5));
  There(nora, "give Door");
  bool tooEarly = false;
  EXPECT_TRUE(Until([&] {
    // Read before the attempt in the same try, so that it tells the state in which the page was
    // taken. The flag keeps its value over all tries, and a single lock taken while still behind
    // is enough to fail the test.
    const bool behind = WorkspaceEditSync::Instance->IsBehind("Door");
    const bool took = PageLockManager::Instance->TryAcquireLock("Door");
    tooEarly = tooEarly || (took && behind);
    return took;
  }));
  EXPECT_FALSE(tooEarly);
  EXPECT_EQ(Shape(), "hat[a b c]");
}

TEST_F(TwoAuthors, GoOnWhereSomebodyWasWhoDied) {
  There(nora, "take Door");
  There(nora, "write Door a b");
  ASSERT_TRUE(Until([&] { return Shape() == "hat[a b]"; }));
  EXPECT_FALSE(Workspace::MayEdit());
  nora.Kill();
  // The long limit covers two things that follow each other: the room has to notice that she is
  // gone, and then somebody else has to save the page.
  EXPECT_TRUE(Until([&] { return Kept() == "hat[a b]"; }, 60)) << "nobody else would have saved it";
  EXPECT_TRUE(Workspace::MayEdit());
  Put("c", "b");
  EXPECT_EQ(Shape(), "hat[a b c]");
}

// We leave in the moment in which she has died: the room keeps nothing of the page.
TEST_F(TwoAuthors, SaveWhatSomebodyLeftBeforeTheyLeaveToo) {
  There(nora, "take Door");
  There(nora, "write Door a b");
  ASSERT_TRUE(Until([&] { return Shape() == "hat[a b]"; }));
  nora.Kill();
  // An inactive player is still listed in the room though the connection is lost. Leaving at this
  // point makes our device the last that has her block b.
  ASSERT_TRUE(Until([] {
    return std::ranges::any_of(Multiplayer::Client().room()->players,
                               [](const auto& one) { return one.second->inactive; });
  }));
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  // There is no Until around this one: by the time we are out of the room the save must already be
  // finished.
  EXPECT_EQ(Kept(), "hat[a b]");
}

// Others have saved for her what they had of it, and nobody took the page: that is no conflict.
TEST_F(TwoAuthors, GoOnThemselvesAfterASleep) {
  There(nora, "take Door");
  There(nora, "write Door a b");
  ASSERT_TRUE(Until([&] { return Shape() == "hat[a b]"; }));
  nora.Freeze(true);
  EXPECT_TRUE(Until([&] { return Kept() == "hat[a b]"; }, 60));
  nora.Freeze(false);
  // She has to be back in the room, with a master known to her and two people seen by us, before
  // her next edit can count.
  ASSERT_TRUE(Until([&] { return There(nora, "master") != "" && People() == 2; }, 30));
  // She goes on without taking the page again. As nobody else took it meanwhile, her c is simply
  // added to what the others saved.
  There(nora, "write Door b c");
  EXPECT_TRUE(Until([&] { return Shape() == "hat[a b c]"; })) << Shape();
  There(nora, "give Door");
  EXPECT_TRUE(Until([&] { return Kept() == "hat[a b c]"; }, 10)) << Kept() << There(nora, "said");
}

TEST_F(TwoAuthors, LoseNothingWhenTheServiceIsRestarted) {
  Put("b", "a");
  ASSERT_TRUE(Until([&] { return There(nora, "shape Door") == "hat[a b]"; }));
  backend.service.Kill();
  // The three edits meet three states of the line: b is sent and confirmed, c is made while the
  // break is still unnoticed, and d when the room is known to be lost. All of them have to
  // survive.
  Put("c", "b");  // nobody knows yet that the line is dead
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  Put("d", "c");
  EXPECT_EQ(Shape(), "hat[a b c d]");
  // Closing the editor must not give the page up while its edits exist only here.
  CommandsManager::Toggle();  // or no edit for long
  EXPECT_TRUE(PageLockManager::Instance->Holds("Door")) << "else another's page would take the place of these edits";
  backend.service.Start();
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }, 60));
  EXPECT_TRUE(Until([&] { return There(nora, "shape Door") == "hat[a b c d]"; }, 60)) << There(nora, "shape Door");
  EXPECT_TRUE(Until([&] { return Kept() == "hat[a b c d]"; }, 60)) << Kept();
  EXPECT_EQ(Shape(), "hat[a b c d]");
}

TEST_F(TwoAuthors, HaveWhatOneDidToThePagesWithoutALine) {
  using Writer = Quelt::Creator::QueltFlowWriter;
  PageManager& pages = *PageManager::Instance;
  backend.service.Kill();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  // A rename, a deletion and a new page are made offline. On return each has to win over what the
  // room and the service still have.
  pages.RenamePage(*pages.GetPage("Door"), "Gate");
  pages.DeletePage(*pages.GetPage("Lamp"));
  const Ref<PageData> drill = Writer::AddPage("Drill", {Writer::WhenPageStarts({WaitSecond("a")})}, true);
  ASSERT_TRUE(drill);
  const std::string id = drill->Id;
  backend.service.Start();
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }, 60));
  EXPECT_TRUE(Until([&] { return There(nora, "pages") == "Gate, Drill"; }, 60)) << There(nora, "pages");
  EXPECT_TRUE(Until([&] { return There(nora, "shape " + id).ends_with("[a]"); })) << There(nora, "shape " + id);
  EXPECT_TRUE(Until([&] { return There(nora, "running") == "1"; })) << "it was started here";
  // For a deleted page Kept gives the reason of the refusal, so this text shows that the page is
  // gone from the service too.
  EXPECT_TRUE(Until([&] { return Kept("Lamp") == "There is no such page."; }, 60)) << "else it is back the next time";
  EXPECT_TRUE(pages.GetPageByName("Gate") && pages.GetPageByName("Drill") && pages.Pages().size() == 2);
}

// Who may write here, but hasn't the page, changes nothing on it; and no edit does harm, however odd.
TEST_F(Authors, AreProtectedFromEachOther) {
  Write();
  Guest& eve = Meet("eve");
  ASSERT_TRUE(Until([&] { return People() == 2 && eve.client->room(); }));
  MayWrite({"tester", "eve"});
  // With the fixed id of the scripts' view, Eve's calls arrive at our script code as if they came
  // from a regular client.
  auto view = Make<RoomView>(*eve.client);
  view->SetId(FixedViews::Scripts);
  // Sends a bare event that skips the checks of Eve's own editor, so only the receiving side can
  // refuse it.
  auto add = [&](const std::string& guid, std::string below, float x = 0, int32_t seq = 0) {
    eve.client->Raise(EditEvents::EvBlockCreate, Record::Write(BlockCreatePayload{.PageId = "Door",
                                                                                  .BlockId = "control_repeat",
                                                                                  .BlockGuid = guid,
                                                                                  .X = x,
                                                                                  .ChainBelowGuid = below,
                                                                                  .Seq = seq}));
  };
  // This edit gives us the page before any of her messages come. They try to add a block, delete
  // the hat, delete the page and replace it with an empty one, and none may change hat[a b].
  Put("b", "a");
  CatchUp();
  add("planted", "a");
  eve.client->Raise(EditEvents::EvBlockDelete, Record::Write(BlockDeletePayload{.PageId = "Door", .BlockGuid = "hat"}));
  view->Call(CallTo::Others, "RPC_PageCrud", Record::Write(PageCrudPayload{"delete", "Door", ""}));
  UnifiedPageDocument empty;
  empty.PageId = empty.PageName = "Door";
  view->Call(CallTo::Others, "RPC_ApplyPageReload", std::string("Door"), Record::Write(empty));
  CatchUp();
  EXPECT_EQ(Shape(), "hat[a b]");

  // From here on nobody holds the page, so her edits are no longer turned away for that reason and
  // have to be survived on their own.
  PageLockManager::Instance->ReleaseLock("Door");
  CatchUp();
  // Each block goes into the body of the one before; the first has no parent and starts a script
  // of its own. That asks for a nesting 600 deep.
  for (int i = 0; i < 600; ++i) {  // deeper and deeper
    eve.client->Raise(EditEvents::EvBlockCreate,
                      Record::Write(BlockCreatePayload{.PageId = "Door",
                                                       .BlockId = "control_repeat",
                                                       .BlockGuid = "deep " + std::to_string(i),
                                                       .ParentGuid = i ? "deep " + std::to_string(i - 1) : "",
                                                       .SocketName = "body"}));
  }
  // Block a hangs below the hat, so moving the hat below a would close a ring in which no walk
  // along the script would end.
  eve.client->Raise(
      EditEvents::EvBlockMove,
      Record::Write(BlockMovePayload{.PageId = "Door", .BlockGuid = "hat", .ChainBelowGuid = "a"}));  // into itself
  add("far", "", 1e38f);
  for (const char* odd : {"", "null", "[]", R"({"pageId":"Door"})", R"({"pageId":7,"blockGuid":{}})",
                          R"({"pageId":"Door","blockCreates":null,"blockMoves":[null,{}],"seq":-5})"}) {
    // Six texts for ten event codes make 60 messages: empty, null, a list, missing fields, wrong
    // types, and null entries with a negative number.
    for (uint8_t code = 100; code <= 109; ++code) eve.client->Raise(code, std::string(odd));
  }
  CatchUp();
  stage.Run(0.5);
  // Looks for the script instead of comparing the whole page, since blocks such as "far" now stand
  // beside it.
  EXPECT_NE(Shape().find("hat[a b]"), std::string::npos) << Shape();
  ASSERT_TRUE(Workspace::Instance->Find("far"));
  // The position sent was 1e38, still a valid float, but sums and products with it soon overflow.
  // It has to be brought into a usable range on arrival.
  EXPECT_LT(Workspace::Instance->PlaceOf(*Workspace::Instance->Find("far")).x, 1e7f);
}

// The record of somebody who is gone, or that makes no sense, keeps nobody from a page.
TEST_F(Authors, TakeWhatNobodyHas) {
  EnterScripts();
  PageLockManager& locks = *PageLockManager::Instance;
  Guest& jonas = Meet("jonas");
  auto table = [&](const RoomValue& text) {
    // The locks of all pages are kept as one text in a room property, which any client can write.
    // This puts a table there in Jonas's name.
    jonas.client->SetRoomProperties({{PageLockManager::RoomPropertyKey, text}});
    CatchUp();
  };
  // The age is in milliseconds on the room's clock: 0 is a holder seen just now, 30000 one silent
  // for half a minute, and -600000 a heartbeat ten minutes in the future.
  auto record = [&](int32_t age) {
    return R"({"Door":{"userId":"x","userName":"X","heartbeat":)" + std::to_string(jonas.client->Milliseconds() - age) +
           R"(,"actorNumber":)" + std::to_string(jonas.actor()) + "}}";
  };
  ASSERT_TRUE(Until([&] { return People() == 2 && jonas.client->room(); }));
  MayWrite({"tester", "jonas"});
  struct Case {
    RoomValue text;
    bool free;
  };
  for (const Case& one : {Case{record(0), false}, Case{record(30000), true}, Case{record(-600000), true},
                          Case{std::string("{\"Door\":"), true}, Case{int32_t{7}, true}}) {
    table(one.text);
    // Only the fresh record keeps us out. The old one, the one from the future, the cut-off text
    // and the number in place of a text all leave the page free.
    EXPECT_EQ(locks.TryAcquireLock("Door"), one.free);
    CatchUp();
    EXPECT_EQ(locks.IsLockedByMe("Door"), one.free);
    // Gives the page back so that the next case doesn't begin with a lock of ours.
    locks.ReleaseLock("Door");
    CatchUp();
  }
  // Nor can anybody take a page out of another's hand.
  locks.TryAcquireLock("Door");
  CatchUp();
  // First a fresh record in his name, then a table without any locks. Neither may end a hold that
  // we already have.
  table(record(0));
  table(std::string("{}"));
  EXPECT_TRUE(locks.IsLockedByMe("Door"));
}

}  // namespace
