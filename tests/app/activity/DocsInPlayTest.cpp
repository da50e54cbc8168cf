// Documents while people play: what they find in their kit, and what scripts, clues and tasks do with reading.
#include <gmock/gmock.h>

#include "app/activity/conditions/TaskConditions.h"
#include "app/activity/documents/DocPages.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/documents/RevealRules.h"
#include "app/activity/documents/studio/QueltDocsPanel.h"
#include "app/activity/kit/KitWindow.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/network/hub/QueltSessions.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ElementsTest.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Filled by Open: open and hidden are references to sheets, as scripts and rules name them, while
// base is the plain id of the knowledge base.
struct DocsInPlay : ElementsTest {
  std::string open, hidden, base;

  // Lets the stage run until the task is done, so that answers which come later can be used in
  // line.
  template <class T>
  T Wait(Task<T> task) {
    EXPECT_TRUE(Until([&] { return task.Done(); }));
    return task.Result();
  }
  // Stores a sheet and returns its reference. The words and the clue sit in the first of eight
  // blocks; the other seven stay empty.
  std::string Sheet(const char* title, const char* words, std::optional<std::string> clue = {}) {
    DocDef sheet;
    sheet.title = LocText(title);
    SheetBlock block;
    block.id = "b1";
    block.text = LocText(words);
    block.clue = std::move(clue);
    sheet.blocks.assign(8, {});  // enough to search in
    sheet.blocks[0] = block;
    return DocRef::OfSheet(Wait(QueltDocs::Library().Create(sheet)).document->id);
  }
  // Two sheets in a knowledge base of the scene; the second can be read once the lamp's clue is found.
  void Open() {
    // The order matters: the knowledge base lists the references of both sheets, and the level's
    // properties in turn name the base and the hidden sheet.
    Enter();
    open = Sheet("House rules", "Never feed the keeper.", "The keeper is hungry");
    hidden = Sheet("Secret plan", "The key lies under the lamp.");
    DocDef gathered;
    gathered.kind = DocDef::Knowledge;
    gathered.title = LocText("Library");
    gathered.chapters = {{.name = LocText("Papers"), .docs = {open, hidden}}};
    base = Wait(QueltDocs::Library().Create(gathered)).document->id;
    TP level = Level();
    // Only the hidden sheet has an entry under reveal, so the other can be read from the start.
    // The clue id in that entry must match the one the lamp carries below.
    level.Textes[0].properties =
        R"({"players":{"roles":[{"id":"nobody"}],"teams":[],"kit":{"tools":["notebook"]}},"docs":{"kbs":[")" + base +
        R"("],"reveal":{")" + hidden + R"(":"clue:lamp"}},"objectives":{"tasks":[]}})";
    level.Lumieres[0].properties = R"({"info":{"title":{"en":"Lamp"},"clue":{"id":"lamp","title":{"en":"The lamp"}}}})";
    Furnish(level);
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && KitSettings::Now(); }));
  }
  // A part of a label is enough for a match, so the words asked for should not turn up in other
  // labels of the list.
  bool Shows(const char* words) {
    for (const Label* label : stage.Find("Docs").AllBelow<Label>(false)) {
      if (label->text().find(words) != std::string::npos) return true;
    }
    return false;
  }
  // Eight ticks of half a second make four seconds on page 1, enough to finish the short sheets
  // made here. seen starts empty on each call, so time from an earlier call does not count.
  void Read(const std::string& reference) {
    const DocPages::View view = Wait(DocPages::Load(reference, "en"));
    ASSERT_TRUE(view);
    std::map<std::string, float> seen;
    for (int i = 0; i < 8; ++i) QueltDocs::Tick(*view, 1, 0.5f, seen);
  }
};

}  // namespace

TEST_F(DocsInPlay, ADocumentAppearsInTheKitOnceItsClueIsFound) {
  Open();
  stage.Run(2);  // what can be read on arriving is no news
  KitWindow::Open(KitWindow::Documents);
  ASSERT_TRUE(Until([&] { return Shows("House rules"); }, 10));
  EXPECT_FALSE(Shows("Secret plan"));
  EXPECT_FALSE(Shows("NEW"));
  // Finding the clue meets the rule clue:lamp while the window is open, so the list has to renew
  // itself without being opened again.
  QueltKit::AddClue("lamp", {Net::Me()});
  ASSERT_TRUE(Until([&] { return Shows("Secret plan"); }, 10));
  EXPECT_TRUE(Shows("NEW"));
  stage.Click("Doc");
  EXPECT_TRUE(Until([&] { return DocReader::Showing() == open; }, 5));

  // The first of two sections is read, and the reader closed.
  DocView half{.reference = open, .title = "House rules"};
  half.sections = {{.id = "s1", .words = 20, .page = 1}, {.id = "s2", .words = 600, .page = 2}};
  std::map<std::string, float> seen;
  // Six ticks of half a second read s1 but never touch s2. The share counts sections and not
  // words: one of two gives 50, although s1 has only 20 of the 620 words.
  for (int i = 0; i < 6; ++i) QueltDocs::Tick(half, 1, 0.5f, seen);
  DocReader::Close();
  EXPECT_TRUE(Until([&] { return Shows(QueltLoc::Get("docs.reader.read", {50}).c_str()); }, 5));
}

