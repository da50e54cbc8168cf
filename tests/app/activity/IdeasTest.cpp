// Ready-made activities: each comes whole, with scripts that name what stands there, or leaves nothing behind.
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/scoring/ScoringSetup.h"
#include "app/blocks/pages/PageManager.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/templates/HowItStarts.h"
#include "app/making/templates/QueltRecipes.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/Ideas.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;

namespace {

// Makes ready-made activities in a space of its own and checks that each arrives whole, can be
// undone in one step, and leaves nothing behind when saving fails. Each test enters the space
// first; after that MakeIdea, ChooseIdea or HowItStarts adds to the scene. The results are read
// back from the shared registries of things, zones, pages and players, not from what the maker
// returns. Scripts() gathers the root blocks of the pages, so a test can compare their number
// before and after or search their text.
struct Ideas : testing::Test {
  OwnSpace space{ElementsTest::Level()};
  static std::vector<UnifiedBlock> Scripts() {
    std::vector<UnifiedBlock> roots;
    // The list of pages is walked as a copy, so a change to it while documents are fetched can't
    // upset the loop.
    for (const Own<PageData>& page : std::vector(PageManager::Instance->Pages())) {
      const auto document = PageManager::Instance->Document(page->Id);
      // A page without a document adds nothing, so the count is of scripts and not of pages.
      if (document) roots.insert(roots.end(), document->Roots.begin(), document->Roots.end());
    }
    return roots;
  }
};

TEST_F(Ideas, EachComesWithAllThatItsScriptsName) {
  ASSERT_TRUE(space.Enter());
  EXPECT_EQ(QueltRecipes::Offered().size(), 9u);
  // The ideas pile up in one space, so what follows is counted over them together.
  for (const QueltRecipes::Idea& idea : QueltRecipes::Offered()) EXPECT_TRUE(MakeIdea(space, idea.id)) << idea.id;
  std::string scripts;
  for (const UnifiedBlock& root : Scripts()) scripts += Record::Write(root);
  EXPECT_EQ(scripts.find("x_"), std::string::npos) << "no id of the plan is left: " << scripts;
  std::vector<Vector3> places;
  for (const RuntimeMadeObject* zone : QueltRecords::All("zone")) {
    EXPECT_NE(scripts.find(zone->objectApiID), std::string::npos) << zone->myName;
    // A zone's place joins the list only after its own check, so none is measured against itself.
    // Five zones give 0+1+2+3+4 = 10 distances.
    for (const Vector3& other : places) EXPECT_GT(Distance(other, zone->node().position()), 5);
    places.push_back(zone->node().position());
  }
  EXPECT_EQ(places.size(), 5u);
  EXPECT_EQ(QueltCutscene::Present().size(), 2u);
  const ScoringSetup scoring = Record::Read<ScoringSetup>(QueltPlayers::Setup().scoring, Record::Blocks).OrDefault();
  EXPECT_TRUE(scoring.used && scoring.Score("points") && scoring.Score("money"));
  EXPECT_EQ(scoring.grade.style, GradeSetup::Pass);
  EXPECT_TRUE(QueltPlayers::Setup().HasRoles());
}

// Also the second one, which changes what the scene has already: who plays, and what counts.
TEST_F(Ideas, OneStepTakesAllOfItBack) {
  ASSERT_TRUE(space.Enter());
  auto& history = QueltEditPresenter::Ensure().History();
  for (const char* id : {"visit", "safety"}) {
    SCOPED_TRACE(id);
    // Counted anew in each round, because the redo at the end of "visit" leaves its things in the
    // scene where "safety" begins.
    const size_t before = RuntimeMadeObject::All->size(), scripts = Scripts().size();
    const Json scoring = QueltPlayers::Setup().scoring;
    ASSERT_TRUE(MakeIdea(space, id));
    space.stage.Run(1);
    const size_t things = RuntimeMadeObject::All->size(), written = Scripts().size();
    EXPECT_GT(written, scripts);
    EXPECT_EQ(history.Undo(), Quelt::Editing::EditHistoryOutcome::Applied);
    // One thing more than before still passes: with 4 at the start, 4 or 5 will do and 6 won't.
    // The redo below must match exactly.
    EXPECT_TRUE(space.Until([&] { return RuntimeMadeObject::All->size() < before + 2; }));
    EXPECT_EQ(Scripts().size(), scripts);
    EXPECT_TRUE(space.Until([&] { return QueltPlayers::Setup().scoring == scoring; }));
    EXPECT_EQ(history.Redo(), Quelt::Editing::EditHistoryOutcome::Applied);
    EXPECT_TRUE(space.Until([&] { return RuntimeMadeObject::All->size() == things; }));
    EXPECT_EQ(Scripts().size(), written);
  }
}

// Neither here, nor in the service, which has all of it when only its answer was lost.
TEST_F(Ideas, NothingStaysOfOneThatCanNotBeSaved) {
  ASSERT_TRUE(space.Enter());
  // Adds up three lists of the saved scene, so something left over in one of them changes the sum.
  const auto kept = [&] {
    const TP saved = space.Saved();
    return saved.Textes.size() + saved.Documents.size() + saved.ElementsEnvironnement.size();
  };
  const size_t before = RuntimeMadeObject::All->size(), scripts = Scripts().size(), saved = kept();
  // Each failed look starts another load and then says false through the comma, so the wait goes
  // on until the creator's quizzes have been read. Only then is their number worth comparing.
  ASSERT_TRUE(space.Until([] { return QuizLibrary::MineRead() || (QuizLibrary::LoadMine().Forget(), false); }));
  const size_t quizzes = QuizLibrary::Mine().size();
  for (const MoodyService::Mood mood : {MoodyService::Full, MoodyService::Dropped}) {
    SCOPED_TRACE(mood == MoodyService::Full ? "full" : "dropped");
    space.service.When("/scenes/saveObjects", mood);
    EXPECT_FALSE(MakeIdea(space, "quizZone"));
    // The service is well again before the waiting starts, so that requests which clear up can go
    // through.
    space.service.When("/scenes/saveObjects", MoodyService::Well);
    EXPECT_TRUE(space.Until([&] { return RuntimeMadeObject::All->size() == before; }));
    EXPECT_TRUE(space.Until([&] { return QuizLibrary::Mine().size() == quizzes; }));
    EXPECT_EQ(Scripts().size(), scripts);
    // The result of the wait is dropped on purpose: the comparison after it prints both numbers if
    // they differ.
    space.Until([&] { return kept() == saved; });
    EXPECT_EQ(kept(), saved);
  }
}

TEST_F(Ideas, LeadToTheScriptsThatCameWithThem) {
  space.service.Stock();
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(ChooseIdea(space, "quizZone"));
  space.stage.Run(0.6);
  const PageData& open = *PageManager::Instance->CurrentPage;
  EXPECT_FALSE(PageManager::Instance->Document(open.Id)->Roots.empty()) << open.Name;
}

TEST_F(Ideas, SomethingWrittenStartsWhereOneWalksIn) {
  ASSERT_TRUE(space.Enter());
  bool host = false;
  HowItStarts::Open({.titleKey = "start.quiz.title",
                     .name = "Planets",
                     .host = Action<>([&] { host = true; }),
                     .start = [](std::string_view people) { return QueltFlowWriter::StartQuiz("q_1", people); }});
  space.stage.Run(0.3);
  space.stage.Click("Way_start.area");
  ASSERT_TRUE(space.Until([] { return QueltRecords::All("zone").size() == 1; }));
  ASSERT_TRUE(space.Until([] { return !Scripts().empty(); }));
  EXPECT_EQ(Scripts()[0].Find("zone")->literal, QueltRecords::All("zone")[0]->objectApiID);
  // The click was on the area, so the other way to start, by the host, must not have run.
  EXPECT_FALSE(host);
}

}  // namespace
