#pragma once
#include "app/activity/quizzes/QuizAttempt.h"

namespace Quelt::Creator {

// The time one has: for the question of a live run, for a question, and for the whole quiz.
class QuizClock {
 public:
  struct Left {
    double seconds, given;  // given: how many there were at first
  };
  // Ends what has run out of time, and says what is left of that which ends first. None without a limit.
  static std::optional<Left> Keep(QuizAttempt& attempt);
  static std::string Say(int seconds);  // "9", "1:05"
};

}  // namespace Quelt::Creator
