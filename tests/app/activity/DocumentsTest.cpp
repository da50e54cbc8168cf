/*
 * Works the library window and the document store behind it, against a test service that can be
 * made to lose requests, go away or give errors. Most tests write through the window or the store,
 * then compare three things: the cards on show, what the store holds, and what the service has
 * kept. The window follows a change only after a while, so the helpers let time pass before the
 * next look. The last tests do without the window and follow the ids that scripts name, from the
 * text in a block to the service's refusal to delete what is in use.
 */
#include <gmock/gmock.h>

#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/DocsSection.h"
#include "app/blocks/pages/PageManager.h"
#include "app/making/documents/QueltFlowUses.h"
#include "app/making/documents/QueltFlowWriter.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/library/QueltLibraryFiles.h"
#include "app/room/QueltOnePanel.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Scene.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Creator;
using testing::ElementsAre;

namespace {

struct DocumentsTest : SignedIn {
  QueltDocs::Store& library = QueltDocs::Library();
  // Waits until the user's own documents have been read, so each test starts from a loaded list.
  // ASSERT cannot be used in a constructor, hence EXPECT.
  DocumentsTest() {
    QueltLibrary::Open("documents");
    EXPECT_TRUE(Until([&] { return library.MineRead(); }));
    Settle();
  }
  void Settle() { stage->Run(0.6); }
  void Click(const std::string& path) {
    stage->Click(path);
    Settle();
  }
  // Makes a knowledge base that starts with one chapter, which the counts of chapters in the tests
  // include. The stored document is returned, since its id is needed later.
  DocDef Create(const std::string& name, std::vector<std::string> docs = {}) {
    DocDef base;
    base.kind = DocDef::Knowledge;
    base.title.Set("en", name);
    base.chapters = {{.docs = std::move(docs)}};
    return *Wait(library.Create(base)).document;
  }
  // Stores a PDF of one page and returns its id. The sentence on that page is what the search test
  // looks for, so the two have to change together.
  int StorePdf(const std::string& name) {
    static constexpr char Pdf[] =
        "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
        "5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj\n6 0 obj<</Length 44>>stream\n"
        "BT /F 12 Tf 9 9 Td (Leave by the gate.) Tj ET\nendstream endobj\n"
        "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Resources<</Font<</F 5 0 R>>>>/Contents 6 0 R>>endobj\n"
        "trailer<</Root 1 0 R>>\n%%EOF\n";
    auto stored =
        Wait(QueltLibraryFiles::Store({.name = name, .bytes = Pdf, .type = "PDF", .mime = "application/pdf"}));
    EXPECT_TRUE(stored) << stored.why;
    return IntOf(*stored, "id");
  }
  // Gives the titles in the order they are shown. Without a Cards node the list is empty.
  std::vector<std::string> Cards() {
    std::vector<std::string> names;
    Settle();
    if (!stage->Has("Cards")) return names;
    for (Node* place : stage->Find("Cards").children())
      names.push_back(place->Child("Document")->Child("Words")->Below<Label>()->text());
    return names;
  }
};

// A section may have a tool of its own beside the library's, and only one tool is open at a time.
TEST_F(DocumentsTest, TheLibraryStaysOpenOnWhatWasAskedFor) {
  Scenes::Active().Add("Panels").Add<QueltOnePanel>();
  for (const char* section : {"items", "documents", "dialogues"}) {
    QueltLibrary::Open(section);
    Settle();
    EXPECT_TRUE(QueltLibrary::IsOpenOn(section)) << section;
  }
}

TEST_F(DocumentsTest, NothingOfTheLibraryMovesFromUnderThePointer) {
  const DocDef base = Create("Fire drill");
  // Both points are taken before another section opens. Each later aim has to lie within 1 of
  // them, so a click at the old place still hits.
  const Vector2 tab = Stage::Aim(stage->Shown("Section_items"));
  const Vector2 cross = Stage::Aim(stage->Shown("QueltLibrary/Card/Head/Close"));
  for (const char* section : {"items", "characters", "documents"}) {
    QueltLibrary::Open(section);
    Settle();
    EXPECT_LT((Stage::Aim(stage->Shown("Section_items")) - tab).Length(), 1) << section;
  }
  static_cast<DocsSection&>(*QueltLibrary::Find("documents")).Open(base);
  Settle();
  ASSERT_TRUE(stage->Has("Chapters"));
  EXPECT_LT((Stage::Aim(stage->Shown("QueltLibrary/Card/Head/Close")) - cross).Length(), 1) << "beside an editor";
}

}  // namespace

