#pragma once
#include "app/activity/quizzes/QuizAttempt.h"
#include "app/activity/roles/Podium.h"
#include "app/interface/panels/CreatorModal.h"

namespace Quelt::Creator {

// The ranking between two questions of a live run and at its end, and the buttons of whoever leads it.
class QuizBoard {
 public:
  static constexpr size_t Best = 5;  // and oneself
  static void Draw(CreatorModal& modal, const QuizAttempt& attempt);
  // The first ones when it is over; none where its makers show no ranking, or nobody has points.
  static Podium::Winners Winners(const QuizAttempt& attempt);
  static void DrawOthers(Node& body, const QuizAttempt& attempt, bool all);  // who didn't win; not all: only oneself
  static std::string_view WaitsFor(const QuizRunState& run);  // the key of what comes after this question
  static void RunnerControls(Node& bar, const QuizAttempt& attempt);
  // First in the row, far from the button that they press after each question.
  static void AddEnd(Node& footer, const QuizAttempt& attempt);
};

}  // namespace Quelt::Creator
