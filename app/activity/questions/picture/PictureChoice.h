#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// Pictures as answers, with captions, each to be seen large. One press answers, or several are picked.
class PictureChoice final : public QuestionTypeBase {
 public:
  PictureChoice();
  Json CreateDefault(const std::string& language) const override;
  std::vector<std::string_view> Validate(const QuizItem& item) const override;
  bool CanBeAnswered(const QuizItem& item) const override { return !Choices(item).empty(); }
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
};

}  // namespace Quelt::Creator
