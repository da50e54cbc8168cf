/*
 * Tries the folders, favourites and times of use that are kept as a file on the account. The merge
 * is checked first as a plain function of a common state and two sides; then whole devices are
 * played through against a service that loses answers, fails or changes its user. QueltOrganizer
 * works on the local state at once and syncs later, so these tests wait until the account, read
 * separately, shows the result.
 */
#include <gmock/gmock.h>

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/library/QueltLibraryFiles.h"
#include "rooms/web/WebRequest.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Creator;
using testing::ElementsAre;
using testing::Pair;

namespace {

using OrganizerKind = OrganizerData::Kind;

// Wraps one kind on each side and takes it out again. The stamp makes "here" the later side.
OrganizerKind Merged(const OrganizerKind& common, const OrganizerKind& here, const OrganizerKind& there) {
  return OrganizerData::Merge({.kinds = {{"quizzes", common}}}, {.stamp = 2, .kinds = {{"quizzes", here}}},
                              {.stamp = 1, .kinds = {{"quizzes", there}}})
      .kinds["quizzes"];
}

}  // namespace

// Each field gets a change on either side, so every rule of the merge shows in one result.
TEST(OrganizerMerge, KeepsWhatBothSidesDid) {
  const OrganizerKind common{.folders = {"Old", "Safety"},
                             .at = {{"a", "Safety"}, {"b", "Old"}, {"c", "Old"}},
                             .fav = {"a", "b"},
                             .used = {{"a", 5}},
                             .scenes = {{"a", {1}}}};
  OrganizerKind here = common, there = common;
  // Here "Old" is renamed, a favourite goes, and something is opened. There somebody files into "Old".
  here.folders = {"New", "safety rules", "Safety"};
  here.at = {{"a", "Safety"}, {"b", "New"}, {"c", "New"}};
  here.fav = {"a", "c"};
  here.used = {{"a", 9}};
  here.scenes = {{"a", {1, 2}}};
  there.folders = {"Old", "Safety", "Safety Rules"};
  there.at = {{"a", "Safety Rules"}, {"b", "Old"}, {"d", "Old"}};  // c was taken out
  there.fav = {"d", "a", "b"};
  there.used = {{"a", 7}, {"d", 1}};
  there.scenes = {{"a", {1, 3}}};
  const OrganizerKind merged = Merged(common, here, there);
  // "Old" was renamed here, yet it stays because there "d" was filed into it. "safety rules" and
  // "Safety Rules" differ in case alone and become one folder, in the spelling from there.
  EXPECT_THAT(merged.folders, ElementsAre("New", "Old", "Safety", "Safety Rules"));
  // A move beats no move: "a" follows there, "b" follows here. For "c", the move here to "New"
  // beats the removal there.
  EXPECT_THAT(merged.at, ElementsAre(Pair("a", "Safety Rules"), Pair("b", "New"), Pair("c", "New"), Pair("d", "Old")));
  // "b" was dropped here and goes, though it is unchanged there. The order from there leads, and
  // "c" from here follows.
  EXPECT_THAT(merged.fav, ElementsAre("d", "a", "c"));
  // The later time wins, 9 over 7.
  EXPECT_THAT(merged.used, ElementsAre(Pair("a", 9), Pair("d", 1)));
  // Both additions stay: 1 and 3 from there, then 2 from here.
  EXPECT_THAT(merged.scenes.at("a"), ElementsAre(1, 3, 2));
  // What is gone on one side and unchanged on the other is gone.
  EXPECT_EQ(Merged(common, {}, common), OrganizerKind());
  EXPECT_EQ(Merged(common, common, {}), OrganizerKind());
  // With nothing in common, what one side has counts as added and not as deleted by the other.
  EXPECT_EQ(Merged({}, common, {}), common);
}

namespace {

struct OrganizerTest : SignedIn {
  struct OnAccount {
    int64_t id = 0;
    std::string link;
    OrganizerData data;
  };
  // Reads the files straight from the service, past QueltOrganizer, so it shows what another
  // device would find.
  std::vector<OnAccount> Account() {
    std::vector<OnAccount> files;
    auto list = Wait(QueltCreatorApi::Insist("libraries?type=DATA&folder=quelt%2Forganizer"));
    for (const Json& row : list.data) {
      auto request = Make<WebRequest>("GET", TextOf(row, "fichier"));
      Wait(ApiConnection::Instance->SendWithTimeout(request, 20));
      // A file that can't be read yields empty data but still takes a place in the list, so it can
      // be counted.
      files.push_back({AsWhole(row["id"]).value_or(0), TextOf(row, "fichier"),
                       Record::Read<OrganizerData>(request->body).OrDefault()});
    }
    return files;
  }
  // Type and folder must match the query in Account, or the file wouldn't be found there.
  static QueltLibraryFiles::File FileOf(const OrganizerData& data) {
    return {.name = "organizer.json",
            .bytes = Record::Write(data),
            .type = "DATA",
            .mime = "application/json",
            .folder = "quelt/organizer"};
  }
};

}  // namespace

