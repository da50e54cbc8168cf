/*
 * Exercises a person's file library on two levels: the static library calls, compared with what
 * the backend stores, and the page above them, driven by clicks, typing and dragging. The app runs
 * on a stage that a test has to keep moving, so tasks are awaited through helpers that run it
 * until a condition holds or time is up. The index, the upload queue and the user's data are
 * reached through static calls and not through the fixture, which is why so many checks sign out
 * and in again. The page's fixture builds on the library's and compares cards by the text that is
 * seen on them.
 */
#include <gmock/gmock.h>

#include "app/Start.h"
#include "app/backend/client/Login.h"
#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/home/start/LoginManager.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/making/library/AssetActions.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/library/QueltMyAssets.h"
#include "app/making/library/preview/QueltModelPreview.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "tests/support/app/MoodyService.h"
#include "tests/support/app/SmallWeb.h"

using namespace Quelt::Library;
using namespace Quelt::UI;
using FileKind = MediaLibrary::Kind;

namespace {

struct LibraryTest : testing::Test {
  MoodyService service;
  // Declared after the service, so the service is there before the app starts and is still there
  // while the stage is torn down.
  Stage stage{StartQuelt};

  LibraryTest() {
    // Two accounts, so that a test can change from one to the other. Ada is signed in first; Bob
    // owns nothing.
    for (const char* name : {"bob", "ada"}) service.AddPerson(name);
    SignIn("ada");
  }
  template <class T>
  T Get(Task<T> task) {
    // The stage has to run while we wait, or the task would get no further.
    EXPECT_TRUE(SmallWeb::Until(stage, [&] { return task.Done(); }));
    return task.Result();
  }
  // Fills in token and id by hand from the login's answer. The ASSERT ends only this helper, not
  // the test that called it.
  void SignIn(const std::string& name) {
    auto login = Get(Login::Ask("/users/connect", {.Username = name, .Password = "secret of " + name}));
    ASSERT_TRUE(login.user);
    UserData::Instance->token = login.user->token.value_or("");
    UserData::Instance->id = login.user->Id.value_or("");
  }
  // The data is cleared before the event is raised, so whoever listens already finds nobody signed
  // in.
  static void SignOut() {
    UserData::Instance->ClearData();
    (*LogoutManager::SignedOut)();
  }
  // Writes a real file and returns what an upload needs. The default content is no picture, which
  // MediaLibrary::Add lets pass. AssetUploads::Add compares content with name, so tests of the
  // queue hand over bytes that begin like a PNG.
  FileToSend File(const std::string& name, const std::string& content = "what is in it") {
    const std::string path = Files::Data() + "/mine/" + name;
    Files::Write(path, content);
    return {name, path};
  }
  // The name doubles as the content, so files of different names also differ inside. If the upload
  // fails, the reason is reported and an empty item returned.
  LibraryItem Add(const std::string& name, const std::string& folder = {}) {
    auto made = Get(MediaLibrary::Add(File(name, name), "", folder));
    EXPECT_TRUE(made) << made.why;
    return std::move(made).OrDefault();
  }
  // Lists folder, slash and title without extension, sorted so that the order of answers doesn't
  // matter. A file in no folder starts with the slash: "late.png" becomes "/late". One page of 100
  // is asked for, so this suits small libraries only.
  std::vector<std::string> Stored() {  // as the backend has them
    std::vector<std::string> files;
    const auto list = Get(MediaLibrary::List({.limit = 100}));
    for (const LibraryItem& item : list->data) files.push_back(item.folder + "/" + item.titre);
    std::ranges::sort(files);
    return files;
  }
  void ReadIndex() {
    MediaLibrary::Refresh(true);
    ASSERT_TRUE(SmallWeb::Until(stage, [] { return MediaLibrary::IndexReady(); }));
  }
};

}  // namespace

