#pragma once
#include "app/activity/present/QueltPresent.h"

namespace Quelt::Creator {

// Lets somebody phone the players: it rings on their screens, and who answers hears the caller's lines.
class QueltCalls {
 public:
  // With `wait`, returns once the call is over here. If it rings elsewhere, it returns after the time it takes.
  static Task<> Call(std::string caller, std::vector<std::string> lines, QueltPresent::People people, bool wait,
                     Cancel cancel = {});
  static void Boot();
};

}  // namespace Quelt::Creator
