#pragma once
#include <functional>

#include "app/activity/lines/DialogueDef.h"

namespace Quelt::Creator {

// Whether the conditions of a dialogue hold, by what this device remembers.
class DialogueTests {
 public:
  using Picked = std::function<std::string(const std::string& choice)>;  // in the run itself; empty: nothing yet
  static bool Holds(const DialogueDef& dialogue, const DialogueCondition& condition, const Picked& picked = {});
};

}  // namespace Quelt::Creator