TEST_F(DocumentsTest, AKnowledgeBaseIsKeptWhileOneWrites) {
  // Requests get lost while the edits are made and saved. This is switched off before the final
  // Get, which is sent once and must come through.
  service.losesEvery = 3;
  Click("Head/docs.newKb");
  // The spaces around the name have to be trimmed: with " at noon" typed after it, the card must
  // read "Fire drill at noon" with single spaces.
  stage->Find("QueltNewDoc/Card/Body/Field").Below<TextField>()->SetText("  Fire drill ");
  Click("QueltNewDoc/Card/Footer/docs.new.create");
  ASSERT_TRUE(Until([&] { return stage->Has("Chapters"); }));
  Settle();
  Click("Head/Rename");
  Settle();
  stage->Press(Key::End);
  stage->Type(" at noon");
  stage->Press(Key::Enter);
  Settle();
  Click("docs.kb.addChapter");
  // Nodes count from 0 and names from 1: the base begins with Chapter0, so the chapter just added
  // is Chapter1 and is called "Chapter 2".
  Click("Chapter1/Head/Field/Box");
  stage->Press(Key::End);
  stage->Type(" and more");
  stage->Press(Key::Enter);
  service.Leave();
  Click("docs.kb.addChapter");
  const std::string id = library.Mine()[0].id;
  // The third chapter was added while the service was away, so the store has to hold it and report
  // that it is waiting.
  EXPECT_TRUE(Until([&] { return library.SavingOf(id) == QueltDocs::Store::State::Waiting; }));
  Click("Head/Back");  // the list shows what was written, and it arrives later
  EXPECT_THAT(Cards(), ElementsAre("Fire drill at noon"));
  EXPECT_EQ(library.FindMine(id)->chapters.size(), 3u);
  service.Return();
  ASSERT_TRUE(Until([&] { return library.SavingOf(id) == QueltDocs::Store::State::Done; }));
  service.losesEvery = 0;
  // Asks the service itself, since the store would show the three chapters even if they had never
  // arrived.
  auto kept = Wait(QueltCreatorApi::Get("Library/get/documents/" + id));
  const Json& chapters = kept.data["content"]["chapters"];
  ASSERT_EQ(chapters.size(), 3u);
  EXPECT_EQ(chapters[1]["name"]["en"], "Chapter 2 and more");
}

TEST_F(DocumentsTest, WhatAnotherDeviceWritesIsSeenWhileItIsOpen) {
  DocDef base = Create("Fire drill");
  static_cast<DocsSection&>(*QueltLibrary::Find("documents")).Open(base);
  Settle();
  base.chapters.push_back({.name = LocText("Theirs")});
  // Plays the other device by saving past the store. baseVersion 1 names the version that Create
  // has just made.
  const Json save{{"baseVersion", 1}, {"content", Record::ToTree(base)}};
  ASSERT_TRUE(Wait(QueltCreatorApi::Post("Library/save/documents/" + base.id, save)).ok);
  Wait(library.LoadMine(true));
  Settle();
  EXPECT_TRUE(stage->Has("Chapter1"));
  Click("docs.kb.addChapter");  // on top of theirs
  // One chapter from Create, one of theirs and this one make 3. An editor still working on its old
  // copy would end with 2 and lose theirs.
  EXPECT_TRUE(Until([&] { return library.FindMine(base.id)->chapters.size() == 3; }));
  EXPECT_EQ(library.Mine().size(), 1u);
  // Another user is signed in now, and the editor must not stay open on a document of the one
  // before.
  UserData::Instance->id = "somebody else";
  QueltLibrary::Refresh();
  Settle();
  EXPECT_FALSE(stage->Has("Chapters"));
}

