// What counts as read, who hears it, and where it is kept.
#include <gmock/gmock.h>

#include "app/activity/documents/DocPages.h"
#include "app/activity/documents/DocsHost.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltSessions.h"
#include "app/space/elements/QueltRecords.h"
#include "base/data/Files.h"
#include "base/words/Dates.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Scene.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/PlainWorld.h"

using namespace Quelt::Creator;
using testing::ElementsAre, testing::HasSubstr;

namespace {

// plan is a view made by hand, so no document has to be stored or loaded. seen carries the time
// spent from one Read to the next within a test.
struct DocsReadingTest : ElementsTest {
  DocView plan{.reference = "sheet:doc_plan", .title = "Plan"};
  std::map<std::string, float> seen;
  std::vector<std::string> heard;

  void SetUp() override {
    // The lengths differ so that the time needed differs: s1 with its 20 words is read within
    // three seconds, while s2 with 600 takes more than eleven.
    plan.sections = {{.id = "s1", .words = 20, .clues = {{"b1", "gate"}, {"b2", "key"}}, .page = 1},
                     {.id = "s2", .words = 600, .page = 2}};
  }
  void Open(bool keep) {
    TP level = Level();
    level.Textes[0].properties = R"({"docs":{"keepReading":)" + std::string(keep ? "true" : "false") + "}}";
    Enter();
    Furnish(level);
    // What is read is kept with a session, so the scene being loaded is not enough to go on.
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && QueltSessions::Current() != ""; }));
    ASSERT_EQ(QueltDocs::KeepsReading(), keep);
  }
  // Two ticks of half a second for each second: Read(1, 2) makes four ticks on page 1.
  void Read(int page, int seconds) {
    for (int i = 0; i < seconds * 2; ++i) QueltDocs::Tick(plan, page, 0.5f, seen);
  }
};

}  // namespace

TEST_F(DocsReadingTest, SectionsAreReadOnceTheyWereSeenLongEnough) {
  // The three listeners write into one list, so the test also checks the order between them: a
  // section, then its clues, and the document after its last section.
  QueltDocs::SectionRead->Listen(Action<const std::string&, const std::string&>(
      [&](const std::string&, const std::string& section) { heard.push_back(section); }));
  QueltDocs::ClueRead->Listen(Action<const DocView&, const DocClue&>(
      [&](const DocView&, const DocClue& clue) { heard.push_back(clue.words); }));
  QueltDocs::Finished->Listen(
      Action<const std::string&>([&](const std::string& document) { heard.push_back(document); }));
  QueltDocs::RaiseOpened(plan);
  Read(1, 2);
  // One huge step counts as a single second: the 2 seconds from Read and 1 from here make the 3
  // expected below.
  QueltDocs::Tick(plan, 1, 7200, seen);  // the laptop was closed: that is no reading
  EXPECT_THAT(heard, ElementsAre("s1", "gate", "key"));
  EXPECT_EQ(QueltDocs::SecondsOn(plan.reference), 3);
  EXPECT_EQ(QueltDocs::ReadShare(plan.reference), 50);
  Read(2, 11);
  EXPECT_EQ(heard.size(), 3u);
  // The twelfth second on page 2 completes s2 and with it the document. Going back to page 1
  // afterwards must report nothing a second time.
  Read(2, 1);
  Read(1, 3);
  EXPECT_THAT(heard, ElementsAre("s1", "gate", "key", "s2", plan.reference));
  EXPECT_TRUE(QueltDocs::HasRead(plan.reference));
  EXPECT_THAT(QueltDocs::ReadList(), ElementsAre(plan.reference));
}

TEST_F(DocsReadingTest, HalvesThatWereReadOnTwoDevicesMakeAWhole) {
  int finished = 0;
  QueltDocs::Finished->Listen(Action<const std::string&>([&](const std::string&) { ++finished; }));
  QueltDocs::RaiseOpened(plan);
  Read(1, 3);
  // The other device has read the half that is missing here. The sections are united, s1 with s2,
  // so the share becomes 100 and does not stay at the 50 both sides had.
  QueltDocs::Reading(plan.reference).Merge({.read = {"s2"}, .percent = 50});
  Read(1, 1);
  EXPECT_EQ(QueltDocs::ReadShare(plan.reference), 100);
  EXPECT_EQ(finished, 1);
}

