#pragma once
#include <functional>

#include "app/activity/questions/QuestionType.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// Learners put an offer together from choices that add to its worth or take from it. Some may be required.
class BuildOffer final : public QuestionTypeBase {
 public:
  BuildOffer();
  // The effects of a choice, as marked-up words for the line below it: "Budget −20 · Trust +5".
  static inline PerRun<std::function<std::string(const QuizWord& choice, const Node& at)>> Effects;
  static QuizWords Options(const QuizItem& item) { return Choices(item); }
  static float Full(const Json& data) { return std::max(NumberOf(data, "full", 100), 1.0f); }
  static float Pass(const Json& data) { return std::clamp(NumberOf(data, "pass", 100), 1.0f, 100.0f); }  // percent

  Json CreateDefault(const std::string& language) const override;
  std::vector<std::string_view> Validate(const QuizItem& item) const override;
  bool CanBeAnswered(const QuizItem& item) const override { return !Options(item).empty(); }
  void BuildEditor(Node& parent, QuizEditContext& context) const override;
  void BuildPlayer(Node& parent, QuizPlayContext& context) const override;
  QuizGrade Grade(const QuizItem& item, const Json& answer) const override;
  std::string Describe(const QuizItem& item, const Json& answer, const std::string& language) const override;
  std::vector<QuizBar> Summary(const QuizItem& item, const std::vector<Json>& answers,
                               const std::string& language) const override;
};

}  // namespace Quelt::Creator
