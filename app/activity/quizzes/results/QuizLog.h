#pragma once
#include "app/activity/quizzes/QuizAttempt.h"

namespace Quelt::Creator {

// Writes what happens in quizzes into the session's log, from which the results are read later.
class QuizLog {
 public:
  static bool Records(const QuizAttempt& attempt);
  static void Launched(const QuizRunState& run, const QuizDef& quiz);
  static void Answered(const QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer);
  static void Finished(const QuizAttempt& attempt, const QuizResult& result, bool decided = false);  // by a host, later
  static void Left(const QuizAttempt& attempt);
};

}  // namespace Quelt::Creator
