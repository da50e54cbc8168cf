/*
 * Declares a question whose item data is a single flag and whose answer is a single boolean. The
 * class has no fields of its own: each method works from the item, answer or context passed to it.
 */
#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// A statement, and two large buttons.
class TrueFalse final : public QuestionTypeBase, public IShowsRight {
 public:
  TrueFalse();
  Json CreateDefault(const std::string& language) const override;
  // There are just two ways on, whatever the item says.
  std::vector<QuizChoice> Branches(const QuizItem& item, const std::string& language) const override;
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
  // Only the first cell is read; further ones are ignored.
  void FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const override;
  std::string RightWords(const QuizItem& item, const std::string& language) const override;
};

}  // namespace Quelt::Creator