TEST(LibraryNamesTest, KindsAndFolders) {
  // Backslashes count as slashes, each step is trimmed, and the empty step between two slashes is
  // dropped.
  EXPECT_EQ(MediaLibrary::Normalize(" a \\ b //c "), "a/b/c");
  EXPECT_EQ(MediaLibrary::Join("", "/c/"), "c");
  EXPECT_EQ(MediaLibrary::Parent("a/b/c"), "a/b");
  // The old folder is matched without regard to case, accented letters included. Only that
  // beginning is replaced; "2024/Mer" keeps its spelling.
  EXPECT_EQ(MediaLibrary::Moved("Été/2024/Mer", "ÉTÉ", "Voyages/Été"), "Voyages/Été/2024/Mer");
  // Folders are compared by whole steps, so "Trips2" isn't in "Trips" though it begins with the
  // same letters. Everything lies within the empty folder, which is the top.
  for (auto [path, folder, within] : std::initializer_list<std::tuple<const char*, const char*, bool>>{
           {"Trips/2024", "trips", true}, {"Trips2", "Trips", false}, {"Trips", "", true}, {"", "Trips", false}}) {
    EXPECT_EQ(MediaLibrary::Within(path, folder), within) << path << " in " << folder;
  }
  // The last extension decides, in either case. A name without a dot has none, so "png" is Other,
  // and so is .gltf although .glb is a model.
  for (auto [name, kind, mime] : std::initializer_list<std::tuple<const char*, FileKind, const char*>>{
           {"a.b.JPEG", FileKind::Image, "image/jpeg"},
           {"a.jpg", FileKind::Image, "image/jpeg"},
           {"a.mov", FileKind::Video, "video/quicktime"},
           {"a.mp3", FileKind::Audio, "audio/mpeg"},
           {"a.gltf", FileKind::Other, "application/pdf"},
           {"صورة.glb", FileKind::Model, "model/gltf-binary"},
           {"png", FileKind::Other, "application/pdf"}}) {
    EXPECT_EQ(MediaLibrary::Guess(name), kind) << name;
    EXPECT_EQ(MediaLibrary::Mime(kind, name), mime) << name;
  }
  EXPECT_EQ(MediaLibrary::KindOf(" son "), FileKind::Audio);
  EXPECT_EQ(MediaLibrary::KindOf("DATA"), FileKind::Other);
}

TEST_F(LibraryTest, AnUploadWhoseAnswerWasLostIsStoredOnce) {
  const FileToSend file = File("Été à la mer.png");
  // Each mood spoils one request, so all three attempts look like failures to the caller, whatever
  // reached the backend. The fourth has to find out that it is the same upload.
  for (auto mood : {MoodyService::Half, MoodyService::Portal, MoodyService::Dropped}) {
    service.When("/libraries", mood, 1);
    EXPECT_FALSE(Get(MediaLibrary::Add(file, "", "Trips")));
  }
  const auto again = Get(MediaLibrary::Add(file, "", "Trips"));
  ASSERT_TRUE(again) << again.why;
  EXPECT_EQ(Stored(), std::vector<std::string>{"Trips/Été à la mer"});
  EXPECT_TRUE(SmallWeb::Until(stage, [&] { return CacheSystem::Instance->doesModelExist(again->fichier); }));

  // Whoever wants a second one gets it.
  ASSERT_TRUE(Get(MediaLibrary::Add(file, "", "Trips")));
  // Once an upload has been confirmed, adding the same file again is a wish for another one and
  // not a retry.
  EXPECT_EQ(Stored().size(), 2u);
  EXPECT_FALSE(Get(MediaLibrary::Add(File("empty.png", ""), "", "")));
}