TEST_F(DocsReadingTest, ALongDocumentIsFinishedOnce) {
  int finished = 0;
  QueltDocs::Finished->Listen(Action<const std::string&>([&](const std::string&) { ++finished; }));
  plan.sections.clear();
  // Each section has a page of its own and no words, and three seconds are enough for it. Finished
  // must come with the last of the 600 and not again.
  for (int page = 1; page <= 600; ++page) plan.sections.push_back({.id = "p" + std::to_string(page), .page = page});
  for (int page = 1; page <= 600; ++page) Read(page, 3);
  EXPECT_EQ(finished, 1);
}

TEST_F(DocsReadingTest, WhatWasReadIsThereOnTheNextVisitWhereTheSceneKeepsIt) {
  for (bool keep : {true, false}) {
    Open(keep);
    QueltDocs::RaiseOpened(plan);
    Read(1, 3);
    const std::string session = QueltSessions::Current();
    // Leaving has to hand over what was read since the last report, or the next visit would find
    // nothing to bring back.
    Multiplayer::Client().Leave();  // before the next report was due
    ASSERT_TRUE(Until([&] { return !maker; }));
    EXPECT_EQ(QueltDocs::ReadShare(plan.reference), 0) << "it belongs to that scene";
    Open(keep);
    // Where the scene does not keep reading, the wait has to run out without the 50 ever turning
    // up, so the result of Until is compared with keep.
    EXPECT_EQ(Until([&] { return QueltDocs::ReadShare(plan.reference) == 50; }, 6), keep);
    Multiplayer::Client().Leave();
    ASSERT_TRUE(Until([&] { return !maker; }));
  }
}

TEST_F(DocsReadingTest, HostsSeeWhatWasReadAndWhatWasSearchedInVain) {
  Open(false);
  QueltDocs::RaiseOpened(plan);
  Read(1, 3);
  // The last number is how many places were found. The search for ladder found none, and it is the
  // one the host's list has to show.
  QueltDocs::RaiseSearch(plan.reference, "exit", 1);
  QueltDocs::RaiseSearch(plan.reference, "ladder", 0);
  DocsHost::Open();
  const auto says = [&](const std::string& words) {
    const auto labels = Scenes::Kept().Find("QueltDocsHost")->AllBelow<Label>();
    return std::ranges::any_of(labels, [&](const Label* label) { return label->text() == words; });
  };
  EXPECT_TRUE(Until([&] { return says("50% in 0:03"); }));
  EXPECT_TRUE(Until([&] {
    if (says("\"ladder\"")) return true;
    // The condition also acts: it refreshes while the word is missing, but not during a load, so
    // that requests do not pile up.
    if (!says("Loading")) stage.Click("docs.host.refresh");  // what just happened is on its way
    return false;
  }));
}

// Here the service tells nobody what others read.
TEST_F(DocsReadingTest, TheSavedReportLeavesOpenWhatIsNotKnown) {
  PlainWorld::LetOnlyPlay(backend.service, "");
  Open(false);
  Come("lena");
  QueltDocs::RaiseOpened(plan);
  Read(1, 3);
  const std::string folder = Files::Data() + "/reports";
  // On Linux the documents folder is read from user-dirs.dirs in the configuration folder.
  // Pointing XDG_CONFIG_HOME here makes the file dialog save into the test's own folder.
  Files::Write(folder + "/user-dirs.dirs", "XDG_DOCUMENTS_DIR=\"" + folder + "\"\n");
  DocsHost::Open();
  ASSERT_TRUE(Until([&] { return stage.Find("QueltDocsHost").Find("Person"); }));
  // Set only around the click that opens the dialog, so that later code in this process does not
  // see the changed folder.
  setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
  stage.Click("docs.host.csv");
  unsetenv("XDG_CONFIG_HOME");
  stage.Run(0.4);
  stage.Click("FileDialog/Card/Foot/Confirm");
  const std::string today = Dates::FormatLocal(Dates::Now(), "yyyy-MM-dd");
  const std::string report = Files::Read(folder + "/reading_" + today + ".csv").value_or("");
  // Fields that are not known stay empty. A 0 there would claim that lena had read nothing.
  EXPECT_THAT(report, HasSubstr("Plan,,,,,")) << "lena's";
  EXPECT_THAT(report, HasSubstr(",50,3,s1,"));
}
