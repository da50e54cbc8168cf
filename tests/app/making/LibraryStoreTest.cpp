/*
 * Drives a document store against a backend that can lose, withhold, refuse or break its answers,
 * and checks that text is neither lost, nor doubled, nor handed to somebody else. The fixture
 * holds one store and two ways round it: writing to the backend directly, and reading back what it
 * has. A typical test creates a document, sets a mood on the service, saves or loads through the
 * store, and then compares the store's view with the backend's. A mood set without a count stays
 * in force, so a test that needs answers again has to set it back.
 */
#include <gmock/gmock.h>

#include "app/making/documents/OpenDocument.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/network/UnsavedWork.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/data/Files.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Creator;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

struct Note final : ILibraryDoc {
  LocText title;
  std::string text;
  std::vector<std::string> uses;
  FIELDS(id, version, title, text, uses)
};
LibraryHeader HeaderOf(const Note& note) { return {.title = note.title, .uses = note.uses}; }
// The store gets this as its way to name a copy: a second "Drills" has to turn up as "Copy of
// Drills".
void NameAsCopy(Note& note) { note.title.Set("Copy of " + note.title.Get()); }

// Lena's documents, beside a service that misbehaves on request.
struct LibraryStoreTest : SignedIn {
  using Store = QueltLibraryStore<Note>;
  // The same "documents" stands in the request paths below, so the direct calls reach what this
  // store keeps.
  Own<Store> store = Make<Store>("documents", &HeaderOf, &NameAsCopy);

  // Returns the document as the store hands it back, with the id and version that later saves
  // build on. If nothing was made, the failure is recorded and the bare note returned, so that no
  // empty result is dereferenced.
  Note Create(const std::string& title) {
    Note note;
    note.title.Set(title);
    auto made = Wait(store->Create(note));
    EXPECT_TRUE(made.document);
    return made.document ? *made.document : note;
  }
  // Goes round the store, which therefore doesn't learn of the change. The note is taken by value:
  // the caller keeps the old text and version, and is out of date from here on.
  void SaveElsewhere(Note note, const std::string& text) {  // as another device does
    note.text = text;
    auto reply = Wait(QueltCreatorApi::Post("Library/save/documents/" + note.id,
                                            {{"baseVersion", note.version}, {"content", Record::ToTree(note)}}));
    EXPECT_TRUE(reply.ok) << reply.reason;
  }
  // What the backend has, by title.
  std::map<std::string, std::string> Kept() {
    // Reading back must not lose answers itself. This stays switched off afterwards, so a test
    // that goes on needs to set it again.
    service.losesEvery = 0;
    std::map<std::string, std::string> kept;
    auto list = Wait(QueltCreatorApi::Get("Library/list/documents"));
    for (const Json& item : PartOf(list.data, "items")) {
      auto reply = Wait(QueltCreatorApi::Get("Library/get/documents/" + TextOf(item, "id")));
      Note note = *Record::Read<Note>(PartOf(reply.data, "content"));
      // Titles are the keys, so a copy under the same title would vanish in the map. This check
      // reports it instead.
      EXPECT_FALSE(kept.contains(note.title.Get())) << note.title.Get();
      kept[note.title.Get()] = note.text;
    }
    return kept;
  }
};

}  // namespace

TEST_F(LibraryStoreTest, LostAnswersCostNoTextAndMakeNoCopies) {
  service.losesEvery = 3;
  Note note = Create("Drills");
  std::string text;
  for (int i = 0; i < 12; ++i) {
    text += "Sentence " + std::to_string(i) + ". ";
    note.text = text;
    auto saving = store->Save(note);
    // Rounds 0, 3, 6 and 9 don't wait. The next save then starts while this one may still be open,
    // and from a note that has the version from before it.
    if (i % 3 == 0) continue;  // they write on before there is an answer
    auto saved = Wait(saving);
    ASSERT_TRUE(saved.document) << saved.reply.reason;
    EXPECT_FALSE(saved.beside);
    note = *saved.document;
  }
  // A create that was sent again after a lost answer would show up here as a second document.
  EXPECT_EQ(store->Mine().size(), 1u);
  EXPECT_THAT(Kept(), ElementsAre(std::pair("Drills", text)));
}