TEST_F(OrganizerTest, NamesOfFoldersAreUnique) {
  // Spaces round a name are cut off and case is ignored when names are compared, so "QUIZZES" is
  // taken and a name of spaces is refused.
  EXPECT_TRUE(QueltOrganizer::AddFolder("quizzes", "  Quizzes "));
  EXPECT_FALSE(QueltOrganizer::AddFolder("quizzes", "QUIZZES"));
  EXPECT_FALSE(QueltOrganizer::AddFolder("quizzes", "  "));
  // Moving into "quizzes" finds the folder "Quizzes" instead of making a second one.
  QueltOrganizer::Move("quizzes", "a", "quizzes");
  EXPECT_EQ(QueltOrganizer::FolderOf("quizzes", "a"), "Quizzes");
  // A change of case alone is allowed, as the name clashes with no folder but itself.
  EXPECT_TRUE(QueltOrganizer::RenameFolder("quizzes", "Quizzes", "quizzes"));
  EXPECT_EQ(QueltOrganizer::FolderOf("quizzes", "a"), "quizzes");
  // Moving into a folder that doesn't exist makes it.
  QueltOrganizer::Move("quizzes", "b", "Exams");
  EXPECT_FALSE(QueltOrganizer::RenameFolder("quizzes", "Exams", "Quizzes"));
  EXPECT_FALSE(QueltOrganizer::RenameFolder("quizzes", "Nothing", "Else"));
  EXPECT_THAT(QueltOrganizer::Folders("quizzes"), ElementsAre("Exams", "quizzes"));
  // The first folder is "Exams". Deleting it leaves "b" in no folder.
  QueltOrganizer::DeleteFolder("quizzes", QueltOrganizer::Folders("quizzes")[0]);
  EXPECT_EQ(QueltOrganizer::FolderOf("quizzes", "b"), "");
  EXPECT_TRUE(QueltOrganizer::Folders("dialogues").empty());
}

TEST_F(OrganizerTest, TwoDevicesOrderTheSameDocumentsWhileAnswersGetLost) {
  OrganizerData theirs;
  theirs.kinds["documents"].folders = {"Theirs"};
  theirs.kinds["documents"].at = {{"x", "Theirs"}};
  // Two files, as two devices make them that begin at the same time.
  const QueltLibraryFiles::Stored older = Wait(QueltLibraryFiles::Store(FileOf(theirs)));
  ASSERT_TRUE(older);
  EXPECT_TRUE(Wait(QueltLibraryFiles::Store(FileOf(theirs))));
  const std::string dropped = "/libraries/" + TextOf(*older, "id");
  // Every third answer is lost, so requests must be repeated without doubling files or folders.
  service.losesEvery = 3;
  QueltOrganizer::Move("documents", "a", "Ours");
  QueltOrganizer::SetFavourite("documents", "a", true);
  // Done when both folders are known here and the service was asked about the first file by its
  // own address.
  auto synced = [&] { return QueltOrganizer::Folders("documents").size() == 2 && service.Asked(dropped) > 0; };
  EXPECT_TRUE(Until(synced));
  service.losesEvery = 0;
  std::vector<OnAccount> files;
  ASSERT_TRUE(Until([&] {
    files = Account();
    return files.size() == 1;
  }));
  EXPECT_THAT(files[0].data.kinds["documents"].folders, ElementsAre("Ours", "Theirs"));

  // Meanwhile the other device deletes a folder and marks a favourite.
  OrganizerData later = files[0].data;
  // Built on the file just read, so "Ours" and the favourite "a" are still in it; just the
  // deletion and "x" are new.
  later.kinds["documents"].folders = {"Ours"};
  later.kinds["documents"].at.erase("x");
  later.kinds["documents"].fav.push_back("x");
  EXPECT_TRUE(Wait(QueltLibraryFiles::Replace(files[0].id, files[0].link, FileOf(later))));
  // Four failures come first, so the new folder must wait here while the other device's changes
  // are already on the account.
  service.When("/libraries", MoodyService::Broken, 4);
  QueltOrganizer::AddFolder("documents", "New");
  EXPECT_TRUE(Until([&] { return QueltOrganizer::IsFavourite("documents", "x"); }));
  // "Theirs" was deleted there and goes, while "New", added here, survives the merge.
  EXPECT_THAT(QueltOrganizer::Folders("documents"), ElementsAre("New", "Ours"));
  EXPECT_TRUE(Until([&] { return Account()[0].data.kinds["documents"].folders.size() == 2; }));
  EXPECT_TRUE(QueltOrganizer::IsFavourite("documents", "a"));
}

// As a newer program writes them.
TEST_F(OrganizerTest, FoldersThatCannotBeReadStay) {
  QueltLibraryFiles::File newer = FileOf({});
  // The kinds are a string where a table of kinds belongs, so the file is valid JSON but can't be
  // read as OrganizerData.
  newer.bytes = R"({"v":2,"kinds":"in another form"})";
  ASSERT_TRUE(Wait(QueltLibraryFiles::Store(newer)));
  QueltOrganizer::AddFolder("documents", "Ours");
  const auto ours = [](const OnAccount& file) { return file.data.kinds.contains("documents"); };
  ASSERT_TRUE(Until([&] { return std::ranges::any_of(Account(), ours); }));
  // One file for the unreadable data, left in place, and a second for ours.
  EXPECT_EQ(Account().size(), 2u);
}

TEST_F(OrganizerTest, FoldersNeverGoToTheAccountOfWhoSignsInNext) {
  service.AddPerson("omar");
  // The service fails, so the folder stays unsent on this device when the next person signs in.
  service.When("/libraries", MoodyService::Broken);
  QueltOrganizer::AddFolder("documents", "Lena's");
  // Three requests show that it is still trying, which is the moment when a late retry could reach
  // the wrong account.
  ASSERT_TRUE(Until([&] { return service.Asked("/libraries") >= 3; }));
  SignIn("omar");
  service.When("/libraries", MoodyService::Well);
  // With the service well again, 2.5 seconds must pass without any file appearing on the new
  // account.
  EXPECT_FALSE(Until([&] { return !Account().empty(); }, 2.5));
  EXPECT_TRUE(QueltOrganizer::Folders("documents").empty());
}
