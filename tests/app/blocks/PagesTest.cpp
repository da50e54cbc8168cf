/*
 * Tests pages of blocks from their JSON text to their run in a scene. One stored page serves most
 * of them: it is read and written back, edited in the project repository by the guids of its
 * blocks, and broken at random before it runs. Further tests count the loops that never wait, save
 * to a backend that refuses outdated versions, and let two pages of one scene send each other
 * messages. The repository is a single shared instance, so the fixture sets its scene and page
 * again before each test.
 */
#include <gtest/gtest.h>

#include "app/backend/client/QueltCreatorApi.h"
#include "app/blocks/pages/ForeverWaitValidator.h"
#include "app/blocks/pages/PageManager.h"
#include "base/Random.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/RoomsTest.h"

namespace {

// One root "a" holds the loop "b", whose count is itself a block, "c", and whose own branch is
// empty. The tests below rely on these guids, on version 3 and on the nesting.
constexpr const char* Stored = R"({"sceneId":"7","pageId":"p","pageName":"Door","groupName":null,"autoStart":true,
"user":"mila","updatedAt":"2025-03-05T14:07:09.1234567Z","version":3,"seq":9,
"variables":[{"key":"count","type":"int","default":"2"}],"messages":[{"name":"go","isShared":true}],
"roots":[{"guid":"a","x":1.5,"y":-2.5,"type":"events_when_page_starts","arguments":{},"comment":"","locked":false,
"body":[{"branch":[{"guid":"b","type":"control_repeat","arguments":{"count":{"guid":"c","type":"operators_sum",
"arguments":{"left":3,"right":2.5},"comment":"","locked":false,"body":[]}},"comment":"often","locked":true,
"body":[{"branch":[]}]}]}]}]})";

TEST(PageDocuments, ComeBackAsTheyWere) {
  // Reading and writing once takes out the line breaks of the literal, so that the page can be
  // compared character by character.
  std::string compact = WriteJson(*ReadJson(Stored));
  auto page = UnifiedPageDocument::Read(compact);
  ASSERT_TRUE(page) << page.why;
  EXPECT_EQ(Record::Write(*page), compact);
  // Whatever isn't an object of values is none; without any, that is written.
  for (auto [written, read] :
       {std::pair{R"("arguments":[],)", R"("arguments":{},)"}, {R"("arguments":null,)", R"("arguments":{},)"}}) {
    std::string text = R"({"roots":[{"guid":"a","type":"t",)" + std::string(written) + R"("comment":""}]})";
    EXPECT_NE(Record::Write(*UnifiedPageDocument::Read(text)).find(read), std::string::npos) << written;
  }
}

TEST(PageDocuments, KeepWhatIsGoodOfThem) {
  // Entries that aren't blocks are dropped, while a block with an unusable guid or a number
  // written as "2,5" stays. In the branch the 3 goes, so "inner" moves up to be the first
  // statement.
  auto page = UnifiedPageDocument::Read(
      R"({"pageId":"p","roots":[7,null,{"guid":{},"type":"good","x":"2,5","body":[{"branch":[3,{"type":"inner"}]}]}]})");
  ASSERT_TRUE(page) << page.why;
  ASSERT_EQ(page->Roots.size(), 1u);
  EXPECT_EQ(page->Roots[0].Type, "good");
  ASSERT_EQ(page->Roots[0].Body.size(), 1u);
  EXPECT_EQ(page->Roots[0].Body[0].Statements[0].Type, "inner");
}

struct Program : testing::Test {
  // Declared before the repository, so the stage is started before the instance is first asked
  // for.
  Stage stage{StartQuelt};
  ProjectRepository& pages = ProjectRepository::Instance();
  Program() {
    // The scene comes first, since changing it empties the repository of its pages.
    pages.SetSceneId("7");
    pages.UpsertPage(*UnifiedPageDocument::Read(Stored));
  }
  // Fetch the page anew after an edit: a document taken earlier doesn't show it.
  const UnifiedPageDocument& Page() { return *pages.TryGetPage("p"); }
  // The page in short.
  std::string Shape() {
    // Inputs stand in round brackets and branches in square ones, with a space after each root:
    // the stored page gives "a[b(count:c)[]] ".
    std::string shape;
    for (const UnifiedBlock& root : Page().Roots) shape += InShort(root) + " ";
    return shape;
  }
};

