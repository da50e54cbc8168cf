/*
 * Declares the question with one right answer, which reads its choices from the item on each call
 * and keeps no state of its own between calls.
 */
#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// Several answers, one of them right. A press on one is the answer.
class SingleChoice final : public QuestionTypeBase {
 public:
  SingleChoice();
  Json CreateDefault(const std::string& language) const override;
  std::vector<std::string_view> Validate(const QuizItem& item) const override;
  // Looser than Validate, which asks for two answers and exactly one right: a single choice is
  // enough here, so an item can be answerable and still have problems.
  bool CanBeAnswered(const QuizItem& item) const override { return !Choices(item).empty(); }
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
  void FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const override;
};

}  // namespace Quelt::Creator
