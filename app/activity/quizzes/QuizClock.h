#pragma once
#include "app/activity/quizzes/QuizAttempt.h"

namespace Quelt::Creator {

// The time one has: for the question of a live run, for a question, and for the whole quiz.
class QuizClock {
 public:
  // Ends what has run out of time, and says how many seconds that which ends first still has. None without a limit.
  static std::optional<double> Keep(QuizAttempt& attempt);
  static std::string Say(int seconds);  // "9", "1:05"

  // Ends a question whose time is up. Words that people read count as they stand: of all else, nothing does that wasn't
  // confirmed.
  static void End(QuizAttempt& attempt);
  static bool IsRead(const QuizItem& item);
};

}  // namespace Quelt::Creator
