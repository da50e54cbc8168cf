#pragma once
#include "app/activity/quizzes/QuizRuns.h"

namespace Quelt::Creator {

// Shows a run on the screen that was chosen for it: the question of now, or what is going on. The deciding device does
// so for everybody.
class QuizOnScreen final : public Object {
 public:
  static void Boot();
  static Task<> Show(QuizRunState run);
};

}  // namespace Quelt::Creator
