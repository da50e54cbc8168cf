#pragma once
#include "app/activity/quizzes/QuizAttempt.h"

namespace Quelt::Creator {

// What this device remembers of the quizzes that whoever is signed in has played: their results until they sign out,
// and each attempt as it stands, for good. So a restart costs nobody an answer, and the next person on the device finds
// nothing of it.
class QuizMemory {
 public:
  static constexpr size_t MostRuns = 24;
  static void Keep(const QuizAttempt& attempt);
  static const QuizAttempt::Kept* Find(const std::string& run);  // the latest attempt in it; good until the next call
  static void TakeOver(const QuizAttempt::Kept& kept);           // of another device, if it came further there
  static bool IsLatest(const QuizAttempt& attempt);
  // Attempts in it with an answer that a host still has to read, also earlier ones.
  static std::vector<QuizAttempt::Kept> Unread(const std::string& run);

  static void Add(const QuizResult& result, const std::string& keep);  // keep: which of them stands
  static std::vector<QuizResult>& Results(const std::string& quiz);
  static std::vector<std::string> Played();               // quizzes that there are results of
  static QuizResult Correct(const QuizAttempt& attempt);  // its result, after a host has read an answer
  static const std::string& KeepOf(const std::string& quiz);
  static void Forget();                           // the results: whoever begins anew has none
  static void Forget(const std::string& run);     // all of it, for good
  static void BringBack(const std::string& run);  // its results, after a restart
};

}  // namespace Quelt::Creator
