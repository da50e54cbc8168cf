#pragma once
#include "app/activity/quizzes/QuizAttempt.h"
#include "app/interface/panels/CreatorModal.h"

namespace Quelt::Creator {

// The ranking between two questions of a live run, and the buttons of whoever leads it.
class QuizBoard {
 public:
  static constexpr size_t Best = 5;  // and oneself
  static void Draw(CreatorModal& modal, const QuizAttempt& attempt);
  static std::string_view WaitsFor(const QuizRunState& run);  // the key of what comes after this question
  static void RunnerControls(Node& bar, const QuizAttempt& attempt);
};

}  // namespace Quelt::Creator
