/*
 * Builds the square of letters for a question in one language. Make reduces the words to bare
 * capitals, tries them in one grid after another, keeps the grid that holds the most, and fills
 * its free cells with other letters. Until then a cell of 0 means free, which Fits relies on.
 * FindPlace writes into the grid only once Fits has agreed, so a failed word leaves no trace.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/words/WordSearch.h"
#include "base/Text.h"
#include "base/data/Hash.h"

// How words are hidden. All draws come from one generator, seeded by the question: their order decides the grid.

namespace Quelt::Creator {

namespace {

constexpr uint32_t Seed = 0x5EED;
// Changing this, the two limits below or the order of the words can move the words of existing
// questions.
constexpr int Attempts = 200;  // for each word
constexpr int Redraws = 20;    // of a grid in which a word found no place
constexpr int Growth = 6;      // cells by which a full grid may grow
constexpr std::u32string_view Filler = U"ABCDEFGHIJKLMNOPRSTUVE";

struct Way {
  int dx, dy;
};

struct Hiding {
  std::string id;
  std::u32string letters;
};

std::vector<Way> Ways(const QuizItem& item) {
  std::vector<Way> ways{{1, 0}, {0, 1}};
  if (WordSearch::Diagonal(item)) ways.push_back({1, 1});
  // Counted before the loop, which adds to the same list. With both options on there are six ways:
  // a diagonal runs down to the right or back up to the left, not along the other slant.
  const size_t forwards = ways.size();
  for (size_t i = 0; WordSearch::Backwards(item) && i < forwards; ++i) ways.push_back({-ways[i].dx, -ways[i].dy});
  return ways;
}

// Greek words would stand out among Latin letters: those of another script are hidden among their own.
std::u32string FillerFor(const std::vector<Hiding>& words) {
  std::u32string others;
  size_t latin = 0;
  for (const Hiding& word : words) {
    for (const char32_t letter : word.letters) {
      if (letter < 0x250)
        ++latin;
      else
        others += letter;
    }
  }
  // Repeats are kept, so frequent letters stay frequent. A tie, or no words at all, gives Filler,
  // so the result is not empty when Make draws from it.
  return others.size() > latin ? others : std::u32string(Filler);
}

bool Fits(WordSearch::Puzzle& puzzle, const WordSearch::Placement& at, const std::u32string& letters) {
  // The start is drawn inside the square and the way is straight, so checking the end is enough.
  if (!puzzle.Has(at.EndX(), at.EndY())) return false;
  for (int k = 0; k < at.length; ++k) {
    const char32_t there = puzzle.At(at.x + at.dx * k, at.y + at.dy * k);
    // Words may cross, or even lie within each other, where their letters agree.
    if (there && there != letters[static_cast<size_t>(k)]) return false;
  }
  return true;
}

bool FindPlace(WordSearch::Puzzle& puzzle, const Hiding& word, const std::vector<Way>& ways, Random& random) {
  WordSearch::Placement at{.id = word.id, .length = static_cast<int>(word.letters.size())};
  for (int attempt = 0; attempt < Attempts; ++attempt) {
    const Way way = ways[static_cast<size_t>(random.Below(static_cast<int>(ways.size())))];
    at.dx = way.dx;
    at.dy = way.dy;
    at.x = random.Below(puzzle.size);
    at.y = random.Below(puzzle.size);
    if (!Fits(puzzle, at, word.letters)) continue;
    for (int k = 0; k < at.length; ++k)
      puzzle.At(at.x + at.dx * k, at.y + at.dy * k) = word.letters[static_cast<size_t>(k)];
    puzzle.placements.push_back(at);
    return true;
  }
  return false;
}

}  // namespace

std::u32string WordSearch::Puzzle::Line(int fromX, int fromY, int toX, int toY) {
  const int wide = toX - fromX, high = toY - fromY, length = std::max(std::abs(wide), std::abs(high));
  const bool straight = !wide || !high || std::abs(wide) == std::abs(high);
  if (!straight || !Has(fromX, fromY) || !Has(toX, toY)) return {};
  std::u32string letters;
  // On a straight line each division gives -1, 0 or 1: from 5, 2 to 2, 5 the steps are -1 and 1,
  // and four letters are read. A single cell has length 0 and must not divide.
  for (int k = 0; k <= length; ++k)
    letters += At(fromX + (length ? wide / length * k : 0), fromY + (length ? high / length * k : 0));
  return letters;
}

const WordSearch::Placement* WordSearch::Puzzle::Of(std::string_view id) const {
  auto found = std::ranges::find(placements, id, &Placement::id);
  return found == placements.end() ? nullptr : &*found;
}

std::u32string WordSearch::Letters(std::string_view text) {
  std::u32string letters;
  for (const char32_t character : Text::Characters(Text::WithoutAccents(text))) {
    if (Text::IsLetter(character) || Text::IsDigit(character)) letters += Text::Upper(character);
  }
  return letters;
}

WordSearch::Puzzle WordSearch::Make(const QuizItem& item, const std::string& language) {
  const int size = Size(item);
  std::vector<Hiding> words;
  for (const QuizWord& word : Hidden(item)) {
    Hiding hiding{word.Id(), Letters(QuestionTypes::Say(word.text, language))};
    // Measured against the starting size, even though the grid may grow later.
    if (!hiding.letters.empty() && hiding.letters.size() <= static_cast<size_t>(size))
      words.push_back(std::move(hiding));
  }
  // Long words go first, while there is most room. Equal lengths keep the question's order, so the
  // draws stay the same.
  std::ranges::stable_sort(words, std::ranges::greater{}, [](const Hiding& word) { return word.letters.size(); });

  const std::vector<Way> ways = Ways(item);
  Random random(Hash::OfText(item.id) ^ Seed);
  Puzzle best;
  // At size 10, draws 0 to 19 use 10 cells a side, 20 to 39 use 11, and the last of the 140 use
  // 16.
  for (int draw = 0; draw < Redraws * (Growth + 1); ++draw) {
    Puzzle puzzle;
    puzzle.size = size + draw / Redraws;
    puzzle.cells.resize(static_cast<size_t>(puzzle.size * puzzle.size));
    for (const Hiding& word : words) FindPlace(puzzle, word, ways, random);
    // Only a grid with more words replaces the best, so a tie keeps the earlier one, which is
    // never the larger.
    if (!best.size || puzzle.placements.size() > best.placements.size()) best = std::move(puzzle);
    if (best.placements.size() == words.size()) break;
  }
  const std::u32string filler = FillerFor(words);
  for (char32_t& cell : best.cells) {
    if (!cell) cell = filler[static_cast<size_t>(random.Below(static_cast<int>(filler.size())))];
  }
  return best;
}

}  // namespace Quelt::Creator
