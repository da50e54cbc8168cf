#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// For types whose answers have several parts, each right or wrong.
class AnswerParts {
 public:
  static QuizGrade Grade(size_t hits, size_t all);
  // The same on every device, and in each build of the question.
  static Random By(const QuizItem& item, std::string_view of);
  // Words that somebody wrote, with a line of ours below them.
  static void SetNote(Label& label, std::string_view words, std::string_view note, const Color& colour);
  // One bar for each part, as high as the number of answers that have it right.
  template <class Label, class Right>
  static std::vector<QuizBar> Count(size_t parts, const std::vector<Json>& answers, Label label, Right right) {
    std::vector<QuizBar> bars;
    for (size_t i = 0; i < parts; ++i) bars.push_back({label(i), 0, true});
    for (const Json& answer : answers) {
      if (!answer.is_object()) continue;
      for (size_t i = 0; i < parts; ++i) bars[i].value += right(i, answer) ? 1.0f : 0.0f;
    }
    return bars;
  }
};

}  // namespace Quelt::Creator