TEST_F(LibraryTest, TheNextPersonSeesNothingOfTheOneBefore) {
  Add("hers.png", "Private");
  // No file vouches for this folder, so finding it again further down shows that empty folders are
  // remembered for each person.
  MediaLibrary::MakeFolder("", "Empty");
  service.When("/libraries", MoodyService::Silent);
  const FileToSend late = File("late.png");
  auto sending = MediaLibrary::Add(late, "", "");
  MediaLibrary::Refresh(true);
  // Waits until the upload and the list are really under way, so that signing out catches both in
  // flight.
  ASSERT_TRUE(SmallWeb::Until(stage, [&] { return service.Asked("/libraries") >= 3; }));
  QueltModelPreview::Open({.title = "hers", .kind = FileKind::Light});
  Quelt::Creator::CreatorMediaPicker::Pick("IMG", {});
  ASSERT_TRUE(stage.Has("QueltModelPreview") && stage.Has("QueltMediaPicker"));
  SignOut();
  EXPECT_FALSE(stage.Has("QueltModelPreview") || stage.Has("QueltMediaPicker"));
  SignIn("bob");
  service.When("/libraries", MoodyService::Well);
  // Ada's upload has to end without a result, even though the service answers again by now.
  EXPECT_FALSE(Get(std::move(sending)));
  ReadIndex();
  EXPECT_TRUE(MediaLibrary::Index().empty());
  EXPECT_TRUE(MediaLibrary::Folders().empty());

  SignOut();
  SignIn("ada");
  ReadIndex();
  EXPECT_EQ(MediaLibrary::Folders(), (std::vector<std::string>{"Empty", "Private"}));
  ASSERT_TRUE(Get(MediaLibrary::Add(late, "", "")));
  // A single "/late" means that the attempt cut off by signing out left no second file behind.
  EXPECT_EQ(Stored(), (std::vector<std::string>{"/late", "Private/hers"}));
}

TEST_F(LibraryTest, AFolderMovesWithAllThatIsInIt) {
  // "Tripsy" is there because it begins like "Trips" and yet must not move with it.
  for (const char* folder : {"Trips", "Trips/2024", "Tripsy"}) Add("a.png", folder);
  LibraryItem renamed = Add("b.png", "Trips");
  // Somebody else gives it a name while it is known here by its old one.
  const LibraryItem old = renamed;
  ASSERT_TRUE(Get(MediaLibrary::Update(renamed, {.title = "New name"})));
  // The outdated item still carries the old title. Only the folder may be sent, or "New name"
  // would be overwritten. "trips" has to end up in the existing "Trips".
  ASSERT_TRUE(Get(MediaLibrary::Update(old, {.folder = "trips"})));
  std::vector<std::pair<int, int>> steps;
  // The result is 0 for a move that went through; one cut short by a change of person gives -1, as
  // a later test shows.
  EXPECT_EQ(Get(MediaLibrary::MoveFolder("Trips", "Old/Trips",
                                         [&steps](int done, int total) { steps.emplace_back(done, total); })),
            0);
  // Two files in "Trips" and one in "Trips/2024" make three, with one report after each.
  EXPECT_EQ(steps, (std::vector<std::pair<int, int>>{{1, 3}, {2, 3}, {3, 3}}));
  EXPECT_EQ(Stored(), (std::vector<std::string>{"Old/Trips/2024/a", "Old/Trips/New name", "Old/Trips/a", "Tripsy/a"}));
  EXPECT_EQ(MediaLibrary::Children(""), (std::vector<std::string>{"Old", "Tripsy"}));
  EXPECT_EQ(MediaLibrary::CountWithin("old"), 3);

  // A folder that was taken apart is gone; one that its last file leaves stays.
  EXPECT_EQ(Get(MediaLibrary::MoveFolder("Old", std::nullopt)), 0);
  EXPECT_EQ(MediaLibrary::CountLoose(FileKind::Image), 3);
  ASSERT_TRUE(Get(MediaLibrary::Delete(MediaLibrary::Index().back())));
  // The one left is "Tripsy", so "Old" and the two folders below it are gone.
  EXPECT_EQ(MediaLibrary::Folders().size(), 1u);
  Add("c.png", "Far/Away");
  EXPECT_EQ(Get(MediaLibrary::MoveFolder("Far/Away", "Away")), 0);
  EXPECT_THAT(MediaLibrary::Children(""), testing::IsSupersetOf({"Away", "Far"})) << "so does one that held another";
  EXPECT_EQ(MediaLibrary::MakeFolder("", " Quelt "), "");  // features keep files of their own below that one
}

