#pragma once
#include "app/activity/questions/QuizDef.h"

namespace Quelt::Creator {

// An unfinished part of a quiz.
struct QuizCheck {
  std::string item;  // of which question, pool or link; empty: the quiz as a whole
  std::string key;   // the text that says what
  bool blocks;       // the quiz can't be started with it
  static constexpr const char* EmptyAnswer = "quiz.check.emptyAnswer";
  bool IsToDo() const { return blocks || key == EmptyAnswer; }  // else it may stay so
  bool operator==(const QuizCheck&) const = default;
};

namespace QuizChecks {
std::vector<QuizCheck> Of(const QuizDef& quiz);
bool IsWrittenIn(const QuizDef& quiz, const std::string& language);  // somebody has begun to
// Questions whose words are new in one language, and in another as they were before or as a ready-made activity has
// them.
std::vector<QuizCheck> Outdated(const QuizDef& before, const QuizDef& now);
bool Blocks(const std::vector<QuizCheck>& checks);
}  // namespace QuizChecks

}  // namespace Quelt::Creator
