#pragma once
#include "app/activity/questions/QuestionType.h"
#include "app/activity/quizzes/QuizAttempt.h"

namespace Quelt::Creator {

// The quiz card's verdict on an answer: right or wrong, how many tries are left, what would have been right, a tip. And
// the words for a whole result, which are the same on cards, boards and pages, and in files.
class QuizVerdict {
 public:
  static void Draw(Node& parent, const QuizAttempt& attempt, const QuizItem& item, bool marking, bool showRight);
  static std::string Points(double points);               // "2.5"
  static std::string Score(const QuizResult& result);     // "20 / 40"
  static std::string Mark(const QuizResult& result);      // "Passed"; empty where nobody has to
  static std::string Standing(const QuizResult& result);  // both
};

}  // namespace Quelt::Creator