TEST_F(DocsInPlay, SearchesFindOnlyWhatMayBeRead) {
  Open();
  KitWindow::Open(KitWindow::Documents);
  stage.Run(0.5);
  stage.TypeInto("Search", "the ke");  // in both of them
  stage.Press(Key::Enter);
  ASSERT_TRUE(Until([&] { return Shows("House rules"); }, 10));
  EXPECT_FALSE(Shows("Secret plan"));
  // The lamp's clue is still not found, so being given the document overrides its reveal rule. The
  // search is not sent again either: the results have to follow by themselves.
  QueltDocs::Give(hidden, {Net::Me()});
  EXPECT_TRUE(Until([&] { return Shows("Secret plan"); }, 10)) << "what one was given can be read at once";
  Json state;
  (*QueltSessions::DescribePlayer)(Net::Me(), state);
  EXPECT_EQ(state["docsGiven"], Json::array({hidden})) << "the session's record says so";
}

TEST_F(DocsInPlay, WhoGetsADocumentReadsItsName) {
  Open();
  // With the store emptied, the title has to be fetched before the message can name the document,
  // which is why the message is waited for.
  QueltDocs::Library().Reset();  // nothing has shown it here yet
  QueltDocs::Give(hidden, {Net::Me()});
  const std::string said = QueltLoc::Get("docs.given.toast", {"Secret plan"});
  EXPECT_TRUE(Until(
      [&] {
        return stage.Has("QueltToasts") && std::ranges::any_of(stage.Find("QueltToasts").AllBelow<Label>(false),
                                                               [&](const Label* one) { return one->text() == said; });
      },
      10));
}

TEST(RevealRule, IsMetUnlessItWaitsForSomethingThatIsKnown) {
  Stage stage{StartQuelt};
  // A rule holds a document back only if it can be understood. task:17/one has both its parts and
  // waits; task:/one lacks the first, task:17 the second, and moon is of no known kind, so these
  // count as met instead of locking the document for good.
  const std::pair<const char*, bool> rules[]{{"", true},          {"clue:lamp", false}, {"task:17/one", false},
                                             {"task:/one", true}, {"task:17", true},    {"moon", true}};
  for (const auto& [rule, met] : rules) EXPECT_EQ(RevealRules::Met(rule), met) << rule;
}

TEST_F(DocsInPlay, TheMakerChoosesWhatCanBeReadAndFromWhenOn) {
  Open();
  QueltDocsPanel::Choose(base, false);
  CatchUp();
  EXPECT_TRUE(QueltDocs::SceneKnowledge().empty());
  QueltDocsPanel::Choose(base, true);
  // The two rules change places: the sheet that was free now waits for the clue, and an empty rule
  // frees the one that waited.
  RevealRules::Set(open, "clue:lamp");
  RevealRules::Set(hidden, "");
  CatchUp();
  EXPECT_EQ(QueltDocs::SceneKnowledge(), std::vector{base});
  EXPECT_FALSE(RevealRules::Allows(open));
  EXPECT_TRUE(RevealRules::Allows(hidden));
}

TEST_F(DocsInPlay, ScriptsTasksAndCluesFollowWhatIsRead) {
  Open();
  TestPage page;
  // Each script adds 1 to a counter of its own, so one that runs twice shows up as 2 in the checks
  // below.
  const Variable &opened = page.Add("opened", VariableType::Int), &read = page.Add("read", VariableType::Int),
                 &section = page.Add("section", VariableType::Int);
  const auto count = [](const char* variable) {
    return Block("variables_change_variable", {{"variable", variable}, {"amount", 1}});
  };
  page.Run({Script("trigger_doc_opened", {{"document", open}}, {count("opened")}),
            Script("trigger_doc_read", {{"section", "all"}, {"document", open}}, {count("read")}),
            Script("trigger_doc_read", {{"section", "s1"}, {"document", open}}, {count("section")}),
            AtStart({Block("docs_open", {{"document", open}, {"page", 1}, {"audience", "role:nobody"}})})});
  stage.Run(0.5);
  EXPECT_FALSE(DocReader::IsOpen()) << "nobody has that role";
  TestPage another;
  // A page below the first must not keep the document from opening; this time the audience
  // includes the player.
  another.Run({AtStart({Block("docs_open", {{"document", open}, {"page", -3}, {"audience", "All users connected"}})})});
  ASSERT_TRUE(Until([&] { return opened.Int() == 1; }, 10));
  TaskCondition task;
  task.kind = "read";
  task.target = open;
  // Asks anew on each call, so the same task can be checked before reading, after it, and once
  // extra has changed.
  const auto met = [&] { return TaskConditions::Get("read").Met(task, {*QueltObjectives::Present().front(), {}, {}}); };
  EXPECT_FALSE(met());
  // The sheet has a single section, so reading it sets off both the script for s1 and the one for
  // all.
  Read(open);
  CatchUp();
  EXPECT_EQ(read.Int(), 1);
  EXPECT_EQ(section.Int(), 1);
  EXPECT_TRUE(met());
  // extra narrows the task to one section. This sheet has no s7, so the task is not met even
  // though the whole document was read.
  task.extra = "s7";
  EXPECT_FALSE(met());
  ASSERT_EQ(QueltKit::Count(), 1) << "its words are a clue";
  EXPECT_EQ(QueltKit::Book().clues[0].text, "The keeper is hungry");
}
