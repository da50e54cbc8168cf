#pragma once
#include "app/activity/quizzes/QuizAttempt.h"

namespace Quelt::Creator {

// Reads questions and their answers aloud, with the voices that were recorded for them, one after the other.
class QuizReader {
 public:
  // In the language of the attempt, else in that of the quiz. Empty where none was recorded.
  static std::string VoiceOf(const QuizAttempt& attempt, const IVoiced& said);
  static void ReadAloud(const QuizAttempt& attempt, const QuizItem& item);  // with its answers
  static void Speak(const QuizAttempt& attempt, const QuizItem& item);      // after what is being said
  static void SpeakWord(const QuizAttempt& attempt, const IVoiced& word);   // at once
  static void Turn(const QuizAttempt* attempt);                             // in each frame
  static void Stop();
};

}  // namespace Quelt::Creator
