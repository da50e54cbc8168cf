#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// Words hidden in a square of letters. Each found one counts; the last one, or a button, hands the answer in.
class WordSearch final : public QuestionTypeBase {
 public:
  static constexpr std::string_view LineClue = "clue", LineOnFind = "found";
  static constexpr std::array<std::string_view, 2> LineUses{LineClue, LineOnFind};

  // Where a word lies: its first cell, the way it runs, and how many letters it has.
  struct Placement {
    std::string id;
    int x = 0, y = 0, dx = 0, dy = 0, length = 0;
    int EndX() const { return x + dx * (length - 1); }
    int EndY() const { return y + dy * (length - 1); }
  };
  // The same on every device, so it is neither stored nor sent.
  struct Puzzle {
    int size = 0;
    std::u32string cells;  // row by row from the top
    std::vector<Placement> placements;
    bool Has(int x, int y) const { return x >= 0 && y >= 0 && x < size && y < size; }
    char32_t& At(int x, int y) { return cells[static_cast<size_t>(y * size + x)]; }
    std::u32string Line(int fromX, int fromY, int toX, int toY);  // empty if it isn't straight
    const Placement* Of(std::string_view id) const;
  };

  WordSearch();
  static QuizWords Hidden(const QuizItem& item);
  static int Size(const QuizItem& item);
  static bool Diagonal(const QuizItem& item);
  static bool Backwards(const QuizItem& item);
  static std::string_view LineUse(const QuizItem& item);
  static std::u32string Letters(std::string_view text);  // as they stand in the grid
  static Puzzle Make(const QuizItem& item, const std::string& language);
  static std::vector<std::string> Found(const QuizItem& item, const Json& answer);  // each once, and only its words

  Json CreateDefault(const std::string& language) const override;
  std::vector<std::string_view> Validate(const QuizItem& item) const override;
  bool CanBeAnswered(const QuizItem& item) const override { return !Hidden(item).empty(); }
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
  void FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const override;
};

}  // namespace Quelt::Creator
