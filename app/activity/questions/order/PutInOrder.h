#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// Items that learners bring into their right order: they drag them, or press two that change places.
class PutInOrder final : public QuestionTypeBase, public IKeepsRight, public IShowsRight {
 public:
  using Order = std::vector<std::string>;  // ids of items
  // After an item was dragged to a place. Those that are pinned stay where they are.
  static Order Moved(const Order& before, const Order& pinned, const std::string& id, size_t to);

  PutInOrder();
  Json CreateDefault(const std::string& language) const override;
  std::vector<std::string_view> Validate(const QuizItem& item) const override;
  bool CanBeAnswered(const QuizItem& item) const override;
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
  std::string RightWords(const QuizItem& item, const std::string& language) const override;
  void FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const override;
  void KeepRight(const QuizItem& item, const Json& tried, Json& state) const override;
};

}  // namespace Quelt::Creator
