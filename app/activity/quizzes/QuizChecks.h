#pragma once
#include "app/activity/questions/QuizDef.h"

namespace Quelt::Creator {

// What isn't finished in a quiz.
struct QuizCheck {
  std::string item;  // of which question, pool or link; empty: the quiz as a whole
  std::string key;   // the text that says what
  bool blocks;       // the quiz can't be started with it
  bool operator==(const QuizCheck&) const = default;
};

namespace QuizChecks {
std::vector<QuizCheck> Of(const QuizDef& quiz);
bool Blocks(const std::vector<QuizCheck>& checks);
}  // namespace QuizChecks

}  // namespace Quelt::Creator