TEST_F(LibraryTest, AFolderTakesItsFilesAlongBeforeTheListWasRead) {
  Add("a.png", "Trips");
  // Signing out drops the index that the upload had filled, as the assertion confirms. The move
  // then has to find the files by itself.
  SignOut();
  SignIn("ada");
  ASSERT_FALSE(MediaLibrary::IndexReady());
  EXPECT_EQ(Get(MediaLibrary::MoveFolder("Trips", "Old")), 0);
  EXPECT_EQ(Stored(), std::vector<std::string>{"Old/a"});
}

TEST_F(LibraryTest, AMoveEndsWithWhoBeganIt) {
  for (const char* name : {"a.png", "b.png", "c.png"}) Add(name, "Trips");
  int moved = 0;
  auto moving = MediaLibrary::MoveFolder("Trips", "Old", [&moved](int done, int) { moved = done; });
  // Stops at the first report: one file has moved, and the other two are still to come when Ada
  // signs out.
  ASSERT_TRUE(SmallWeb::Until(stage, [&] { return moved == 1; }));
  SignOut();
  SignIn("bob");
  EXPECT_EQ(Get(std::move(moving)), -1);
  EXPECT_TRUE(Stored().empty());
  EXPECT_TRUE(MediaLibrary::Folders().empty());
  SignOut();
  SignIn("ada");
  const auto files = Stored();  // each in one of the two folders
  EXPECT_EQ(files.size(), 3u);
  // The list is sorted, so "Old/" comes before "Trips/". Checking both ends proves that at least
  // one file moved and one stayed; how the third fared depends on timing.
  EXPECT_NE(files.front().find("Old/"), std::string::npos);
  EXPECT_NE(files.back().find("Trips/"), std::string::npos);
}

// A library that grows while it is read, and holds files of features.
TEST(LibraryIndexTest, ReadsAllPagesAndShowsNoInternalFiles) {
  // Also the id of the newest file, as lists run from new to old. After page 1 it grows to 1201
  // and everything slides down by one, so the last file of page 1 comes again as the first of page
  // 2. The index must not count it twice.
  std::atomic<int> total = 1200;
  SmallWeb web([&](const HttpRequest& request) -> HttpResponse {
    // Both numbers have to be in the query. Pages count from 1: with a limit of 100, page 2 covers
    // positions 100 to 199.
    auto asked = [&](const char* name) { return std::stoi(request.query.find(name)->second); };
    const int page = asked("page"), limit = asked("limit"), count = total;
    Json data = Json::array();
    for (int at = (page - 1) * limit; at < std::min(page * limit, count); ++at) {
      const int id = count - at;
      data.push_back({{"id", id},
                      {"titre", "File " + std::to_string(id)},
                      {"type", id % 100 == 1 ? "data" : "IMG"},
                      {"folder", id % 100 == 2 ? "Quelt/items" : "Mine"},
                      {"error", nullptr}});
    }
    if (page == 1) total = 1201;
    return {.body = Json{{"success", true},
                         {"data", data},
                         {"pagination", {{"totalItems", count}, {"hasNext", page * limit < count}}}}
                        .dump()};
  });
  Online::Use({web.Link("")});
  Stage stage(StartQuelt);
  // This web answers nothing but lists, so there is no login and the id is set by hand.
  UserData::Instance->id = "7";
  MediaLibrary::Refresh();
  ASSERT_TRUE(SmallWeb::Until(stage, [] { return MediaLibrary::IndexReady(); }));
  // Of the ids 1 to 1200, twelve end in 01 and have the type "data", and twelve end in 02 and lie
  // below "Quelt". Those 24 are hidden, which leaves 1176.
  EXPECT_EQ(MediaLibrary::Index().size(), 1200u - 24);
  EXPECT_EQ(MediaLibrary::Folders(), std::vector<std::string>{"Mine"});
}

