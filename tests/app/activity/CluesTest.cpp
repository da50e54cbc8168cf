// Clues of a space, and the ids by which one finds them.
#include "app/activity/clues/QueltClues.h"
#include "app/interface/kit/QueltLoc.h"
#include "tests/support/app/ElementsTest.h"

using namespace Quelt::Creator;

namespace {

// Checks how clues from several sources merge into one list, and how ids and titles are made from
// words. ListedClues plays a source: it gives one clue per id and writes the first id of its list
// into kind, so a merged clue tells which source it came from. An empty list does no harm, since
// front() is read only inside the loop.
struct ListedClues final : IClueSource {
  std::vector<std::string> ids;
  bool broken = false;
  explicit ListedClues(std::vector<std::string> ids, bool broken = false) : ids(std::move(ids)), broken(broken) {}
  std::vector<SceneClue> Clues(const ClueScope&) const override {
    if (broken) throw std::runtime_error("no clues today");
    std::vector<SceneClue> clues;
    for (const std::string& id : ids) {
      SceneClue clue{.kind = ids.front()};
      clue.def.id = id;
      clues.push_back(std::move(clue));
    }
    return clues;
  }
};

struct CluesTest : RoomsTest {};

}  // namespace

// Both the first and the third source list "b": All() keeps the one marked "b", while Uses still
// counts two. The throwing source stands between them, so "c" proves that the ones after it are
// still asked.
TEST_F(CluesTest, TheFirstSourceOfAnIdCountsAndABrokenOneHarmsNoOther) {
  QueltClues::Register(Make<ListedClues>(std::vector<std::string>{"b", "a"}));
  QueltClues::Register(Make<ListedClues>(std::vector<std::string>{}, true));
  QueltClues::Register(Make<ListedClues>(std::vector<std::string>{"c", "b", ""}));
  // This clue belongs to no source and has no kind, hence "gone of ;" at the end of the list.
  SceneClue met{.where = "the cellar"};
  met.def.id = "gone";
  QueltClues::Met(met);
  std::string found;
  for (const SceneClue& clue : QueltClues::All()) found += clue.def.id + " of " + clue.kind + "; ";
  EXPECT_EQ(found, "a of b; b of b; c of c; gone of ; ");
  EXPECT_EQ(QueltClues::Uses("b"), 2);
  EXPECT_EQ(QueltClues::Find("gone")->where, "the cellar");
  EXPECT_FALSE(QueltClues::Find(""));
}

TEST_F(CluesTest, EveryNewClueHasAnIdOfItsOwnInAnyScript) {
  for (auto [words, slug] : {std::pair("Éclat du Soleil!", "eclat_du_soleil"),
                             {" --Who? Me-- ", "who_me"},
                             {"?!", ""},
                             {"مفتاح", ""},
                             {"ABCDEFGHIJKLMNOPQRSTUVWXYZABCDEFGHIJKLMN", "abcdefghijklmnopqrstuvwxyzabcdef"}})
    EXPECT_EQ(QueltClues::Slug(words), slug);
  // The first of these words has an empty slug, as the table above shows, so its id can't rest on
  // the slug alone.
  const std::string one = QueltClues::FreeId("مفتاح"), other = QueltClues::FreeId("خاتم");
  EXPECT_NE(one, other);
  EXPECT_TRUE(QueltClues::IsMadeFrom(one, "مفتاح"));
  for (auto [id, made] : {std::pair("old_title", true),
                          {"old_title_3", true},
                          {"old_title_a1b2c3", true},
                          {"old_title_page", false},
                          {"old", false},
                          {"the_old_title", false}})
    EXPECT_EQ(QueltClues::IsMadeFrom(id, "Old title"), made) << id;
}

TEST_F(CluesTest, LongWordsAreCutBetweenWordsForATitle) {
  const std::string thirty = "The keeper of the lighthouse, ";
  // These are 30 characters and the limit is 48, so the cut falls inside the long name and goes
  // back to the space after "Mr.", whose full stop gives way to the dots. In the last case the
  // only space comes after 9 characters, too early to go back to, so the word itself is cut: 10 +
  // 38 = 48.
  for (const auto& [words, title] : std::initializer_list<std::pair<std::string, std::string>>{
           {" short ", "short"},
           {thirty + "Mr. Longerthananynameshouldbeinabook", "The keeper of the lighthouse, Mr..."},
           {std::string(60, 'x'), std::string(48, 'x') + "..."},
           {"Too early " + std::string(60, 'x'), "Too early " + std::string(38, 'x') + "..."}})
    EXPECT_EQ(ClueDef::Fresh(words).Title(), title);
}