TEST_F(Program, FollowsEdits) {
  EXPECT_EQ(Shape(), "a[b(count:c)[]] ");
  // Taken before any edit, to be compared at the end.
  auto held = pages.TryGetPage("p");
  // A block goes either below another one in a chain or, with parent and socket, into an input.
  // The result tells whether the page took the edit.
  auto create = [&](const char* guid, std::optional<std::string> below, std::optional<std::string> parent = {},
                    std::optional<std::string> socket = {}) {
    return pages.ApplyBlockCreate({.PageId = "p",
                                   .BlockId = "control_if",
                                   .BlockGuid = guid,
                                   .ParentGuid = parent,
                                   .SocketName = socket,
                                   .ChainBelowGuid = below});
  };
  // The socket is always given, but counts only together with a parent: moving "d" below "a" puts
  // it into the chain.
  auto move = [&](const char* guid, std::optional<std::string> below, std::optional<std::string> parent = {}) {
    return pages.ApplyBlockMove(
        {.PageId = "p", .BlockGuid = guid, .ParentGuid = parent, .SocketName = "Condition", .ChainBelowGuid = below});
  };
  EXPECT_TRUE(create("d", "b"));
  EXPECT_TRUE(create("e", "a"));  // directly below the head
  EXPECT_FALSE(create("c", "a")) << "there is one of that name, within an input";
  EXPECT_FALSE(create("f", "nobody"));
  EXPECT_TRUE(create("g", {}, "d", "Condition"));
  EXPECT_EQ(Shape(), "a[e b(count:c)[] d(condition:g)] ");
  // From e, b, d the chain becomes d, e, b, and "d" takes its input "g" along. That is also why
  // "d" can't go below "g", which lies within it.
  EXPECT_TRUE(move("d", "a"));
  EXPECT_FALSE(move("d", "g")) << "into itself";
  EXPECT_FALSE(move("d", "nobody"));
  EXPECT_TRUE(move("c", {}, "e"));
  EXPECT_EQ(Shape(), "a[d(condition:g) e(condition:c) b[]] ");
  // The typed value takes the place of block "c" in that input, so "e" has no brackets in the last
  // shape.
  EXPECT_TRUE(pages.ApplyParamChange("p", "e", "Condition", "1"));
  // As older pages have it: the number counted more than what is typed now.
  UnifiedPageDocument older;
  older.PageId = "older";
  older.Roots = {Block("variables_set_variable", {{"value_numeric", 7}, {"value", ""}})};
  pages.UpsertPage(older);
  EXPECT_TRUE(pages.ApplyParamChange("older", older.Roots[0].Guid, "Value", "8"));
  EXPECT_FALSE(pages.TryGetPage("older")->Roots[0].Find("value_numeric"));
  EXPECT_TRUE(pages.ApplyBlockDelete("p", "d"));
  EXPECT_EQ(Shape(), "a[e b[]] ");
  EXPECT_EQ(held->Roots[0].Body[0].Statements.size(), 1u) << "who runs the page keeps what he has";
}

TEST_F(Program, NumbersItsVersionsAndEdits) {
  std::vector<int64_t> told;
  pages.OnVersionChanged.Listen([&](const std::string&, int64_t version) { told.push_back(version); });
  // The page starts at version 3. Of these only the first 5 is higher than what it has, so
  // listeners are told once.
  for (int64_t version : {0, 5, 3, 5}) pages.SetVersion("p", version);
  EXPECT_EQ(told, std::vector<int64_t>{5});
  EXPECT_EQ(Page().Version, 5);
  PageSeqTracker& edits = PageSeqTracker::Instance();
  // Numbers have to rise, but 0 passes as an edit without a number and leaves the highest at 7. So
  // 5 is refused afterwards and the next one to send is 8.
  EXPECT_TRUE(edits.TryAccept("p", 3) && edits.TryAccept("p", 7) && edits.TryAccept("p", 0));
  EXPECT_FALSE(edits.TryAccept("p", 5));
  EXPECT_EQ(edits.NextOutbound("p"), 8);
  pages.SetSceneId("8");
  EXPECT_TRUE(pages.PageIds().empty());
}