// ---- the page

namespace {

struct MyFilesTest : LibraryTest {
  // Opens the page, goes to a folder if one is given, and waits until it is settled. The page is
  // reached through its static pointer, so there is one at a time.
  QueltMyAssets& Open(const std::string& folder = {}) {
    QueltMyAssets::Open();
    QueltMyAssets& page = *QueltMyAssets::live;
    if (!folder.empty()) page.Go(AssetPlace::At(folder));
    Settle();
    return page;
  }
  // Waits for the index and the upload queue only. What the cards say may still change after that,
  // which is why Shows does its own waiting.
  void Settle() {
    EXPECT_TRUE(SmallWeb::Until(stage, [] { return MediaLibrary::IndexReady() && !AssetUploads::Sending(); }));
  }
  // In any order: a file moves to the front once it has been copied to this device.
  bool Shows(const std::string& cards) {
    // Both lists are split at the commas and sorted, and compared again and again until they agree
    // or the limit of 10 is reached. Titles used in tests therefore can't contain a comma followed
    // by a space.
    auto sorted = [](const std::string& list) {
      std::vector<std::string> parts = Text::Split(list, ", ");
      std::ranges::sort(parts);
      return parts;
    };
    return SmallWeb::Until(stage, [&] { return sorted(Cards()) == sorted(cards); }, 10);
  }
  std::string Cards() {  // name (state), as they are seen
    std::string all;
    for (Node* cell : QueltMyAssets::live->node().Find("Content")->children()) {
      auto* card = cell->Get<QueltAssetCard>();
      if (!card || !cell->active()) continue;
      // One card that still waits makes the whole answer "…", so a page that is half filled can't
      // pass for a finished one.
      if (card->dressedAs == "waiting") return "…";
      all += (all.empty() ? "" : ", ") + card->title->text() + " (" + card->status->text() + ")";
    }
    return all;
  }
  // Waits for a visible card with this title. If several have it, the last one found is returned.
  QueltAssetCard& Card(const std::string& title) {
    QueltAssetCard* found = nullptr;
    SmallWeb::Until(
        stage,
        [&] {
          for (auto* card : QueltMyAssets::live->node().AllBelow<QueltAssetCard>()) {
            if (card->node().active() && card->title->text() == title) found = card;
          }
          return found;
        },
        10);
    Expect(found, "No card " + title + " among " + Cards());
    return *found;
  }
  std::string Path() {
    std::string path;
    for (auto* label : QueltMyAssets::live->node().Find("Path")->AllBelow<Label>()) path += "/" + label->text();
    return path;
  }
  // Looks once and compares the whole text. The caller has to let the frames pass in which the
  // notice appears.
  bool Says(const std::string& words) {
    for (auto* label : Scenes::Kept().Find("QueltToasts")->AllBelow<Label>()) {
      if (label->text() == words) return true;
    }
    return false;
  }
};

}  // namespace