TEST_F(LibraryStoreTest, WhatANewerProgramWroteInADocumentStays) {
  const Note first = Create("Drills");
  const std::string id = first.id;
  Json content = Record::ToTree(first);
  // Note has no such member, so the value can only survive if the store keeps what it can't read
  // and sends it along.
  content["mood"] = "calm";
  ASSERT_TRUE(
      Wait(QueltCreatorApi::Post("Library/save/documents/" + id, {{"baseVersion", 1}, {"content", content}})).ok);
  store->LoadMine(true).Forget();
  // The save below has to start from version 2, which the direct save made of version 1. Started
  // from 1, it would test a clash instead.
  ASSERT_TRUE(Until([&] { return store->FindMine(id)->version == 2; }));
  Note ours = *store->FindMine(id);
  ours.text = "Ours";
  EXPECT_TRUE(Wait(store->Save(ours)).reply.ok);
  const auto kept = Wait(QueltCreatorApi::Get("Library/get/documents/" + id));
  EXPECT_EQ(TextOf(PartOf(kept.data, "content"), "mood"), "calm");
  EXPECT_EQ(TextOf(PartOf(kept.data, "content"), "text"), "Ours");
}

// Then leaving asks. Otherwise it waits on this device.
TEST_F(LibraryStoreTest, ATextThatNobodyHasRoomForCountsAsUnsaved) {
  Note note = Create("Drills");
  // Neither save can finish now, so the count depends only on whether the device has room for the
  // text.
  service.When("/Library/save", MoodyService::Silent);
  for (const bool full : {false, true}) {
    Files::SetRoom(full ? 0 : INT64_MAX);
    note.text = full ? "Second" : "First";
    store->Save(note).Forget();
    EXPECT_EQ(UnsavedWork::Count(), full ? 1u : 0u);
  }
  service.When("/Library/save", MoodyService::Well);
  EXPECT_TRUE(Until([] { return UnsavedWork::Count() == 0; }));
  // The room isn't part of the fixture, so it is given back for the tests that follow.
  Files::SetRoom(INT64_MAX);
}

TEST_F(LibraryStoreTest, WhatTwoDevicesWriteAtOnceIsKeptSideBySide) {
  const Note note = Create("Drills");
  // Sorted into a folder before the clash, because the document that the save hands back is
  // expected in it as well.
  QueltOrganizer::Move("documents", note.id, "Safety");
  SaveElsewhere(note, "Theirs");
  Note ours = note;
  ours.text = "Ours";
  auto saving = store->Save(ours);
  ours.text = "Ours, and more";
  // Sent while the first save is open and still on the old version. It must end in the same copy,
  // not in a second one.
  store->Save(ours).Forget();
  auto saved = Wait(saving);
  ASSERT_TRUE(saved.document && saved.beside);
  EXPECT_EQ(QueltOrganizer::FolderOf("documents", saved.document->id), "Safety");
  ours.text = "Ours, and still more";  // whoever hasn't heard of the copy yet
  Wait(store->Save(ours));
  EXPECT_TRUE(Until([&] { return store->FindMine(note.id)->text == "Theirs"; }));
  EXPECT_THAT(Kept(),
              UnorderedElementsAre(std::pair("Drills", "Theirs"), std::pair("Copy of Drills", "Ours, and still more")));
}

