#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// A value on a scale of 3 to 10 steps: numbers, stars or faces.
class RatingScale final : public QuestionTypeBase {
 public:
  static constexpr const char *Numbers = "numbers", *Stars = "stars", *Faces = "faces";
  static constexpr std::array<std::string_view, 3> Styles{Numbers, Stars, Faces};
  static int Max(const QuizItem& item);
  static std::string Style(const QuizItem& item);  // numbers, where the scale is too long for signs

  RatingScale();
  Json CreateDefault(const std::string& language) const override;
  std::vector<QuizChoice> Branches(const QuizItem& item, const std::string& language) const override;
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem&, const Json&) const override { return {true, 0, 0}; }
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
};

}  // namespace Quelt::Creator
