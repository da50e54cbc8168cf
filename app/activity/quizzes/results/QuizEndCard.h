#pragma once
#include "app/activity/quizzes/QuizAttempt.h"
#include "app/interface/panels/CreatorModal.h"

namespace Quelt::Creator {

// How a quiz went: the score and whether that is enough, what a host still has to read, all answers, and what comes
// next. Or just a score that floats in the air.
class QuizEndCard {
 public:
  static bool Floats(const QuizAttempt& attempt);
  static void FloatAndClose(const QuizAttempt& attempt);
  static void Draw(CreatorModal& modal, const QuizAttempt& attempt, const std::string& list, const std::string& task);
};

}  // namespace Quelt::Creator
