#pragma once
#include "app/interface/questions/QueltPopup.h"

namespace Quelt::UI {

// A question in the popup that nobody here has caused, while they may be typing or clicking. It waits until no other
// question is open, takes no keys, and no click in its first second. Whoever types goes on. One that has a single
// answer is a message: keys close it, too, once it has been there for that long and nobody types.
struct UnaskedQuestion {
  static constexpr double ClickAfter = 1;  // seconds
  std::string title, message, confirm, cancel;
  bool destructive = false;
  static Task<Answer> Ask(UnaskedQuestion question);
};

}  // namespace Quelt::UI
