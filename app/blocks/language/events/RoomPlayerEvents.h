#pragma once
#include <string>

#include "base/Event.h"
#include "base/PerRun.h"

class RunningScript;

// Who came into the room and who left it, with their number, as scripts hear of it: each person once, though their line
// drops. The first is told where the room's scripts run, the second on every device.
struct RoomPlayerEvents {
  static inline PerRun<Event<int32_t, const std::string&>> Arrived;  // the page that is to greet them; empty: all
  static inline PerRun<Event<int32_t>> Left;
  // Whether a script runs because somebody has come. Then it does all that once more for each who comes later.
  static bool Greets(const RunningScript* script);
  static bool BeginsPage(const RunningScript* script);  // it runs because its page has begun
};