TEST_F(Program, FindsLoopsThatNeverWait) {
  auto forever = [](Blocks body) { return Block("control_forever", {}, {std::move(body)}); };
  auto wait = Block("control_wait_seconds"), add = Block("variables_change_variable");
  struct Case {
    UnifiedBlock loop;
    size_t found;
  };
  // A wait counts at any depth, even in a branch that may not run, and one in an inner loop also
  // clears the outer. Without any, both loops are reported. Walking counts as a wait only if its
  // argument says so.
  for (const Case& one : {Case{forever({wait}), 0},
                          {forever({add}), 1},
                          {forever({Block("control_if", {}, {{wait}})}), 0},
                          {forever({forever({wait})}), 0},
                          {forever({Block("characters_go_to", {{"wait", "Wait"}})}), 0},
                          {forever({Block("characters_go_to", {{"wait", "Skip"}})}), 1},
                          {forever({forever({add})}), 2}}) {
    UnifiedPageDocument page;
    // The block before the loop stands outside it and must not change the count.
    page.Roots = {AtStart({add, one.loop})};
    EXPECT_EQ(ForeverWaitValidator::Validate(page).size(), one.found);
  }
}

// Cut, garbled and mixed up: a broken page never harms the program, and a good one beside it runs.
TEST_F(Program, SurvivesBrokenPages) {
  std::string whole = WriteJson(*ReadJson(Stored));
  const char* words[] = {"null",
                         "[]",
                         "{}",
                         "\"\"",
                         "-1",
                         "1e99",
                         "\"control_forever\"",
                         "\"control_if_else\"",
                         "\"variables_set_variable\"",
                         "\"operators_divide\"",
                         "\"trigger_selection_on_mouse\"",
                         "{\"type\":\"operators_and\"}"};
  Random chance(1);
  // This switch isn't tied to the test, so it has to be turned on again after the rounds.
  Log::SetOn(false);
  int read = 0;
  for (int i = 0; i < 3000; ++i) {
    std::string text = whole;
    for (int change = chance.Whole(1, 5); change > 0; --change) {
      auto at = static_cast<size_t>(chance.Below(static_cast<int>(text.size())));
      // Any colon will do, also one within a text. In "version":3 the 3 is replaced, which leaves
      // good JSON; in the time 14:07:09 the closing quote goes too, which garbles the rest. Behind
      // the last colon nothing is found and the text stays as it is.
      size_t colon = text.find(':', at), end = text.find_first_of(",}]", colon);
      if (chance.Below(8) == 0)
        text.resize(at);
      else if (colon != std::string::npos && end != std::string::npos)
        text.replace(colon + 1, end - colon - 1, words[chance.Below(static_cast<int>(std::size(words)))]);
      // A cut at position 0 leaves nothing to pick the next position from, so it starts over from
      // the whole text.
      if (text.empty()) text = whole;
    }
    auto page = UnifiedPageDocument::Read(text);
    // Refusing a text is a good outcome too. Only what can be read is run.
    if (!page) continue;
    ++read;
    TestPage test;
    // The variables must be there before the blocks that use them run.
    test.context->PageVariables->Add(page->Variables);
    test.Run(page->Roots);
    stage.Frame();
  }
  Log::SetOn(true);
  // If nearly all texts were refused, the rounds would say little about running broken pages.
  EXPECT_GT(read, 500);
}

struct PagesInTheBackend : RoomsTest {
  std::string scene;
  PagesInTheBackend() {
    // Gives the id of the new record, or the reason if the request failed. It returns a value, so
    // it can't use ASSERT, which leaves a function without one.
    auto id = [&](std::string route, Json record) {
      auto made = QueltCreatorApi::Post<Json>(std::move(route), record);
      EXPECT_TRUE(Until([&] { return made.Done(); }));
      return made.Result() ? TextOf(*made.Result(), "id") : made.Result().why;
    };
    // The scene is made within the space, so the id of the space is needed first.
    std::string space = id("/tps/add", {{"Type", "VR"}, {"Titre", "Space"}, {"Categorie", "1"}, {"See", 1}});
    scene = id("/scenes/add", {{"idTp", space}, {"Titre", "Scene"}, {"Environnement", "1"}});
  }
  // Waits for the request to end, then hands out its result, which holds either the value or the
  // reason it failed.
  template <class T>
  T Answer(Task<T> task) {
    EXPECT_TRUE(Until([&] { return task.Done(); }));
    return task.Result();
  }
};