// Somebody who is alone never gets a copy of their own text.
TEST_F(LibraryStoreTest, AListThatComesLateBringsBackNoOlderText) {
  Note note = Create("Drills");
  SaveElsewhere(Create("Shifts"), "Theirs");  // has to be fetched
  // Stops the load halfway: the list has been answered with the old state of "Drills", the batch
  // hasn't. The save below gets done in between.
  service.When("/Library/batch", MoodyService::Silent);
  const int batches = service.Asked("/Library/batch");
  Task<> reading = store->LoadMine(true);
  ASSERT_TRUE(Until([&] { return service.Asked("/Library/batch") > batches; }));
  note.text = "Ours";
  Wait(store->Save(note));
  service.When("/Library/batch", MoodyService::Well);
  Wait(reading);
  note = *store->FindMine(note.id);
  EXPECT_EQ(note.text, "Ours");
  note.text += ", and more";
  // Had the late list put the older version back, this save would build on it and clash with
  // Lena's own text.
  EXPECT_FALSE(Wait(store->Save(note)).beside);
}

TEST_F(LibraryStoreTest, TwoChangesAtOnceAreBothKept) {
  const Note note = Create("Drills");
  store->Reset();  // it has to be read first
  const auto add = [&](const std::string& words) {
    // The words are captured by value, since the change may run after add has returned.
    return OpenDocument<Note>::ChangeKept(store, note.id, [words](Note& changed) { changed.text += words; });
  };
  // Both are under way before either is awaited. If both started from the same empty text, the
  // later save would drop a sentence.
  Task<> one = add("One. "), two = add("Two. ");
  Wait(one);
  Wait(two);
  EXPECT_THAT(Kept(), ElementsAre(std::pair("Drills", "One. Two. ")));
}

// Else a quiz that was corrected on another device is played as it was before.
TEST_F(LibraryStoreTest, WhoeverEntersARoomHasWhatWasChangedElsewhere) {
  // Has to come before the room event is raised. Nothing else here tells the store that the text
  // it has loaded is out of date.
  store->Listen();
  const Note note = Create("Drills");
  Wait(store->LoadMine());
  SaveElsewhere(note, "Theirs");
  (*QueltCreatorNet::InRoomChanged)(true);
  EXPECT_EQ(Wait(store->Resolve(note.id))->text, "Theirs");
}

TEST_F(LibraryStoreTest, WhatIsWrittenOfflineWaitsOnThisDeviceAlsoForTheNextRun) {
  Note note = Create("Drills");
  service.Leave();
  note.text = "Written on a train";
  Task<Store::Saved> saving = store->Save(note);
  EXPECT_TRUE(Until([&] { return store->SavingOf(note.id) == Store::State::Waiting; }));
  EXPECT_EQ(store->FindMine(note.id)->text, "Written on a train");
  note.text += ", in two parts";
  store->Save(note).Forget();
  EXPECT_EQ(store->FindMine(note.id)->text, "Written on a train, in two parts") << "who opens it again goes on there";
  // Let go first, since assigning the new store directly would build it while the old one still
  // lived.
  store = nullptr;  // the program ends
  store = Make<Store>("documents", &HeaderOf, &NameAsCopy);
  Task<> reading = store->LoadMine();
  EXPECT_TRUE(Until([&] { return store->MineFailing(); }));
  EXPECT_FALSE(store->MineRead());
  service.Return();
  EXPECT_TRUE(Until([&] { return store->MineRead() && store->SavingOf(note.id) == Store::State::Done; }));
  // The backend was out of reach for both saves, so the new store can only have this from the
  // device.
  EXPECT_EQ(store->FindMine(note.id)->text, "Written on a train, in two parts");
  EXPECT_THAT(Kept(), ElementsAre(std::pair("Drills", "Written on a train, in two parts")));
}

// Nobody goes on from a text that the backend has refused.
TEST_F(LibraryStoreTest, WhatIsRefusedIsReadAnew) {
  Note note = Create("Drills");
  // 17 << 20 is 17 × 1,048,576, so 17,825,792 letters: more than the backend is expected to take.
  note.text = std::string(17 << 20, 'x');
  auto saved = Wait(store->Save(note));
  ASSERT_FALSE(saved.document);
  EXPECT_TRUE(Until([&] { return store->FindMine(note.id)->text.empty(); }));
}

