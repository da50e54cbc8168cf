#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// Several answers, any number of them right. Learners pick some and confirm; a part of them earns a part of the points.
class SeveralAnswers final : public QuestionTypeBase, public IKeepsRight {
 public:
  SeveralAnswers();
  bool OfferedIn(std::string_view) const override { return true; }
  Json CreateDefault(const std::string& language) const override;
  std::vector<std::string_view> Validate(const QuizItem& item) const override;
  bool CanBeAnswered(const QuizItem& item) const override { return !Choices(item).empty(); }
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
  void FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const override;
  void KeepRight(const QuizItem& item, const Json& tried, Json& state) const override;
};

}  // namespace Quelt::Creator
