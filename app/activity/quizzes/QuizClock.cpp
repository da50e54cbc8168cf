/*
 * Works out how much time is left and acts when there is none. Keep does both in one call: a timed
 * live run goes by the room's clock alone, anything else by the limits of the question and of the
 * quiz. What was typed is read from the view state, so it can still be handed in by End.
 */
#include "app/activity/quizzes/QuizClock.h"

#include "app/activity/questions/TypedAnswer.h"
#include "app/activity/questions/text/FreeText.h"
#include "app/interface/kit/ClockText.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Step = QuizAttempt::Step;

static std::string TypedOf(const QuizAttempt& attempt) {
  const QuizItem* item = attempt.Item();
  if (!item || !QuizClock::IsRead(*item)) return {};
  return std::string(Text::Cut(Text::Trim(TextOf(*attempt.viewState, "typed")), TypedAnswer::Longest));
}

void QuizClock::End(QuizAttempt& attempt) {
  const std::string typed = TypedOf(attempt);
  typed.empty() ? attempt.Skip() : attempt.Answer(typed);
}

bool QuizClock::IsRead(const QuizItem& item) {
  if (item.type != "text") return false;
  const std::string check = FreeText::Check(item);
  return check == FreeText::Host || check == FreeText::None;
}

std::optional<double> QuizClock::Keep(QuizAttempt& attempt) {
  if (attempt.Over()) return {};
  if (attempt.Live() && attempt.run->durationMs > 0) {
    // While an answer or the ranking is shown, no time runs.
    if (attempt.run->phase != QuizRunState::Question) return {};
    const double left = static_cast<double>(attempt.run->Left()) / 1000;
    if (left > 0) return left;
    if (attempt.Now() == Step::Asking) End(attempt);  // the room reveals the answer once the last ones are there
    return {};
  }
  std::optional<double> left;
  const QuizItem* item = attempt.Item();
  const bool asking = attempt.Now() == Step::Asking || attempt.Now() == Step::TryAgain;
  if (item && item->options.timeSec > 0 && asking) {
    left = attempt.ShownAt() + item->options.timeSec - Clock::RealTime();
    if (*left <= 0) {
      End(attempt);
      return {};
    }
  }
  const int limit = attempt.def->settings.timeLimitSec;
  // The limit for the whole quiz doesn't hold in a live run, only that of the question.
  if (attempt.Live() || limit <= 0) return left;
  const double whole = attempt.StartedAt() + limit - Clock::RealTime();
  if (whole <= 0) {
    // Has to come before Finish, or the words typed so far would be lost.
    if (asking && !TypedOf(attempt).empty()) End(attempt);
    attempt.Finish();
    return {};
  }
  // With 20 seconds for the question and 12 for the quiz, it says 12.
  return left ? std::min(*left, whole) : whole;
}

std::string QuizClock::Say(int seconds) { return seconds < 60 ? std::to_string(seconds) : ClockText::Minutes(seconds); }

}  // namespace Quelt::Creator
