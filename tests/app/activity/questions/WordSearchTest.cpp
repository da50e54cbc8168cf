/*
 * Checks the word search from the hidden grid to the finger that solves it. A list of words
 * becomes question data, from which a puzzle with cells and placements is made for one language.
 * The tests read words back out of the grid, grade lists of found ids, and drag across a real grid
 * on a stage. They can make the puzzle a second time to learn where the words stand, because the
 * same question and language give the same cells.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/words/WordSearch.h"
#include "app/activity/questions/words/WordSearchDrag.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

struct WordSearches : testing::Test {
  Stage stage{StartQuelt};
  QuizItem item;
  const IQuestionType& type = *QuestionTypes::Get("words");
  // The words get the ids "a", "b", "c" in their order, which the tests use in answers. The size
  // is set last, so that it holds whatever FromRow has written.
  void Hide(const std::vector<std::string>& words, int size = 10) {
    item.data = Json::object();
    type.FromRow(item, words, "en");
    item.data["size"] = size;
  }
  // What stands in the cells that a word is said to cover.
  static std::u32string Read(WordSearch::Puzzle& puzzle, const WordSearch::Placement& at) {
    // Reads from the first letter to the last, so a word that runs backwards comes out the right
    // way round.
    return puzzle.Line(at.x, at.y, at.EndX(), at.EndY());
  }
};

TEST_F(WordSearches, HideEveryWordThatFits) {
  const std::vector<std::string> words{"Evaporate", "Vapour", "Glacier", "Rivers",  "Condensing", "Streams",
                                       "Thunder",   "Clouds", "Oceans",  "Springs", "Puddles"};
  for (int question = 0; question < 40; ++question) {
    item.id = "q" + std::to_string(question);
    Hide(words);
    item.data["backwards"] = question % 2 == 1;
    WordSearch::Puzzle puzzle = WordSearch::Make(item, "en");
    // Has to stop the test if a word is left out: the loop below dereferences the placement of
    // each one.
    ASSERT_EQ(puzzle.placements.size(), words.size()) << item.id;
    const QuizWords hidden = WordSearch::Hidden(item);
    for (const QuizWord& word : hidden) {
      const WordSearch::Placement& at = *puzzle.Of(word.Id());
      EXPECT_EQ(Read(puzzle, at), WordSearch::Letters(word.text.In("en")));
      // Steps such as (1, 0), (0, 1) and (1, 1) pass. (1, -1) doesn't, as its product is negative.
      // The reverse ones, such as (-1, 0), pass only in odd rounds, in which backwards is on.
      EXPECT_TRUE(at.dx * at.dy >= 0 && (question % 2 || at.dx + at.dy > 0)) << at.dx << " " << at.dy;
    }
    // A new shuffle at each call would move the words under a player whose grid is built again.
    EXPECT_EQ(WordSearch::Make(item, "en").cells, puzzle.cells);
  }
}

TEST_F(WordSearches, HideTheLettersOfTheLanguageOnePlaysIn) {
  // Accents go, letters become capitals, digits stay, and blanks and signs are dropped.
  EXPECT_EQ(WordSearch::Letters("Café au lait, n°2!"), U"CAFEAULAITN2");
  Hide({"Rain"});
  item.data["words"][0]["text"]["fr"] = "Pluie";
  WordSearch::Puzzle french = WordSearch::Make(item, "fr");
  EXPECT_EQ(Read(french, french.placements.at(0)), U"PLUIE");
  Hide({"Νερό", "Βροχή"});
  // The letters that fill the grid have to be Greek as well: Latin ones would show at once where
  // no word is.
  for (const char32_t letter : WordSearch::Make(item, "el").cells) EXPECT_GT(letter, U'Z');
}

TEST_F(WordSearches, SayWhichWordsAreTooLong) {
  // Seven letters don't fit into 6 cells. "-- !" has no letters, so it is neither placed nor named
  // as a second problem.
  struct {
    std::vector<std::string> words;
    int size;
    std::vector<std::string_view> problems;
    size_t placed;
  } cases[] = {{{"abcdef"}, 3, {}, 1},  // the smallest grid is 6 wide
               {{"abcdefg", "-- !"}, 6, {"quiz.check.wordTooLong"}, 0},
               {{}, 10, {"quiz.check.oneWord"}, 0}};
  for (const auto& one : cases) {
    Hide(one.words, one.size);
    EXPECT_EQ(type.Validate(item), one.problems);
    EXPECT_EQ(WordSearch::Make(item, "en").placements.size(), one.placed);
  }
}

TEST_F(WordSearches, CountEachWordOnce) {
  // The blank row gets no id, so Oslo is "c" and three words are to be found.
  Hide({"Paris", "Rome", " ", "Oslo"});
  struct {
    const char* answer;
    bool right;
    int mistakes;
  } cases[] = {{R"({"found": ["c", "a", "b"]})", true, 0},
               {R"({"found": ["a", "a", "a", "zz"]})", false, 2},
               {R"({"found": {"a": 1}})", false, 3},
               {"[1]", false, 3},
               {"null", false, 3}};
  // Ids that are repeated or unknown don't count: "a" three times and "zz" are one word found,
  // hence 2 mistakes and a fraction of 1 / 3. Anything that isn't an object with a list counts as
  // nothing found.
  for (const auto& one : cases) {
    const QuizGrade grade = type.Grade(item, Json::parse(one.answer));
    EXPECT_EQ(grade.right, one.right) << one.answer;
    EXPECT_EQ(grade.mistakes, one.mistakes) << one.answer;
    EXPECT_FLOAT_EQ(grade.fraction, static_cast<float>(3 - one.mistakes) / 3) << one.answer;
  }
  const Json twice = Json::parse(R"({"found": ["b", "b"]})");
  // Bar 1 belongs to "b". It counts people, not entries: two of them named it twice each, which
  // makes 2, and the null answer adds nothing.
  EXPECT_EQ(type.Summary(item, {twice, twice, Json()}, "en")[1].value, 2);
}

TEST_F(WordSearches, HideNoEmptyRow) {
  Hide({"Paris", "Rome"});
  QuizWords words = QuestionTypes::Words(item.data, "words");
  // A row that an author has added but not filled in must not become a word that nobody can find.
  words.push_back(QuestionTypes::Word("c", "en", ""));
  QuestionTypes::SetWords(item.data, "words", words);
  EXPECT_TRUE(type.Grade(item, Json::parse(R"({"found": ["a", "b"]})")).right);
}

TEST_F(WordSearches, AreSolvedWithTheMouseAndTheKeys) {
  Node& screen = stage.Add("Screen");
  screen.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  screen.Add<PointerTester>();
  Node& column = CreatorUI::Column(screen, "Column", 8).SetSize({900, 900});
  item.id = "q1";
  Hide({"Party", "Art"});
  std::vector<Json> answers;
  auto play = Make<QuizPlayContext>();
  play->item = QuizItem(item);
  play->language = "en";
  play->Answer = [&](const Json& answer) { answers.push_back(answer); };
  type.BuildPlayer(column, *play);
  stage.Run(0.4);

  auto& drag = *screen.Below<WordSearchDrag>();
  // Equal to the grid on the stage, since id, words, size and language are the same.
  const WordSearch::Puzzle puzzle = WordSearch::Make(item, "en");
  const WordSearch::Placement& party = *puzzle.Of("a");
  // The middle of letter k of PARTY on the stage, counted from 0, so ART lies from 1 to 3.
  auto at = [&](int k) {
    const Vector2 centre =
        WordSearchDrag::Centre(party.x + party.dx * k, party.y + party.dy * k, drag.cell, drag.step, drag.span);
    return stage.Reach(drag.node()) + centre;
  };
  // ART counts within PARTY, too.
  stage.Drag(at(1), at(3));
  // A found word is kept in the state at once; the answer is sent when the last one is found.
  EXPECT_EQ((*play->state)["found"], Json::array({"b"}));
  EXPECT_TRUE(answers.empty());
  stage.Drag(at(4), at(0));  // from its end
  EXPECT_EQ(answers, std::vector<Json>{Json::parse(R"({"found": ["b", "a"]})")});

  // In another language the same words are marked where they stand there.
  play->item.data["words"][0]["text"]["fr"] = "Lumière";
  play->language = "fr";
  // The old grid has to be gone first, or the searches below could find it instead of the new one.
  DestroyNow(column);
  type.BuildPlayer(CreatorUI::Column(screen, "Column", 8).SetSize({900, 900}), *play);
  stage.Run(0.1);
  const auto& french = *screen.Below<WordSearchDrag>();
  const WordSearch::Puzzle there = WordSearch::Make(play->item, "fr");
  const WordSearch::Placement& light = *there.Of("a");
  auto centre = [&](int x, int y) { return WordSearchDrag::Centre(x, y, french.cell, french.step, french.span); };
  // A mark spans its whole word, so its centre lies halfway between the first and the last letter.
  const Vector2 middle = (centre(light.x, light.y) + centre(light.EndX(), light.EndY())) / 2;
  const Node& mark = *stage.Find("Marks").children()[1];  // after the one that is drawn with the mouse
  EXPECT_EQ(mark.Get<Box>()->anchoredPosition(), middle);
}

TEST_F(WordSearches, AFingerMayMissTheEndsOfAWordByOneLetter) {
  AsPhone(stage);
  Node& screen = stage.Add("Screen");
  screen.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  screen.Add<PointerTester>();
  Hide({"Party"});
  auto play = Make<QuizPlayContext>();
  play->item = QuizItem(item);
  play->language = "en";
  type.BuildPlayer(CreatorUI::Column(screen, "Column", 8).SetSize({900, 900}), *play);
  stage.Run(0.4);
  const auto& drag = *screen.Below<WordSearchDrag>();
  // A copy, because the puzzle that it comes from is gone after this statement.
  const WordSearch::Placement party = *WordSearch::Make(item, "en").Of("a");
  const auto pick = [&](int first, int last) {
    drag.picked(party.x + first * party.dx, party.y + first * party.dy, party.x + last * party.dx,
                party.y + last * party.dy);
    return (*play->state)["found"].size();
  };
  // From 0 to 2 ends two letters before the last one, 4, and is refused. From 1 to 4 misses only
  // the start, by one, and counts.
  EXPECT_EQ(pick(0, 2), 0u);
  EXPECT_EQ(pick(1, 4), 1u);
}

TEST(WordSearchDrags, SnapToEightDirections) {
  WordSearchDrag drag;
  drag.n = 10;
  // The line takes the nearest of eight directions and the longer of the two distances. From (8,
  // 2) to (5, 9) that is 3 across and 7 down, just nearer to a diagonal, so it ends 7 steps on, at
  // (1, 9). From (8, 8) to (9, 5) it stays straight and ends at (8, 5).
  struct {
    int fromX, fromY, toX, toY, endX, endY;
  } cases[] = {{0, 0, 5, 1, 5, 0}, {0, 0, 5, 4, 5, 5}, {4, 4, 4, 4, 4, 4}, {4, 4, 0, 1, 0, 0},
               {8, 8, 9, 5, 8, 5}, {7, 2, 9, 0, 9, 0}, {8, 2, 5, 9, 1, 9}};
  for (const auto& one : cases) {
    drag.sx = one.fromX;
    drag.sy = one.fromY;
    drag.Snap(one.toX, one.toY);
    EXPECT_EQ(std::pair(drag.ex, drag.ey), std::pair(one.endX, one.endY)) << one.toX << " " << one.toY;
  }
}

}  // namespace