TEST_F(PagesInTheBackend, AreKeptAndNeverOverwrittenBlindly) {
  Own<ApiPageStore> kept = Make<ApiPageStore>();
  ApiPageStore& store = *kept;
  UnifiedPageDocument page = *UnifiedPageDocument::Read(Stored);
  page.SceneId = scene;
  // Space, & and ? have a meaning in web addresses, and the id must still find the same page when
  // loading and deleting.
  page.PageId = "a page & more?";
  page.Version = 0;
  auto first = Answer(store.Save(scene, page));
  ASSERT_TRUE(first) << first.why;
  EXPECT_GT(first->Version, 0);
  first->PageName = "Second";
  auto second = Answer(store.Save(scene, *first));
  ASSERT_TRUE(second) << second.why;
  // "first" still carries the version from before the second save, so the backend has moved on and
  // refuses it. The reason names the current version, which can be read out of it.
  auto stale = Answer(store.Save(scene, *first));
  ASSERT_FALSE(stale);
  EXPECT_TRUE(ApiPageStore::IsVersionConflict(stale.why)) << stale.why;
  EXPECT_EQ(ApiPageStore::ExtractCurrentVersion(stale.why), second->Version) << stale.why;

  auto loaded = Answer(store.Load(scene, page.PageId));
  ASSERT_TRUE(loaded) << loaded.why;
  EXPECT_EQ(loaded->PageName, "Second");
  EXPECT_EQ(loaded->Version, second->Version);
  auto list = Answer(store.List(scene));
  ASSERT_TRUE(list) << list.why;
  ASSERT_EQ(list->size(), 1u);
  EXPECT_EQ((*list)[0].Document->Roots.size(), 1u);
  EXPECT_TRUE(Answer(store.Delete(scene, page.PageId)));
  EXPECT_FALSE(Answer(store.Load(scene, page.PageId)));
}

// Whichever page begins first, the other one hears what it sends at its start:
// in the room, and as all are run again.
TEST(PagesOfAScene, HearWhatTheOthersSendAsTheyBegin) {
  OwnSpace space(ElementsTest::Level());
  // Each page sends one message at its start and counts the one the other sends. Both are saved
  // before the space is entered, so they open together.
  const auto page = [&](const char* name, const char* sends, const char* hears) {
    UnifiedPageDocument made;
    made.PageId = made.PageName = name;
    made.SceneId = space.scene["Id"].get<std::string>();
    made.Variables = {{"heard", "int", "0"}};
    made.Messages = {{"to A", true}, {"to B", true}};
    made.Roots = {AtStart({Block("events_broadcast_message", {{"msg", sends}})}),
                  Script("events_receive_message", {{"msg", hears}}, {CountUp("heard")})};
    const auto saving = IPageStore::Current().Save(made.SceneId, made);
    return space.Until([&] { return saving.Done(); }) && saving.Result();
  };
  ASSERT_TRUE(page("A", "to B", "to A") && page("B", "to A", "to B"));
  ASSERT_TRUE(space.Enter());
  // Tells -1 while the page or its variable isn't there yet, unlike 0 for a page that has heard
  // nothing.
  const auto heard = [](const char* name) {
    const PageData* page = PageManager::Instance->GetPage(name);
    const Variable* variable = page ? page->VariablesManager->GetVariableByKey("heard") : nullptr;
    return variable ? variable->Int() : -1;
  };
  for (const char* when : {"as the space opens", "as all are run"}) {
    SCOPED_TRACE(when);
    EXPECT_TRUE(space.Until([&] { return heard("A") == 1 && heard("B") == 1; }, 5)) << heard("A") << heard("B");
    PageManager::Instance->StopAll();
    // Stopping sets the count back to 0. Waiting for that makes sure that a 1 in the next round
    // comes from a new message.
    ASSERT_TRUE(space.Until([&] { return !PageManager::Instance->GetPage("A")->IsExecuting && heard("A") == 0; }, 5));
    PageManager::Instance->ExecuteAll();
  }
}

}  // namespace
