#pragma once
#include "app/activity/questions/QuestionType.h"
#include "app/activity/quizzes/QuizAttempt.h"

namespace Quelt::Creator {

// What the quiz card says of an answer: right or wrong, how many tries are left, what would have been right, a tip.
class QuizVerdict {
 public:
  static void Draw(Node& parent, const QuizAttempt& attempt, const QuizItem& item, bool marking, bool showRight);
  static std::string Points(float points);  // "2.5"
};

}  // namespace Quelt::Creator
