#pragma once
#include "app/activity/quizzes/QuizAttempt.h"
#include "app/activity/scoring/ScoringSetup.h"
#include "base/Event.h"

namespace Quelt::Creator {

// What picking an answer does beside being right or wrong: it moves gauges, and whoever asks the question replies.
// While somebody is still choosing, the gauges show what it would change.
class QuizReactions {
 public:
  struct Reply {
    std::string item, words;
  };
  static QuizWords Words(const QuizItem& item);
  static bool Has(const QuizItem& item);
  static std::vector<ScoreDef> Scores(const QuizItem& item);  // that its answers change, as the scene has them
  static ByName<float> Sum(const QuizItem& item, const Json& answer);
  static std::string SayEffects(const QuizWord& word, const Node& at);  // "Budget −20 · Trust +5", in green and red
  static const Reply& LastReply();
  static inline PerRun<Event<const std::string&>> Replied;  // with the words

  static void Boot();

 private:
  static void HearPicking(QuizAttempt& attempt, const Json& answer, const std::string& word);
  static void HearAnswering(QuizAttempt& attempt, const Json& answer);
  static void HearLeft();
  static void Say(const QuizItem& item, const std::string& word, const std::string& language);
};

}  // namespace Quelt::Creator
