/*
 * Keeps the settings of a word search and judges which of its words were found. Hidden decides
 * which words count, and validation, grading, description and results all start from it, so their
 * numbers agree. An answer is an object with the ids of the found words, which Found checks
 * against that list. The small readers Size, Diagonal, Backwards and LineUse supply a default
 * where the item has no value, and the editor shows the same ones.
 */
#include "app/activity/questions/words/WordSearch.h"

#include "app/activity/questions/QuestionTypes.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

constexpr int Sizes[]{8, 10, 12, 14};
// Limits the rows that the editor offers.
constexpr size_t MostWords = 12;

}  // namespace

WordSearch::WordSearch()
    : QuestionTypeBase({.id = "words",
                        .group = "write",
                        .icon = "search",
                        .place = 8,
                        .parts = true,
                        .columns = {"quiz.sheet.words"},
                        .spread = true}) {}

QuizWords WordSearch::Hidden(const QuizItem& item) {
  QuizWords words = QuestionTypes::Words(item.data, "words");
  // One language with letters is enough to keep a word. The two blank words of a new item both go,
  // so it starts with nothing to find.
  std::erase_if(words, [](const QuizWord& word) {  // nobody can find one without letters
    return std::ranges::none_of(word.text.ByLanguage, [](const auto& entry) { return !Letters(entry.second).empty(); });
  });
  return words;
}
// Kept within 6 to 14 whatever the data holds: 3 becomes 6, 20 becomes 14, and a missing size is
// 10.
int WordSearch::Size(const QuizItem& item) { return std::clamp(IntOf(item.data, "size", 10), 6, 14); }
bool WordSearch::Diagonal(const QuizItem& item) { return FlagOf(item.data, "diagonal", true); }
bool WordSearch::Backwards(const QuizItem& item) { return FlagOf(item.data, "backwards"); }
std::string_view WordSearch::LineUse(const QuizItem& item) {
  // A missing or unknown value falls back to the clue.
  return TextOf(item.data, "lineUse") == LineOnFind ? LineOnFind : LineClue;
}

std::vector<std::string> WordSearch::Found(const QuizItem& item, const Json& answer) {
  const std::vector<std::string> named = Ids(PartOf(answer, "found"));
  std::vector<std::string> found;
  // Going through the item's words, not the answer's ids, drops unknown ids and repeats: "a", "a",
  // "x" gives just "a".
  for (const QuizWord& word : Hidden(item)) {
    if (std::ranges::find(named, word.Id()) != named.end()) found.push_back(word.Id());
  }
  return found;
}

Json WordSearch::CreateDefault(const std::string& language) const {
  Json data = Json::object();
  data["size"] = 10;
  data["diagonal"] = true;
  data["backwards"] = false;
  QuizWords words;
  // Two blank words give the editor rows to start with.
  for (const char* id : {"a", "b"}) words.push_back(QuestionTypes::Word(id, language, ""));
  QuestionTypes::SetWords(data, "words", words);
  return data;
}

std::vector<std::string_view> WordSearch::Validate(const QuizItem& item) const {
  const QuizWords words = Hidden(item);
  std::vector<std::string_view> problems;
  if (words.empty()) problems.push_back("quiz.check.oneWord");
  // In any language: each is hidden for those who play in it.
  const bool tooLong = std::ranges::any_of(words, [&](const QuizWord& word) {
    return std::ranges::any_of(word.text.ByLanguage, [&](const auto& entry) {
      // Letters are counted, not the text as typed: ten fit a size of 10, eleven don't.
      return Letters(entry.second).size() > static_cast<size_t>(Size(item));
    });
  });
  // Reported once, however many words are too long.
  if (tooLong) problems.push_back("quiz.check.wordTooLong");
  return problems;
}

void WordSearch::BuildEditor(Node& parent, QuizEditContext& context) const {
  CreatorUI::Overline(parent, "quiz.edit.words");
  CreatorUI::Hint(parent, "quiz.words.hint");
  QuestionTypes::WordRows(parent, context,
                          {.key = "words",
                           .addKey = "quiz.edit.addWord",
                           .least = 1,
                           .most = MostWords,
                           .feedback = true,
                           .placeholderKey = "quiz.words.word"});

  QuestionTypes::PickNumber(CreatorUI::LabelledRow(parent, "quiz.words.size", 140), context, "size", Sizes,
                            Size(context.item()),
                            [](int size) { return std::to_string(size) + " x " + std::to_string(size); });

  auto ask = [&](const std::string& key, bool on) {
    // The key is copied, since the switch calls this after ask has returned.
    auto write = [&context, key](bool now) {
      context.Data()[key] = now;
      context.Changed();
    };
    CreatorUI::SwitchRow(parent, "quiz.words." + key, "", on, {&context, write});
  };
  ask("diagonal", Diagonal(context.item()));
  ask("backwards", Backwards(context.item()));

  CreatorUI::Label(parent, "quiz.words.lineUse", TextRole::BodySmall);
  auto use = [&context](int chosen) {
    // The choice is stored by its index, so LineUses has to keep the order of the options below.
    context.Data()["lineUse"] = LineUses[static_cast<size_t>(chosen)];
    context.Changed();
  };
  // The comparison serves as the index: false is 0, the clue, and true is 1, the line on a find.
  CreatorUI::Choice(parent, "LineUse", {"quiz.words.lineUse.clue", "quiz.words.lineUse.found"},
                    LineUse(context.item()) == LineOnFind, {&context, use}, {},
                    {"quiz.words.lineUse.clue.tip", "quiz.words.lineUse.found.tip"});
}

QuizGrade WordSearch::Grade(const QuizItem& item, const Json& answer) const {
  const size_t all = Hidden(item).size(), found = Found(item, answer).size();
  // Without words the share is 0 instead of a division by zero, and the answer isn't right either.
  const float share = all ? static_cast<float>(found) / static_cast<float>(all) : 0;
  // Three of four words give a share of 0.75, not right, with 1 left. Found never exceeds the
  // hidden words, so the difference can't wrap around.
  return {all > 0 && found == all, share, static_cast<int>(all - found)};
}

std::string WordSearch::Describe(const QuizItem& item, const Json& answer, const std::string& language) const {
  return QueltLoc::GetIn(language, "quiz.words.found",
                         {static_cast<int>(Found(item, answer).size()), static_cast<int>(Hidden(item).size())});
}

std::vector<QuizBar> WordSearch::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                         const std::string& language) const {
  std::vector<QuizBar> bars = QuestionTypes::CountWords(
      Hidden(item), answers, language, [](const Json& answer) { return Ids(PartOf(answer, "found")); });
  // A bar counts finds of a hidden word, so none of them stands for a wrong answer.
  for (QuizBar& bar : bars) bar.right = true;
  return bars;
}

// Each cell is a word.
void WordSearch::FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const {
  QuizWords words;
  for (const std::string& cell : cells) {
    const std::string text = Text::Trim(cell);
    // The new id is chosen with the words so far in view, so the list has to grow one by one.
    // Blank cells are skipped: "sun", "", "moon" gives two words.
    if (!text.empty()) words.push_back(QuestionTypes::Word(QuestionTypes::NewWordId(words), language, text));
  }
  // Replaces the earlier words, even with an empty list if no cell was filled.
  QuestionTypes::SetWords(item.data, "words", words);
}

}  // namespace Quelt::Creator
