#pragma once
#include <set>

#include "app/activity/quizzes/QuizRuns.h"

namespace Quelt::Creator {

// Lets the people whom `--guests` brings answer live quizzes, some right and some wrong, so that one can try a run
// alone.
class QuizCrowd final : public Component {
 public:
  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  void HearRun(const QuizRunState& run, const QuizRunState* before);
  void AnswerNext();
  static Json AnswerTo(const QuizItem& item);

  std::string run_;
  int index_ = -1;
  size_t answered_ = 0;  // how many of them have, in this question
  double nextAt_ = 0;
};

}  // namespace Quelt::Creator