TEST_F(MyFilesTest, FoldersSayWhatIsInThemAndThePathLeadsBack) {
  Add("Été.png", "A/B/C/D");
  Add("loose.mp3");
  MediaLibrary::MakeFolder("A/B", "empty");
  QueltMyAssets& page = Open();
  // Pictures is empty although "Été.png" is one: the kinds count only files that lie in no folder,
  // here "loose.mp3".
  EXPECT_TRUE(
      Shows("Models (Empty), Pictures (Empty), Videos (Empty), Sounds (1 file), Documents (Empty), A (1 folder)"))
      << Cards();
  stage.Click(Card("A").node());
  stage.Click(Card("B").node());
  Settle();
  EXPECT_TRUE(Shows("C (1 folder), empty (Empty)")) << Cards();
  // Asked for in small letters, the folder is found all the same, and the path shows the spelling
  // that was asked for. Of its steps, "b" gives way to "…", whose button opens a menu.
  page.Go(AssetPlace::At("a/b/c/d"));
  Settle();
  EXPECT_TRUE(Shows("Été (On this device)")) << Cards();
  EXPECT_EQ(Path(), "/My files/a/…/c/d");
  stage.Click("Path/More");
  stage.Frame();
  EXPECT_TRUE(stage.Has("QueltContextMenu"));
  page.Go(AssetPlace::TypeOf(FileKind::Audio));
  Settle();
  EXPECT_TRUE(Shows("loose (On this device)")) << Cards();
}

TEST_F(MyFilesTest, ASearchStartsOnceTypingPausesAndStaysAmongItsKind) {
  Add("école.png", "A");
  Add("école.mp3", "A");
  QueltMyAssets& page = Open();
  page.Go(AssetPlace::TypeOf(FileKind::Image));
  // Both files lie in "A", so the place for loose pictures has nothing to show until the search
  // looks into folders.
  EXPECT_TRUE(Shows("")) << Cards();
  const int asked = service.Asked("/libraries");
  // Neither capitals nor the missing accent may keep "ECO" from finding "école".
  stage.TypeInto("Head/Search", "ECO");
  EXPECT_EQ(service.Asked("/libraries"), asked);
  stage.Run(0.5);
  EXPECT_TRUE(Shows("école (A)")) << Cards();
  // Three letters, but one request, and only after the pause.
  EXPECT_EQ(service.Asked("/libraries"), asked + 1);
  stage.Click("Types/All");
  Settle();
  EXPECT_TRUE(Shows("école (A), école (A)")) << Cards();
}

TEST_F(MyFilesTest, UploadsStandWhereTheyGoFailAloneAndCanBeTriedAgain) {
  Open("Trips");
  // Nothing else is asked any more.
  ASSERT_TRUE(SmallWeb::Until(stage, [] { return QueltMyAssets::live->node().Find("Empty")->active(); }));
  // Spoils a single request, which hits "one.png" as the first in the queue. "two.png" has to go
  // through regardless.
  service.When("/libraries", MoodyService::Broken, 1);
  const std::string png = "\x89PNG, and so on";
  // Five files, two of which are fit to send. The others are turned down for three different
  // reasons: their kind, no content, and content that doesn't match the name.
  AssetUploads::Add({File("one.png", png).path, File("two.png", png).path, File("notes.txt").path,
                     File("none.png", "").path, File("letter.png", "Dear Ada").path},
                    "Trips");
  stage.Frame();
  stage.Frame();
  EXPECT_TRUE(Says("“notes.txt” is of a kind that can’t be added here"));
  EXPECT_TRUE(Says("“none.png” is empty or can’t be read"));
  EXPECT_TRUE(Says("“letter.png” is damaged, or isn’t what its name says"));
  ASSERT_TRUE(SmallWeb::Until(stage, [] { return !AssetUploads::Sending(); }));
  stage.Run(0.5);
  EXPECT_TRUE(Shows("one (Not added. Click to try again), two (On this device)")) << Cards();
  // A click on a failed card sends the file again.
  stage.Click(Card("one").node());
  Settle();
  EXPECT_TRUE(Shows("two (On this device), one (On this device)")) << Cards();
  EXPECT_EQ(Stored().size(), 2u);

  // Whoever signs out takes the queue along.
  service.When("/libraries", MoodyService::Silent);
  AssetUploads::Add({File("late.png", png).path}, "Trips");
  stage.Frame();
  SignOut();
  EXPECT_TRUE(AssetUploads::All().empty());
  service.When("/libraries", MoodyService::Well);
  SignIn("bob");
  QueltModelBrowser::Close();
  Open("Trips");
  EXPECT_TRUE(Shows("")) << Cards();

  // And finds it again.
  SignOut();
  SignIn("ada");
  QueltModelBrowser::Close();
  Open("Trips");
  // Nobody added "late.png" a second time: the queue was put aside at sign-out and went on when
  // Ada returned.
  EXPECT_TRUE(Shows("one (On this device), two (On this device), late (On this device)")) << Cards();
  EXPECT_EQ(Stored().size(), 3u);
}

