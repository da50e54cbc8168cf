#pragma once
#include <string>

#include "base/Json.h"

namespace Quelt::Creator {

struct ScoringSetup;

// What happened in a session, in words. Each event keeps the name of the thing it is about, so that it can still be
// read when that has another name or is gone.
struct EventWords {
  static void Boot();
  static std::string System(const std::string& sys);
  static std::string Points(double points);  // "7.5"
  enum Form { Whole, WithoutPoints };        // where the points of a change stand beside it
  static std::string Say(const Json& event, const ScoringSetup& setup, Form form = Whole);
};

}  // namespace Quelt::Creator