TEST_F(DocumentsTest, FoldersFavouritesAndSearchOrderTheList) {
  for (const char* name : {"Alpha", "Beta", "Gamma"}) Create(name);
  // The newest comes first, so index 1 of Gamma, Beta, Alpha is Beta.
  const std::string beta = library.Mine()[1].id;
  EXPECT_THAT(Cards(), ElementsAre("Gamma", "Beta", "Alpha"));
  service.When("/Library/list/", MoodyService::Broken);
  // Not waited for here: the task keeps trying while the service is broken, and ends once it is
  // well. Meanwhile the old cards stay, with a notice beside them.
  Task<> again = library.LoadMine(true);
  EXPECT_TRUE(Until([&] { return stage->Has("Missing"); }));
  EXPECT_THAT(Cards(), ElementsAre("Gamma", "Beta", "Alpha"));
  service.When("/Library/list/", MoodyService::Well);
  EXPECT_TRUE(Until([&] { return again.Done(); }));
  Settle();
  EXPECT_FALSE(stage->Has("Missing"));
  QueltOrganizer::SetFavourite("documents", beta, true);
  EXPECT_THAT(Cards(), ElementsAre("Beta", "Gamma", "Alpha"));
  // A document in a folder leaves the top list, even if it is a favourite.
  QueltOrganizer::Move("documents", beta, "Safety");
  EXPECT_THAT(Cards(), ElementsAre("Gamma", "Alpha"));
  Click("Folder_Safety");
  EXPECT_THAT(Cards(), ElementsAre("Beta"));
  // A search looks beyond the open folder: all three names contain an a, though only Beta lies in
  // Safety.
  stage->Find("Bar/Field").Below<TextField>()->SetText("a");
  EXPECT_THAT(Cards(), ElementsAre("Beta", "Gamma", "Alpha"));
  stage->Find("Bar/Field").Below<TextField>()->SetText("safe");  // in names of folders too
  EXPECT_THAT(Cards(), ElementsAre("Beta"));
  QueltLibrary::Close();  // and all is there for whoever comes back
  QueltLibrary::Open();
  Settle();
  EXPECT_EQ(stage->Find("Bar/Field").Below<TextField>()->text(), "");
  Click("Crumb/Back");
  Click("Bar/Select");
  Click("Picked/list.pick.all");
  // Picking all at the top takes Gamma and Alpha but not Beta in its folder. Deleting Gamma fails,
  // so Gamma and Beta remain, and the picking has to end all the same.
  service.When("/Library/delete/documents/" + library.Mine()[0].id, MoodyService::Broken);
  Click("Picked/common.delete");
  Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  EXPECT_TRUE(Until([&] { return library.Mine().size() == 2 && !stage->Find("Picked").active(); }));
  EXPECT_THAT(Cards(), ElementsAre("Gamma"));
}

