#include "app/activity/quizzes/QuizClock.h"

#include "app/interface/kit/ClockText.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Step = QuizAttempt::Step;

std::optional<double> QuizClock::Keep(QuizAttempt& attempt) {
  if (attempt.Over()) return {};
  if (attempt.Live() && attempt.run->durationMs > 0) {
    if (attempt.run->phase != QuizRunState::Question) return {};
    const double left = static_cast<double>(attempt.run->Left()) / 1000;
    if (left > 0) return left;
    if (attempt.Now() == Step::Asking) attempt.Skip();  // the room reveals the answer once the last ones are there
    return {};
  }
  std::optional<double> left;
  const QuizItem* item = attempt.Item();
  const bool asking = attempt.Now() == Step::Asking || attempt.Now() == Step::TryAgain;
  if (item && item->options.timeSec > 0 && asking) {
    left = attempt.ShownAt() + item->options.timeSec - Clock::RealTime();
    if (*left <= 0) {
      attempt.Skip();
      return {};
    }
  }
  const int limit = attempt.def->settings.timeLimitSec;
  if (attempt.Live() || limit <= 0) return left;
  const double whole = attempt.StartedAt() + limit - Clock::RealTime();
  if (whole <= 0) {
    attempt.Finish();
    return {};
  }
  return left ? std::min(*left, whole) : whole;
}

std::string QuizClock::Say(int seconds) { return seconds < 60 ? std::to_string(seconds) : ClockText::Minutes(seconds); }

}  // namespace Quelt::Creator
