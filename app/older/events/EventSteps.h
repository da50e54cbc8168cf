#pragma once
#include "app/older/events/QueltEventTrigger.h"

namespace Quelt::Creator {

// Runs the steps and conditions of events, for the whole room. All of it is play: nothing of it is ever saved.
struct EventSteps {
  // What an event waits for before it goes on.
  struct Awaited {
    std::string animation;  // of the step's target; empty: its die
  };
  // None: it goes on at once, also where the target is gone or can't do that.
  static std::optional<Awaited> Do(const DoubleTarget& step);
  static bool IsOver(const DoubleTarget& step, const Awaited& awaited, double seconds);  // since it began
  static bool Holds(const DoubleTarget& condition);
  static void Show(std::string_view element, bool visible);
  static void Confirm();  // once a frame: says it again if a thing isn't as it was shown, as when it came anew
  static bool IsThere(std::string_view element);  // false as soon as a step has hidden or deleted it
};

}  // namespace Quelt::Creator