TEST_F(MyFilesTest, FilesOnTheirWayFollowTheirFolder) {
  MediaLibrary::MakeFolder("", "Trips");
  Open("Trips");
  const std::string png = "\x89PNG, and so on";
  AssetUploads::Add({File("one.png", png).path, File("two.png", png).path}, "Trips");
  // The second argument is the folder it goes into, so "Trips" ends up as "Old/Trips".
  // MediaLibrary::MoveFolder takes the whole new path instead. The uploads haven't been waited for
  // and have to change their target.
  AssetActions::MoveFolder("Trips", "Old");
  Settle();
  EXPECT_EQ(Stored(), (std::vector<std::string>{"Old/Trips/one", "Old/Trips/two"}));
  // An upload that still went to the old place would have brought the folder back.
  EXPECT_FALSE(MediaLibrary::Exists("Trips"));
}

TEST_F(MyFilesTest, AFileIsDraggedToAFolderAndRefusedByAnotherKind) {
  Add("a.png", "Trips");
  Add("b.png");
  Add("c.mp3", "Old");
  QueltMyAssets& page = Open();
  page.Filter(FileKind::Image);
  Settle();
  // The filter looks through all folders, so a card says where its file lies. "b" is in none and
  // is listed under its kind.
  EXPECT_TRUE(Shows("b (Pictures), a (Trips)")) << Cards();

  page.Go(AssetPlace::At("Trips"));
  Settle();
  // Onto the step of the path: out of every folder.
  auto drag = [&](QueltAssetCard& card, Vector2 to) {
    const Vector2 from = stage.Reach(card.node());
    stage.MoveMouse(from);
    stage.HoldMouse(true);
    // The pointer goes there in fifths and doesn't jump: from 100 to 200 it stops at 120, 140,
    // 160, 180 and 200.
    for (int step = 1; step <= 5; ++step) stage.MoveMouse(from + (to - from) * (static_cast<float>(step) / 5));
    EXPECT_TRUE(stage.Has("Carried"));
    stage.HoldMouse(false);
    EXPECT_FALSE(stage.Has("Carried"));
    stage.Run(0.3);
    Settle();
  };
  drag(Card("a"), stage.Reach(stage.Shown("Path/Step")));
  EXPECT_TRUE(Shows("")) << Cards();
  EXPECT_EQ(Stored(), (std::vector<std::string>{"/a", "/b", "Old/c"}));
  page.Go(AssetPlace::At("Old"));
  EXPECT_TRUE(Shows("c (On this device)")) << Cards();
  // A target made by hand, since only the decision is tested and nothing is dropped. A folder that
  // stands for a kind takes files of that kind alone: the sound is refused by pictures and
  // accepted once the kind is changed.
  QueltAssetDrop& pictures = page.node().AddChild("Pictures").Add<QueltAssetDrop>();
  pictures.typeFolder = true;
  pictures.kind = static_cast<int32_t>(FileKind::Image);
  EXPECT_FALSE(AssetCarry::Accepts(page.entries().at(0), pictures));
  pictures.kind = static_cast<int32_t>(FileKind::Audio);
  EXPECT_TRUE(AssetCarry::Accepts(page.entries().at(0), pictures));
}