TEST_F(DocumentsTest, KnowledgeIsFoundInThePagesOfItsDocuments) {
  const int pdf = StorePdf("Escape routes.pdf");
  const std::string reference = DocRef::OfPdf(pdf);
  const DocDef base = Create("Safety", {reference});
  DocDef titles = Create("Titles", {reference});
  // This base holds the same PDF but is searched by title only. It must stay silent on gate, which
  // stands on the page, and answer to escape, which is in the file's name.
  titles.search = "titles";
  Wait(library.Save(titles));
  // Whoever searched while the line was down finds it later.
  ASSERT_TRUE(Wait(DocPages::Load(reference, QueltLoc::Language())));
  service.Leave();
  EXPECT_TRUE(Wait(QueltDocs::Search("gate", {{base.id}})).empty());
  service.Return();
  // Spaces around the word and capitals make no difference, and a knowledge base that does not
  // exist is passed over without spoiling the other results.
  auto hits = Wait(QueltDocs::Search(" GATE ", {{base.id, titles.id, "doc_gone"}}));
  ASSERT_EQ(hits.size(), 1u);
  EXPECT_EQ(hits[0].kb, base.id);
  EXPECT_EQ(hits[0].snippet, "Leave by the gate.");
  EXPECT_EQ(Wait(QueltDocs::Search("escape", {{titles.id}}, {reference})).size(), 1u);
  // The page contains a g, but a single letter is too short to search for.
  EXPECT_TRUE(Wait(QueltDocs::Search("g", {{base.id}})).empty());
  QueltDocs::Open(reference, 1);
  EXPECT_TRUE(Until([&] { return stage->Has("QueltDocReader") && stage->Find("QueltDocReader").Find("Picture"); }));
  QueltDocs::CloseReader();
  EXPECT_FALSE(DocReader::IsOpen());
  QueltDocs::Give(reference);
  // Giving the same document again must not list it twice.
  QueltDocs::Give(reference);
  EXPECT_THAT(QueltDocs::Given(), ElementsAre(reference));
}

TEST(FlowUses, KeepWhatAScriptNamesFromBeingDeleted) {
  OwnSpace space{TP()};
  auto ask = [&](Task<QueltCreatorApi::Reply> asking) {
    EXPECT_TRUE(space.Until([&] { return asking.Done(); }));
    return asking.Result();
  };
  ASSERT_TRUE(space.Enter());
  const std::string quiz =
      TextOf(ask(QueltCreatorApi::Post("Library/create/quizzes", {{"content", Json::object()}})).data, "id");
  const size_t pages = PageManager::Instance->Pages().size();
  // The script names the quiz with a version, as its id followed by @1. The use has to be found
  // under the id alone, which is what the two requests below ask for.
  EXPECT_TRUE(QueltFlowWriter::AddPage(
      "A quiz", {QueltFlowWriter::WhenPageStarts({QueltFlowWriter::StartQuiz(quiz + "@1")})}, false, false));
  ASSERT_EQ(PageManager::Instance->Pages().size(), pages + 1);
  EXPECT_FALSE(PageManager::Instance->Pages().back()->AutoStart);
  Json usage;
  // The service learns of the new page only after a while, so the question is repeated until it
  // knows of a use.
  EXPECT_TRUE(space.Until([&] {
    usage = ask(QueltCreatorApi::Get("Library/usage/quizzes/" + quiz)).data;
    return !usage.empty();
  }));
  EXPECT_EQ(usage[0]["title"], "Morning");
  EXPECT_EQ(ask(QueltCreatorApi::Post("Library/delete/quizzes/" + quiz, Json::object())).reason, "in_use");
}

TEST(FlowUses, AreWholeIdsOfDocuments) {
  // The whole text has to be an id. A known beginning needs enough characters after it, so
  // doc_ABCD passes and q_abc does not, and @ must be followed by a number. The version is dropped
  // for documents, doc_ABCD@12 giving documents:doc_ABCD, but kept for animations. Everything else
  // gives an empty use.
  for (auto [text, use] : {std::pair("q_7g3kx", "quizzes:q_7g3kx"),
                           {"doc_ABCD@12", "documents:doc_ABCD"},
                           {"item_12345", "items:item_12345"},
                           {"anim:lib:lib_7g3kx@2", "animations:lib_7g3kx@2"},
                           {"anim:wave", ""},
                           {"q_abc", ""},
                           {"x_abcdef", ""},
                           {"say q_abcdef", ""},
                           {"q_abcdef@", ""},
                           {"q_abcdef@two", ""},
                           {"", ""}})
    EXPECT_EQ(QueltFlowUses::UseIn(text), use) << text;
}
