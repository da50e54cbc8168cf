#pragma once
#include <string>

#include "base/data/Json.h"

namespace Quelt::Creator {

struct ScoringSetup;

// What happened in a session, in the language of whoever reads it. Each event keeps the name of the thing it is about,
// so that it can still be read when that is gone.
struct EventWords {
  static void Boot();
  static std::string System(const std::string& sys);
  // In the reader's language, unless it had another name at that time.
  static std::string QuizName(const std::string& quiz, const std::string& recorded);
  static std::string QuizResult(const Json& finish);  // "30 of 50 (60 %)"
  enum Form { Whole, WithoutPoints };                 // where the points of a change stand beside it
  static std::string Say(const Json& event, const ScoringSetup& setup, Form form = Whole);
};

}  // namespace Quelt::Creator