// The file lies below all folders. At the upper edge the list scrolls under the pointer, which rests.
TEST_F(MyFilesTest, AFileLandsInTheFolderBelowThePointerAfterTheListHasScrolled) {
  // 48 folders, each with one file, push "file.png" to the end of the list. Together with the
  // larger interface this makes the list long enough to scroll.
  for (int i = 10; i < 58; ++i) Add("x.png", "All/" + std::to_string(i));
  Add("file.png", "All");
  QueltUiScale::Set(QueltUiScale::Size::Larger);
  QueltMyAssets& page = Open("All");
  auto* list = page.node().Find("Content")->Above<ScrollView>();
  // Position 0 is the lower end, where the file is, and 1 the upper end, where the folders begin.
  list->SetPosition({0, 0});
  stage.Run(0.3);
  ASSERT_GT(list->Overflow().y, 300) << "too little to scroll";
  const Vector2 from = stage.Reach(Card("file").node());
  const auto corners = QueltScreen::ScreenCorners(*list->viewport());
  // 40 below the upper edge of the visible part and straight above the file. Holding it there has
  // to keep the list scrolling.
  const Vector2 edge{from.x, corners[1].y - 40};
  stage.MoveMouse(from);
  stage.HoldMouse(true);
  for (int step = 1; step <= 5; ++step) stage.MoveMouse(from + (edge - from) * (static_cast<float>(step) / 5));
  ASSERT_TRUE(SmallWeb::Until(stage, [&] { return list->position().y >= 1; }, 10));
  stage.Run(0.1);
  // Which folder comes to rest under the pointer depends on the layout, so it is looked up after
  // scrolling. The drop has to go by that, and not by what was there when the pointer arrived.
  std::string below;
  for (auto* card : page.node().AllBelow<QueltAssetCard>()) {
    if (card->node().active() && QueltScreen::PointerOver(card->node().Get<Box>())) below = card->path;
  }
  ASSERT_NE(below, "");
  EXPECT_TRUE(stage.Has("Carried"));
  stage.HoldMouse(false);
  page.Go(AssetPlace::At(below));
  EXPECT_TRUE(Shows("file (On this device), x (On this device)")) << Cards();
}

TEST_F(MyFilesTest, WhatTheMenusDo) {
  Add("plan.png", "Trips");
  Open("Trips");
  auto choose = [&](const std::string& title, const char* key) {
    stage.Click(Card(title).node(), Mouse::RightButton);
    stage.Run(0.3);
    stage.Click(key);
    stage.Run(0.3);
  };
  choose("plan", "assets.menu.edit");
  // Selects the old name first, so that "Map" replaces "plan" and isn't added to it.
  stage.Press(Key::LeftControl, Key::A);
  stage.Type("Map");
  stage.Click("Confirm");
  Settle();
  EXPECT_TRUE(Shows("Map (On this device)")) << Cards();
  choose("Map", "common.delete");
  stage.Run(0.5);
  stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  stage.Run(0.5);
  Settle();
  EXPECT_TRUE(Shows("")) << Cards();
  // Deleting the last file leaves its folder in place.
  EXPECT_TRUE(MediaLibrary::Exists("Trips"));

  for (auto [name, problem] : std::initializer_list<std::pair<const char*, const char*>>{
           {" ", "assets.error.nameEmpty"}, {"a/b", "assets.error.nameSlash"}, {"new", ""}}) {
    // An empty answer means that the name will do. Problems come back as translated text, so they
    // are compared through their keys.
    EXPECT_EQ(AssetActions::FolderNameProblem("", name), *problem ? QueltLoc::Get(problem) : "") << name;
  }
  EXPECT_NE(AssetActions::FolderNameProblem("", "trips"), "");
  // The third argument is the folder's present name. Without it "trips" clashes with the existing
  // "Trips"; with it, a change of case alone is allowed.
  EXPECT_EQ(AssetActions::FolderNameProblem("", "TRIPS", "Trips"), "");
  EXPECT_NE(AssetActions::FolderNameProblem("", "quelt"), "");
}