TEST_F(LibraryStoreTest, WhatOnePersonWroteNeverGoesToTheAccountOfTheNext) {
  Note note = Create("Drills");
  service.AddPerson("omar");
  // The save is asked for but can't succeed, so the store still has the text in hand when the
  // account changes.
  service.When("/Library/save/", MoodyService::Broken);
  note.text = "Lena's";
  store->Save(note).Forget();
  ASSERT_TRUE(Until([&] { return service.Asked("/Library/save/documents/" + note.id) > 0; }));
  SignIn("omar");
  service.When("/Library/save/", MoodyService::Well);
  // This wait is meant to run out. The one create is Lena's; a second would mean that her text was
  // put into Omar's account.
  EXPECT_FALSE(Until([&] { return service.Asked("/Library/create/documents") > 1; }, 2));
  SignIn("lena");
  EXPECT_TRUE(Until([&] { return store->SavingOf(note.id) == Store::State::Done; }));
  EXPECT_THAT(Kept(), ElementsAre(std::pair("Drills", "Lena's")));
}

TEST_F(LibraryStoreTest, ALongListIsReadWholeAndStaysWhileNobodyAnswers) {
  for (int i = 0; i < 230; ++i) {
    Note note;
    note.title.Set("en", std::to_string(i));
    QueltCreatorApi::Post("Library/create/documents", {{"content", Record::ToTree(note)}}).Forget();
  }
  // All 230 have to be there before "last" is created, or it wouldn't be the newest, which is
  // expected in front.
  EXPECT_TRUE(Until([&] { return service.Asked("/Library/create/documents") == 230; }));
  Note last = Create("last");
  service.losesEvery = 3;
  Wait(store->LoadMine(true));
  EXPECT_EQ(store->Mine().size(), 231u);
  EXPECT_EQ(store->Mine().front().id, last.id);
  service.When("/Library/", MoodyService::Broken);
  Task<> again = store->LoadMine(true);
  EXPECT_TRUE(Until([&] { return store->MineFailing(); }));
  EXPECT_EQ(store->Mine().size(), 231u);
  // Counted before the service recovers, so that any batch the recovered load sends would show.
  const int batches = service.Asked("/Library/batch");
  service.When("/Library/", MoodyService::Well);
  EXPECT_TRUE(Until([&] { return again.Done(); }));
  EXPECT_FALSE(store->MineFailing());
  EXPECT_EQ(service.Asked("/Library/batch"), batches);  // nothing was changed, so nothing is fetched
}

TEST_F(LibraryStoreTest, ReferencesAreReadOnceAndAgainAfterAChange) {
  Note note = Create("Drills");
  note.text = "Second";
  note = *Wait(store->Save(note)).document;
  EXPECT_EQ(Wait(store->Resolve(note.id))->text, "Second");
  EXPECT_EQ(service.Asked("/Library/get/documents/" + note.id), 0);
  for (const char* version : {"@1", "@1", "@v1"}) EXPECT_EQ(Wait(store->Resolve(note.id + version))->text, "");
  // Three references to version 1 make two requests, as one is answered from what was read before.
  EXPECT_EQ(service.Asked("/Library/get/documents/" + note.id + "/1"), 2);
  store->Reset();
  // Asked for at once after a reset, both have to share one request.
  auto one = store->Resolve(note.id), two = store->Resolve(note.id);
  EXPECT_EQ(Wait(one), Wait(two));
  EXPECT_EQ(service.Asked("/Library/get/documents/" + note.id), 1);
  EXPECT_EQ(store->Known(note.id)->text, "Second");
  EXPECT_FALSE(Wait(store->Resolve("doc_unknown")));
  EXPECT_FALSE(Wait(store->Resolve("../../users/1")));
  store->Reset();
  Wait(store->LoadMine());
  // One request goes wrong, and the delete still has to report success: a single failure mustn't
  // reach the caller.
  service.When("/Library/delete/", MoodyService::Dropped, 1);
  EXPECT_TRUE(Wait(store->Delete(note.id)).ok);
  EXPECT_TRUE(store->Mine().empty());
}
