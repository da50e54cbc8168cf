#pragma once
#include <map>

#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// A table whose cells learners fill with the texts of their column. Each row that is wholly right earns a part.
class MatchTable final : public QuestionTypeBase, public IKeepsRight {
 public:
  static constexpr size_t LeastRows = 2, MostRows = 8, LeastColumns = 2, MostColumns = 4;

  // A table as it is read from a question.
  struct Table {
    explicit Table(const QuizItem& item);
    std::vector<std::string> rows;
    QuizWords columns, cells;
    size_t open = 0;  // the first column to fill; 1 if the first one names the rows

    static std::string CellId(std::string_view row, const QuizWord& column);
    const QuizWord* Cell(std::string_view id) const;
    std::vector<const QuizWord*> In(const QuizWord& column) const;
    // The text of a card is that of the cell, in any language of the quiz.
    bool Fits(const std::string& card, const std::string& cellId) const;
    bool Right(const std::string& row, const Json& placed) const;
    std::string Label(const std::string& row, const std::string& language) const;  // its first cell

   private:
    std::map<std::string, size_t, std::less<>> places_;
  };

  MatchTable();
  Json CreateDefault(const std::string& language) const override;
  std::vector<std::string_view> Validate(const QuizItem& item) const override;
  bool CanBeAnswered(const QuizItem& item) const override;
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
  void KeepRight(const QuizItem& item, const Json& tried, Json& state) const override;
};

}  // namespace Quelt::Creator
